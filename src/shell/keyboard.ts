import { useSyncExternalStore } from 'react';

/** What tells an open keyboard from a small window: the tallest window seen at the same width. */
export interface MesureClavier {
  /** The reference height, in px. */
  depart: number;
  largeur: number;
  ouvert: boolean;
}

/** A window lower than this share of its reference height has the keyboard under it. */
const SHARE_WITHOUT_KEYBOARD = 0.75;

export function measureKeyboard(before: MesureClavier | undefined, largeur: number, height: number): MesureClavier {
  // Another width: the phone was turned.
  if (!before || before.largeur !== largeur || height > before.depart)
    return { depart: height, largeur, ouvert: false };
  return { ...before, ouvert: height < SHARE_WITHOUT_KEYBOARD * before.depart };
}

let measured: MesureClavier | undefined;

export const useKeyboardOpen = (): boolean => useSyncExternalStore(onResize, isKeyboardOpen);

/** Measured once, then when the window changes: asking for its size makes the engine lay out the whole page. */
function isKeyboardOpen(): boolean {
  if (!measured) window.addEventListener('resize', measure);
  return (measured ?? measure()).ouvert;
}

function measure(): MesureClavier {
  measured = measureKeyboard(measured, window.innerWidth, window.innerHeight);
  return measured;
}

function onResize(action: () => void): () => void {
  window.addEventListener('resize', action);
  return () => window.removeEventListener('resize', action);
}
