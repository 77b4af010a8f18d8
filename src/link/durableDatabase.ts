import { platform } from './platform';

const DATABASE = 'zuvi-mobile-durable';
const STORE = 'cases';

/** A list text with the number under which local storage received it. */
export interface CopieDurable {
  seq: number;
  json: string;
}

export interface MagasinDurable {
  /** Null when nothing usable is stored. */
  lire(key: string): Promise<CopieDurable | null>;
  /** Done once the copy is on the disk. */
  ecrire(key: string, copy: CopieDurable): Promise<void>;
}

/** The database opens at its first use, and again after it was closed. Null where the web view has none. */
export function ouvrirMagasinDurable(factory = platform.database): MagasinDurable | null {
  if (typeof factory?.open !== 'function') return null;
  let connection: Promise<IDBDatabase> | undefined;

  const connect = () => {
    if (connection) return connection;
    const opening = openDatabase(factory, () => forget(opening));
    opening.catch(() => forget(opening));
    connection = opening;
    return opening;
  };
  const forget = (ended: Promise<IDBDatabase>) => {
    if (connection === ended) connection = undefined;
  };
  const begin = async (mode: IDBTransactionMode) => {
    const opened = connect();
    const database = await opened;
    try {
      return openTransaction(database, mode);
    } catch (error) {
      forget(opened);
      throw error;
    }
  };

  return {
    async lire(key) {
      const transaction = await begin('readonly');
      return new Promise((resolve, reject) => {
        const request: IDBRequest<unknown> = transaction.objectStore(STORE).get(key);
        request.onsuccess = () => resolve(isCopy(request.result) ? request.result : null);
        request.onerror = () => reject(request.error ?? new Error('idb-get'));
        transaction.onabort = () => reject(transaction.error ?? new Error('idb-get-abort'));
      });
    },
    async ecrire(key, { seq, json }) {
      const transaction = await begin('readwrite');
      return new Promise((resolve, reject) => {
        // The request succeeds before the disk has it; the transaction does not.
        transaction.oncomplete = () => resolve();
        transaction.onerror = () => reject(transaction.error ?? new Error('idb-put'));
        transaction.onabort = () => reject(transaction.error ?? new Error('idb-put-abort'));
        transaction.objectStore(STORE).put({ seq, json }, key);
      });
    },
  };
}

function openDatabase(factory: IDBFactory, onEnd: () => void): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = factory.open(DATABASE, 1);
    request.onupgradeneeded = () => {
      const { result } = request;
      if (!result.objectStoreNames.contains(STORE)) result.createObjectStore(STORE);
    };
    request.onerror = () => reject(request.error ?? new Error('idb-open'));
    request.onsuccess = () => {
      const database = request.result;
      database.onclose = onEnd;
      database.onversionchange = () => {
        database.close();
        onEnd();
      };
      resolve(database);
    };
  });
}

function openTransaction(database: IDBDatabase, mode: IDBTransactionMode): IDBTransaction {
  if (mode === 'readonly') return database.transaction(STORE, mode);
  try {
    return database.transaction(STORE, mode, { durability: 'strict' });
  } catch {
    // An older web view knows no such option.
    return database.transaction(STORE, mode);
  }
}

const isCopy = (stored: unknown): stored is CopieDurable => {
  const { seq, json } = (stored ?? {}) as Partial<CopieDurable>;
  return isSequenceNumber(seq) && typeof json === 'string';
};

export const isSequenceNumber = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) > 0;
