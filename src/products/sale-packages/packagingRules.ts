/** The packages that a product is sold in: their order, what is wrong with one, and who takes the place of the default. */
import { toNumber } from '../../kit/cents';
import { formatNombre } from '../../kit/formats';
import { nameOrder } from '../../kit/lists/nameOrder';
import { isTrue } from '../../kit/reads/recordValues';
import type { ProductPackaging } from '../productRecord';
import { defaultFirst } from '../savedList';
import type { UsagesColis } from './salePackageStates';

/** The default one first, then by name. */
export function sortPackagings(rows: readonly ProductPackaging[]): ProductPackaging[] {
  const { compare } = nameOrder();
  return defaultFirst(
    [...rows].sort((a, b) => compare(a.label || '', b.label || '')),
    'isDefaultSale',
  );
}

export interface PackagingEntries {
  label: string;
  unitsPerPackage: number | '';
  salePrice: number | '';
  discount: number | '';
  isDefault: boolean;
}

export const packagingEntries = (packaging: ProductPackaging | undefined): PackagingEntries => ({
  label: packaging?.label || '',
  unitsPerPackage: packaging?.unitsPerPackage ?? '',
  salePrice: packaging?.salePrice ?? '',
  discount: packaging?.discount ?? 0,
  isDefault: isTrue(packaging?.isDefaultSale),
});

/** What is wrong, if anything. */
export function checkPackaging({ label, unitsPerPackage, salePrice }: PackagingEntries): string | null {
  if (!label.trim()) return 'Libellé requis';
  if (!(Number(unitsPerPackage) >= 1)) return 'Quantité doit être ≥ 1';
  if (salePrice === '' || salePrice < 0) return 'Prix de vente requis';
  return null;
}

/** What the server computer answers to a change of a package's state. */
export interface PackagingState {
  packaging: Pick<ProductPackaging, 'id' | 'notForSale' | 'deletedAt'>;
  /** The product's default package from now on. */
  defaultId: string | null;
}

export function withState(
  rows: readonly ProductPackaging[],
  { packaging, defaultId }: PackagingState,
): ProductPackaging[] {
  const isSold = packaging.notForSale !== true && packaging.notForSale !== 1;
  return rows
    .filter(({ id }) => id !== packaging.id || !packaging.deletedAt)
    .map((row) => ({
      ...row,
      ...(row.id === packaging.id && { notForSale: isSold ? 0 : 1 }),
      isDefaultSale: row.id === defaultId,
    }));
}

/** "4 commandes · 2 factures" */
export function texteUsages(usages: Partial<Record<keyof UsagesColis, unknown>>): string {
  const count = (kind: keyof UsagesColis) => Math.max(0, Math.trunc(toNumber(usages[kind])));
  const parts = [
    documents(count('orders') + count('returns'), 'commande', 'commandes'),
    documents(count('invoices'), 'facture', 'factures'),
    documents(count('deliveryNotes'), 'bon de livraison', 'bons de livraison'),
    documents(count('creditNotes'), 'avoir', 'avoirs'),
    documents(count('transfers'), 'transfert', 'transferts'),
    documents(count('purchaseOrders'), 'bon de commande fournisseur', 'bons de commande fournisseur'),
  ];
  return parts.filter(Boolean).join(' · ') || 'des documents';
}

const documents = (count: number, one: string, many: string): string =>
  count > 0 ? `${formatNombre(count)} ${count === 1 ? one : many}` : '';
