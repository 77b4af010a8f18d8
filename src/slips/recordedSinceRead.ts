/*
 * What this phone has recorded on a slip and no read of the slip has shown yet. Until one does, the user is told what was
 * recorded, and no more money is taken on the old balance.
 */
import { useState } from 'react';
import { createScreenState, useScreenState } from '../kit/screenState';

interface Recording {
  /** "125 000 Ar encaissé sur BRD0001."; none once the user has seen it, or where he is told elsewhere. */
  text?: string;
}

const NONE: readonly Recording[] = [];
/** By the id of their slip. */
const recordings = createScreenState<Record<string, readonly Recording[]>>({});

export const recordedSinceRead = (slipId: string): readonly Recording[] => recordings.read()[slipId] ?? NONE;

export const useRecordedSinceRead = (slipId: string): readonly Recording[] =>
  useScreenState(recordings)[slipId] ?? NONE;

/**
 * What was recorded on this slip, or on any, while the page stands, until its user has seen it: the read that shows it may
 * come at once.
 */
export function useRecordedTexts(slipId?: string) {
  const all = useScreenState(recordings);
  const recorded = slipId === undefined ? Object.values(all).flat() : (all[slipId] ?? NONE);
  const [told, setTold] = useState(recorded);
  const added = recorded.filter((recording) => !told.includes(recording));
  if (added.length > 0) setTold([...told, ...added]);
  return {
    texts: told.flatMap(({ text }) => text ?? []),
    forget() {
      // On every page: told again, it would be taken for another payment.
      for (const recording of told) recording.text = undefined;
      setTold([...told]);
    },
  };
}

export const noteRecorded = (slipId: string, text?: string): void =>
  recordings.change({ [slipId]: [...recordedSinceRead(slipId), { text }] });

/** A read of the slip begins. Its result is called when it has brought the slip, with all that was recorded before. */
export function beginSlipRead(slipId: string): () => void {
  const shown = recordedSinceRead(slipId);
  return () => {
    if (shown.length === 0) return;
    recordings.change({ [slipId]: recordedSinceRead(slipId).filter((recording) => !shown.includes(recording)) });
  };
}
