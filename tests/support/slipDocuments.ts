/** Documents of settlement slips for tests, each from the few figures that matter. */
import fc from 'fast-check';
import type { SlipDocument, SlipLine } from '../../src/slips/slipRecord';

interface Amounts {
  /** Before tax. */
  goods?: number;
  /** Tax rate of the goods, in percent. */
  rate?: number;
  deposit?: number;
}

export const invoice = (
  { fee, ...amounts }: Amounts & { fee?: number },
  fields: Partial<SlipDocument> = {},
): SlipDocument => ({ id: 'FA', type: 'invoice', lines: linesOf(amounts), deliveryFee: fee, ...fields });

export const creditNote = (amounts: Amounts, fields: Partial<SlipDocument> = {}): SlipDocument => ({
  id: 'AV',
  type: 'creditNote',
  lines: linesOf(amounts),
  ...fields,
});

export const payment = (
  amount: number,
  paymentType: SlipDocument['paymentType'] = 'product',
  fields: Partial<SlipDocument> = {},
): SlipDocument => ({ id: 'RG', type: 'payment', amount, paymentType, ...fields });

/** Whatever documents a slip may hold; every amount is a multiple of `step`. */
export function anyDocuments(step: number): fc.Arbitrary<SlipDocument[]> {
  const amount = fc.integer({ min: 0, max: 20_000_000 }).map((steps) => Math.round(steps * step * 100) / 100);
  const amounts = fc.record({ goods: amount, rate: fc.constantFrom(0, 20), deposit: amount });
  const flag = fc.constantFrom(undefined, 1, true);
  return fc.array(
    fc.oneof(
      fc.tuple(amounts, amount).map(([all, fee]) => invoice({ ...all, fee })),
      amounts.map((all) => creditNote(all)),
      fc
        .tuple(amount, fc.constantFrom('product', 'packaging', undefined), flag, flag)
        .map(([paid, part, isRefund, isRounding]) => payment(paid, part, { isRefund, isRounding })),
    ),
    { maxLength: 12 },
  );
}

function linesOf({ goods, rate, deposit }: Amounts): SlipLine[] {
  const lines: SlipLine[] = [];
  if (goods !== undefined) lines.push({ type: 'product', totalPrice: goods, vatRate: rate });
  if (deposit !== undefined) lines.push({ type: 'packaging', totalPrice: deposit });
  return lines;
}
