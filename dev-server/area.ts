/**
 * A business area is a function that registers what it has: collections with their sample rows, and calls.
 * To add one, write its file in `areas/` and put it into the table of `areas.ts`. What it returns are its controls:
 * tests reach them as `business.areas.<name>`.
 *
 *   export function deliveries({ collection, call }: Office) {
 *     const transfers = collection<Transfer>('stock_transfers');
 *     transfers.insert({ id: 'T1', status: 'validated' });
 *
 *     call<{ transferId: string }>('POST /_operations/transfer-receive', ({ body, user }) => {
 *       if (transfers.find(body.transferId).status !== 'validated') refuse(409, 'Ce transfert a déjà été reçu.');
 *       return transfers.update(body.transferId, { status: 'received', receivedBy: user.id });
 *     });
 *   }
 *
 * A collection answers its list, record, query, count and writes by itself. A call changes everything or, when it
 * refuses, nothing; the core repeats its first answer when the phone repeats its key.
 */
import type { AnyRow, Row, Table } from './table';

export interface Office {
  readonly clock: Clock;
  readonly size: Size;
  /** The collection of that name, made on first use: areas share their collections by it. */
  collection<T extends Row = AnyRow>(name: string): Table<T>;
  /** Answers "METHOD /path" (after /api); a last part ":id" stands for any record. Calls go before collections. */
  call<Body = Record<string, unknown>>(key: string, answer: (call: Call<Body>) => unknown): void;
  /** The time as records hold it, `daysAgo` days before now. */
  time(daysAgo?: number): string;
  /** The time now, never the same twice: records that carry it keep their order. */
  stamp(): string;
  /** From 0 to 1, the same row of numbers at every start: for sample data. */
  random(): number;
  /** How far this server computer has come with an ability that it reports to the phones; 0 when it has none. */
  ability(name: string): number;
}

export interface Call<Body = Record<string, unknown>> {
  readonly id: string;
  readonly body: Body;
  readonly query: URLSearchParams;
  readonly user: User;
  readonly route: Route;
}

/** The way on which a request came in. */
export type Route = 'relay' | 'wifi';

/** "large" is for measuring: 3,000 customers and the records that go with them. */
export type Size = 'small' | 'large';

export interface Clock {
  now(): number;
  after(ms: number, run: () => void): () => void;
}

export interface User extends Row {
  readonly username: string;
  readonly fullName: string;
  readonly role: string;
  readonly warehouseIds: readonly string[];
  readonly modules: readonly string[] | null;
  readonly isActive: boolean;
}
