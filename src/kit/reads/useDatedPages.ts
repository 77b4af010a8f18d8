import { useCallback, useEffect, useState } from 'react';
import { useLatest } from '../useLatest';
import { derniereLecture } from './derniereLecture';
import { type DatedRow, lirePageParDate } from './pagesParDate';

export interface DatedPagesOptions<T> {
  /** Names the list. Another name starts anew; an empty one reads nothing. */
  of: string;
  table: string;
  /** Another filter reads the first page again; the rows stay until its answer. */
  where: Record<string, unknown>;
  size: number;
  /** Of the further pages; the first one's when it is left out. */
  nextSize?: number;
  /** While it is hidden, nothing is read by itself. */
  isShown?: boolean;
  /** Makes of each row as it came what the page shows. */
  take?: (row: T) => T;
}

type Page = 'first' | 'next';

interface State<T> {
  /** All that was read so far, newest first. */
  rows: readonly T[];
  wasRead: boolean;
  /** There are no older ones. */
  isEnd: boolean;
  /** The page that is being read, or is about to be. */
  reading?: Page;
  failure?: { cause: unknown; page: Page };
}

interface Stored<T> extends State<T> {
  of: string;
  /** The filter of the last first page that was asked for, as text. */
  asked?: string;
  /** That of the rows: their further pages keep to it. */
  where?: Record<string, unknown>;
}

export interface DatedPages<T> extends State<T> {
  readFirst: () => Promise<void>;
  readNext: () => Promise<void>;
  /** Reads the page again that could not be read. */
  retry: () => Promise<void>;
  /** The list starts again from its first page when it is next shown. */
  forget: () => void;
}

/** A long list, newest first, read page by page. Only the answer of the latest read counts. */
export function useDatedPages<T extends DatedRow>(options: DatedPagesOptions<T>): DatedPages<T> {
  const { of, where, isShown = true } = options;
  const [stored, setStored] = useState<Stored<T>>(() => unread(of));
  const state = stored.of === of ? stored : unread<T>(of);
  const [latest] = useState(derniereLecture);
  const current = useLatest({ options, state });

  const read = useCallback(
    async (page: Page) => {
      const { options, state } = current.current;
      const { of, table, size, nextSize = size, take = (row: T) => row } = options;
      if (!of) return;
      const isFirst = page === 'first';
      const where = (!isFirst && state.where) || options.where;
      const deja = isFirst ? [] : state.rows;
      const number = latest.demarrer();
      const change = (changes: Partial<Stored<T>>) => {
        if (!latest.estLaDerniere(number)) return;
        setStored((before) => ({ ...(before.of === of ? before : unread<T>(of)), ...changes }));
      };
      change({ reading: page, failure: undefined, ...(isFirst && { asked: JSON.stringify(where) }) });
      try {
        const { nouveaux, fin } = await lirePageParDate<T>({ table, where, deja, taille: isFirst ? size : nextSize });
        change({ rows: [...deja, ...nouveaux.map(take)], isEnd: fin, wasRead: true, where, reading: undefined });
      } catch (cause) {
        change({ failure: { cause, page }, reading: undefined });
      }
    },
    [current, latest],
  );

  const isDue = of !== '' && isShown && state.asked !== JSON.stringify(where);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a filter that changes while a page is read is due as well
  useEffect(() => {
    if (isDue) void read('first');
  }, [isDue, of, JSON.stringify(where), read]);

  const { rows, wasRead, isEnd, reading, failure } = state;
  return {
    rows,
    wasRead,
    isEnd,
    failure,
    reading: isDue ? 'first' : reading,
    readFirst: useCallback(() => read('first'), [read]),
    readNext: useCallback(() => read('next'), [read]),
    retry: () => read(failure?.page ?? 'first'),
    forget: useCallback(() => {
      latest.demarrer();
      setStored(({ of }) => unread(of));
    }, [latest]),
  };
}

const unread = <T>(of: string): Stored<T> => ({ of, rows: [], wasRead: false, isEnd: false });

const AUTOMATIC_PAGES_MAX = 5;

/**
 * Reads some further pages without a tap, where what the page shows of the rows `isTooLittle`. Another `of` begins their
 * count anew, as does the function that it gives.
 */
export function useAutomaticPages(
  of: string,
  { rows, isEnd, reading, failure, readNext }: DatedPages<unknown>,
  isTooLittle: boolean,
): () => void {
  const [read, setRead] = useState({ of, pages: 0 });
  const pages = read.of === of ? read.pages : 0;
  const mayRead = rows.length > 0 && !isEnd && !reading && !failure && pages < AUTOMATIC_PAGES_MAX;
  const readsOn = mayRead && isTooLittle;
  useEffect(() => {
    if (!readsOn) return;
    setRead({ of, pages: pages + 1 });
    void readNext();
  }, [readsOn, of, pages, readNext]);
  return () => setRead({ of, pages: 0 });
}
