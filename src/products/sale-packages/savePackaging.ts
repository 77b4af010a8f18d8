import { saveRecord } from '../../journal/saveRecord';
import type { NewEntry } from '../../journal/storeOnce';
import type { GoOn } from '../../journal/useRecordForm';
import { recordPath } from '../../kit/reads/reads';
import { isTrue } from '../../kit/reads/recordValues';
import { apiRequest } from '../../link/apiRequest';
import { nouvelIdPrefixe } from '../../link/keys';
import type { ProductPackaging } from '../productRecord';
import type { PackagingEntries } from './packagingRules';

/** What the sheet keeps of its package. */
export interface PackagingEntry extends NewEntry {
  /** The default mark was changed: from then on, each press says what it is. */
  marksDefault?: boolean;
}

interface EditedPackaging {
  productId: string;
  /** None for a new one. */
  packaging: ProductPackaging | undefined;
  entry: PackagingEntry;
  /** All packages of the product. */
  packagings: readonly ProductPackaging[];
}

/** Stores a package. A new default one takes the mark from the others. */
export async function savePackaging(
  entries: PackagingEntries,
  { productId, packaging, entry, packagings }: EditedPackaging,
  goOn: GoOn,
): Promise<ProductPackaging> {
  const { isDefault } = entries;
  const fields = {
    label: entries.label.trim(),
    unitsPerPackage: Number(entries.unitsPerPackage),
    salePrice: Number(entries.salePrice),
    discount: Number(entries.discount),
  };
  entry.marksDefault ||= isDefault !== isTrue(packaging?.isDefaultSale);
  const id = await saveRecord({
    collection: 'product_packagings',
    id: packaging?.id,
    entry,
    newId: () => nouvelIdPrefixe('PP'),
    fields: entry.marksDefault ? { ...fields, isDefaultSale: isDefault } : fields,
    start: { productId },
  });
  if (isDefault) {
    goOn();
    await clearDefaults('product_packagings', 'isDefaultSale', packagings, id);
  }
  return { ...packaging, ...fields, id, productId, isDefaultSale: isDefault };
}

/**
 * Takes the default mark from all other records, and gives whether one has lost it. One that keeps it does no harm: the next save
 * takes it again.
 */
export async function clearDefaults<Flag extends string, Row extends { id: string } & { [flag in Flag]?: unknown }>(
  collection: string,
  flag: Flag,
  rows: readonly Row[],
  keptId: string | undefined,
): Promise<boolean> {
  const others = rows.filter((row) => row.id !== keptId && isTrue(row[flag]));
  const clear = ({ id }: Row) => apiRequest(recordPath(collection, id), { method: 'PATCH', body: { [flag]: false } });
  const ends = await Promise.allSettled(others.map(clear));
  return ends.some(({ status }) => status === 'fulfilled');
}
