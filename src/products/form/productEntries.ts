/** The "Général" tab of the product form: its entries, what is wrong with them, and what they are chosen from. */
import { toNumber } from '../../kit/cents';
import { sortByName } from '../../kit/lists/nameOrder';
import type { PickerOption } from '../../kit/sheets/PickerSheet';
import type { Supplier } from '../../purchasing/supplierRecord';
import { famillesIntegrees, libelleFamille, type ProductFamily, trierFamilles } from '../families';
import type { Product } from '../productRecord';

export interface ProductEntries {
  name: string;
  searchCode: string;
  /** The key of the family. */
  category: string;
  /** The name of the supplier. */
  supplier: string;
  currency: string;
  purchasePrice: number | '';
  salePrice: number | '';
  /** No field shows it. */
  vatRate: number;
  saleCrateId: string;
  bottleId: string;
}

export const productEntries = (product: Product | undefined): ProductEntries => ({
  name: product?.name || '',
  searchCode: product?.searchCode || '',
  category: product?.category || '',
  supplier: product?.supplier || '',
  currency: product?.currency || 'MGA',
  purchasePrice: product?.purchasePrice ?? '',
  salePrice: product?.salePrice ?? '',
  vatRate: toNumber(product?.vatRate),
  saleCrateId: product?.saleCrateId || '',
  bottleId: product?.bottleId || '',
});

/** What is wrong, if anything. */
export function checkProduct({ name, category, supplier, purchasePrice, salePrice }: ProductEntries): string | null {
  if (!name.trim()) return 'Le nom du produit est requis';
  if (!category.trim()) return 'La catégorie est requise';
  if (!supplier.trim()) return 'Le fournisseur est requis';
  if (!(Number(purchasePrice) > 0)) return "Le prix d'achat doit être > 0";
  if (!(Number(salePrice) > 0)) return 'Le prix de vente doit être > 0';
  return null;
}

/** Archived products count; the product itself does not. */
export function checkProductName(name: string, products: readonly Product[], ownId: string | undefined): string | null {
  const wanted = name.trim().toLowerCase();
  const isTaken = products.some(
    (other) =>
      other.id !== ownId &&
      String(other.name ?? '')
        .trim()
        .toLowerCase() === wanted,
  );
  return isTaken ? `Un produit "${name.trim()}" existe déjà` : null;
}

/** Emptied choices are left out: the server computer keeps the old ones. */
export const productFields = (entries: ProductEntries) => ({
  name: entries.name.trim(),
  searchCode: entries.searchCode.trim() || undefined,
  category: entries.category.trim(),
  supplier: entries.supplier.trim(),
  currency: entries.currency || 'MGA',
  purchasePrice: Number(entries.purchasePrice),
  salePrice: Number(entries.salePrice),
  vatRate: entries.vatRate,
  saleCrateId: entries.saleCrateId || undefined,
  bottleId: entries.bottleId || undefined,
  baseUnit: 'unité',
});

/** The product as the pages show it from now on. It is laid over their row, which has more fields. */
export const savedProduct = (
  id: string,
  fields: ReturnType<typeof productFields>,
  product: Product | undefined,
): Product => ({
  id,
  ...fields,
  minStock: product?.minStock,
  maxStock: product?.maxStock,
  actualStock: product?.actualStock ?? 0,
  forecastStock: product?.forecastStock ?? 0,
});

/** In percent of the purchase price, "25.0"; nothing while a price is missing. */
export function marginOf({ purchasePrice, salePrice }: ProductEntries): string | undefined {
  const [bought, sold] = [Number(purchasePrice), Number(salePrice)];
  return bought > 0 && sold > 0 ? (((sold - bought) / bought) * 100).toFixed(1) : undefined;
}

/** `families`: null as long as they were never read. The product's own family stays a choice when it is none any more. */
export function categoryOptions(
  families: readonly ProductFamily[] | null,
  category: string,
  labelOf: (key: string) => string,
): PickerOption[] {
  const offered = (families ?? famillesIntegrees()).filter(({ value, deletedAt }) => value?.trim() && !deletedAt);
  const options = trierFamilles(offered).map((family): PickerOption => {
    const [value, label] = [family.value!.trim(), libelleFamille(family)];
    return { value, label, sublabel: label === value ? undefined : value, translate: 'label' };
  });
  const own = category.trim();
  if (!own || options.some(({ value }) => value === own)) return options;
  const label = labelOf(own);
  const remarks = [label !== own && own, families && 'hors de la liste des familles'].filter(Boolean);
  return [{ value: own, label, sublabel: remarks.join(' · '), translate: 'both' }, ...options];
}

/** A product keeps the name of its supplier: two of one name are one choice. */
export function supplierNameOptions(suppliers: readonly Supplier[]): PickerOption[] {
  const names = new Set(sortByName(suppliers, ({ name }) => name).map(({ name }) => name));
  return [...names].filter(Boolean).map((name) => ({ value: name, label: name }));
}
