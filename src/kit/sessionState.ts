/** Small values of a page (tab, filters, search) that survive a reload, but not a new start of the application. */
import { useCallback, useEffect, useRef, useState } from 'react';
import { platform } from '../link/platform';
import { safely } from '../link/safely';

const stateKey = (key: string) => `mobile.state.${key}`;
const searchKey = (key: string) => `mobile.search.${key}`;

/** Like `useState`, kept under the page's key. Null removes what was kept. */
export function useSessionState<T>(key: string, initial: T): [T, (next: T | ((current: T) => T)) => void] {
  const [value, setValue] = useState(() => readSessionState(key, initial));
  const latest = useRef(value);
  const change = useCallback(
    (next: T | ((current: T) => T)) => {
      latest.current = typeof next === 'function' ? (next as (current: T) => T)(latest.current) : next;
      // Written at once: the page may go away with this very change.
      writeSessionState(key, latest.current);
      setValue(latest.current);
    },
    [key],
  );
  return [value, change];
}

/** The same for a search text; an empty text is not kept. */
export function useSearchState(key: string, initial = ''): [string, (text: string) => void] {
  const [text, setText] = useState(() => read(searchKey(key)) ?? initial);
  useEffect(() => write(searchKey(key), text || null), [key, text]);
  return [text, setText];
}

function readSessionState<T>(key: string, initial: T): T {
  const text = read(stateKey(key));
  if (text === null) return initial;
  try {
    return JSON.parse(text);
  } catch {
    // A text is kept as it stands, without quotes.
    return text as T;
  }
}

function writeSessionState(key: string, value: unknown): void {
  if (value === null || value === undefined) write(stateKey(key), null);
  else write(stateKey(key), typeof value === 'string' ? value : JSON.stringify(value));
}

/** Session storage that is missing, full or refused never stops a page. */
const read = (key: string): string | null => safely(() => platform.session.read(key)) ?? null;

const write = (key: string, text: string | null): void =>
  safely(() => (text === null ? platform.session.remove(key) : platform.session.write(key, text)));
