/** A list after one of its records was saved: pages and sections show it without reading it again. */
import { isTrue } from '../kit/reads/recordValues';

/** The record takes its old place, or stands at the end. What it does not carry stays as it was. */
export function withSaved<Row extends { id: string }>(rows: readonly Row[], saved: Row): Row[] {
  const isNew = !rows.some(({ id }) => id === saved.id);
  return isNew ? [...rows, saved] : rows.map((row) => (row.id === saved.id ? { ...row, ...saved } : row));
}

/** The same for records of which one at most is the default. */
export function withSavedDefault<Flag extends string, Row extends { id: string } & { [flag in Flag]?: unknown }>(
  rows: readonly Row[],
  saved: Row,
  flag: Flag,
): Row[] {
  return withSaved(isTrue(saved[flag]) ? rows.map((row) => ({ ...row, [flag]: false })) : rows, saved);
}

export const defaultFirst = <Flag extends string, Row extends { [flag in Flag]?: unknown }>(
  rows: readonly Row[],
  flag: Flag,
): Row[] => [...rows.filter((row) => isTrue(row[flag])), ...rows.filter((row) => !isTrue(row[flag]))];
