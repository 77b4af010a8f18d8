import type { ProductSupplier, ProductWarehouse, SupplierPackaging } from '../../src/products/productRecord';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { Supplier, SupplierDocument, SupplierSettlement } from '../../src/purchasing/supplierRecord';
import type { Office } from '../area';
import { cashBook, type Treasury } from '../areas/cashBook';
import { movementOf } from '../areas/supplierBook';
import { calendarOf } from './calendar';
import { manyLinks, manyPackages, manySettlements, manySuppliers, manySwitches } from './largePurchases';
import { manjavoloOrders, manjavoloSettlements } from './manjavolo';
import { samplePurchaseOrders } from './purchaseOrders';
import { type SettlementWithDocuments, PURCHASES_ACCOUNT as treasuryId } from './purchases';
import { sampleSettlements } from './supplierSettlements';
import { SUPPLIERS } from './suppliers';
import { purchasesAccount } from './treasuries';

export function fillPurchases(office: Office): void {
  const { clock, collection, size, time } = office;
  const calendar = calendarOf(clock.now());
  const suppliers = collection<Supplier>('suppliers');
  const all = size === 'large' ? [...SUPPLIERS, ...manySuppliers] : SUPPLIERS;
  for (const supplier of all) suppliers.insert({ createdAt: time(90), updatedAt: time(90), ...supplier });

  const orders = [...samplePurchaseOrders(calendar), ...manjavoloOrders(calendar)];
  for (const order of orders) collection<PurchaseOrder>('purchase_orders').insert(order);

  const settled = [...sampleSettlements(calendar, orders), ...manjavoloSettlements(calendar, orders)];
  const settlements = collection<SupplierSettlement>('supplier_settlements');
  const documents = collection<SupplierDocument>('supplier_documents');
  for (const { settlement, documents: own } of settled) {
    settlements.insert(settlement);
    for (const document of own) documents.insert(document);
  }

  const payments = settled
    .flatMap(({ documents }) => documents)
    .filter((document) => document.treasuryId)
    .sort((a, b) => (a.date! < b.date! ? -1 : 1));
  const paid = payments.reduce((sum, { amount = 0 }) => sum + amount, 0);
  const account = collection<Treasury>('treasuries').insert(purchasesAccount(calendar, paid));
  const cash = cashBook(office);
  const opening = { description: 'Ouverture de caisse', documentType: 'opening' } as const;
  cash.record({ id: 'MF0', treasuryId, type: 'in', amount: paid, createdAt: account.openedAt!, ...opening });
  payments.forEach((payment, index) => {
    cash.record({ id: `MF${index + 1}`, ...movementOf(payment), createdAt: payment.date! });
  });

  if (size === 'large') {
    let made: SettlementWithDocuments[] | undefined;
    const many = () => (made ??= manySettlements(calendar, settled.length));
    settlements.insertLater(() => many().map(({ settlement }) => settlement));
    documents.insertLater(() => many().flatMap((row) => row.documents));
    collection<ProductSupplier>('product_suppliers').insertLater(manyLinks);
    collection<SupplierPackaging>('supplier_packagings').insertLater(manyPackages);
    collection<ProductWarehouse>('product_warehouses').insertLater(manySwitches);
  }
}
