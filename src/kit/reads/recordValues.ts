/** Fields of server records that arrive in more than one form. */
import { safely } from '../../link/safely';

/** A list, or the JSON text of one, without the nulls of damaged rows; anything else is an empty list. */
export function parseList<T = unknown>(value: unknown): T[] {
  const list = parsed(value);
  if (!Array.isArray(list)) return [];
  return list.includes(null) ? list.filter((entry) => entry !== null) : list;
}

/** False for a damaged one. A field that was never filled is an empty list. */
export const isList = (value: unknown): boolean => value == null || value === '' || Array.isArray(parsed(value));

const parsed = (value: unknown): unknown => (typeof value === 'string' ? safely(() => JSON.parse(value)) : value);

/** The records among the elements of a list; anything but a list holds none. */
export function recordsOf<T extends object>(list: unknown): readonly T[] {
  if (!Array.isArray(list)) return [];
  return list.every(isRecord) ? list : list.filter(isRecord);
}

const isRecord = (value: unknown): boolean => typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * The same records with texts for texts. Pages draw, search and sort them as they stand: a name that is a number, as a
 * database may store it, would take the whole page.
 */
export const withTexts = <T extends object>(records: readonly T[]): readonly T[] =>
  records.some(hasWrongText) ? records.map(withAllTexts) : records;

/** One record, with all that stands in it. */
export function withAllTexts<T>(value: T): T {
  if (Array.isArray(value)) return value.map(withAllTexts) as T;
  if (!isRecord(value)) return value;
  const fields = Object.entries(value as object).map(([field, inner]) => {
    const text = typeof inner === 'number' ? String(inner) : '';
    return [field, isWrongText(field, inner) ? text : withAllTexts(inner)];
  });
  return Object.fromEntries(fields);
}

/** The last word of a field tells what it holds: "number", "clientName", "rescheduledRecoveryDate", "labelFr". */
const TEXT_WORDS = new Set(
  `name username nom designation label fr number code barcode reference description notes reason address phone email date
  mode category currency method unit plate`.split(/\s+/),
);

const isWrongText = (field: string, value: unknown): boolean =>
  typeof value !== 'string' && value != null && TEXT_WORDS.has(/[A-Z]?[a-z]*$/.exec(field)![0].toLowerCase());

function hasWrongText(record: object): boolean {
  for (const field in record) if (isWrongText(field, record[field as keyof typeof record])) return true;
  return false;
}

/** A flag that is set: databases and older stations write it as true, 1, "1" or "true". */
export const isTrue = (value: unknown): boolean => value === true || value === 1 || value === '1' || value === 'true';

/** The same, also in capitals or between blanks, as the purchase switches of a warehouse may be written. */
export const isYes = (value: unknown): boolean =>
  isTrue(value) || (typeof value === 'string' && /^\s*true\s*$/i.test(value));

/** A flag that is off, where a missing one counts as on: false, 0, "0" or "false". */
export const isFalse = (value: unknown): boolean =>
  value === false || value === 0 || value === '0' || (typeof value === 'string' && /^\s*false\s*$/i.test(value));
