import { type ReactNode, useEffect } from 'react';
import { useLatest } from '../kit/useLatest';
import { useHistoriquePages } from './historiquePages';

/** Around the shell: the swipe back, and the record of the pages visited. */
export function ShellGestures({ children }: { children: ReactNode }) {
  useSwipeRetour(goBack);
  useHistoriquePages();
  return children;
}

/** A step of the history like the phone's own back button: it closes the topmost sheet first. */
const goBack = () => history.back();

const MIN_TRAVEL_PX = 60;
const MAX_DRIFT_PX = 60;
/** A touch that begins so near the left edge of the screen is one step back: nothing else acts on it. */
export const BACK_EDGE_PX = 24;

/** Calls back on a swipe that starts at the left edge of the screen, in every language. */
export function useSwipeRetour(callback: () => void, edge = BACK_EDGE_PX): void {
  const latest = useLatest(callback);
  useEffect(() => {
    let start: Touch | undefined;
    const begin = (e: TouchEvent) => {
      const finger = e.touches[0];
      start = finger && finger.clientX <= edge ? finger : undefined;
    };
    const finish = (e: TouchEvent) => {
      const finger = e.changedTouches[0];
      if (start && finger) {
        const dx = finger.clientX - start.clientX;
        const dy = Math.abs(finger.clientY - start.clientY);
        if (dx > MIN_TRAVEL_PX && dy < MAX_DRIFT_PX) latest.current();
      }
      start = undefined;
    };
    // The system took the gesture for its own "back": a second step back would skip a page.
    const giveUp = () => {
      start = undefined;
    };
    const passive = { passive: true };
    document.addEventListener('touchstart', begin, passive);
    document.addEventListener('touchend', finish, passive);
    document.addEventListener('touchcancel', giveUp, passive);
    return () => {
      document.removeEventListener('touchstart', begin);
      document.removeEventListener('touchend', finish);
      document.removeEventListener('touchcancel', giveUp);
    };
  }, [edge, latest]);
}
