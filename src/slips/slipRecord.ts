import { toNumber } from '../kit/cents';
import type { Tone } from '../kit/colors';
import { isTrue, parseList, recordsOf } from '../kit/reads/recordValues';
import { remembered } from '../kit/remembered';

/**
 * A settlement slip: what one customer owes, as invoices, credit notes and payments. Each amount belongs to one of two
 * parts that are collected separately: NU (goods with their tax, and delivery) and Emballage (deposits on bottles and
 * crates, without tax).
 */
export interface SettlementSlip {
  id: string;
  /** Empty on some slips: the id is shown instead. */
  number?: string;
  date?: string | null;
  createdAt?: string | null;
  updatedAt?: string | null;
  /** A key of `SLIP_STATUS_CHIPS`, or one of the server's own dispute and draft states. */
  status: string;
  clientId?: string | null;
  clientName?: string | null;
  warehouseId?: string | null;
  /** What is still due, as the server computer keeps it. */
  totalAmount?: number;
  /** Missing on slips whose balances the server computer did not cache. */
  nuBalance?: number;
  embBalance?: number;
  documents: readonly SlipDocument[];
  recoveryDate?: string | null;
  /** Replaces the due date that follows from the customer's terms. */
  rescheduledRecoveryDate?: string | null;
  recoveryDateHistory?: readonly RecoveryDateEntry[] | null;
  litigeReason?: string | null;
  /** Ids of the slips merged into this one. */
  mergedFrom?: readonly string[] | null;
  mergedIntoId?: string | null;
  /** "legacy" or "corrected" when the rule is fixed for this slip; see `usesCorrectedSplitRule`. */
  splitRule?: string | null;
  archivedAt?: string | null;
  lastPaymentDate?: string | null;
  lastPaymentAmount?: number | null;
}

type SlipLists = Pick<SettlementSlip, 'documents' | 'recoveryDateHistory' | 'mergedFrom'>;

/** A slip as the server computer gives it: any of its lists may be JSON text. */
export type ServerSlip = Omit<SettlementSlip, keyof SlipLists> & { [List in keyof SlipLists]?: unknown };

export interface SlipDocument {
  id: string;
  type: 'invoice' | 'creditNote' | 'payment';
  /** "ARR" marks a rounding payment. */
  number?: string;
  date?: string | null;
  clientId?: string | null;
  clientName?: string | null;
  /** Of a payment or refund: the money, positive. Of the others: a total that no balance reads. */
  amount?: number;
  /** Read them with `lignesDocument` where the slip did not go through `normalizeSlip`. */
  lines?: readonly SlipLine[] | null;
  warehouseId?: string | null;

  deliveryFee?: number | null;
  /** An opening balance taken over from elsewhere. Flags may arrive as 1 or "1": read them with `isTrue`. */
  isImport?: unknown;
  orderId?: string | null;

  creditNoteType?: 'cancellation' | 'product' | 'packaging' | null;
  relatedInvoiceId?: string | null;

  /** Missing means the goods part. */
  paymentType?: 'product' | 'packaging' | null;
  method?: string | null;
  isRefund?: unknown;
  isRounding?: unknown;
  treasuryId?: string | null;
  reference?: string | null;

  isUsedInSettlementSlip?: unknown;
  settlementSlipId?: string | null;
  /** Nobody owes such an invoice. Its slip does not say so: read it with `readWholeSlip`. */
  deletedAt?: string | null;
}

export interface SlipLine {
  id?: string;
  /** Missing means goods. */
  type?: 'product' | 'packaging' | null;
  productId?: string | null;
  product?: { id?: string; bottleId?: string | null; designation?: string; name?: string } | null;
  designation?: string;
  /** On lines that other stations wrote without a designation. */
  productName?: string | null;
  /** In packages. */
  quantity?: number;
  unitsPerPackage?: number | null;
  packagingId?: string | null;
  /** "Casier de 12" */
  packagingLabel?: string | null;
  /** Of what is sold without a package: "bouteille". */
  unit?: string | null;
  baseUnit?: string | null;
  unitPrice?: number;
  /** Before tax. */
  totalPrice?: number;
  /** In percent. */
  vatRate?: number | null;
  /** In percent. */
  discount?: number | null;
  currency?: string;
  warehouseId?: string | null;
  bottleId?: string | null;
  bottle?: ReturnableItem | null;
  crateId?: string | null;
  crate?: ReturnableItem | null;
  /** On packaging whose record is gone. */
  packagingType?: string | null;
  /** A deposit that was credited while the bottle itself came back with its goods. */
  skipStockAdjust?: boolean;
}

interface ReturnableItem {
  unitPrice?: number;
  designation?: string;
}

/** One change of the recovery date or of the status. */
export interface RecoveryDateEntry {
  /** The new recovery date, or the day of the change. */
  date: string;
  changedAt: string;
  reason: 'report' | 'litige' | 'archived-mobile';
  previousDate?: string | null;
  previousStatus?: string;
  note?: string | null;
}

/** How the balances of a slip come about, in Ariary. */
export interface SlipBreakdown {
  invoiceProductTotal: number;
  invoicePackagingTotal: number;
  cnProductTotal: number;
  cnPackagingTotal: number;
  /** Refunds count negatively. */
  productPayments: number;
  packagingPayments: number;
  /** Packaging credited beyond the packaging invoiced: it lowers the goods part instead. */
  packagingSurplus: number;
  /** Below 0: owed to the customer. */
  productBalance: number;
  packagingBalance: number;
}

/** A breakdown to the cent. */
export interface RoundedBreakdown extends SlipBreakdown {
  totalBalance: number;
}

/** Below it, in Ariary and whatever the sign, a balance counts as settled. */
export const SEUIL_PETIT_SOLDE = 0.5;

export interface StatusChip {
  label: string;
  /** Neutral when missing. */
  tone?: Tone;
}

const SLIP_STATUS_CHIPS: Readonly<Record<string, StatusChip>> = {
  validated: { label: 'En cours', tone: 'brand' },
  archived: { label: 'Archivé', tone: 'success' },
  cancelled: { label: 'Annulé' },
  litige: { label: 'Litige', tone: 'warning' },
  merged: { label: 'Fusionné', tone: 'info' },
};

/** The states that only the server computer sets are shown as they are written. */
export const slipStatusChip = (status: string): StatusChip => SLIP_STATUS_CHIPS[status] ?? { label: status };

/** Open to payments, returns and every other change. */
export const isLive = ({ status }: Pick<SettlementSlip, 'status'>): boolean =>
  status !== 'archived' && status !== 'cancelled' && status !== 'merged';

export const estEnLitige = (slip: Pick<SettlementSlip, 'status'>): boolean =>
  isLive(slip) && slip.status !== 'validated';

export type AmountFilter = 'all' | 'nu' | 'emb';

/** A slip that owes both parts is found under "nu" only. */
export function matchesAmountFilter(
  { nuBalance, embBalance }: Pick<SettlementSlip, 'nuBalance' | 'embBalance'>,
  filter: AmountFilter,
): boolean {
  if (filter === 'nu') return toNumber(nuBalance) > 0;
  if (filter === 'emb') return toNumber(nuBalance) <= 0 && toNumber(embBalance) > 0;
  return true;
}

export type PaymentMethod = 'cash' | 'mobile_money' | 'check' | 'transfer';

/** The methods in the order in which they are offered, named for a button or tag, a full line and a narrow ticket. */
export const PAYMENT_METHODS: Readonly<Record<PaymentMethod, { label: string; full: string; short: string }>> = {
  cash: { label: 'Espèces', full: 'Espèces', short: 'Esp.' },
  mobile_money: { label: 'Mobile', full: 'Mobile Money', short: 'Mob.' },
  check: { label: 'Chèque', full: 'Chèque', short: 'Chq.' },
  transfer: { label: 'Virement', full: 'Virement', short: 'Vir.' },
};

/** The value of a line in its part: goods with their tax, deposits without. */
export function valeurLigneTtc({ type, totalPrice, vatRate }: SlipLine): number {
  return type === 'packaging' ? toNumber(totalPrice) : toNumber(totalPrice) * (1 + toNumber(vatRate) / 100);
}

/** What a payment document takes off the balance. */
export const montantPaiementSigne = ({ amount, isRefund }: SlipDocument): number =>
  isTrue(isRefund) ? -toNumber(amount) : toNumber(amount);

/** The lines of a document, also when they arrive as JSON text. */
export const lignesDocument = ({ lines }: Pick<SlipDocument, 'lines'>): readonly SlipLine[] =>
  recordsOf(parseList(lines));

/** With its lists as lists. A slip that is in order comes back as the very same object. */
export function normalizeSlip(slip: ServerSlip): SettlementSlip {
  const documents = mapChanged(recordsOf<SlipDocument>(parseList(slip.documents)), (document) => {
    const lines = listOrNone<SlipLine>(document.lines);
    return lines === document.lines ? document : { ...document, lines };
  });
  const recoveryDateHistory = listOrNone<RecoveryDateEntry>(slip.recoveryDateHistory);
  const mergedFrom = listOrNone<string>(slip.mergedFrom);
  const inOrder =
    documents === slip.documents && recoveryDateHistory === slip.recoveryDateHistory && mergedFrom === slip.mergedFrom;
  return inOrder ? (slip as SettlementSlip) : { ...slip, documents, recoveryDateHistory, mergedFrom };
}

export const normalizeSlips = remembered(
  (slips: readonly ServerSlip[]) => mapChanged(slips, normalizeSlip) as readonly SettlementSlip[],
);

const listOrNone = <T>(value: unknown): readonly T[] | null | undefined =>
  value == null ? value : parseList<T>(value);

/** Like `map`, but gives the very same list when no element changed. */
function mapChanged<T>(list: readonly T[], change: (element: T) => T): readonly T[] {
  let result: T[] | undefined;
  list.forEach((element, index) => {
    const next = change(element);
    if (next === element) return;
    result ??= [...list];
    result[index] = next;
  });
  return result ?? list;
}
