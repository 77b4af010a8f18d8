/** Whether a sale package is still sold, and what the server computer knows and says about that. */
import type { ServerHealth } from '../../kit/reads/reads';
import { isTrue } from '../../kit/reads/recordValues';
import type { ProductPackaging } from '../productRecord';

/** Why the server computer refused: documents use the package whose state was to change. */
export const COLIS_CITE = 'COLIS_CITE';
/** Why it refused: a line of the document uses a package that was deleted. */
export const COLIS_SUPPRIME = 'COLIS_SUPPRIME';

type Packagings<P> = readonly (P | null | undefined)[] | null | undefined;
type SaleState = Pick<ProductPackaging, 'notForSale' | 'deletedAt'>;

export const estPlusVendu = (packaging: Pick<SaleState, 'notForSale'> | null | undefined): boolean =>
  isTrue(packaging?.notForSale);

/** The packages that may stand on new documents. */
export const colisEnVente = <P extends SaleState>(packagings: Packagings<P>): P[] =>
  (packagings ?? []).filter((packaging): packaging is P =>
    Boolean(packaging && !packaging.deletedAt && !estPlusVendu(packaging)),
  );

export const colisDefautEnVente = <P extends SaleState & Pick<ProductPackaging, 'isDefaultSale'>>(
  packagings: Packagings<P>,
): P | null => colisEnVente(packagings).find(({ isDefaultSale }) => isTrue(isDefaultSale)) ?? null;

export const colisEnVenteSauf = <P extends SaleState & { id: unknown }>(packagings: Packagings<P>, id: unknown): P[] =>
  colisEnVente(packagings).filter((packaging) => String(packaging.id) !== String(id));

/** Whether the server computer is known to be too old to take a package off sale. */
export const serveurSansPlusVendu = (health: unknown): boolean => isKnownToLack(health, 'colisPlusVendu');

/** Whether the server computer's report shows that it is too old for something. A report that says nothing is no proof. */
export function isKnownToLack(health: unknown, ability: keyof ServerHealth): boolean {
  const report = asRecord(health);
  if (!report) return false;
  const version = Number(report[ability]);
  if (Number.isFinite(version) && version >= 1) return false;
  return report.ok === true || report.status === 'ok';
}

const CITING_DOCUMENTS = [
  'orders',
  'returns',
  'invoices',
  'deliveryNotes',
  'creditNotes',
  'transfers',
  'purchaseOrders',
] as const;

/** How many documents use a package. */
export type UsagesColis = Record<(typeof CITING_DOCUMENTS)[number] | 'total', number>;

export type UsesRead = { etat: 'libre' | 'serveurAncien' | 'illisible' } | { etat: 'cite'; usages: UsagesColis };

/** The server computer's answer on what uses a package. Anything unclear is unreadable, never "free". */
export function lireUsagesColis(answer: unknown): UsesRead {
  const report = asRecord(answer);
  if (!report) return { etat: 'illisible' };
  if (Object.keys(report).length === 0) return { etat: 'serveurAncien' };
  const counts = CITING_DOCUMENTS.map((kind) => report[kind]);
  const total = Number(report.total ?? Number.NaN);
  if (report.verifie !== true || !counts.every(isCount) || !Number.isFinite(total)) return { etat: 'illisible' };
  const usages = Object.fromEntries(CITING_DOCUMENTS.map((kind, i) => [kind, counts[i]])) as UsagesColis;
  usages.total = Math.max(
    total,
    counts.reduce((sum, count) => sum + count, 0),
  );
  return usages.total > 0 ? { etat: 'cite', usages } : { etat: 'libre' };
}

const isCount = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0;

const asRecord = (value: unknown): Record<string, unknown> | undefined =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Record<string, unknown>) : undefined;
