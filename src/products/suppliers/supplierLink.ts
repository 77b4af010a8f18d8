/** What the sheets of a product's supplier and of his packages hold, and what is wrong with it. */

import { isTrue } from '../../kit/reads/recordValues';
import { randomBelow } from '../../link/keys';
import { platform } from '../../link/platform';
import { achatMinimum, estColisDefaut, ligneAchatValide, lireAchatMinimum } from '../colisAchatParDefaut';
import type { ProductSupplier, SupplierPackaging } from '../productRecord';

export interface LinkEntries {
  supplierId: string;
  purchasePrice: number | '';
  discount: number | '';
  reference: string;
  isDefault: boolean;
}

export const linkEntries = (link: ProductSupplier | undefined): LinkEntries => ({
  supplierId: link?.supplierId || '',
  purchasePrice: link?.purchasePrice ?? '',
  discount: link?.discount ?? 0,
  reference: link?.reference || '',
  isDefault: isTrue(link?.isDefault),
});

/** What is wrong, if anything. */
export function checkLink(entries: LinkEntries, packagings: readonly SupplierPackaging[]): string | null {
  const { supplierId, purchasePrice } = entries;
  if (!supplierId) return 'Fournisseur requis';
  if (purchasePrice === '' || purchasePrice < 0) return "Prix d'achat requis";
  return [entries, ...packagings].every(ligneAchatValide) ? null : MSG_OUT_OF_LIMITS;
}

const MSG_OUT_OF_LIMITS =
  "Une remise hors de −100 à 100, un prix négatif ou moins d'une unité par colis : rien n'a été enregistré.";

export interface SupplierPackagingEntries {
  label: string;
  unitsPerPackage: number | '';
  purchasePrice: number | '';
  discount: number | '';
  minPurchaseQty: number | '';
  purchaseCrateId: string;
}

export const supplierPackagingEntries = (packaging: SupplierPackaging | undefined): SupplierPackagingEntries => ({
  label: packaging?.label || '',
  unitsPerPackage: packaging?.unitsPerPackage ?? '',
  purchasePrice: packaging?.purchasePrice ?? '',
  discount: packaging?.discount ?? 0,
  minPurchaseQty: achatMinimum(packaging) ?? '',
  purchaseCrateId: packaging?.purchaseCrateId || '',
});

/** What is wrong, if anything. */
export function checkSupplierPackaging(entries: SupplierPackagingEntries): string | null {
  const { label, unitsPerPackage, purchasePrice, minPurchaseQty } = entries;
  if (!label.trim()) return 'Libellé requis';
  if (!(Number(unitsPerPackage) >= 1)) return 'Unités ≥ 1';
  if (purchasePrice === '' || purchasePrice < 0) return "Prix d'achat requis";
  if (!ligneAchatValide(entries)) return MSG_OUT_OF_LIMITS;
  return lireAchatMinimum(minPurchaseQty).ok
    ? null
    : 'Achat minimum : un nombre entier de colis, de 1 à 100 000 (vide = pas de minimum).';
}

/** The package as it stands in its link's list: it is stored with the link. */
export function editedPackaging(
  entries: SupplierPackagingEntries,
  packaging: SupplierPackaging | undefined,
): SupplierPackaging {
  const minimum = lireAchatMinimum(entries.minPurchaseQty);
  return {
    id: packaging?.id ?? `${TEMPORARY}${platform.now()}_${randomBelow(10_000)}`,
    productSupplierId: packaging?.productSupplierId ?? '',
    label: entries.label.trim(),
    unitsPerPackage: Number(entries.unitsPerPackage),
    purchasePrice: Number(entries.purchasePrice),
    discount: Number(entries.discount),
    purchaseCrateId: entries.purchaseCrateId || undefined,
    isDefault: estColisDefaut(packaging),
    minPurchaseQty: minimum.ok ? minimum.valeur : null,
  };
}

/** Never sent. */
const TEMPORARY = '__new_';

export const isStoredPackaging = ({ id }: SupplierPackaging): boolean => !id.startsWith(TEMPORARY);
