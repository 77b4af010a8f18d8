import { useCallback, useEffect, useReducer, useRef } from 'react';
import { type NavigateOptions, parsePath, type To, useLocation, useNavigate } from 'react-router';
import { apresRetourModal, giveUpEntries, modalesOuvertes } from './sheets/modalStack';
import { useLatest } from './useLatest';

/** A path, or a number of steps in the history: -1 goes back. */
export type Go = (to: To | number, options?: Pick<NavigateOptions, 'replace' | 'state'>) => void;

/**
 * The only way for a page to go elsewhere. It waits until the sheets closed in the same breath have left the
 * history: `fermer(); go('/clients/7', { replace: true })` replaces the page, not the sheet's entry.
 *
 * A request outlives the sheet that made it, but not the page: when the user has left it, he stays where he is.
 */
export function useGo(): Go {
  const navigate = useLatest(useNavigate());
  const { pathname } = useLocation();
  const asked = useRef<{ from: string; to: To | number; options?: NavigateOptions } | undefined>(undefined);
  const present = useRef(false);
  const [, redraw] = useReducer((n: number) => n + 1, 0);

  const leave = useCallback(() => {
    if (!asked.current) return;
    const { from, to, options } = asked.current;
    asked.current = undefined;
    if (from !== shownPath()) return;
    if (typeof to === 'number') giveUpEntries();
    apresRetourModal(() => {
      if (from !== shownPath()) return;
      if (typeof to === 'number') void navigate.current(to);
      else void navigate.current(to, options);
    });
  }, [navigate]);

  // Sheets announce their steps back in the effects of the drawing that closes them: leave after all of these.
  const leaveAfterEffects = useCallback(() => queueMicrotask(leave), [leave]);
  useEffect(leaveAfterEffects);
  useEffect(() => {
    present.current = true;
    return () => {
      present.current = false;
      // A button inside the closed sheet goes away with it, its request must not.
      leaveAfterEffects();
    };
  }, [leaveAfterEffects]);

  return useCallback(
    (to, options) => {
      asked.current = { from: pathname, to, options };
      if (present.current && modalesOuvertes.length > 0) redraw();
      else leave();
    },
    [leave, pathname],
  );
}

/** The router keeps the page's path behind the "#" of the address, with or without its first "/". */
const shownPath = (): string => `/${(parsePath(window.location.hash.slice(1)).pathname ?? '').replace(/^\//, '')}`;
