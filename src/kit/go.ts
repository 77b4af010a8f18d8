import { useCallback, useEffect, useReducer, useRef } from 'react';
import { type NavigateOptions, type To, useNavigate } from 'react-router';
import { apresRetourModal, modalesOuvertes } from './modalStack';
import { useLatest } from './useLatest';

/** A path, or a number of steps in the history: -1 goes back. */
export type Go = (to: To | number, options?: Pick<NavigateOptions, 'replace' | 'state'>) => void;

/**
 * The only way for a page to go elsewhere. It waits until the sheets closed in the same breath have left the
 * history: `fermer(); go('/clients/7', { replace: true })` replaces the page, not the sheet's entry.
 */
export function useGo(): Go {
  const navigate = useLatest(useNavigate());
  const asked = useRef<Parameters<Go> | undefined>(undefined);
  const [, redraw] = useReducer((n: number) => n + 1, 0);

  const leave = useCallback(() => {
    const wanted = asked.current;
    if (!wanted) return;
    asked.current = undefined;
    const [to, options] = wanted;
    apresRetourModal(() => {
      if (typeof to === 'number') void navigate.current(to);
      else void navigate.current(to, options);
    });
  }, [navigate]);

  // Sheets announce their steps back in the effects of the drawing that closes them: leave after all of these.
  const leaveAfterEffects = useCallback(() => queueMicrotask(leave), [leave]);
  useEffect(leaveAfterEffects);
  // A button inside the closed sheet goes away with it, its request must not.
  useEffect(() => leaveAfterEffects, [leaveAfterEffects]);

  return useCallback(
    (to, options) => {
      asked.current = [to, options];
      if (modalesOuvertes.length > 0) redraw();
      else leave();
    },
    [leave],
  );
}
