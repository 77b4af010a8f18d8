import { type RefObject, type TouchEvent, useCallback, useEffect, useRef, useState } from 'react';
import { useDernier } from './useDernier';

/** A short vibration as feedback; nothing happens on a phone that has none or refuses it. */
export function vibrer(ms = 10): void {
  try {
    navigator.vibrate?.(ms);
  } catch {
    // A refused vibration is no event for the user.
  }
}

export function useHaptic(): (ms?: number) => void {
  return vibrer;
}

const DUREE_ONDE_MS = 500;

/** What a click and a touch have in common, from React or from the browser. */
interface EvenementToucher {
  currentTarget: EventTarget | null;
  touches?: ArrayLike<Point>;
  changedTouches?: ArrayLike<Point>;
  clientX?: number;
  clientY?: number;
}

interface Point {
  clientX: number;
  clientY: number;
}

/** Draws the ripple where the finger touched, inside the element that holds the handler (class `tap`). */
export function onduler(evenement: EvenementToucher, couleur?: string): void {
  const element = evenement.currentTarget as HTMLElement;
  const cadre = element.getBoundingClientRect();
  const point = evenement.touches?.[0] ?? evenement.changedTouches?.[0] ?? evenement;
  const taille = 1.4 * Math.max(cadre.width, cadre.height);
  const onde = document.createElement('span');
  onde.className = 'ripple-effect';
  onde.style.width = onde.style.height = `${taille}px`;
  onde.style.left = `${(point.clientX ?? 0) - cadre.left - taille / 2}px`;
  onde.style.top = `${(point.clientY ?? 0) - cadre.top - taille / 2}px`;
  if (couleur) onde.style.background = couleur;
  element.appendChild(onde);
  setTimeout(() => onde.remove(), DUREE_ONDE_MS);
}

export function useRipple(couleur?: string): (evenement: EvenementToucher) => void {
  return useCallback((evenement) => onduler(evenement, couleur), [couleur]);
}

/** What nearly every button answers first: the ripple and a vibration. */
export function toucher(evenement: EvenementToucher, ms = 10): void {
  onduler(evenement);
  vibrer(ms);
}

// --- Swipe ---

type Axe = 'horizontal' | 'vertical';

export interface OptionsSwipe {
  /** Distance in px that makes a swipe, however slow. */
  threshold?: number;
  /** Speed in px/ms that makes a swipe, however short. */
  velocityThreshold?: number;
  axis?: Axe;
  onSwipeLeft?: () => void;
  onSwipeRight?: () => void;
  onSwipeUp?: () => void;
  onSwipeDown?: () => void;
}

const VERROU_AXE_PX = 10;

/** The axis of a gesture, once the finger has moved enough to tell. */
export function axeDuGeste(dx: number, dy: number): Axe | undefined {
  if (Math.abs(dx) <= VERROU_AXE_PX && Math.abs(dy) <= VERROU_AXE_PX) return undefined;
  return Math.abs(dx) > Math.abs(dy) ? 'horizontal' : 'vertical';
}

/** Whether a movement of `distance` px in `dureeMs` is a swipe. */
export function estSwipe(distance: number, dureeMs: number, { threshold = 80, velocityThreshold = 0.3 } = {}): boolean {
  const chemin = Math.abs(distance);
  return chemin >= threshold || chemin / Math.max(dureeMs, 1) >= velocityThreshold;
}

export function useSwipe(cible: RefObject<HTMLElement | null>, options: OptionsSwipe): void {
  const courantes = useDernier(options);
  useEffect(() => {
    const element = cible.current;
    if (!element) return;
    let depart: { x: number; y: number; instant: number } | undefined;
    let verrou: Axe | undefined;

    const commencer = (e: globalThis.TouchEvent) => {
      const doigt = e.touches[0];
      depart = doigt && { x: doigt.clientX, y: doigt.clientY, instant: e.timeStamp };
      verrou = undefined;
    };
    const bouger = (e: globalThis.TouchEvent) => {
      const doigt = e.touches[0];
      if (!depart || !doigt) return;
      verrou ??= axeDuGeste(doigt.clientX - depart.x, doigt.clientY - depart.y);
      const horizontal = verrou === 'horizontal' && (courantes.current.axis ?? 'horizontal') === 'horizontal';
      if (horizontal && e.cancelable) e.preventDefault();
    };
    const finir = (e: globalThis.TouchEvent) => {
      const doigt = e.changedTouches[0];
      const { axis = 'horizontal', onSwipeLeft, onSwipeRight, onSwipeUp, onSwipeDown } = courantes.current;
      if (depart && doigt && verrou === axis) {
        const distance = axis === 'horizontal' ? doigt.clientX - depart.x : doigt.clientY - depart.y;
        if (estSwipe(distance, e.timeStamp - depart.instant, courantes.current)) {
          if (axis === 'horizontal') (distance > 0 ? onSwipeRight : onSwipeLeft)?.();
          else (distance > 0 ? onSwipeDown : onSwipeUp)?.();
        }
      }
      depart = verrou = undefined;
    };

    element.addEventListener('touchstart', commencer, { passive: true });
    element.addEventListener('touchmove', bouger, { passive: false });
    element.addEventListener('touchend', finir, { passive: true });
    element.addEventListener('touchcancel', finir, { passive: true });
    return () => {
      element.removeEventListener('touchstart', commencer);
      element.removeEventListener('touchmove', bouger);
      element.removeEventListener('touchend', finir);
      element.removeEventListener('touchcancel', finir);
    };
  }, [cible, courantes]);
}

// --- Long press ---

export interface OptionsLongPress {
  delay?: number;
  movementThreshold?: number;
}

/** The four touch handlers to spread on an element. The element's own tap is unaffected. */
export function useLongPress(callback: () => void, { delay = 500, movementThreshold = 8 }: OptionsLongPress = {}) {
  const dernier = useDernier(callback);
  const appui = useRef<{ x: number; y: number; minuterie: ReturnType<typeof setTimeout> } | undefined>(undefined);
  const annuler = useCallback(() => {
    clearTimeout(appui.current?.minuterie);
    appui.current = undefined;
  }, []);
  useEffect(() => annuler, [annuler]);

  return {
    onTouchStart(e: TouchEvent) {
      annuler();
      const doigt = e.touches[0];
      if (!doigt) return;
      const minuterie = setTimeout(() => {
        appui.current = undefined;
        vibrer(40);
        dernier.current();
      }, delay);
      appui.current = { x: doigt.clientX, y: doigt.clientY, minuterie };
    },
    onTouchMove(e: TouchEvent) {
      const doigt = e.touches[0];
      if (!appui.current || !doigt) return;
      const dx = Math.abs(doigt.clientX - appui.current.x);
      const dy = Math.abs(doigt.clientY - appui.current.y);
      if (dx > movementThreshold || dy > movementThreshold) annuler();
    },
    onTouchEnd: annuler,
    onTouchCancel: annuler,
  };
}

// --- Pull to refresh ---

export interface EtatTirer {
  /** How far the content is pulled down, in px. */
  pullDistance: number;
  isPulling: boolean;
  isRefreshing: boolean;
}

/** From this distance on, letting go refreshes. */
export const SEUIL_TIRER_PX = 80;
const TIRER_MAX_PX = 150;
const REPOS: EtatTirer = { pullDistance: 0, isPulling: false, isRefreshing: false };

/** The content follows the finger up to the threshold, then at half its speed. */
export function distanceTiree(dy: number): number {
  if (dy <= SEUIL_TIRER_PX) return Math.max(dy, 0);
  return Math.min(SEUIL_TIRER_PX + 0.5 * (dy - SEUIL_TIRER_PX), TIRER_MAX_PX);
}

export function usePullToRefresh(cible: RefObject<HTMLElement | null>, onRefresh: () => unknown): EtatTirer {
  const [etat, setEtat] = useState(REPOS);
  const rafraichir = useDernier(onRefresh);
  useEffect(() => {
    const element = cible.current;
    if (!element) return;
    let departY = 0;
    let distance = 0;
    let enCours = false;
    let present = true;

    const commencer = (e: globalThis.TouchEvent) => {
      const doigt = e.touches[0];
      if (enCours || !doigt || element.scrollTop > 0) return;
      departY = doigt.clientY;
      distance = 0;
      // A move listener that may stop scrolling slows every scroll down: it lives only for a touch at the top.
      element.addEventListener('touchmove', bouger, { passive: false });
    };
    const bouger = (e: globalThis.TouchEvent) => {
      const doigt = e.touches[0];
      if (!doigt) return;
      const dy = doigt.clientY - departY;
      if (dy <= 0) {
        if (distance > 0) setEtat(REPOS);
        distance = 0;
        return;
      }
      if (e.cancelable) e.preventDefault();
      distance = distanceTiree(dy);
      setEtat({ pullDistance: distance, isPulling: true, isRefreshing: false });
    };
    const finir = async () => {
      element.removeEventListener('touchmove', bouger);
      const tire = distance;
      distance = 0;
      if (enCours) return;
      if (tire >= SEUIL_TIRER_PX) {
        enCours = true;
        setEtat({ pullDistance: SEUIL_TIRER_PX, isPulling: false, isRefreshing: true });
        try {
          await rafraichir.current();
        } catch {
          // The page shows the failure of its own read; here the pull only ends.
        }
        enCours = false;
      }
      if (present) setEtat(REPOS);
    };
    const lacher = () => void finir();

    element.addEventListener('touchstart', commencer, { passive: true });
    element.addEventListener('touchend', lacher, { passive: true });
    element.addEventListener('touchcancel', lacher, { passive: true });
    return () => {
      present = false;
      element.removeEventListener('touchstart', commencer);
      element.removeEventListener('touchmove', bouger);
      element.removeEventListener('touchend', lacher);
      element.removeEventListener('touchcancel', lacher);
    };
  }, [cible, rafraichir]);
  return etat;
}
