/*
 * Products registers the routes through which phones change the catalogue, each behind a check of
 * rights. Plain creation and change are set up by allow, while linking a supplier, deleting a
 * product, changing a package's sale state and saving its warehouses have handlers with rules of
 * their own. Rows hang together by ids such as productId and packagingId, and the handlers follow
 * these ids themselves when one change must reach other collections.
 */
import type { ProductPackaging, ProductSupplier, ProductWarehouse } from '../../src/products/productRecord';
import { COLIS_CITE, estPlusVendu } from '../../src/products/sale-packages/salePackageStates';
import type { Office, User } from '../area';
import { refuse } from '../refusal';
import { checkAnyRight, checkRight } from '../rights';
import { PRODUCT_SUPPLIERS, PRODUCT_WAREHOUSES, SUPPLIER_PACKAGINGS } from '../samples/suppliers';
import type { AnyRow } from '../table';
import { countUses, sum } from './references';

/**
 * One request to change a package's state; a resend must carry the same requestId to count as the
 * same request.
 */
interface StateChange {
  id: string;
  action: 'stop-selling' | 'resume-selling' | 'archive';
  requestId: string;
  /** Null: the product is sold by the unit. */
  newDefaultId?: string | null;
}

/** Who may change the catalogue, and what hangs on a product: its packages, prices, suppliers and warehouses. */
export function products(office: Office) {
  const { collection, call, stamp, time } = office;
  const samples = {
    product_suppliers: PRODUCT_SUPPLIERS,
    supplier_packagings: SUPPLIER_PACKAGINGS,
    product_warehouses: PRODUCT_WAREHOUSES,
  };
  for (const [name, rows] of Object.entries<readonly object[]>(samples)) {
    // The row is spread last, so a sample with dates of its own keeps them.
    for (const row of rows) collection(name).insert({ createdAt: time(90), updatedAt: time(90), ...(row as AnyRow) });
  }

  allow(office, 'products', 'products:create', 'products:edit');
  allow(office, 'crates', 'products:manage_crates');
  allow(office, 'bottles', 'products:manage_bottles');
  // These follow the product, so either right to create or edit products opens them.
  for (const name of BELONGINGS) allow(office, name, EITHER);
  for (const name of ['crates', 'bottles']) {
    call(`DELETE /${name}/:id`, ({ id, user }) => {
      checkRight(user, `products:manage_${name}`);
      collection(name).remove(id);
    });
  }

  const packagings = collection<ProductPackaging>('product_packagings');
  const links = collection<ProductSupplier>('product_suppliers');
  const switches = collection<ProductWarehouse>('product_warehouses');

  // The loop above has set this route for product_suppliers as well; this later handler adds the
  // check of the pair.
  call<ProductSupplier>('POST /product_suppliers', ({ body, user }) => {
    check(user, EITHER);
    const { id, productId, supplierId } = body;
    // An unlinked supplier keeps his row, which the phone then brings back.
    const isLinked = links.rows({ includeDeleted: true }).some(isOf({ productId, supplierId }));
    // If the id itself is known, the request is left to the insert, which refuses it for the id.
    // The phone can so tell a resend from a second link.
    if (isLinked && !links.get(id))
      refuse(409, 'UNIQUE constraint failed: product_suppliers.productId, product_suppliers.supplierId');
    return links.insert(body);
  });

  call('DELETE /products/:id', ({ id: productId, user }) => {
    checkRight(user, 'products:delete');
    collection('products').remove(productId);
    // Also removes rows marked as deleted, such as archived packages. It returns what it removed,
    // because the ids are still needed to find prices and supplier packages, which do not name the
    // product.
    const remove = (name: string, where: Record<string, string>) => {
      const rows = collection(name).rows({ includeDeleted: true }).filter(isOf(where));
      for (const { id } of rows) collection(name).remove(id);
      return rows;
    };
    for (const { id } of remove('product_packagings', { productId })) {
      remove('packaging_category_prices', { packagingId: id });
    }
    for (const { id } of remove('product_suppliers', { productId })) {
      remove('supplier_packagings', { productSupplierId: id });
    }
    remove('product_category_prices', { productId });
    remove('product_warehouses', { productId });
  });

  // Answers by request id, kept for as long as this office runs. Refusals are not kept, so a
  // refused request is judged afresh when it comes again.
  const answered = new Map<string, object>();
  call<StateChange>('POST /_operations/product-packaging-state', ({ body, user }) => {
    check(user, EITHER);
    const { id, action, requestId, newDefaultId } = body;
    // Looked up before the package, so a resend gets its first answer whatever has happened to the
    // package since.
    const known = answered.get(requestId);
    if (known) return known;
    // Phones take any 404 for an older server.
    const packaging = packagings.get(id) ?? refuse(409, 'Ce conditionnement n’existe plus.');
    // Archiving needs a package without uses. For PP1, 2 orders, 3 invoices and 1 credit note give
    // a total of 6, and the counts go back with the refusal.
    if (action === 'archive') {
      const uses = countUses(office, 'packaging', id);
      const usages = { ...uses, total: sum(uses) };
      if (usages.total > 0) refuse(409, 'Ce conditionnement est utilisé.', { code: COLIS_CITE, usages });
    }
    // Stopping and archiving also take away the default mark; resuming does not give it back.
    const changes: Partial<ProductPackaging> = {
      'stop-selling': { notForSale: 1, isDefaultSale: 0 },
      'resume-selling': { notForSale: 0 },
      archive: { deletedAt: stamp(), isDefaultSale: 0 },
    }[action];
    // Done before the successor is checked, so a package that is being archived cannot name
    // itself: it is read back with deletedAt set and refused.
    packagings.update(id, changes);

    // A function and not a list, because the rows are read again after the default marks have
    // changed.
    const ofProduct = () => packagings.query({ where: { productId: packaging.productId } });
    // Null and a missing id both leave the other packages alone. When the package that gave up its
    // mark was the only default, the answer's defaultId is null.
    if (newDefaultId) {
      const next = packagings.get(newDefaultId);
      if (!next || next.deletedAt || estPlusVendu(next)) refuse(409, 'Ce conditionnement n’est plus en vente.');
      // Writes the mark on each package of the product, so that the successor is the only one left
      // with it.
      for (const row of ofProduct()) packagings.update(row.id, { isDefaultSale: row.id === newDefaultId ? 1 : 0 });
    }
    const byDefault = ofProduct().find(({ isDefaultSale }) => Boolean(isDefaultSale));
    const answer = { success: true, packaging: packagings.get(id), defaultId: byDefault?.id ?? null };
    answered.set(requestId, answer);
    return answer;
  });

  call<{ productId: string; productWarehouses: ProductWarehouse[] }>(
    'POST /_operations/product-save-related',
    ({ body: { productId, productWarehouses }, user }) => {
      check(user, EITHER);
      // Updates the row of the product and warehouse if there is one, so saving twice adds
      // nothing. A new row gets an id made from both, such as PW-P1-3. Warehouses that are not in
      // the list keep their settings.
      for (const { warehouseId, forPurchase, forSale } of productWarehouses) {
        const [row] = switches.query({ where: { productId, warehouseId } });
        if (row) switches.update(row.id, { forPurchase, forSale });
        else switches.insert({ id: `PW-${productId}-${warehouseId}`, productId, warehouseId, forPurchase, forSale });
      }
    },
  );
}

/** One of them suffices. */
const EITHER = ['products:create', 'products:edit'] as const;

/**
 * For these collections the loop in products sets up creation and change, but no deletion by a
 * phone.
 */
const BELONGINGS = [
  'product_packagings',
  'product_category_prices',
  'packaging_category_prices',
  'product_suppliers',
  'supplier_packagings',
  'product_warehouses',
  'warehouse_stock',
];

type Rights = string | readonly string[];

/**
 * A single right is wrapped into a list and a list stays as it is, so callers may pass either;
 * holding one of them is enough.
 */
const check = (user: User, rights: Rights): void => checkAnyRight(user, ...[rights].flat());

/** Lets those create and change the records of a collection who hold the right to it. */
function allow({ call, collection }: Office, name: string, toCreate: Rights, toChange = toCreate): void {
  call(`POST /${name}`, ({ body, user }) => {
    check(user, toCreate);
    return collection(name).insert(body as AnyRow);
  });
  // Without a right of its own, change asks for the one to create, as for crates. Products name
  // two different rights.
  call(`PATCH /${name}/:id`, ({ id, body, user }) => {
    check(user, toChange);
    return collection(name).update(id, body);
  });
}

/**
 * Builds a filter that wants each named field to be strictly equal, so the text "3" does not match
 * the number 3.
 */
const isOf = (where: Record<string, string>) => (row: object) =>
  Object.entries(where).every(([field, value]) => (row as AnyRow)[field] === value);
