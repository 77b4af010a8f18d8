/** Reads of the server computer that many pages share. */
import { apiRequest } from '../../link/apiRequest';
import { waitAtMost } from '../../link/waitAtMost';
import { UNREADABLE_ANSWER } from './erreurLecture';
import { recordsOf, withAllTexts, withTexts } from './recordValues';

export interface CollectionQuery {
  /** A field's value, or its operators. `$like` takes "%" for any text. */
  where?: Record<string, unknown>;
  /** A field's name; "-date" means latest first. */
  orderBy?: string;
  limit?: number;
  offset?: number;
}

/** The path of one record. Every id that enters a path goes through here. */
export const recordPath = (collection: string, id: string | number): string =>
  `/${collection}/${encodeURIComponent(String(id))}`;

/** The records of an answer that has to be a list, without what is none. Anything else fails with `unreadable`. */
export function listOf<T extends object>(answer: unknown, unreadable = UNREADABLE_ANSWER): T[] {
  if (!Array.isArray(answer)) throw new Error(unreadable);
  return withTexts(recordsOf<T>(answer)) as T[];
}

/** The same for a list inside an answer, which may leave it out. */
export function listIn<T extends object>(answer: unknown, field: string): T[] {
  const [fields] = recordsOf<Record<string, unknown>>([answer]);
  return listOf<T>(fields && (fields[field] ?? []));
}

/** The one record of an answer. */
export function recordOf<T extends { id: unknown }>(answer: unknown): T {
  const [record] = recordsOf<T>([answer]);
  if (!record?.id) throw new Error(UNREADABLE_ANSWER);
  return withAllTexts(record);
}

/** The records of a collection that answer the query. Fails like `apiRequest`, and on an answer that is no list. */
export const queryCollection = async <T extends object = Record<string, unknown>>(
  collection: string,
  query: CollectionQuery,
): Promise<T[]> => listOf<T>(await queryRows(collection, query));

/** The same rows as they came, for pages and counts: there a damaged one counts too. */
export async function queryRows(collection: string, query: CollectionQuery): Promise<readonly unknown[]> {
  const rows = await apiRequest<unknown>(`/${collection}/query`, { method: 'POST', body: query });
  if (!Array.isArray(rows)) throw new Error(UNREADABLE_ANSWER);
  return rows;
}

/**
 * What this server computer can do. A server leaves out what it does not know, so every field may be missing;
 * the part of the application that uses a field reads and judges it.
 */
export interface ServerHealth {
  ok?: unknown;
  status?: unknown;
  soldeArrondi?: unknown;
  arrondiParPart?: unknown;
  classeResteCompte?: unknown;
  colisPlusVendu?: unknown;
  regleAchat?: unknown;
  colisAchatParDefaut?: unknown;
  repriseAchats?: unknown;
}

/** The server computer's report, or null when it could not be read. */
export const readHealth = (): Promise<ServerHealth | null> => readRecord<ServerHealth>('/_health');

export interface CompanySettings {
  name?: string;
  address?: string;
  phone?: string;
  email?: string;
  nif?: string;
  stat?: string;
  rcs?: string;
  roundingEnabled?: unknown;
  roundDownBelow?: unknown;
  roundUpFrom?: unknown;
  roundAutoBelow?: unknown;
}

/** The company's settings, empty when nothing was entered yet; null when they could not be read. */
export const readCompany = (): Promise<CompanySettings | null> => readRecord<CompanySettings>('/settings/company', {});

/** For what can also be done without: null when it fails, or no answer comes soon. */
export const readSoon = <T>(read: () => Promise<T>): Promise<T | null> => waitAtMost(8_000, read());

/** `none` is what an answer without content stands for. */
async function readRecord<T>(path: string, none: T | null = null): Promise<T | null> {
  try {
    const record = (await apiRequest<T | null>(path)) ?? none;
    return typeof record === 'object' && !Array.isArray(record) ? record : null;
  } catch {
    return null;
  }
}
