import { type ReactNode, useDeferredValue, useLayoutEffect, useRef, useState } from 'react';

/** What a small screen shows: these rows answer a press, those around them follow in a later frame. */
const SCREEN_PX = 640;
/** How far around the screen rows are drawn, for the finger that scrolls to them. */
const AROUND_PX = 800;

const NOTHING = {};

interface LongListProps<T> {
  items: readonly T[];
  /** What chose these items, such as a search. With another one the list begins anew: at its top, or at its `place`. */
  of?: string;
  /** Usual height of one row, for those that are not drawn. */
  heightPx: number;
  /** Where the list opens; it is told where it stands from then on. */
  place?: ListPlace;
  /** Draws one row as one element, its `key` included. */
  children: (element: T, index: number) => ReactNode;
}

/** Where a list stands, kept by a page that comes back to it. In rows: 12.5 is the middle of the thirteenth. */
export interface ListPlace {
  read(): number;
  write(place: number): void;
}

/**
 * A list of any length that costs what is seen of it: only the rows around the screen are there. While others come and
 * go above, the browser holds those on the screen in their place.
 *
 * A row that has to stay while the others scroll away, such as a sticky heading, does not belong in it.
 */
export function LongList<T>({ items, of, heightPx, place, children }: LongListProps<T>) {
  const screen = Math.ceil(SCREEN_PX / heightPx);
  const around = useDeferredValue<unknown>(of, NOTHING) === of ? Math.ceil(AROUND_PX / heightPx) : 0;
  const opensAt = () => even(place?.read() ?? 0);
  const [inSight, setInSight] = useState(opensAt);
  const [begun, setBegun] = useState(of);
  if (begun !== of) {
    setBegun(of);
    setInSight(opensAt);
  }
  const length = screen + 2 * around;
  const from = Math.max(Math.min(inSight - around, items.length - length), 0);
  const drawn = items.slice(from, from + length);
  const missing = items.length - from - drawn.length;
  const end = useRef<HTMLDivElement>(null);

  // In the same breath as the rows: the list is not seen to jump.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a list that begins goes to its place
  useLayoutEffect(() => {
    if (!place && of === undefined) return;
    const opening = place?.read() ?? 0;
    const scroller = scrollerOf(end.current!);
    if (opening === 0) scroller.scrollTop = 0;
    else {
      const tops = topsOf(scroller, end.current!, drawn.length);
      const row = Math.min(Math.floor(opening) - from, drawn.length - 1);
      scroller.scrollTop += tops[row]! + (opening % 1) * (tops[row + 1]! - tops[row]!);
    }
  }, [of]);

  // With the rows themselves: the browser scrolls when rows above change, and that must not be measured by the old ones.
  useLayoutEffect(() => {
    const scroller = scrollerOf(end.current!);
    const follow = () => {
      const now = Math.max(from + rowAtEdge(topsOf(scroller, end.current!, drawn.length), heightPx), 0);
      place?.write(now);
      setInSight(even(now));
    };
    scroller.addEventListener('scroll', follow, { passive: true });
    return () => scroller.removeEventListener('scroll', follow);
  }, [from, drawn.length, heightPx, place]);

  return (
    <>
      {from > 0 && <div style={{ height: from * heightPx }} />}
      {drawn.map((element, index) => children(element, from + index))}
      <div ref={end} style={{ height: missing * heightPx }} />
    </>
  );
}

/** Every second row: a list that scrolls is drawn anew half as often. */
const even = (row: number): number => 2 * Math.floor(row / 2);

const scrollerOf = (end: Element): Element => end.closest('.scroll, .sheet__body')!;

/** How far below the upper edge of what is seen each row before this end of the list begins, and the end itself. */
function topsOf(scroller: Element, end: Element, rows: number): number[] {
  const edge = scroller.getBoundingClientRect().top;
  const tops = [end.getBoundingClientRect().top - edge];
  for (let row = end; tops.length <= rows; tops.unshift(row.getBoundingClientRect().top - edge)) {
    row = row.previousElementSibling!;
  }
  return tops;
}

/** The row that stands at the edge, counted from the first drawn one. Those not drawn have their usual height. */
function rowAtEdge(tops: readonly number[], heightPx: number): number {
  const below = tops.findIndex((top) => top > 0);
  const row = (below < 0 ? tops.length : Math.max(below, 1)) - 1;
  const height = below > 0 ? tops[below]! - tops[row]! : heightPx;
  return row - tops[row]! / height;
}
