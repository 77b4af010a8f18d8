import { sameAmount, toNumber } from '../../kit/cents';
import { parseList, recordsOf } from '../../kit/reads/recordValues';
import { platform } from '../../link/platform';
import type { PurchaseOrder } from '../purchaseOrder';
import type { SupplierDocument, SupplierSettlement } from '../supplierRecord';

/** How the phone reaches the server computer to invoice an order by itself. */
export interface SettlementAccess {
  query(table: string, where: Record<string, unknown>): Promise<unknown>;
  /** The order as it is stored; nothing where it cannot be read. */
  getPo(): Promise<Partial<PurchaseOrder> | null | undefined>;
  getSettlement(id: string): Promise<SupplierSettlement | null | undefined>;
  paymentTermsDays(): Promise<number>;
  add(table: string, record: object): Promise<unknown>;
  updatePo(fields: Partial<PurchaseOrder>): Promise<unknown>;
  /** Refuses an order whose invoice stands in a settlement to which it is not linked. */
  alreadyInvoicedMessage(settlementId: string): string;
}

export interface FallbackResult {
  settlement: Partial<SupplierSettlement> & Pick<SupplierSettlement, 'id'>;
  outcome: 'alreadyLinked' | 'resumed' | 'created';
  /** Settlements that other interrupted attempts have left: they count in the debt too. */
  others: string[];
}

/**
 * Invoices an order where the server computer has no operation for it: a settlement, its invoice, then the link of the order.
 * An attempt can stop between any two of them, so that what earlier ones have left is looked for first. What they have sent may
 * still be on its way: it has the same ids as what is sent now, and arrives once. `firstSentAt`: when the first of them began.
 */
export async function createSettlementFallback(
  shown: PurchaseOrder,
  access: SettlementAccess,
  firstSentAt = platform.now(),
): Promise<FallbackResult> {
  const order = { ...shown, ...(await access.getPo()) };
  const linkedId = order.settlementId;
  if (linkedId) {
    const settlement = (await access.getSettlement(linkedId)) ?? { id: linkedId };
    return { settlement, outcome: 'alreadyLinked', others: [] };
  }
  const { linked, holderId, resumable } = await findEarlier(order, access);
  if (linked) return { settlement: linked, outcome: 'alreadyLinked', others: [] };
  if (holderId) throw new Error(access.alreadyInvoicedMessage(holderId));

  const now = new Date(platform.now());
  const [begun, ...others] = resumable;
  const settlement =
    begun?.settlement ?? newSettlement(order, `SS${firstSentAt}`, now, await access.paymentTermsDays());
  if (!begun) await access.add('supplier_settlements', settlement);
  if (!begun?.invoice) await access.add('supplier_documents', invoiceOf(order, settlement.id));
  await access.updatePo({ settlementId: settlement.id, updatedAt: now.toISOString() });
  return {
    settlement,
    outcome: begun ? 'resumed' : 'created',
    others: others.map(({ settlement: { id } }) => String(id)),
  };
}

/**
 * The settlement in which an order that points to none is a debt already, or was to become one. `into`: where its invoice is to
 * go now; an attempt may have begun that settlement for it, and left it without one.
 */
export async function settlementOwing(
  order: PurchaseOrder,
  into: string,
  access: Pick<SettlementAccess, 'query'>,
): Promise<{ id: string; isInvoiced: boolean } | undefined> {
  const { linked, holderId, resumable } = await findEarlier(order, access);
  const invoicedIn = linked?.id ?? holderId;
  if (invoicedIn) return { id: invoicedIn, isInvoiced: true };
  const begun = resumable.find(({ settlement, invoice }) => invoice || settlement.id !== into);
  return begun && { id: begun.settlement.id, isInvoiced: begun.invoice !== undefined };
}

// ---------- What earlier attempts have left ----------

interface Attempt {
  settlement: SupplierSettlement;
  invoice: SupplierDocument | undefined;
}

interface Earlier {
  /** The order points to it. */
  linked?: SupplierSettlement;
  /** Holds the order's invoice, and more: it can only be pointed out. */
  holderId?: string;
  /** Begun for this order and nothing else, the one to finish first. */
  resumable: Attempt[];
}

async function findEarlier(order: PurchaseOrder, { query }: Pick<SettlementAccess, 'query'>): Promise<Earlier> {
  const rowsOf = async <T extends { deletedAt?: unknown }>(table: string, where: Record<string, unknown>) =>
    recordsOf<T>(await query(table, where)).filter(({ deletedAt }) => !deletedAt);
  const isItsInvoice = ({ type, number }: SupplierDocument) =>
    type === 'invoice' && String(number ?? '') === String(order.number ?? '');

  const made = await rowsOf<SupplierSettlement>('supplier_settlements', { orderId: order.id });
  const isMerged = ({ status, mergedIntoId }: SupplierSettlement) => status === 'merged' || Boolean(mergedIntoId);
  const standing = made.filter((settlement) => !isMerged(settlement) && settlement.status !== 'cancelled');
  const contents = await Promise.all(
    standing.map(async (settlement) => {
      const where = { settlementId: settlement.id };
      const [documents, orders] = await Promise.all([
        rowsOf<SupplierDocument>('supplier_documents', where),
        rowsOf<PurchaseOrder>('purchase_orders', where),
      ]);
      return { settlement, documents, orders, invoice: documents.find(isItsInvoice) };
    }),
  );

  const linked = contents.find(({ orders }) => orders.some(({ id }) => String(id) === String(order.id)));
  if (linked) return { linked: linked.settlement, resumable: [] };

  const isResumable = ({ settlement, documents, orders, invoice }: (typeof contents)[number]) =>
    settlement.status === 'pending' &&
    parseList(settlement.mergedFrom).length === 0 &&
    String(settlement.supplierId) === String(order.supplierId) &&
    sameAmount(toNumber(settlement.amount), toNumber(order.total)) &&
    orders.length === 0 &&
    documents.length === (invoice ? 1 : 0);
  const resumable = contents.filter(isResumable).sort(byProgress);
  const holder = contents.find((content) => content.invoice && !isResumable(content));
  if (holder || !made.some(isMerged)) return { holderId: holder?.settlement.id, resumable };

  // Its invoice has moved on into a settlement that was not made for this order.
  const { supplierId, number } = order;
  const invoices = await rowsOf<SupplierDocument>('supplier_documents', { supplierId, type: 'invoice', number });
  const isElsewhere = ({ settlementId }: SupplierDocument) =>
    Boolean(settlementId) && !made.some(({ id }) => String(id) === String(settlementId));
  return { holderId: invoices.filter(isItsInvoice).find(isElsewhere)?.settlementId ?? undefined, resumable };
}

/** Those that hold the invoice first, then the oldest. */
function byProgress(a: Attempt, b: Attempt): number {
  const created = ({ settlement: { createdAt } }: Attempt) => String(createdAt ?? '');
  return Number(Boolean(b.invoice)) - Number(Boolean(a.invoice)) || (created(a) < created(b) ? -1 : 1);
}

// ---------- What a new one consists of ----------

function newSettlement(order: PurchaseOrder, id: string, now: Date, termsDays: number): SupplierSettlement {
  const { id: orderId, supplierId, supplierName, total: amount, currency } = order;
  const due = new Date(now);
  due.setDate(due.getDate() + termsDays);
  const date = now.toISOString();
  return {
    id,
    date,
    dueDate: due.toISOString(),
    supplierId,
    supplierName,
    orderId,
    amount,
    currency,
    status: 'pending',
    createdAt: date,
    updatedAt: date,
  };
}

function invoiceOf(order: PurchaseOrder, settlementId: string): SupplierDocument {
  const { number, date, supplierId, supplierName, total: amount, vatAmount, transportFee = 0, lines } = order;
  return {
    id: `INV${settlementId.replace(/^SS/, '')}`,
    type: 'invoice',
    number,
    date,
    supplierId,
    supplierName,
    amount,
    vatAmount,
    transportFee,
    lines,
    isUsedInSettlement: 1,
    settlementId,
  };
}
