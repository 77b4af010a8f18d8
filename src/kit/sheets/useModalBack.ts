import { useCallback, useEffect, useRef } from 'react';
import { useLatest } from '../useLatest';
import { closeModal, type EntreeModale, isTopmost, openModal } from './modalStack';

/**
 * Binds a sheet or dialog to the history while `open`: a step back calls `onClose`, which refuses by returning
 * exactly false. The result tells whether this sheet is the topmost.
 */
export function useModalBack(open: boolean, onClose: () => unknown): () => boolean {
  const close = useLatest(onClose);
  const entry = useRef<EntreeModale | undefined>(undefined);
  useEffect(() => {
    if (!open) return;
    const opened = openModal(() => close.current());
    entry.current = opened;
    return () => {
      entry.current = undefined;
      closeModal(opened);
    };
  }, [open, close]);
  return useCallback(() => entry.current !== undefined && isTopmost(entry.current), []);
}
