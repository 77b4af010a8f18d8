import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { platform } from '../../link/platform';

/** Lowest first. A layer of a higher level covers a lower one, whichever was opened first. */
const LEVELS = { sheet: 1, confirm: 2, busy: 3 } as const;
type Level = keyof typeof LEVELS;

const CLASSES: Record<Level, string> = {
  sheet: 'overlay',
  confirm: 'overlay overlay--confirm',
  busy: 'overlay overlay--busy',
};

interface OpenLayer {
  element: HTMLElement;
  level: Level;
}
const openLayers: OpenLayer[] = [];

interface LayerProps {
  level: Level;
  /** What takes the focus when the layer opens: a panel rather than a field, which would raise the keyboard. */
  focus: RefObject<HTMLElement | null>;
  /** A tap beside the panel. */
  onOutside?: () => void;
  children: ReactNode;
}

/**
 * Covers the whole screen, under the body rather than inside the page, so that a pulled or scrolled list does not
 * carry it along. What lies below can be neither touched, nor read out, nor reached by keyboard; the focus returns to
 * where it was.
 */
export function Layer({ level, focus, onOutside, children }: LayerProps) {
  const veil = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const layer: OpenLayer = { element: veil.current!, level };
    const before = document.activeElement as HTMLElement | null;
    openLayers.push(layer);
    shield();
    focus.current?.focus({ preventScroll: true });
    isolateTop();
    return () => {
      openLayers.splice(openLayers.indexOf(layer), 1);
      shield();
      isolateTop();
      if (before?.isConnected) before.focus({ preventScroll: true });
    };
  }, [level, focus]);

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the backdrop is a convenience of the finger; the keyboard has Escape and the buttons
    <div
      ref={veil}
      className={CLASSES[level]}
      onClick={(e) => {
        // React hands a click on to the component that opened the sheet: a list card would open itself.
        e.stopPropagation();
        if (e.target === e.currentTarget) onOutside?.();
      }}
    >
      {children}
    </div>,
    document.body,
  );
}

/** The second tap of a slow double tap comes within this time. */
const SHIELD_MS = 400;

/**
 * When a layer comes or goes, the finger is suddenly over another button: the question's on the sheet's, the page's
 * under the sheet's. A second tap was not meant for it.
 */
function shield(): void {
  const glass = document.body.appendChild(document.createElement('div'));
  glass.className = 'shield';
  platform.after(SHIELD_MS, () => glass.remove());
}

/**
 * Not with `inert`: every element below would get a new style, which takes a slow phone longer than to open the sheet.
 */
function isolateTop(): void {
  const top = topLayer();
  for (const element of [document.getElementById('root'), ...openLayers.map((layer) => layer.element)]) {
    if (top && element !== top) element?.setAttribute('aria-hidden', 'true');
    else element?.removeAttribute('aria-hidden');
  }
  document.removeEventListener('focusin', holdFocus);
  if (top) document.addEventListener('focusin', holdFocus);
}

function holdFocus(e: FocusEvent): void {
  const top = topLayer();
  if (top && !top.contains(e.target as Node)) top.querySelector<HTMLElement>('[tabindex], button')?.focus();
}

function topLayer(): HTMLElement | undefined {
  const level = Math.max(...openLayers.map((layer) => LEVELS[layer.level]));
  return openLayers.filter((layer) => LEVELS[layer.level] === level).pop()?.element;
}
