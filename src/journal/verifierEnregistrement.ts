/*
 * After a lost answer: asks the server computer whether a write was recorded. No check ever fails: what it could not find
 * out is null, and nobody sends anything again on a null. Checks that know a noun stand in its folder.
 */

import { recordPath } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import { isMissing } from '../link/errors';

/** Recorded, verified absent, or null: cannot tell. */
export type ResultatVerification = boolean | null;

/** The same, with the sentence to show when the write was found. */
export type ConstatVerification = { message: string } | false | null;

export type StoredRecord = Record<string, unknown>;

// ---------- By record: the phone chose its id, so its presence proves the write ----------

export const documentPresent = (collection: string, id: string): Promise<ResultatVerification> =>
  findOut(
    async () => {
      const record = await readStored(collection, id);
      return record !== null && !record.deletedAt;
    },
    () => false,
  );

export const paiementPresent = (id: string) => documentPresent('payments', id);

export async function verifierDocument(collection: string, id: string, message: string): Promise<ConstatVerification> {
  return (await documentPresent(collection, id)) && { message };
}

// ---------- By counting: the server chose the id, but one more such record than before the send proves the write ----------

/** How many matching records there were just before the send. */
export interface RepereCompte {
  n: number;
}

/** Fields without a value do not count. */
type Criteria = Record<string, string | number | undefined>;

export async function takeCount(collection: string, where: Criteria): Promise<RepereCompte | null> {
  const n = await count(collection, where);
  return n === null ? null : { n };
}

/** `before`: as the write marker kept it. */
export async function hasOneMore(collection: string, where: Criteria, before: unknown): Promise<ResultatVerification> {
  const n = isRecord(before) ? before.n : undefined;
  if (!isCount(n)) return null;
  const now = await count(collection, where);
  // Fewer than before: records were removed meanwhile, and ours may be among them.
  return now === null || now < n ? null : now > n;
}

const count = (collection: string, where: Criteria): Promise<number | null> =>
  findOut(async () => {
    const answer = await post(`/${collection}/count`, { where });
    const given = isRecord(answer) ? answer.count : undefined;
    const n = typeof given === 'string' && given.trim() ? Number(given) : given;
    return isCount(n) ? n : null;
  });

const isCount = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0;

// ---------- For checks that know a noun ----------

/** Runs a check. Its failure means "cannot tell"; where the server says that there is no such record, `ifMissing`. */
export async function findOut<T>(check: () => Promise<T | null>, ifMissing?: () => T | null): Promise<T | null> {
  try {
    return await check();
  } catch (error) {
    return ifMissing && isMissing(error) ? ifMissing() : null;
  }
}

/** The record, or null when the server answers without one. */
export async function readStored(collection: string, id: string): Promise<StoredRecord | null> {
  const answer = await apiRequest(recordPath(collection, id));
  if (!answer) return null;
  if (!isRecord(answer)) throw new Error(`${collection}: not a record`);
  return answer;
}

/** For the calls that only read, and take what they look for in a body. */
export const post = (path: string, body: StoredRecord) => apiRequest(path, { method: 'POST', body });

export const isRecord = (value: unknown): value is StoredRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const textOf = (value: unknown): string => String(value ?? '');
