import type { Platform } from '../../src/link/platform';

/** What becomes of one operation. One that takes for ever hangs. */
export interface Fate {
  ms?: number;
  fails?: boolean;
}

/** As much of the web view's database as the phone uses: one store, whose operations the test delays, fails or hangs. */
export function createDatabase(after: Platform['after']) {
  const records = new Map<string, unknown>();
  const storeNames = new Set<string>();
  const underWay = new Set<() => void>();
  let life = 0;

  const answer = (operation: 'open' | 'read' | 'write', end: (fails: boolean) => void, land?: () => void) => {
    const { ms = 0, fails = false } = database.fate(operation);
    const born = life;
    if (land && !fails) underWay.add(land);
    const finish = () => {
      if (born !== life) return;
      if (land && underWay.delete(land)) land();
      end(fails);
    };
    if (ms > 0) after(ms, finish);
    else queueMicrotask(finish);
  };

  const openTransaction = (openedIn: number) => {
    // An application that was ended changes nothing any more, whatever its code still does in a test.
    if (openedIn !== life) throw new Error('The application has ended');
    const transaction = {
      error: null as Error | null,
      oncomplete: null,
      onabort: null,
      objectStore: () => ({
        get(key: string) {
          const request = { result: undefined as unknown, error: null as Error | null, onsuccess: null, onerror: null };
          answer('read', (fails) => {
            if (fails) request.error = new Error('The database cannot be read');
            else request.result = structuredClone(records.get(key));
            call(fails ? request.onerror : request.onsuccess);
          });
          return request;
        },
        put(value: unknown, key: string) {
          const copy = structuredClone(value);
          const land = () => {
            records.set(key, copy);
            database.writes++;
          };
          const end = (fails: boolean) => {
            if (fails) transaction.error = new Error('The database cannot be written');
            call(fails ? transaction.onabort : transaction.oncomplete);
          };
          answer('write', end, land);
        },
      }),
    };
    return transaction;
  };

  const open = () => {
    const openedIn = life;
    const request = {
      error: null as Error | null,
      onupgradeneeded: null,
      onsuccess: null,
      onerror: null,
      result: {
        objectStoreNames: { contains: (name: string) => storeNames.has(name) },
        createObjectStore: (name: string) => void storeNames.add(name),
        transaction: () => openTransaction(openedIn),
      },
    };
    answer('open', (fails) => {
      if (fails) request.error = new Error('The database cannot be opened');
      else if (storeNames.size === 0) call(request.onupgradeneeded);
      call(fails ? request.onerror : request.onsuccess);
    });
    return request;
  };

  const database = {
    records,
    /** How many writes have landed. */
    writes: 0,
    /** Asked before each operation. Without it, all succeed at once. */
    fate: (_operation: 'open' | 'read' | 'write'): Fate => ({}),
    /** The application ends. Nothing answers it any more, and what it was writing lands or is lost. */
    kill(landing: boolean) {
      life++;
      if (landing) for (const land of underWay) land();
      underWay.clear();
    },
    factory: { open } as unknown as IDBFactory,
  };
  return database;
}

const call = (listener: (() => void) | null) => listener?.();
