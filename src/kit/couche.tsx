import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';

/** Lowest first. A layer of a higher level covers a lower one, whichever was opened first. */
const NIVEAUX = { sheet: 1, confirm: 2, busy: 3 } as const;
type Niveau = keyof typeof NIVEAUX;

const CLASSES: Record<Niveau, string> = {
  sheet: 'overlay',
  confirm: 'overlay overlay--confirm',
  busy: 'overlay overlay--busy',
};

interface Ouverte {
  element: HTMLElement;
  niveau: Niveau;
}
const ouvertes: Ouverte[] = [];

interface CoucheProps {
  niveau: Niveau;
  /** What takes the focus when the layer opens: a panel rather than a field, which would raise the keyboard. */
  focus: RefObject<HTMLElement | null>;
  /** A tap beside the panel. */
  onDehors?: () => void;
  children: ReactNode;
}

/**
 * Covers the whole screen, under the body rather than inside the page, so that a pulled or scrolled list does not
 * carry it along. What lies below can be neither touched, nor read out, nor reached by keyboard; the focus returns to
 * where it was.
 */
export function Couche({ niveau, focus, onDehors, children }: CoucheProps) {
  const voile = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const couche: Ouverte = { element: voile.current!, niveau };
    const avant = document.activeElement as HTMLElement | null;
    ouvertes.push(couche);
    focus.current?.focus({ preventScroll: true });
    isolerLaPlusHaute();
    return () => {
      ouvertes.splice(ouvertes.indexOf(couche), 1);
      isolerLaPlusHaute();
      if (avant?.isConnected) avant.focus({ preventScroll: true });
    };
  }, [niveau, focus]);

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the backdrop is a convenience of the finger; the keyboard has Escape and the buttons
    <div
      ref={voile}
      className={CLASSES[niveau]}
      onClick={(e) => {
        // React hands a click on to the component that opened the sheet: a list card would open itself.
        e.stopPropagation();
        if (e.target === e.currentTarget) onDehors?.();
      }}
    >
      {children}
    </div>,
    document.body,
  );
}

/**
 * Not with `inert`: every element below would get a new style, which takes a slow phone longer than to open the sheet.
 */
function isolerLaPlusHaute(): void {
  const haute = laPlusHaute();
  for (const element of [document.getElementById('root'), ...ouvertes.map((couche) => couche.element)]) {
    if (haute && element !== haute) element?.setAttribute('aria-hidden', 'true');
    else element?.removeAttribute('aria-hidden');
  }
  document.removeEventListener('focusin', retenirFocus);
  if (haute) document.addEventListener('focusin', retenirFocus);
}

function retenirFocus(e: FocusEvent): void {
  const haute = laPlusHaute();
  if (haute && !haute.contains(e.target as Node)) haute.querySelector<HTMLElement>('[tabindex], button')?.focus();
}

function laPlusHaute(): HTMLElement | undefined {
  const niveau = Math.max(...ouvertes.map((couche) => NIVEAUX[couche.niveau]));
  return ouvertes.filter((couche) => NIVEAUX[couche.niveau] === niveau).pop()?.element;
}
