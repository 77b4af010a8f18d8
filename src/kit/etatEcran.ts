import { useSyncExternalStore } from 'react';
import type { Annuler } from '../link/plateforme';

/** What a screen shows, kept beside it: its commands run, and are tested, without drawing anything. */
export interface EtatEcran<E> {
  lire(): E;
  changer(changes: Partial<E>): void;
  abonner(action: () => void): Annuler;
}

export function creerEtat<E extends object>(depart: E): EtatEcran<E> {
  let etat = depart;
  const abonnes = new Set<() => void>();
  return {
    lire: () => etat,
    changer(changes) {
      etat = { ...etat, ...changes };
      for (const action of [...abonnes]) action();
    },
    abonner(action) {
      abonnes.add(action);
      return () => void abonnes.delete(action);
    },
  };
}

export const useEtat = <E>({ abonner, lire }: EtatEcran<E>): E => useSyncExternalStore(abonner, lire);
