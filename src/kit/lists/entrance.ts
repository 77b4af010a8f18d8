/** The cards of a page enter one after another when it opens; those that a search or the finger brings are simply there. */
import { type RefObject, useEffect, useRef, useState } from 'react';

const ENTER_AFTER_MS = 25;

/** For the list: whether its page has just opened. */
export function useOpening(): RefObject<boolean> {
  const isOpening = useRef(true);
  useEffect(() => {
    isOpening.current = false;
  }, []);
  return isOpening;
}

/** For a card: its `animationDelay`, by its place in the list. */
export function useEntrance(isOpening: RefObject<boolean>, index: number): number | undefined {
  const [delay] = useState(() => (isOpening.current ? index * ENTER_AFTER_MS : undefined));
  return delay;
}
