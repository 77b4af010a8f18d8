import { type RefObject, useCallback } from 'react';
import { sameJson } from '../journal/marker';
import { useRead } from '../kit/reads/useRead';
import { useLatest } from '../kit/useLatest';
import { isMissing, messageErreurChargement } from '../link/errors';
import { readWholeSlip, type WholeSlip } from './readWholeSlip';
import type { SettlementSlip } from './slipRecord';

/** One slip as it was read last, and the way to read it again. */
export interface SlipReading {
  /** Stays when a later read fails. */
  slip?: SettlementSlip;
  /** Some invoice came without its lines: nothing can be worked out. */
  incomplete: boolean;
  loading: boolean;
  /** Why the last read failed. */
  failure?: { introuvable: boolean; message: string };
  /** Gives what it has read; nothing when it failed. */
  read: () => Promise<SettlementSlip | undefined>;
}

/** The slip with this id, read at once and at each `read`. `listed`: as a list holds it, shown until it is read. */
export function useSlip(id: string, listed?: SettlementSlip): SlipReading {
  const { data, reading, cause, refresh } = useRead<WholeSlip>({
    of: id,
    read: readAgain,
    failure: 'Erreur de chargement',
  });
  const known: RefObject<WholeSlip | undefined> = useLatest(data);

  async function readAgain(): Promise<WholeSlip> {
    const answer = await readWholeSlip(id);
    // A slip whose balance is known stays in place of one whose balance is not.
    if (isIncomplete(answer) && known.current?.slip && !isIncomplete(known.current)) throw answer.unreadableLines;
    // A slip that has not changed is the very same object: nothing of it is drawn again.
    return known.current && sameJson(known.current.slip, answer.slip)
      ? { ...answer, slip: known.current.slip }
      : answer;
  }

  const error = cause ?? data?.unreadableLines;
  return {
    slip: data?.slip ?? listed,
    loading: reading,
    read: useCallback(async () => whole(await refresh()), [refresh]),
    incomplete: data !== undefined && isIncomplete(data),
    failure:
      error === undefined ? undefined : { introuvable: isMissing(error), message: messageErreurChargement(error) },
  };
}

/** Nothing when a balance cannot be worked out from it. */
const whole = (answer: WholeSlip | null) => (answer && !isIncomplete(answer) ? answer.slip : undefined);

const isIncomplete = ({ unreadableLines }: WholeSlip) => unreadableLines !== undefined;
