import type { ApiRequestOptions } from './apiRequest';

/** The versions of records that this phone has sent: one whose answer was lost is no change by another station. */
const sent = new Set<string>();

export function noteOwnChange(path: string, { body }: ApiRequestOptions): void {
  const { updatedAt } = (body ?? {}) as { updatedAt?: unknown };
  if (updatedAt) sent.add(`${path} ${updatedAt}`);
}

export const isOwnChange = (path: string, updatedAt: unknown): boolean => sent.has(`${path} ${updatedAt}`);
