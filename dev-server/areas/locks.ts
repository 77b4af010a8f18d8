import type { Office } from '../area';

/** A phone renews its lock every 30 seconds. */
const LOCK_LIFE_MS = 90_000;

interface LockRequest {
  docType: string;
  docId: string;
  stationId: string;
  stationName?: string;
}

interface Holder {
  userName?: string;
  stationName?: string;
  lockedAt: string;
}

/** Records that one station edits at a time. */
export function locks({ call, clock, time }: Office) {
  const held = new Map<string, { stationId: string; until: number; lockedBy: Holder }>();
  const keyOf = ({ docType, docId }: Pick<LockRequest, 'docType' | 'docId'>) => `${docType}/${docId}`;

  call<LockRequest>('POST /_locks/acquire', ({ body, user }) => {
    const lock = held.get(keyOf(body));
    if (lock && lock.stationId !== body.stationId && lock.until > clock.now()) {
      return { acquired: false, lockedBy: lock.lockedBy };
    }
    held.set(keyOf(body), {
      stationId: body.stationId,
      until: clock.now() + LOCK_LIFE_MS,
      lockedBy: { userName: user.fullName, stationName: body.stationName, lockedAt: time() },
    });
    return { acquired: true };
  });

  call<LockRequest>('POST /_locks/release', ({ body }) => {
    if (held.get(keyOf(body))?.stationId === body.stationId) held.delete(keyOf(body));
    return {};
  });

  return {
    /** Another station takes the record, from its holder too, and keeps it until `release`. */
    take(docType: string, docId: string, by: Partial<Holder> = { userName: 'Lova', stationName: 'Poste 2' }) {
      const lockedBy = { lockedAt: time(), ...by };
      held.set(keyOf({ docType, docId }), { stationId: 'another station', until: Number.POSITIVE_INFINITY, lockedBy });
    },
    release: (docType: string, docId: string) => void held.delete(keyOf({ docType, docId })),
    holder: (docType: string, docId: string) => held.get(keyOf({ docType, docId }))?.lockedBy,
  };
}
