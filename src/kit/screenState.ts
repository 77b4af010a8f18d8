import { useSyncExternalStore } from 'react';
import type { Stop } from '../link/platform';

/** What a screen shows, kept beside it: its commands run, and are tested, without drawing anything. */
export interface ScreenState<E> {
  read(): E;
  change(changes: Partial<E>): void;
  subscribe(action: () => void): Stop;
}

export function createScreenState<E extends object>(start: E): ScreenState<E> {
  let state = start;
  const subscribers = new Set<() => void>();
  return {
    read: () => state,
    change(changes) {
      state = { ...state, ...changes };
      for (const action of [...subscribers]) action();
    },
    subscribe(action) {
      subscribers.add(action);
      return () => void subscribers.delete(action);
    },
  };
}

export const useScreenState = <E>({ subscribe, read }: Pick<ScreenState<E>, 'subscribe' | 'read'>): E =>
  useSyncExternalStore(subscribe, read);
