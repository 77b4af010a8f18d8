/** Fields of server records that arrive in more than one form. */

/** A list, or the JSON text of one; anything else is an empty list. */
export function parseList<T = unknown>(value: unknown): T[] {
  if (Array.isArray(value)) return value;
  if (typeof value !== 'string') return [];
  try {
    const parsed: unknown = JSON.parse(value);
    return Array.isArray(parsed) ? parsed : [];
  } catch {
    return [];
  }
}

/** A flag that is set: databases and older stations write it as true, 1, "1" or "true". */
export const isTrue = (value: unknown): boolean => value === true || value === 1 || value === '1' || value === 'true';
