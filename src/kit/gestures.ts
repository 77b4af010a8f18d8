import { type RefCallback, type RefObject, type TouchEvent, useCallback, useEffect, useRef, useState } from 'react';
import { platform, type Stop } from '../link/platform';
import { safely } from '../link/safely';
import { useLatest } from './useLatest';

/** A short vibration as feedback; nothing happens on a phone that has none or refuses it. */
export function vibrate(ms = 10): void {
  safely(() => navigator.vibrate?.(ms));
}

/** A write whose end the hand feels: longer when it failed. */
export async function felt<T>(write: Promise<T>): Promise<T> {
  try {
    const outcome = await write;
    vibrate(50);
    return outcome;
  } catch (error) {
    vibrate(80);
    throw error;
  }
}

const RIPPLE_MS = 500;

/** What a click and a touch have in common, from React or from the browser. */
interface TapEvent {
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
export function ripple(event: TapEvent): void {
  const element = event.currentTarget as HTMLElement;
  const box = element.getBoundingClientRect();
  const point = event.touches?.[0] ?? event.changedTouches?.[0] ?? event;
  const size = 1.4 * Math.max(box.width, box.height);
  const wave = document.createElement('span');
  wave.className = 'ripple-effect';
  wave.style.width = wave.style.height = `${size}px`;
  wave.style.left = `${(point.clientX ?? 0) - box.left - size / 2}px`;
  wave.style.top = `${(point.clientY ?? 0) - box.top - size / 2}px`;
  element.appendChild(wave);
  platform.after(RIPPLE_MS, () => wave.remove());
}

/** What nearly every button answers first: the ripple and a vibration. */
export function tapFeedback(event: TapEvent, ms = 10): void {
  ripple(event);
  vibrate(ms);
}

/** The `onClick` of a button: the finger is answered, then `run` runs. `ms`: of the vibration. */
export const onTap = (run: () => unknown, ms?: number) => (event: TapEvent) => {
  tapFeedback(event, ms);
  run();
};

// --- Swipe ---

type Axis = 'horizontal' | 'vertical';

export interface SwipeOptions {
  /** Distance in px that makes a swipe, however slow. */
  threshold?: number;
  /** Speed in px/ms that makes a swipe, however short. */
  velocityThreshold?: number;
  axis?: Axis;
  onSwipeLeft?: () => void;
  onSwipeRight?: () => void;
  onSwipeUp?: () => void;
  onSwipeDown?: () => void;
}

const AXIS_LOCK_PX = 10;

/** The axis of a gesture, once the finger has moved enough to tell. */
export function gestureAxis(dx: number, dy: number): Axis | undefined {
  if (Math.abs(dx) <= AXIS_LOCK_PX && Math.abs(dy) <= AXIS_LOCK_PX) return undefined;
  return Math.abs(dx) > Math.abs(dy) ? 'horizontal' : 'vertical';
}

/** Whether a movement of `distance` px in `durationMs` is a swipe. */
export function isSwipe(
  distance: number,
  durationMs: number,
  { threshold = 80, velocityThreshold = 0.3 } = {},
): boolean {
  const length = Math.abs(distance);
  return length >= threshold || length / Math.max(durationMs, 1) >= velocityThreshold;
}

/** The ref of the element that is swiped. It may appear at any time. */
export function useSwipe(options: SwipeOptions): RefCallback<HTMLElement> {
  const latest = useLatest(options);
  return useCallback((element) => (element ? detectSwipes(element, latest) : undefined), [latest]);
}

function detectSwipes(element: HTMLElement, latest: RefObject<SwipeOptions>): Stop {
  let start = { x: 0, y: 0, instant: 0 };
  let lock: Axis | undefined;

  const begin = (e: globalThis.TouchEvent) => {
    const finger = e.touches[0];
    if (!finger) return;
    start = { x: finger.clientX, y: finger.clientY, instant: e.timeStamp };
    lock = undefined;
    // React hears a touch at the root of the page. Heard at the document, the end comes after the element's own handlers.
    for (const end of ENDS) document.addEventListener(end, finish, { passive: true });
  };
  const move = (e: globalThis.TouchEvent) => {
    const finger = e.touches[0];
    if (!finger) return;
    lock ??= gestureAxis(finger.clientX - start.x, finger.clientY - start.y);
    const horizontal = lock === 'horizontal' && (latest.current.axis ?? 'horizontal') === 'horizontal';
    if (horizontal && e.cancelable) e.preventDefault();
  };
  const finish = (e: globalThis.TouchEvent) => {
    forget();
    const finger = e.changedTouches[0];
    const { axis = 'horizontal', onSwipeLeft, onSwipeRight, onSwipeUp, onSwipeDown } = latest.current;
    // The phone cancels what turns out to be something else, such as its own "back".
    if (!finger || lock !== axis || e.type !== 'touchend') return;
    const distance = axis === 'horizontal' ? finger.clientX - start.x : finger.clientY - start.y;
    if (!isSwipe(distance, e.timeStamp - start.instant, latest.current)) return;
    if (axis === 'horizontal') (distance > 0 ? onSwipeRight : onSwipeLeft)?.();
    else (distance > 0 ? onSwipeDown : onSwipeUp)?.();
  };
  const forget = () => {
    for (const end of ENDS) document.removeEventListener(end, finish);
  };

  element.addEventListener('touchstart', begin, { passive: true });
  element.addEventListener('touchmove', move, { passive: false });
  return () => {
    forget();
    element.removeEventListener('touchstart', begin);
    element.removeEventListener('touchmove', move);
  };
}

const ENDS = ['touchend', 'touchcancel'] as const;

// --- Long press ---

export interface LongPressOptions {
  delay?: number;
  movementThreshold?: number;
}

/** The four touch handlers to spread on an element. The element's own tap is unaffected. */
export function useLongPress(callback: () => void, { delay = 500, movementThreshold = 8 }: LongPressOptions = {}) {
  const latest = useLatest(callback);
  const press = useRef<{ x: number; y: number; stop: Stop } | undefined>(undefined);
  const cancel = useCallback(() => {
    press.current?.stop();
    press.current = undefined;
  }, []);
  useEffect(() => cancel, [cancel]);

  return {
    onTouchStart(e: TouchEvent) {
      cancel();
      const finger = e.touches[0];
      if (!finger) return;
      const stop = platform.after(delay, () => {
        press.current = undefined;
        dropNextClick();
        vibrate(40);
        latest.current();
      });
      press.current = { x: finger.clientX, y: finger.clientY, stop };
    },
    onTouchMove(e: TouchEvent) {
      const finger = e.touches[0];
      if (!press.current || !finger) return;
      const dx = Math.abs(finger.clientX - press.current.x);
      const dy = Math.abs(finger.clientY - press.current.y);
      if (dx > movementThreshold || dy > movementThreshold) cancel();
    },
    onTouchEnd: cancel,
    onTouchCancel: cancel,
  };
}

/**
 * A phone may wait longer than we do until it takes a touch for a long press. It then sends a click when the finger is
 * lifted, and that would press, or close, what the long press has just opened.
 */
function dropNextClick(): void {
  const end = new AbortController();
  const listen = { capture: true, signal: end.signal };
  window.addEventListener('touchstart', () => end.abort(), listen);
  window.addEventListener(
    'click',
    (click) => {
      end.abort();
      click.stopPropagation();
      click.preventDefault();
    },
    listen,
  );
}

// --- Pull to refresh ---

export interface EtatTirer {
  /** How far the content is pulled down, in px. */
  pullDistance: number;
  isPulling: boolean;
  isRefreshing: boolean;
}

/** From this distance on, letting go refreshes. */
export const PULL_THRESHOLD_PX = 80;
const PULL_MAX_PX = 150;
const IDLE: EtatTirer = { pullDistance: 0, isPulling: false, isRefreshing: false };

/** The content follows the finger up to the threshold, then at half its speed. */
export function pulledDistance(dy: number): number {
  if (dy <= PULL_THRESHOLD_PX) return Math.max(dy, 0);
  return Math.min(PULL_THRESHOLD_PX + 0.5 * (dy - PULL_THRESHOLD_PX), PULL_MAX_PX);
}

export function usePullToRefresh(target: RefObject<HTMLElement | null>, onRefresh: () => unknown): EtatTirer {
  const [state, setState] = useState(IDLE);
  const refresh = useLatest(onRefresh);
  useEffect(() => {
    const element = target.current;
    if (!element) return;
    let startY = 0;
    let distance = 0;
    let running = false;
    let present = true;

    const begin = (e: globalThis.TouchEvent) => {
      const finger = e.touches[0];
      if (running || !finger || element.scrollTop > 0) return;
      startY = finger.clientY;
      distance = 0;
      // A move listener that may stop scrolling slows every scroll down: it lives only for a touch at the top.
      element.addEventListener('touchmove', move, { passive: false });
    };
    const move = (e: globalThis.TouchEvent) => {
      const finger = e.touches[0];
      // A card inside the list is being pulled aside.
      if (!finger || e.defaultPrevented) return;
      const dy = finger.clientY - startY;
      if (dy <= 0) {
        if (distance > 0) setState(IDLE);
        distance = 0;
        return;
      }
      if (e.cancelable) e.preventDefault();
      distance = pulledDistance(dy);
      setState({ pullDistance: distance, isPulling: true, isRefreshing: false });
    };
    const finish = async () => {
      element.removeEventListener('touchmove', move);
      const pulled = distance;
      distance = 0;
      if (running) return;
      if (pulled >= PULL_THRESHOLD_PX) {
        running = true;
        setState({ pullDistance: PULL_THRESHOLD_PX, isPulling: false, isRefreshing: true });
        try {
          await refresh.current();
        } catch {
          // The page shows the failure of its own read; here the pull only ends.
        }
        running = false;
      }
      if (present) setState(IDLE);
    };
    const release = () => void finish();

    element.addEventListener('touchstart', begin, { passive: true });
    element.addEventListener('touchend', release, { passive: true });
    element.addEventListener('touchcancel', release, { passive: true });
    return () => {
      present = false;
      element.removeEventListener('touchstart', begin);
      element.removeEventListener('touchmove', move);
      element.removeEventListener('touchend', release);
      element.removeEventListener('touchcancel', release);
    };
  }, [target, refresh]);
  return state;
}
