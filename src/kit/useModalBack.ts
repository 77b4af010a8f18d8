import { useCallback, useEffect, useRef } from 'react';
import { type EntreeModale, estAuDessus, fermerModale, ouvrirModale } from './pileModale';
import { useDernier } from './useDernier';

/**
 * Binds a sheet or dialog to the history while `open`: a step back calls `onClose`, which refuses by returning
 * exactly false. The result tells whether this sheet is the topmost.
 */
export function useModalBack(open: boolean, onClose: () => unknown): () => boolean {
  const fermer = useDernier(onClose);
  const entree = useRef<EntreeModale | undefined>(undefined);
  useEffect(() => {
    if (!open) return;
    const ouverte = ouvrirModale(() => fermer.current());
    entree.current = ouverte;
    return () => {
      entree.current = undefined;
      fermerModale(ouverte);
    };
  }, [open, fermer]);
  return useCallback(() => entree.current !== undefined && estAuDessus(entree.current), []);
}
