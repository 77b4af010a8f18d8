/**
 * Before a record is deleted: does anything still refer to it? Only a check that answered "nothing" lets a deletion go
 * on; one that fails, for whatever reason, never does. Each noun of the business brings the list of what refers to it.
 */
import { apiRequest } from '../link/apiRequest';
import { type ErreurApi, isMissing } from '../link/errors';
import { formatNombre } from './formats';
import { queryRows, recordPath } from './reads/reads';
import type { Confirm } from './sheets/ConfirmProvider';

export type ResultatControle =
  { ok: true } | { ok: false; cause: 'liens'; liens: string[] } | { ok: false; cause: 'verification'; message: string };

const MSG_VERIFICATION =
  'Vérification impossible (réseau) : rien n’a été supprimé. Réessayez avec une connexion stable.';

/** One kind of record that may refer to the one to be deleted. */
export interface Reference {
  /** How the user is told of it: "factures", or "des factures" for those that are counted. */
  phrase: string;
  /** Its field in the server's reference report. Without one, the server is asked for a row. */
  field?: string;
  /** The rows that refer to the record, unless the report alone tells. */
  rows?: { table: string; where: Record<string, unknown> };
  /** For reported ones whose rows are counted: "3 factures". */
  one?: (n: string) => string;
  many?: (n: string) => string;
}

/** The lines of a document are stored as one JSON text, in which an id stands between quotes. */
export const mentions = (id: string) => ({ lines: { $like: `%"${id}"%` } });

/** Looks for all references at once, and names those found in the order of the list. */
export async function checkReferences(
  references: readonly Reference[],
  reported?: { entity: string; id: string },
): Promise<ResultatControle> {
  try {
    const fields = references.flatMap(({ field }) => field ?? []);
    const report = reported && readReport(reported, fields);
    const present = await Promise.all(
      references.map(async ({ field, rows }) => (field ? (await report)?.[field] : rows && exists(rows))),
    );
    const liens = await Promise.all(references.filter((_, i) => present[i]).map(counted));
    return liens.length > 0 ? { ok: false, cause: 'liens', liens } : { ok: true };
  } catch {
    return { ok: false, cause: 'verification', message: MSG_VERIFICATION };
  }
}

/** Runs the check and tells the user why a deletion cannot go on. True only when it can. */
export async function confirmerSuppression(options: {
  controler: () => Promise<ResultatControle>;
  confirmer: Confirm;
  /** The page's sentence around the phrases that name what refers to the record. */
  texteLiens: (references: string[]) => string;
}): Promise<boolean> {
  for (;;) {
    const result = await options.controler();
    if (result.ok) return true;
    const title = 'Suppression impossible';
    if (result.cause === 'liens') {
      const message = options.texteLiens(result.liens);
      await options.confirmer({ title, message, confirmLabel: 'OK', hideCancel: true });
      return false;
    }
    const { message } = result;
    const again = await options.confirmer({
      title,
      message,
      deniesAll: true,
      confirmLabel: 'Réessayer',
      cancelLabel: 'Fermer',
    });
    if (!again) return false;
  }
}

/**
 * Deletes a record outright. When the answer was lost, the record is looked for: that it is gone is a success, whoever
 * deleted it. Fails with the sentence to show.
 */
export async function deleteRecord(collection: string, id: string | number, idempotencyKey?: string): Promise<void> {
  const path = recordPath(collection, id);
  try {
    await apiRequest(path, { method: 'DELETE', idempotencyKey });
  } catch (error) {
    if (isMissing(error)) return;
    const { peutEtreEnregistre, status } = error as ErreurApi;
    const isGone = () => apiRequest(path).then(() => false, isMissing);
    if ((peutEtreEnregistre || status >= 500) && (await isGone())) return;
    throw error;
  }
}

// --- Requests ---

const exists = async ({ table, where }: NonNullable<Reference['rows']>): Promise<boolean> =>
  (await queryRows(table, { where, limit: 1 })).length > 0;

/** An older server leaves out what it does not check: a missing field is no "no". */
async function readReport(body: { entity: string; id: string }, fields: string[]): Promise<Record<string, boolean>> {
  const report = await apiRequest<Record<string, boolean>>('/_operations/check-references', { method: 'POST', body });
  if (fields.some((field) => typeof report[field] !== 'boolean')) throw new Error(MSG_VERIFICATION);
  return report;
}

/** A count that fails does not hide the documents that were found. */
async function counted({ phrase, rows, one, many }: Reference): Promise<string> {
  if (!rows || !one || !many) return phrase;
  const body = { where: rows.where };
  const answer = await apiRequest<{ count?: unknown } | null>(`/${rows.table}/count`, { method: 'POST', body }).catch(
    () => null,
  );
  const count = answer?.count;
  if (typeof count !== 'number' || !Number.isFinite(count) || count <= 0) return phrase;
  return (count > 1 ? many : one)(formatNombre(count));
}
