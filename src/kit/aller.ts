import { useCallback, useEffect, useReducer, useRef } from 'react';
import { type NavigateOptions, type To, useNavigate } from 'react-router';
import { apresRetourModal, modalesOuvertes } from './pileModale';
import { useDernier } from './useDernier';

/** A path, or a number of steps in the history: -1 goes back. */
export type Aller = (vers: To | number, options?: Pick<NavigateOptions, 'replace' | 'state'>) => void;

/**
 * The only way for a page to go elsewhere. It waits until the sheets closed in the same breath have left the
 * history: `fermer(); aller('/clients/7', { replace: true })` replaces the page, not the sheet's entry.
 */
export function useAller(): Aller {
  const naviguer = useDernier(useNavigate());
  const demande = useRef<Parameters<Aller> | undefined>(undefined);
  const [, redessiner] = useReducer((n: number) => n + 1, 0);

  const partir = useCallback(() => {
    const voulue = demande.current;
    if (!voulue) return;
    demande.current = undefined;
    const [vers, options] = voulue;
    apresRetourModal(() => {
      if (typeof vers === 'number') void naviguer.current(vers);
      else void naviguer.current(vers, options);
    });
  }, [naviguer]);

  // Sheets announce their steps back in the effects of the drawing that closes them: leave after all of these.
  const partirApresEffets = useCallback(() => queueMicrotask(partir), [partir]);
  useEffect(partirApresEffets);
  // A button inside the closed sheet goes away with it, its request must not.
  useEffect(() => partirApresEffets, [partirApresEffets]);

  return useCallback(
    (vers, options) => {
      demande.current = [vers, options];
      if (modalesOuvertes.length > 0) redessiner();
      else partir();
    },
    [partir],
  );
}
