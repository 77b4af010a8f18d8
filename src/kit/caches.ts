/**
 * What pages keep in memory for the next page that shows it. Every such cache stands in this one register and says
 * what empties it; a reload of the application empties them all.
 */

/** `finDeSession`: the next user must not see it. `isOther`: it may outlive the user, but not the business. */
export type ClearedWhen = 'finDeSession' | 'autreServeur';

export interface PageCache<T> {
  /** What was kept, or undefined. */
  read(): T | undefined;
  write(value: T): void;
  /** Keeps the answer of a read, and passes it on. An answer that arrives after the cache was emptied is not kept. */
  keep(reading: Promise<T>): Promise<T>;
  clear(): void;
}

const registry = new Map<string, { clearedWhen: ClearedWhen; clear: () => void }>();

export function pageCache<T>(name: string, clearedWhen: ClearedWhen): PageCache<T> {
  let content: T | undefined;
  let generation = 0;
  const cache: PageCache<T> = {
    read: () => content,
    write(value) {
      content = value;
    },
    async keep(reading) {
      const start = generation;
      const value = await reading;
      if (start === generation) content = value;
      return value;
    },
    clear() {
      content = undefined;
      generation++;
    },
  };
  registry.set(name, { clearedWhen, clear: cache.clear });
  return cache;
}

/** The end of a session empties the caches of the user; another server computer empties them all. */
export function clearCaches(event: ClearedWhen): void {
  for (const { clearedWhen, clear } of registry.values()) {
    if (event === 'autreServeur' || clearedWhen === event) clear();
  }
}

/** Starts the application again on its first page, with every cache empty: after a change of warehouse or of server. */
export function restartApplication(): void {
  window.location.hash = '#/';
  window.location.reload();
}
