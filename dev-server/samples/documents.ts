/** Makers of sample slips: a slip names its documents by what counts, and gives them their ids and their customer. */
import { roundToCent } from '../../src/kit/cents';
import type { SettlementSlip, SlipDocument, SlipLine } from '../../src/slips/slipRecord';
import type { Slip } from '../areas/slipBook';
import { BOTTLES, CRATES, PRODUCTS } from './catalogue';

interface Content {
  /** Goods before tax, in Ariary. */
  goods?: number;
  /** Tax in percent. */
  vat?: number;
  productId?: string;
  /** Pieces of each bottle and crate. */
  deposits?: Readonly<Record<string, number>>;
}

/** A document before its slip knows it. */
export type Draft = Omit<SlipDocument, 'id' | 'clientId' | 'clientName'> & { id?: string };

export function invoice(content: Content, fields: Partial<SlipDocument> = {}): Draft {
  const lines = linesOf(content);
  const withTax = lines.reduce((sum, { totalPrice = 0, vatRate }) => sum + totalPrice * (1 + (vatRate ?? 0) / 100), 0);
  return { type: 'invoice', lines, amount: roundToCent(withTax + (fields.deliveryFee ?? 0)), ...fields };
}

export function creditNote(
  creditNoteType: SlipDocument['creditNoteType'],
  content: Content,
  fields: Partial<SlipDocument> = {},
): Draft {
  const lines = linesOf(content);
  // Phones write the amount before tax.
  const amount = lines.reduce((sum, { totalPrice = 0 }) => sum + totalPrice, 0);
  return { type: 'creditNote', creditNoteType, lines, amount, ...fields };
}

export const payment = (
  amount: number,
  paymentType: 'product' | 'packaging',
  treasuryId: string,
  date: string,
  fields: Partial<SlipDocument> = {},
): Draft => ({ type: 'payment', amount, paymentType, treasuryId, date, method: 'cash', reference: '', ...fields });

export const refund = (...paid: Parameters<typeof payment>): Draft => ({ ...payment(...paid), isRefund: true });

const PREFIXES = { invoice: 'FAC', creditNote: 'AV', payment: 'RG' };

export function slip(
  fields: Pick<SettlementSlip, 'id' | 'clientId' | 'clientName'> & Partial<SettlementSlip>,
  drafts: readonly Draft[],
): Slip {
  const { id, clientId, clientName, date = null } = fields;
  const digits = id.slice(1).padStart(4, '0');
  const documents = drafts.map((draft, index): SlipDocument => {
    const own =
      draft.type === 'payment' ? `PAY_${id}_${draft.paymentType}` : `${PREFIXES[draft.type]}_${id}_${index + 1}`;
    return {
      id: own,
      number: `${PREFIXES[draft.type]}${digits}-${index + 1}`,
      date,
      clientId,
      clientName,
      isUsedInSettlementSlip: 1,
      settlementSlipId: id,
      ...draft,
    };
  });
  return { number: `BRD${digits}`, status: 'validated', createdAt: date, warehouseId: '3', ...fields, documents };
}

function linesOf({ goods = 0, vat = 0, productId = 'P1', deposits = {} }: Content): SlipLine[] {
  const lines = Object.entries(deposits).map(([item, pieces]) => depositLine(item, pieces));
  if (goods === 0) return lines;
  const quantity = goods % 10 === 0 ? 10 : 1;
  const designation = PRODUCTS.find(({ id }) => id === productId)?.name ?? 'Solde repris';
  const price = { quantity, unitsPerPackage: 1, unitPrice: goods / quantity, totalPrice: goods, vatRate: vat };
  return [{ type: 'product', productId, designation, ...price }, ...lines];
}

export function depositLine(item: string, quantity: number): SlipLine {
  const bottle = BOTTLES.find(({ id }) => id === item);
  const { designation, unitPrice } = bottle ?? CRATES.find(({ id }) => id === item)!;
  const price = { quantity, unitPrice, totalPrice: quantity * unitPrice, vatRate: 0 };
  const piece = { unitPrice, designation };
  return {
    type: 'packaging',
    designation,
    ...price,
    ...(bottle ? { bottleId: item, bottle: piece } : { crateId: item, crate: piece }),
  };
}
