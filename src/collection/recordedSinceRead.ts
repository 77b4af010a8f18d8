/*
 * What this phone has recorded on a slip and no read of the slip has shown yet. Until one does, the user is told what was
 * recorded, and no more money is taken on the old balance.
 */
import { useSyncExternalStore } from 'react';

interface Recording {
  /** "125 000 Ar encaissé sur BRD0001."; none where the user is told elsewhere. */
  text?: string;
}

const NONE: readonly Recording[] = [];
const bySlip = new Map<string, readonly Recording[]>();
const listeners = new Set<() => void>();

export const recordedSinceRead = (slipId: string): readonly Recording[] => bySlip.get(slipId) ?? NONE;

export const useRecordedSinceRead = (slipId: string): readonly Recording[] =>
  useSyncExternalStore(subscribe, () => recordedSinceRead(slipId));

export const noteRecorded = (slipId: string, text?: string): void =>
  keep(slipId, [...recordedSinceRead(slipId), { text }]);

/** A read of the slip begins. Its result is called when it has brought the slip, with all that was recorded before. */
export function beginSlipRead(slipId: string): () => void {
  const shown = recordedSinceRead(slipId);
  return () => {
    if (shown.length > 0)
      keep(
        slipId,
        recordedSinceRead(slipId).filter((recording) => !shown.includes(recording)),
      );
  };
}

function keep(slipId: string, recordings: readonly Recording[]): void {
  bySlip.set(slipId, recordings.length > 0 ? recordings : NONE);
  for (const listener of [...listeners]) listener();
}

function subscribe(listener: () => void) {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}
