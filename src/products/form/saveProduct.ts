import { NothingSent } from '../../journal/record';
import { saveRecord } from '../../journal/saveRecord';
import type { NewEntry } from '../../journal/storeOnce';
import type { GoOn } from '../../journal/useRecordForm';
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import { readHealth, recordPath } from '../../kit/reads/reads';
import type { Warehouse } from '../../kit/warehouses';
import { apiRequest } from '../../link/apiRequest';
import { isMissing } from '../../link/errors';
import { entrepotsMarchandise, etatRepriseAchats } from '../colisAchatParDefaut';
import { newProductId, type Product } from '../productRecord';
import { readList } from '../readList';
import { checkProductName, type ProductEntries, productFields, savedProduct } from './productEntries';

/** Stands inside sentences. */
const UNREADABLE = 'réponse illisible';

/** Fails when another product has this name, or when nobody can tell. */
export async function checkNameIsFree(name: string, ownId: string | undefined): Promise<void> {
  const products = await readList<Product>('/products', UNREADABLE).catch((error) => {
    throw new NothingSent(
      `Vérification du nom impossible (${texteErreurLecture(error)}) : rien n'a été enregistré. Réessayez avec une connexion stable.`,
    );
  });
  const refusal = checkProductName(name, products, ownId);
  if (refusal) throw new Error(refusal);
}

/** `product`: as it was read, to be corrected. `entry`: what the sheet keeps of a new one. */
export async function saveProduct(
  entries: ProductEntries,
  product: Product | undefined,
  entry: NewEntry,
): Promise<Product> {
  const fields = productFields(entries);
  const id = await saveRecord({
    collection: 'products',
    id: product?.id,
    entry,
    newId: newProductId,
    fields,
    start: { actualStock: 0, forecastStock: 0 },
  });
  return savedProduct(id, fields, product);
}

/**
 * The answer to its creation was lost, and the sheet is closed: if the product is there, it can be bought like others. Gives
 * what the user has to do himself.
 */
export async function openPurchaseInDoubt(productId: string): Promise<string | undefined> {
  try {
    await apiRequest(recordPath('products', productId));
  } catch (error) {
    return isMissing(error) ? undefined : MSG_MAYBE_CREATED;
  }
  return openPurchase(productId, () => {}).then(
    () => undefined,
    (error) => msgPurchaseNotOpened(texteErreurLecture(error)),
  );
}

const MSG_MAYBE_CREATED =
  'Article peut-être créé. S’il est dans la liste, ouvrez son achat dans l’onglet Stockage (bouton « Achats » de chaque entrepôt).';

export const msgPurchaseNotOpened = (reason: string): string =>
  `Article créé, mais son achat n’a pas pu être ouvert (${reason}) : ouvrez-le dans l’onglet Stockage (bouton « Achats » de chaque entrepôt).`;

/** Lets a new product be bought for every warehouse that holds goods: otherwise no purchase order would offer it. */
export async function openPurchase(productId: string, goOn: GoOn): Promise<void> {
  if (etatRepriseAchats(await readHealth()) === 'serveur_ancien') return;
  goOn();
  const warehouseIds = entrepotsMarchandise(await readList<Warehouse>('/warehouses', UNREADABLE));
  if (warehouseIds.length === 0) return;
  goOn();
  const productWarehouses = warehouseIds.map((warehouseId) => ({ warehouseId, forPurchase: true, forSale: false }));
  await apiRequest('/_operations/product-save-related', { method: 'POST', body: { productId, productWarehouses } });
}
