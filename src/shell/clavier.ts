import { useSyncExternalStore } from 'react';

/** What tells an open keyboard from a small window: the tallest window seen at the same width. */
export interface MesureClavier {
  /** The reference height, in px. */
  depart: number;
  largeur: number;
  ouvert: boolean;
}

/** A window lower than this share of its reference height has the keyboard under it. */
const PART_SANS_CLAVIER = 0.75;

export function mesurerClavier(avant: MesureClavier | undefined, largeur: number, hauteur: number): MesureClavier {
  // Another width: the phone was turned.
  if (!avant || avant.largeur !== largeur || hauteur > avant.depart) return { depart: hauteur, largeur, ouvert: false };
  return { ...avant, ouvert: hauteur < PART_SANS_CLAVIER * avant.depart };
}

let mesure: MesureClavier | undefined;

export const useKeyboardOpen = (): boolean => useSyncExternalStore(surRedimension, clavierOuvert);

/** Measured once, then when the window changes: asking for its size makes the engine lay out the whole page. */
function clavierOuvert(): boolean {
  if (!mesure) window.addEventListener('resize', mesurer);
  return (mesure ?? mesurer()).ouvert;
}

function mesurer(): MesureClavier {
  mesure = mesurerClavier(mesure, window.innerWidth, window.innerHeight);
  return mesure;
}

function surRedimension(action: () => void): () => void {
  window.addEventListener('resize', action);
  return () => window.removeEventListener('resize', action);
}
