import { type ReactNode, useEffect } from 'react';
import { useDernier } from '../kit/useDernier';
import { useHistoriquePages } from './historiquePages';

/** Around the shell: the swipe back, and the record of the pages visited. */
export function ShellGestures({ children }: { children: ReactNode }) {
  useSwipeRetour(reculer);
  useHistoriquePages();
  return children;
}

/** A step of the history like the phone's own back button: it closes the topmost sheet first. */
const reculer = () => history.back();

const TRAJET_MIN_PX = 60;
const ECART_MAX_PX = 60;

/** Calls back on a swipe that starts at the left edge of the screen, in every language. */
export function useSwipeRetour(callback: () => void, edge = 24): void {
  const dernier = useDernier(callback);
  useEffect(() => {
    let depart: Touch | undefined;
    const commencer = (e: TouchEvent) => {
      const doigt = e.touches[0];
      depart = doigt && doigt.clientX <= edge ? doigt : undefined;
    };
    const finir = (e: TouchEvent) => {
      const doigt = e.changedTouches[0];
      if (depart && doigt) {
        const dx = doigt.clientX - depart.clientX;
        const dy = Math.abs(doigt.clientY - depart.clientY);
        if (dx > TRAJET_MIN_PX && dy < ECART_MAX_PX) dernier.current();
      }
      depart = undefined;
    };
    // The system took the gesture for its own "back": a second step back would skip a page.
    const abandonner = () => {
      depart = undefined;
    };
    const passif = { passive: true };
    document.addEventListener('touchstart', commencer, passif);
    document.addEventListener('touchend', finir, passif);
    document.addEventListener('touchcancel', abandonner, passif);
    return () => {
      document.removeEventListener('touchstart', commencer);
      document.removeEventListener('touchend', finir);
      document.removeEventListener('touchcancel', abandonner);
    };
  }, [edge, dernier]);
}
