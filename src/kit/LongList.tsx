import { type ReactNode, useEffect, useRef, useState } from 'react';
import { onApproach } from './approach';

/** About what a small screen shows: these rows answer a press, the next ones follow in later frames. */
const PORTION_PX = 640;
/** How far ahead of the finger the next portion is drawn. */
const AHEAD_PX = 800;

interface LongListProps<T> {
  items: readonly T[];
  /** Usual height of one row, for what is not drawn yet: the page keeps its length and its scroll position. */
  heightPx: number;
  /** Draws one row, its `key` included. */
  children: (element: T, index: number) => ReactNode;
}

/**
 * A list that costs what is seen of it: rows are drawn as the finger comes near them, and then stay. Made for some hundred
 * rows, which people scroll through. It is not for thousands that somebody wants to see the end of: on a slow phone the
 * way there takes four seconds for each thousand. Such a list has a search, or is read page by page.
 */
export function LongList<T>({ items, heightPx, children }: LongListProps<T>) {
  const portion = Math.ceil(PORTION_PX / heightPx);
  const [drawn, setDrawn] = useState(portion);
  const rest = useRef<HTMLDivElement>(null);
  const missing = items.length - drawn;
  // A search has shortened the list: when it is erased, the answer must be as quick as the first time.
  if (missing < 0 && drawn > portion) setDrawn(Math.max(items.length, portion));

  // biome-ignore lint/correctness/useExhaustiveDependencies: after each portion the rest is looked at anew
  useEffect(() => {
    if (!rest.current) return;
    return onApproach(rest.current, AHEAD_PX, () => setDrawn((before) => before + portion));
  }, [missing]);

  return (
    <>
      {items.slice(0, drawn).map(children)}
      {missing > 0 && <div ref={rest} style={{ height: missing * heightPx }} />}
    </>
  );
}
