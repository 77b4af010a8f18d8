import { useMemo } from 'react';
import { useLocation } from 'react-router';
import type { ListPlace } from './LongList';

/** By the page's entry in the history. */
const left = new Map<string, { of: string; row: number }>();

/**
 * For the `place` of a page's `LongList`: a step back from one of its cards finds the list where it was. The page opened
 * anew, another tab and another search begin with their first row.
 */
export function useListPlace(of: string): ListPlace {
  const { key } = useLocation();
  return useMemo(
    () => ({
      read() {
        const last = left.get(key);
        return last?.of === of ? last.row : 0;
      },
      write: (row) => void left.set(key, { of, row }),
    }),
    [key, of],
  );
}
