/** A flag that is off, where a missing one counts as on: false, 0, "0" or "false". */
export const isFalse = (value: unknown): boolean =>
  value === false || value === 0 || value === '0' || (typeof value === 'string' && /^\s*false\s*$/i.test(value));
