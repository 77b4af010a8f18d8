import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { Supplier, SupplierDocument, SupplierSettlement } from '../../src/purchasing/supplierRecord';
import type { Office } from '../area';
import { cashBook, type Treasury } from '../areas/cashBook';
import { movementOf, supplierBook } from '../areas/supplierBook';
import { calendarOf } from './calendar';
import { manjavoloOrders, manjavoloSettlements } from './manjavolo';
import { samplePurchaseOrders } from './purchaseOrders';
import { PURCHASES_ACCOUNT as treasuryId } from './purchases';
import { sampleSettlements } from './supplierSettlements';
import { SUPPLIERS } from './suppliers';
import { purchasesAccount } from './treasuries';

export function fillPurchases(office: Office): void {
  const { clock, collection, time } = office;
  const calendar = calendarOf(clock.now());
  const suppliers = collection<Supplier>('suppliers');
  for (const supplier of SUPPLIERS) suppliers.insert({ createdAt: time(90), updatedAt: time(90), ...supplier });

  const orders = [...samplePurchaseOrders(calendar), ...manjavoloOrders(calendar)];
  for (const order of orders) collection<PurchaseOrder>('purchase_orders').insert(order);

  const settled = [...sampleSettlements(calendar, orders), ...manjavoloSettlements(calendar, orders)];
  const settlements = collection<SupplierSettlement>('supplier_settlements');
  const book = supplierBook(office);
  for (const { settlement, documents } of settled) {
    settlements.insert(settlement);
    for (const document of documents) collection<SupplierDocument>('supplier_documents').insert(document);
    book.balance(settlement.id);
    settlements.update(settlement.id, { updatedAt: settlement.updatedAt });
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
}
