import { type RefCallback, type TouchEvent, useCallback, useRef, useState } from 'react';
import { gestureAxis, useLongPress, useSwipe, vibrate } from '../kit/gestures';
import { BACK_EDGE_PX } from '../shell/ShellGestures';

/** A card that is pulled aside: to the right for one action, to the left for the other. */

export interface CardCommands {
  /** Without one, the card cannot be pulled to its side. */
  onRight?: () => void;
  onLeft?: () => void;
  onLongPress: () => void;
}

/** The distance in px from which on letting go acts. */
const ACTS_FROM_PX = 72;
/** Up to here the card follows the finger, then more slowly. */
const FREE_PX = 120;
const SLOWER = 0.35;

/** How far the card stands aside when the finger has moved by `dx`. */
export function cardOffset(dx: number, { onRight, onLeft }: Pick<CardCommands, 'onRight' | 'onLeft'>): number {
  if (!(dx > 0 ? onRight : onLeft)) return 0;
  const distance = Math.abs(dx);
  return Math.sign(dx) * (Math.min(distance, FREE_PX) + SLOWER * Math.max(distance - FREE_PX, 0));
}

/** What is seen under the card. */
export interface Uncovered {
  side: 'left' | 'right';
  /** Letting go acts. */
  acts: boolean;
}

/** A click on a card that stands further aside was not meant for it. */
const STANDS_STILL_PX = 6;

/** `touch`: for the moving part; it fills an element of its own. `isTap`: whether a click on it is one. */
export function useCardSwipe({ onRight, onLeft, onLongPress }: CardCommands) {
  const [uncovered, setUncovered] = useState<Uncovered>();
  const card = useRef<HTMLElement>(null);
  const start = useRef({ x: 0, y: 0 });
  const axis = useRef<ReturnType<typeof gestureAxis> | 'none'>(undefined);
  const offset = useRef(0);
  /** One gesture acts once, and what it leaves behind is no tap. */
  const hasActed = useRef(false);

  const act = (command: (() => void) | undefined) => {
    if (!command || hasActed.current || axis.current !== 'horizontal') return;
    hasActed.current = true;
    vibrate(20);
    command();
  };
  // A card is moved without being drawn again.
  const place = (to: number) => {
    offset.current = to;
    const { style } = card.current!;
    style.transition = to === 0 ? '' : 'none';
    style.transform = to === 0 ? '' : `translateX(${to}px)`;
  };

  const longPress = useLongPress(
    () => {
      hasActed.current = true;
      onLongPress();
    },
    { movementThreshold: 10 },
  );
  // It hears the end of a touch after the card.
  const flick = useSwipe({ threshold: ACTS_FROM_PX, onSwipeRight: () => act(onRight), onSwipeLeft: () => act(onLeft) });
  const end = () => {
    longPress.onTouchEnd();
    if (Math.abs(offset.current) >= ACTS_FROM_PX) act(offset.current > 0 ? onRight : onLeft);
    if (offset.current !== 0) place(0);
  };

  const ref: RefCallback<HTMLElement> = useCallback(
    (element) => {
      card.current = element;
      return flick(element);
    },
    [flick],
  );
  return {
    uncovered,
    touch: {
      ref,
      onTouchStart(event: TouchEvent) {
        longPress.onTouchStart(event);
        const { clientX, clientY } = event.touches[0]!;
        start.current = { x: clientX, y: clientY };
        axis.current = clientX > BACK_EDGE_PX ? undefined : 'none';
        hasActed.current = false;
      },
      onTouchMove(event: TouchEvent) {
        longPress.onTouchMove(event);
        const { clientX, clientY } = event.touches[0]!;
        const dx = clientX - start.current.x;
        axis.current ??= gestureAxis(dx, clientY - start.current.y);
        if (axis.current !== 'horizontal' || hasActed.current) return;
        place(cardOffset(dx, { onRight, onLeft }));
        const now = uncoveredBy(offset.current);
        if (now?.side !== uncovered?.side || now?.acts !== uncovered?.acts) setUncovered(now);
      },
      onTouchEnd: end,
      onTouchCancel: end,
      // Until the card is back, it does not cover all of it.
      onTransitionEnd: () => offset.current === 0 && setUncovered(undefined),
    },
    isTap(): boolean {
      const wasSwipe = hasActed.current;
      hasActed.current = false;
      const { left } = card.current!.getBoundingClientRect();
      const aside = left - card.current!.parentElement!.getBoundingClientRect().left;
      return !wasSwipe && Math.abs(aside) <= STANDS_STILL_PX;
    },
  };
}

const uncoveredBy = (offset: number): Uncovered | undefined =>
  offset === 0 ? undefined : { side: offset > 0 ? 'left' : 'right', acts: Math.abs(offset) >= ACTS_FROM_PX };
