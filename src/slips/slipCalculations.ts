/** What a slip shows beside its balances: the money received, the history of its documents, the packaging still out. */
import { roundToCent, sameAmount, toNumber } from '../kit/cents';
import { roundTo } from '../kit/formats';
import { nameOrder } from '../kit/lists/nameOrder';
import { isTrue, recordsOf } from '../kit/reads/recordValues';
import { estPaiementArrondi, type PartAmounts } from './restesArrondi';
import {
  PAYMENT_METHODS,
  type PaymentMethod,
  type SettlementSlip,
  type SlipDocument,
  type SlipLine,
  valeurLigneTtc,
} from './slipRecord';

/** The roundings are there only when there were any. */
export interface PaymentsSummary {
  received: number;
  refunded: number;
  arrondiGain?: number;
  arrondiPerte?: number;
}

/** `totalPayments`: both parts' payments in the breakdown on screen; `corrected`: whether it follows that rule. */
export function slipPaymentsSummary(
  documents: readonly SlipDocument[],
  totalPayments: number,
  corrected: boolean,
): PaymentsSummary {
  const sums = { gain: 0, loss: 0, refund: 0 };
  for (const document of recordsOf<SlipDocument>(documents)) {
    if (document.type !== 'payment') continue;
    if (corrected && document.paymentType && !['product', 'packaging'].includes(document.paymentType)) continue;
    const refund = isTrue(document.isRefund);
    if (estPaiementArrondi(document)) sums[refund ? 'gain' : 'loss'] += toNumber(document.amount);
    else if (refund) sums.refund += toNumber(document.amount);
  }
  const { gain, loss, refund } = sums;
  return {
    received: roundTo(totalPayments + gain - loss + refund),
    refunded: roundTo(refund),
    ...((gain > 0 || loss > 0) && { arrondiGain: roundTo(gain), arrondiPerte: roundTo(loss) }),
  };
}

/** `look` completes the name of the tag's class: `tag--goods`. */
interface LedgerTag {
  label: string;
  look: 'goods' | 'packaging' | 'reversal' | 'import' | 'method';
}

const LEDGER_TAGS = {
  nu: { label: 'NU', look: 'goods' },
  emb: { label: 'Emb', look: 'packaging' },
  refund: { label: 'Remb.', look: 'reversal' },
  cancellation: { label: 'Annul.', look: 'reversal' },
  import: { label: 'Import', look: 'import' },
} as const satisfies Record<string, LedgerTag>;

/** One document in the history of a slip, and the balances after it. */
export interface LedgerEntry {
  id: string;
  date: string;
  type: SlipDocument['type'] | 'refund' | 'arrondi';
  number: string;
  nuDebit: number;
  embDebit: number;
  nuCredit: number;
  embCredit: number;
  tags: readonly LedgerTag[];
  doc: SlipDocument;
  balanceNu: number;
  balanceEmb: number;
  balanceTotal: number;
}

/**
 * The history, oldest first. No packaging surplus moves between the parts here, so the last balances can differ from
 * the slip's own, though their total does not.
 */
export function buildSlipLedger({ documents }: Pick<SettlementSlip, 'documents'>): LedgerEntry[] {
  const dated = recordsOf<SlipDocument>(documents)
    .filter((doc) => !isEmptyPayment(doc))
    .map((doc) => ({ doc, time: (doc.date && Date.parse(doc.date)) || 0 }))
    .sort((a, b) => a.time - b.time);

  let balanceNu = 0;
  let balanceEmb = 0;
  return dated.map(({ doc }) => {
    const type = entryType(doc);
    const { nu, emb } = partAmounts(doc);
    const raises = type === 'invoice' || (doc.type === 'payment' && isTrue(doc.isRefund));
    balanceNu = roundToCent(balanceNu + (raises ? nu : -nu));
    balanceEmb = roundToCent(balanceEmb + (raises ? emb : -emb));
    return {
      id: doc.id,
      date: doc.date ?? '',
      type,
      number: doc.number || doc.id,
      nuDebit: raises ? nu : 0,
      embDebit: raises ? emb : 0,
      nuCredit: raises ? 0 : nu,
      embCredit: raises ? 0 : emb,
      tags: ledgerTags(type, doc, nu, emb),
      doc,
      balanceNu,
      balanceEmb,
      balanceTotal: roundToCent(balanceNu + balanceEmb),
    };
  });
}

/** A payment of about nothing that stands for no money and belongs to no part. */
export function isEmptyPayment(document: SlipDocument): boolean {
  const { type, paymentType, treasuryId, isRefund } = document;
  const amount: unknown = document.amount;
  const nothing = amount != null && amount !== '' && sameAmount(Number(amount), 0);
  return (
    type === 'payment' && nothing && !paymentType && !treasuryId && !isTrue(isRefund) && !estPaiementArrondi(document)
  );
}

/** One kind of returnable bottle or crate of a slip. */
export interface PackagingAggregate {
  itemId: string;
  itemType: 'bottle' | 'crate';
  designation: string;
  unitPrice: number;
  delivered: number;
  returned: number;
  /** Below 0 when more came back than went out. */
  remaining: number;
  remainingValue: number;
}

/** The bottles and crates of a slip: first those still with the customer, each group by name. */
export function slipPackagingAggregates({ documents }: Pick<SettlementSlip, 'documents'>): PackagingAggregate[] {
  const items = new Map<string, PackagingAggregate>();
  for (const { type, lines } of recordsOf<SlipDocument>(documents)) {
    if (type !== 'invoice' && type !== 'creditNote') continue;
    for (const line of recordsOf<SlipLine>(lines)) {
      const item = line.type === 'packaging' ? returnableOf(line) : undefined;
      if (!item) continue;
      const key = `${item.itemType} ${item.itemId}`;
      const aggregate = items.get(key) ?? { ...item, delivered: 0, returned: 0, remaining: 0, remainingValue: 0 };
      aggregate[type === 'invoice' ? 'delivered' : 'returned'] += toNumber(line.quantity);
      items.set(key, aggregate);
    }
  }
  for (const item of items.values()) {
    item.remaining = item.delivered - item.returned;
    item.remainingValue = roundToCent(item.remaining * item.unitPrice);
  }
  return [...items.values()].sort(
    (a, b) => Number(b.remaining > 0) - Number(a.remaining > 0) || nameOrder().compare(a.designation, b.designation),
  );
}

function entryType(doc: SlipDocument): LedgerEntry['type'] {
  if (doc.type !== 'payment') return doc.type;
  if (estPaiementArrondi(doc)) return 'arrondi';
  return isTrue(doc.isRefund) ? 'refund' : 'payment';
}

/** What a document adds to each part or takes off it, to the cent. */
function partAmounts(doc: SlipDocument): PartAmounts {
  const amounts = { nu: 0, emb: 0 };
  if (doc.type === 'payment') {
    amounts[doc.paymentType === 'packaging' ? 'emb' : 'nu'] = toNumber(doc.amount);
  } else if (doc.type === 'invoice' || doc.type === 'creditNote') {
    for (const line of recordsOf<SlipLine>(doc.lines)) {
      amounts[line.type === 'packaging' ? 'emb' : 'nu'] += valeurLigneTtc(line);
    }
    if (doc.type === 'invoice') amounts.nu += toNumber(doc.deliveryFee);
  }
  return { nu: roundToCent(amounts.nu), emb: roundToCent(amounts.emb) };
}

function ledgerTags(type: LedgerEntry['type'], doc: SlipDocument, nu: number, emb: number): LedgerTag[] {
  const part = doc.paymentType === 'packaging' ? LEDGER_TAGS.emb : LEDGER_TAGS.nu;
  switch (type) {
    case 'invoice':
      return isTrue(doc.isImport) ? [LEDGER_TAGS.import] : [];
    case 'creditNote':
      if (doc.creditNoteType === 'cancellation') return [LEDGER_TAGS.cancellation];
      return [...(nu > 0 ? [LEDGER_TAGS.nu] : []), ...(emb > 0 ? [LEDGER_TAGS.emb] : [])];
    case 'arrondi':
      return [part];
    case 'refund':
      return [LEDGER_TAGS.refund, ...methodTags(doc), part];
    case 'payment':
      return [...methodTags(doc), part];
    default:
      return [];
  }
}

function methodTags({ method }: SlipDocument): LedgerTag[] {
  const known = PAYMENT_METHODS[method as PaymentMethod];
  return known ? [{ label: known.label, look: 'method' }] : [];
}

function returnableOf(line: SlipLine) {
  const { bottleId, bottle, crateId, crate } = line;
  const record = bottleId ? bottle : crate;
  const unitPrice = toNumber(line.unitPrice ?? record?.unitPrice);
  // What was returned on a phone has its name on the line only.
  const name = record?.designation || line.designation;
  if (bottleId) return { itemId: bottleId, itemType: 'bottle', designation: name || 'Bouteille', unitPrice } as const;
  if (crateId) return { itemId: crateId, itemType: 'crate', designation: name || 'Casier', unitPrice } as const;
  return undefined;
}
