/** Fields of server records that arrive in more than one form. */

/** A list, or the JSON text of one, without the nulls of damaged rows; anything else is an empty list. */
export function parseList<T = unknown>(value: unknown): T[] {
  const list = typeof value === 'string' ? parseJson(value) : value;
  if (!Array.isArray(list)) return [];
  return list.includes(null) ? list.filter((entry) => entry !== null) : list;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** A flag that is set: databases and older stations write it as true, 1, "1" or "true". */
export const isTrue = (value: unknown): boolean => value === true || value === 1 || value === '1' || value === 'true';
