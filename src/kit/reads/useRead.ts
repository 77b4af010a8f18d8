import { useCallback, useEffect, useState } from 'react';
import { platform } from '../../link/platform';
import { useLatest } from '../useLatest';
import { derniereLecture } from './derniereLecture';
import { UNREADABLE_ANSWER } from './erreurLecture';

export interface ReadOptions<T> {
  /** Names what is read. Another name starts anew; an empty one reads nothing. */
  of: string;
  /** Shown until the first answer. */
  known?: T;
  read: () => Promise<T>;
  /** Called with the answer that is shown. */
  accept?: (data: T) => void;
  /** Told when a failure brings no message. */
  failure?: string;
}

export interface Read<T> {
  /** The last good answer. It stays while it is read again, and when that fails. */
  data: T | undefined;
  /** Nothing to show yet. */
  loading: boolean;
  /** A read is running, the first one included. */
  reading: boolean;
  /** Why the last read failed, as the user is told. It stays until a read succeeds. */
  error: string | null;
  /** The failure itself, for `isMissing` and for banners: a missing record is no lost link. */
  cause: unknown;
  /** When `data` was read, in ms. */
  readAt: number | null;
  /** Reads again. Gives the answer, or null when that failed. */
  refresh: () => Promise<T | null>;
  /** Shows what was just written there. A read that is running was asked for before that: it starts anew. */
  change: (update: (data: T) => T) => void;
}

/** Reads when the page first shows, then on `refresh`. Only the answer of the latest read counts. */
export function useRead<T>(options: ReadOptions<T>): Read<T> {
  const { of } = options;
  const [stored, setStored] = useState(() => unread(options));
  const [latest] = useState(derniereLecture);
  const current = useLatest(options);

  const refresh = useCallback(async (): Promise<T | null> => {
    const asked = current.current;
    const number = latest.demarrer();
    const change = (changes: Partial<Stored<T>>) => {
      if (!latest.estLaDerniere(number)) return;
      setStored((before) => ({ ...(before.of === asked.of ? before : unread(asked)), ...changes }));
    };
    change({ reading: true });
    try {
      const data = await asked.read();
      if (latest.estLaDerniere(number)) asked.accept?.(data);
      change({ data, loading: false, reading: false, readAt: platform.now(), error: null, cause: undefined });
      return data;
    } catch (cause) {
      const error = (cause as Error | null)?.message || asked.failure || UNREADABLE_ANSWER;
      change({ loading: false, reading: false, error, cause });
      return null;
    }
  }, [current, latest]);

  useEffect(() => {
    if (of) void refresh();
  }, [of, refresh]);

  const { of: _, ...state } = stored.of === of ? stored : unread(options);
  const isReading = useLatest(state.reading);
  const change = useCallback(
    (update: (data: T) => T) => {
      setStored((before) => (before.data === undefined ? before : { ...before, data: update(before.data) }));
      if (isReading.current) void refresh();
    },
    [isReading, refresh],
  );
  return { ...state, refresh, change };
}

type Stored<T> = Omit<Read<T>, 'refresh' | 'change'> & { of: string };

const unread = <T>({ of, known }: ReadOptions<T>): Stored<T> => ({
  of,
  data: known,
  loading: known === undefined,
  reading: of !== '',
  readAt: null,
  error: null,
  cause: undefined,
});
