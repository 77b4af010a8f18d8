import { refuse } from './refusal';

export interface Row {
  readonly id: string;
  readonly deletedAt?: string | null;
}

/** A row as the phone may send it: any fields beside the id. */
export type AnyRow = Row & { readonly [field: string]: unknown };

export interface Query {
  where?: Record<string, unknown>;
  /** A field; "-date" gives the newest first. */
  orderBy?: string;
  limit?: number;
  offset?: number;
}

/**
 * One collection, in memory. Rows are frozen: a change puts a new row in the old one's place, so that an answer
 * already given, and the undoing of a refused operation, keep what they had.
 */
export class Table<T extends Row = AnyRow> {
  readonly #stored = new Map<string, T>();
  #late: (() => Iterable<T>) | undefined;

  constructor(
    readonly name: string,
    private readonly journal: Journal,
  ) {}

  /** Rows that are made when the collection is first asked for something. */
  insertLater(make: () => Iterable<T>): void {
    this.#late = make;
  }

  get #rows(): Map<string, T> {
    const make = this.#late;
    this.#late = undefined;
    for (const row of make?.() ?? []) this.#stored.set(row.id, Object.freeze(row));
    return this.#stored;
  }

  get(id: string): T | undefined {
    return this.#rows.get(id);
  }

  /** The row, or the refusal that the phone reads as "there is none". */
  find(id: string, refusal = 'Not found'): T {
    return this.get(id) ?? refuse(404, refusal);
  }

  rows({ includeDeleted = false } = {}): T[] {
    const all = [...this.#rows.values()];
    return includeDeleted ? all : all.filter(isLive);
  }

  query({ where = {}, orderBy, limit, offset = 0 }: Query = {}): T[] {
    const found = this.rows().filter(condition(where));
    if (orderBy) found.sort(order(orderBy));
    return found.slice(offset, limit === undefined ? undefined : offset + limit);
  }

  count(where: Record<string, unknown> = {}): number {
    return this.rows().filter(condition(where)).length;
  }

  insert(row: T): T {
    if (!row.id) refuse(400, 'id required');
    // The phone recognises a repeated send by exactly this text.
    if (this.#rows.has(row.id)) refuse(409, `UNIQUE constraint failed: ${this.name}.id`);
    return this.#put({ ...row, deletedAt: row.deletedAt ?? null });
  }

  /** Fields left out stay as they are. */
  update(id: string, changes: Partial<T>): T {
    return this.#put({ ...this.find(id), ...changes, id });
  }

  remove(id: string): void {
    const row = this.find(id);
    this.#rows.delete(id);
    this.journal.note(() => this.#rows.set(id, row));
  }

  #put(row: T): T {
    const before = this.#rows.get(row.id);
    this.#rows.set(row.id, Object.freeze(row));
    this.journal.note(() => (before ? this.#rows.set(row.id, before) : this.#rows.delete(row.id)));
    return row;
  }
}

/** Makes an operation happen wholly or not at all. */
export class Journal {
  #undo: (() => void)[] | undefined;

  note(undo: () => void): void {
    this.#undo?.push(undo);
  }

  attempt<T>(run: () => T): T {
    this.#undo = [];
    try {
      return run();
    } catch (error) {
      for (const undo of this.#undo.reverse()) undo();
      throw error;
    } finally {
      this.#undo = undefined;
    }
  }
}

const isLive = (row: Row) => !row.deletedAt;

type Test = (value: unknown) => boolean;

/** `where`: a field equals a value, or meets {`$lte`, `$gte`, `$lt`, `$ne`, `$like`}. */
function condition(where: Record<string, unknown>): (row: Row) => boolean {
  const tests = Object.entries(where).flatMap(([field, wanted]) =>
    isPlainObject(wanted)
      ? Object.entries(wanted).map(([name, limit]) => ({ field, test: operator(name, limit) }))
      : [{ field, test: equals(wanted) }],
  );
  return (row) => tests.every(({ field, test }) => test(plain((row as AnyRow)[field])));
}

function operator(name: string, limit: unknown): Test {
  const wanted = plain(limit);
  switch (name) {
    case '$lte':
      return (value) => value !== null && compare(value, wanted) <= 0;
    case '$gte':
      return (value) => value !== null && compare(value, wanted) >= 0;
    case '$lt':
      return (value) => value !== null && compare(value, wanted) < 0;
    case '$ne': {
      const same = equals(limit);
      return (value) => !same(value);
    }
    case '$like': {
      const parts = String(wanted).split('%');
      const pattern = new RegExp(`^${parts.map(escapeRegExp).join('[^]*')}$`, 'i');
      return (value) => value !== null && pattern.test(String(value));
    }
    default:
      return refuse(400, `Unknown operator: ${name}`);
  }
}

/** Ids are compared as texts, whatever form the phone holds them in. */
function equals(wanted: unknown): Test {
  const expected = plain(wanted);
  return expected === null
    ? (value) => value === null
    : (value) => value !== null && String(value) === String(expected);
}

/** Flags count as 1 and 0, lists as their JSON text: stored rows hold both forms. */
function plain(value: unknown): string | number | null {
  if (value === undefined || value === null) return null;
  if (typeof value === 'boolean') return Number(value);
  return typeof value === 'number' || typeof value === 'string' ? value : JSON.stringify(value);
}

function order(by: string): (a: Row, b: Row) => number {
  const direction = by.startsWith('-') ? -1 : 1;
  const field = by.replace(/^-/, '');
  return (a, b) => direction * compare(plain((a as AnyRow)[field]), plain((b as AnyRow)[field]));
}

function compare(a: unknown, b: unknown): number {
  if (a === b) return 0;
  if (a === null || b === null) return a === null ? -1 : 1;
  if (typeof a === 'number' && typeof b === 'number') return a - b;
  return String(a) < String(b) ? -1 : 1;
}

const escapeRegExp = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
