import { type ReactNode, useEffect, useRef, useState } from 'react';
import { surApproche } from './approche';

/** About what a small screen shows: these rows answer a press, the next ones follow in later frames. */
const PORTION_PX = 640;
/** How far ahead of the finger the next portion is drawn. */
const AVANCE_PX = 800;

interface ListeLongueProps<T> {
  elements: readonly T[];
  /** Usual height of one row, for what is not drawn yet: the page keeps its length and its scroll position. */
  hauteurPx: number;
  /** Draws one row, its `key` included. */
  children: (element: T, rang: number) => ReactNode;
}

/** A list of any length that costs what is seen of it: rows are drawn as the finger comes near them. */
export function ListeLongue<T>({ elements, hauteurPx, children }: ListeLongueProps<T>) {
  const portion = Math.ceil(PORTION_PX / hauteurPx);
  const [dessines, setDessines] = useState(portion);
  const reste = useRef<HTMLDivElement>(null);
  const manquants = elements.length - dessines;
  // A search has shortened the list: when it is erased, the answer must be as quick as the first time.
  if (manquants < 0 && dessines > portion) setDessines(Math.max(elements.length, portion));

  // biome-ignore lint/correctness/useExhaustiveDependencies: after each portion the rest is looked at anew
  useEffect(() => {
    if (!reste.current) return;
    return surApproche(reste.current, AVANCE_PX, () => setDessines((avant) => avant + portion));
  }, [manquants]);

  return (
    <>
      {elements.slice(0, dessines).map(children)}
      {manquants > 0 && <div ref={reste} style={{ height: manquants * hauteurPx }} />}
    </>
  );
}
