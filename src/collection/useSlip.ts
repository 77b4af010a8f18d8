import { useCallback, useEffect, useState } from 'react';
import { derniereLecture } from '../kit/derniereLecture';
import type { SettlementSlip } from '../slips/slipRecord';
import { messageErreurChargement } from '../slips/slipsStore';
import { readWholeSlip } from './readWholeSlip';

export interface SlipReading {
  /** Stays when a later read fails. */
  slip?: SettlementSlip;
  /** Some invoice came without its lines: nothing can be worked out. */
  incomplete?: boolean;
  loading: boolean;
  /** Why the last read failed. */
  failure?: { introuvable: boolean; message: string };
}

/** The slip with this id, read at once and at each `read`, which gives what it read; nothing when it failed. */
export function useSlip(id: string): SlipReading & { read: () => Promise<SettlementSlip | undefined> } {
  const [reading, setReading] = useState<SlipReading>({ loading: true });
  const [reads] = useState(derniereLecture);

  const read = useCallback(async () => {
    const mine = reads.demarrer();
    const note = (next: (before: SlipReading) => SlipReading) => {
      if (reads.estLaDerniere(mine)) setReading(next);
    };
    note((before) => ({ ...before, loading: true }));
    try {
      const { slip, unreadableLines } = await readWholeSlip(id);
      if (unreadableLines === undefined) {
        note(() => ({ slip, loading: false }));
        return slip;
      }
      const failure = failureOf(unreadableLines);
      note((before) => ({ ...(before.slip ? before : { slip, incomplete: true }), loading: false, failure }));
      return undefined;
    } catch (error) {
      note((before) => ({ ...before, loading: false, failure: failureOf(error) }));
      return undefined;
    }
  }, [id, reads]);

  useEffect(() => void read(), [read]);
  return { ...reading, read };
}

const failureOf = (error: unknown) => ({
  introuvable: (error as { status?: unknown } | null)?.status === 404,
  message: messageErreurChargement(error),
});
