/** Fields of server records that arrive in more than one form. */
import { safely } from '../link/safely';

/** A list, or the JSON text of one, without the nulls of damaged rows; anything else is an empty list. */
export function parseList<T = unknown>(value: unknown): T[] {
  const list = typeof value === 'string' ? safely(() => JSON.parse(value)) : value;
  if (!Array.isArray(list)) return [];
  return list.includes(null) ? list.filter((entry) => entry !== null) : list;
}

/** The records among the elements of a list; anything but a list holds none. */
export function recordsOf<T extends object>(list: unknown): readonly T[] {
  if (!Array.isArray(list)) return [];
  return list.every(isRecord) ? list : list.filter(isRecord);
}

const isRecord = (value: unknown): boolean => typeof value === 'object' && value !== null && !Array.isArray(value);

/** A flag that is set: databases and older stations write it as true, 1, "1" or "true". */
export const isTrue = (value: unknown): boolean => value === true || value === 1 || value === '1' || value === 'true';

/** The same, also in capitals or between blanks, as the purchase switches of a warehouse may be written. */
export const isYes = (value: unknown): boolean =>
  isTrue(value) || (typeof value === 'string' && /^\s*true\s*$/i.test(value));
