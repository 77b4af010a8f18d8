import { type RefObject, useCallback, useRef } from 'react';
import { sameJson } from '../journal/marker';
import { useRead } from '../kit/reads/useRead';
import { useLatest } from '../kit/useLatest';
import { isMissing, messageErreurChargement } from '../link/errors';
import { platform } from '../link/platform';
import { readWholeSlip, type WholeSlip } from './readWholeSlip';
import { isPastRead } from './recordedSinceRead';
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
  /** The same of the latest `read`, which may still be under way. It reads again where that may lack what was recorded since. */
  latest: () => Promise<SettlementSlip | undefined>;
}

/**
 * The slip with this id, read at once and at each `read`. `listed`: as a list holds it, shown until it is read. Whoever pays
 * from a list holds no lock.
 */
export function useSlip(id: string, listed?: SettlementSlip): SlipReading {
  const latest = useRef<ReturnType<SlipReading['read']>>(Promise.resolve(undefined));
  const readAt = useRef(0);
  const { data, reading, cause, refresh } = useRead<WholeSlip>({
    of: id,
    read() {
      const answer = readAgain();
      latest.current = answer.then(whole, () => undefined);
      return answer;
    },
    failure: 'Erreur de chargement',
  });
  const known: RefObject<WholeSlip | undefined> = useLatest(data);

  async function readAgain(): Promise<WholeSlip> {
    const begunAt = platform.now();
    const answer = await readWholeSlip(id);
    if (!isIncomplete(answer)) readAt.current = begunAt;
    // A slip whose balance is known stays in place of one whose balance is not.
    if (isIncomplete(answer) && known.current?.slip && !isIncomplete(known.current)) throw answer.unreadableLines;
    // A slip that has not changed is the very same object: nothing of it is drawn again.
    return known.current && sameJson(known.current.slip, answer.slip)
      ? { ...answer, slip: known.current.slip }
      : answer;
  }

  const read = useCallback(async () => whole(await refresh()), [refresh]);
  const isLocked = listed === undefined;
  const error = cause ?? data?.unreadableLines;
  return {
    slip: data?.slip ?? listed,
    loading: reading,
    read,
    incomplete: data !== undefined && isIncomplete(data),
    failure:
      error === undefined ? undefined : { introuvable: isMissing(error), message: messageErreurChargement(error) },
    latest: useCallback(async () => {
      const slip = await latest.current;
      return isPastRead(id, readAt.current, isLocked) ? read() : slip;
    }, [id, isLocked, read]),
  };
}

/** Nothing when a balance cannot be worked out from it. */
const whole = (answer: WholeSlip | null) => (answer && !isIncomplete(answer) ? answer.slip : undefined);

const isIncomplete = ({ unreadableLines }: WholeSlip) => unreadableLines !== undefined;
