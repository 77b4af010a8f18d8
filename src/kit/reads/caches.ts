/**
 * What pages keep in memory for the next page that shows it. Every such cache stands in this one register and says
 * what empties it; a reload of the application empties them all.
 */

/** `sessionEnd`: the next user must not see it. `otherServer`: it may outlive the user, but not the business. */
export type ClearedWhen = 'sessionEnd' | 'otherServer';

export interface PageCache<T> {
  /** What was kept, or undefined. */
  read(): T | undefined;
  write(value: T): void;
  /** Keeps the answer of a read that starts now, and passes it on. What was kept or emptied later stays as it is. */
  keep(reading: Promise<T>): Promise<T>;
  clear(): void;
}

const registry = new Map<string, { clearedWhen: ClearedWhen; clear: () => void }>();

export function pageCache<T>(name: string, clearedWhen: ClearedWhen): PageCache<T> {
  let content: T | undefined;
  /** Reads and changes are numbered as they start; the content belongs to one of them. */
  let latest = 0;
  let shown = 0;
  const change = (number: number, value: T | undefined) => {
    if (number < shown) return;
    content = value;
    shown = number;
  };
  const cache: PageCache<T> = {
    read: () => content,
    write: (value) => change(++latest, value),
    async keep(reading) {
      const number = ++latest;
      const value = await reading;
      change(number, value);
      return value;
    },
    clear: () => change(++latest, undefined),
  };
  registry.set(name, { clearedWhen, clear: cache.clear });
  return cache;
}

/** The end of a session empties the caches of the user; another server computer empties them all. */
export function clearCaches(event: ClearedWhen): void {
  for (const { clearedWhen, clear } of registry.values()) {
    if (event === 'otherServer' || clearedWhen === event) clear();
  }
}

/** Starts the application again on its first page, with every cache empty: after a change of user, warehouse or server. */
export function restartApplication(): void {
  window.location.hash = '#/';
  window.location.reload();
}
