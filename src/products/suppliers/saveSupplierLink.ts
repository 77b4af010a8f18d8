import { timeNow } from '../../journal/saveRecord';
import type { GoOn } from '../../journal/useRecordForm';
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import { recordPath } from '../../kit/reads/reads';
import { recordsOf } from '../../kit/reads/recordValues';
import { apiRequest } from '../../link/apiRequest';
import { isMissing } from '../../link/errors';
import { nouvelIdPrefixe } from '../../link/keys';
import { achatMinimum, estColisDefaut } from '../colisAchatParDefaut';
import type { ProductSupplier, SupplierPackaging } from '../productRecord';
import { clearDefaults } from '../sale-packages/savePackaging';
import { type EditedEntry, saveChanges } from '../saveChanges';
import { defaultFirst } from '../savedList';
import { isStoredPackaging, type LinkEntries, linkEntries } from './supplierLink';

/** What the sheet keeps of its records: the link, and the packages by their ids in its list. */
export interface LinkSends {
  link: EditedEntry;
  packagings: Map<string, EditedEntry>;
}

interface SupplierLinkSave {
  productId: string;
  /** None for a new one. */
  link: ProductSupplier | undefined;
  entries: LinkEntries;
  /** All links of the product. */
  links: readonly ProductSupplier[];
  packagings: readonly SupplierPackaging[];
  /** The packages as they were read. */
  stored: readonly SupplierPackaging[];
  /** An older server computer refuses stars and minimums. */
  storesStars: boolean;
  sends: LinkSends;
}

/** Stores a link, and then its packages one by one: a package that fails does not hold up the others. */
export async function saveSupplierLink(save: SupplierLinkSave, goOn: GoOn): Promise<ProductSupplier> {
  const now = timeNow();
  const { entries, links, link } = save;
  if (entries.isDefault && (await clearDefaults('product_suppliers', 'isDefault', links, link?.id))) goOn();
  const saved = await saveLink(save, now, goOn);
  for (const id of idsToRemove(save)) {
    goOn();
    await removePackaging(id, now);
  }
  await savePackagings(save, saved.id, now, goOn);
  return saved;
}

async function saveLink(save: SupplierLinkSave, now: string, goOn: GoOn): Promise<ProductSupplier> {
  const { productId, link, entries, sends } = save;
  const fields = linkFields(entries);
  const store = () =>
    saveChanges({
      collection: 'product_suppliers',
      id: link?.id,
      entry: sends.link,
      newId: () => nouvelIdPrefixe('PS'),
      fields,
      opening: link && linkFields(linkEntries(link)),
      start: { productId },
      now,
    });
  const id = await store().catch(async (error) => {
    // The two may have been linked before: the server computer keeps one record of them for good.
    const earlier = link || sends.link.isStored ? undefined : await findLink(productId, entries.supplierId);
    if (!earlier) throw error;
    goOn();
    const body = { ...fields, deletedAt: null, updatedAt: now };
    await apiRequest(recordPath('product_suppliers', earlier.id), { method: 'PATCH', body });
    // Its reference was not typed here: what the form leaves empty stays.
    Object.assign(sends.link, { id: earlier.id, sends: 0, isStored: true });
    return earlier.id;
  });
  return { ...link, ...fields, id, productId };
}

const linkFields = ({ supplierId, purchasePrice, discount, reference, isDefault }: LinkEntries) => ({
  supplierId,
  purchasePrice: Number(purchasePrice),
  discount: Number(discount),
  reference: reference.trim() || undefined,
  isDefault,
});

async function findLink(productId: string, supplierId: string): Promise<ProductSupplier | undefined> {
  const all = await apiRequest('/product_suppliers?includeDeleted=true').catch(() => []);
  return recordsOf<ProductSupplier>(all).find((link) => link.productId === productId && link.supplierId === supplierId);
}

/** The packages that the user has taken out of the list, with those that an earlier press has sent. */
function idsToRemove({ packagings, stored, sends }: SupplierLinkSave): string[] {
  const listed = new Set(packagings.map(({ id }) => id));
  const removed = stored.flatMap(({ id }) => (listed.has(id) ? [] : id));
  const inDoubt = [...sends.packagings].flatMap(([id, entry]) => (listed.has(id) ? [] : (entry.id ?? [])));
  return [...removed, ...inDoubt];
}

async function removePackaging(id: string, now: string): Promise<void> {
  const body = { deletedAt: now, updatedAt: now };
  await apiRequest(recordPath('supplier_packagings', id), { method: 'PATCH', body }).catch((error) => {
    if (!isMissing(error)) throw error;
  });
}

async function savePackagings(
  { packagings, stored, storesStars, sends }: SupplierLinkSave,
  productSupplierId: string,
  now: string,
  goOn: GoOn,
): Promise<void> {
  const failed: { label: string; reason: string }[] = [];
  for (const packaging of storesStars ? defaultFirst(packagings, 'isDefault') : packagings) {
    goOn();
    const entry = sends.packagings.get(packaging.id) ?? {};
    sends.packagings.set(packaging.id, entry);
    const before = stored.find(({ id }) => id === packaging.id);
    try {
      await saveChanges({
        collection: 'supplier_packagings',
        id: isStoredPackaging(packaging) ? packaging.id : undefined,
        entry,
        newId: () => nouvelIdPrefixe('SP'),
        fields: packagingFields(packaging, storesStars),
        opening: before && packagingFields(before, storesStars),
        start: { productSupplierId },
        now,
      });
    } catch (error) {
      failed.push({ label: packaging.label.trim() || '?', reason: texteErreurLecture(error) });
    }
  }
  if (!failed[0]) return;
  const labels = failed.map(({ label }) => label).join(', ');
  throw new Error(
    `Conditionnements non enregistrés : ${labels} — ${failed[0].reason}. Le reste est enregistré : appuyez de nouveau sur « Enregistrer ».`,
  );
}

const packagingFields = (packaging: SupplierPackaging, storesStars: boolean) => ({
  label: packaging.label,
  unitsPerPackage: packaging.unitsPerPackage,
  purchasePrice: packaging.purchasePrice,
  discount: Number(packaging.discount ?? 0),
  purchaseCrateId: packaging.purchaseCrateId || undefined,
  ...(storesStars && { isDefault: estColisDefaut(packaging), minPurchaseQty: achatMinimum(packaging) }),
});
