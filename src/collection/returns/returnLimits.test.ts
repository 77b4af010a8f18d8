import fc from 'fast-check';
import { expect, test } from 'vitest';
import { createBusiness } from '../../../dev-server/core';
import { normalizeSlip, type ServerSlip, type SlipDocument, type SlipLine } from '../../slips/slipRecord';
import { msgLignesRelues, remapReturnDrafts, returnIssueText, returnLineMax, validateReturnQty } from './returnEntry';
import { missingReturnData, type ReturnLine, type ReturnLookups, returnableLines } from './returnLimits';

type Record = { id: string };
const byId = <T extends Record>(rows: readonly T[]) => new Map(rows.map((row) => [row.id, row]));
const lookups = (fields: Partial<ReturnLookups> = {}): ReturnLookups => ({
  invoiceLinesById: new Map(),
  packagingUppById: new Map(),
  goneProducts: new Map(),
  ...fields,
});
const invoice = (id: string, ...lines: SlipLine[]): SlipDocument => ({ id, type: 'invoice', lines });
const creditNote = (fields: Partial<SlipDocument>, ...lines: SlipLine[]): SlipDocument => ({
  id: 'AV',
  type: 'creditNote',
  lines,
  ...fields,
});
const offer = (documents: SlipDocument[], known = lookups()) =>
  returnableLines({ documents }, new Map(), new Map(), known).map((line) => [
    ...[line.key, line.invoiceQty, line.productLimit, line.maxReturnable, line.unitPrice],
  ]);

test.each([
  ['S23', ['Limonade Ranomamy: 24 sold, 5 back, at most 19 at 1000 +20 %, deposit 700']],
  // One product in two kinds of bottle.
  [
    'S18',
    [
      'Cidre Manjavolo: 10 sold, 0 back, at most 10 at 5500 +0 %, deposit 700',
      'Cidre Manjavolo: 10 sold, 0 back, at most 10 at 2500 +0 %, deposit 500',
    ],
  ],
  // Taken over from elsewhere.
  ['S28', []],
])('what customers may bring back on the sample slip %s', (id, expected) => {
  const business = createBusiness();
  const slip = normalizeSlip(
    business.records('settlement_slips').find((row) => row.id === id) as unknown as ServerSlip,
  );
  const products = byId(business.records('products') as unknown as Record[]);
  const bottles = byId(business.records('bottles') as unknown as Record[]);
  expect(missingReturnData(slip, products, lookups())).toEqual({ invoiceIds: [], packagingIds: [], productIds: [] });
  expect(
    returnableLines(slip, products, bottles, lookups()).map(
      (line) =>
        `${line.designation}: ${line.invoiceQty} sold, ${line.alreadyReturned} back, at most ${line.maxReturnable} at ${line.unitPrice} +${line.vatRate} %, deposit ${line.bottleUnitPrice}`,
    ),
  ).toEqual(expected);
});

test('quantities are units, whatever they were sold in', () => {
  const known = lookups({
    packagingUppById: new Map([
      ['six', 6],
      ['gone', undefined],
    ]),
  });
  const sold = (productId: string, fields: SlipLine) => ({ productId, quantity: 2, ...fields });
  const documents = [
    invoice(
      'F1',
      sold('a', { unitsPerPackage: 12, unitPrice: 1_002 }),
      sold('b', { unitsPerPackage: 0, packagingId: 'six', unitPrice: 10_000 }),
      sold('c', { packagingId: 'gone', unitPrice: 7.5 }),
      // The last price counts, unless it is none.
      sold('a', { unitPrice: 83 }),
      sold('a', { unitPrice: 0 }),
      sold('__import__', {}),
      sold('b', { type: 'packaging' }),
      sold('b', { type: 'service' as never }),
      sold('d', { quantity: 0 }),
    ),
  ];
  expect(offer(documents, known)).toEqual([
    ...[
      ['a::-', 28, 28, 28, 83],
      ['b::-', 12, 12, 12, 1_667],
      ['c::-', 2, 2, 2, 8],
    ],
  ]);
  expect(offer([invoice('F1', { productId: 'a', quantity: 1, unitsPerPackage: 12, unitPrice: 1_002 })])).toEqual([
    ['a::-', 12, 12, 12, 84],
  ]);
});

test('a cancelled invoice offers nothing, and leaves nothing over for the next one', () => {
  const line = { productId: 'a', quantity: 2, packagingId: 'twelve' };
  const known = lookups({ packagingUppById: new Map([['twelve', 12]]) });
  const cancelled = (creditNoteType?: SlipDocument['creditNoteType']) => [
    invoice('F1', line),
    creditNote({ relatedInvoiceId: 'F1', creditNoteType }, line),
    invoice('F2', line),
  ];
  const allBack = creditNote({ creditNoteType: 'product' }, { productId: 'a', quantity: 24, unitsPerPackage: 1 });
  for (const documents of [cancelled('cancellation'), cancelled()]) {
    expect(offer(documents, known)).toEqual([['a::-', 24, 24, 24, 0]]);
    expect(offer([...documents, allBack], known)).toEqual([['a::-', 24, 0, 0, 0]]);
  }
});

test('each record that is missing is read once, also when there turns out to be none', () => {
  const own = { productId: 'a', packagingId: 'six', quantity: 1 };
  const documents = [
    { ...invoice('F1'), lines: '' as never },
    invoice('F2', own, own, { productId: 'b', product: { id: 'b' }, unitsPerPackage: 6, packagingId: 'ten' }),
  ];
  const missing = (known: ReturnLookups, includeProducts?: boolean) =>
    Object.values(missingReturnData({ documents }, new Map(), known, includeProducts));
  expect(missing(lookups())).toEqual([['F1'], ['six'], ['a']]);
  expect(missing(lookups(), false)).toEqual([['F1'], ['six'], []]);
  const read = lookups({
    invoiceLinesById: new Map([['F1', [{ productId: 'c' }]]]),
    packagingUppById: new Map([['six', undefined]]),
    goneProducts: new Map([['a', undefined]]),
  });
  expect(missing(read)).toEqual([[], [], ['c']]);
});

const line = (key: string, invoiceQty = 10, productLimit = invoiceQty): ReturnLine => ({
  key,
  productId: key.split('::')[0]!,
  designation: `Produit ${key}`,
  unitPrice: 1,
  vatRate: 0,
  invoiceQty,
  productLimit,
  alreadyReturned: 0,
  maxReturnable: Math.min(invoiceQty, productLimit),
  unitsPerPackage: 1,
});

test('lines of one product share its limit', () => {
  const offered = [line('a::1', 8, 10), line('a::2', 6, 10), line('b::-', 5)];
  const most = (returns: { [key: string]: number }) => offered.map((one) => returnLineMax(one, offered, returns));
  expect(most({ 'a::1': 7, 'b::-': 5 })).toEqual([8, 3, 5]);
  expect(most({ 'a::1': 12 })).toEqual([8, 0, 5]);
});

test('what was typed follows its line to its new key, or is named when it cannot', () => {
  const offered = [line('a::1'), line('b::1'), line('b::2'), line('c::1')];
  const kept = { 'a::1': 2 };
  expect(remapReturnDrafts(offered, kept, {})).toMatchObject({ changed: false, dropped: [] });

  const result = remapReturnDrafts(
    offered,
    { 'a::-': 3, 'b::-': 4, 'c::1': 1, 'gone::-': 0 },
    { 'a::-': '3', 'c::-': ' x' },
  );
  expect(result).toEqual({
    changed: true,
    returns: { 'a::1': 3, 'c::1': 1 },
    drafts: { 'a::1': '3' },
    dropped: [
      { key: 'b::-', qty: 4 },
      { key: 'c::-', qty: 0 },
    ],
  });
  expect(msgLignesRelues(result.dropped, [line('b::-')])).toBe(
    "Bordereau relu : Produit b::- (4 u), c — quantité retirée de la saisie (la ligne n'est plus proposée telle quelle). Vérifiez les quantités avant d'enregistrer.",
  );
  expect(msgLignesRelues([], [])).toBeUndefined();
});

test.each([
  [' 1 2 ', 12, undefined],
  ['007', 7, undefined],
  ['13', 13, 'Quantité max : 12'],
  ['0', undefined, 'Minimum : 1.'],
  ['-3', undefined, 'Minimum : 1.'],
  ['1,5', undefined, 'Quantité en unités entières (ex. 12).'],
  ['+1', undefined, 'Quantité en unités entières (ex. 12).'],
])('"%s" typed where 12 may come back', (text, qty, message) => {
  const { issue, ...result } = validateReturnQty(text, { max: 12 });
  expect([result.qty, issue && returnIssueText(issue)]).toEqual([qty, message]);
});

/** What happens to a slip: goods are sold in packages and bottles, come back in part, and invoices are cancelled. */
const sale = fc.record({
  productId: fc.constantFrom('a', 'b'),
  quantity: fc.integer({ min: 0, max: 4 }),
  packaging: fc.constantFrom('one', 'six', 'twelve', undefined),
  writesUnits: fc.boolean(),
  bottleId: fc.constantFrom('33', '65', undefined),
});
const event = fc.oneof(
  fc.array(sale, { minLength: 1, maxLength: 3 }).map((sales) => ({ sales })),
  fc.array(fc.integer({ min: 0, max: 60 }), { minLength: 1, maxLength: 4 }).map((typed) => ({ typed })),
  fc.nat(5).map((cancelled) => ({ cancelled })),
);
const UNITS: { [packaging: string]: number } = { one: 1, six: 6, twelve: 12 };

test('no unit of a product is credited twice, and all that was sold may come back', () => {
  const known = lookups({ packagingUppById: new Map(Object.entries(UNITS)) });
  fc.assert(
    fc.property(fc.array(event, { maxLength: 12 }), (events) => {
      const documents: SlipDocument[] = [];
      /** Units with the customer, counted apart from the documents. */
      const out = { a: 0, b: 0 };
      const invoices: { document: SlipDocument; units: typeof out; cancelled?: true }[] = [];
      const giveBack = (typed: readonly number[]) => {
        const offered = returnableLines({ documents }, new Map(), new Map(), known).filter(
          (one) => one.maxReturnable > 0,
        );
        const returns: { [key: string]: number } = {};
        offered.forEach((one, n) => {
          returns[one.key] = Math.min(typed[n % typed.length]!, returnLineMax(one, offered, returns));
        });
        for (const { key, productId } of offered) out[productId as 'a' | 'b'] -= returns[key]!;
        const lines = offered.map(({ key, productId }) => ({ productId, quantity: returns[key], unitsPerPackage: 1 }));
        documents.push(creditNote({ creditNoteType: 'product' }, ...lines));
      };

      for (const happened of events) {
        if ('sales' in happened) {
          const units = { a: 0, b: 0 };
          const lines = happened.sales.map(({ productId, quantity, packaging, writesUnits, bottleId }): SlipLine => {
            const upp = packaging ? UNITS[packaging]! : 1;
            units[productId] += quantity * upp;
            const unitsPerPackage = writesUnits ? upp : undefined;
            return {
              productId,
              quantity,
              packagingId: packaging,
              unitsPerPackage,
              product: { id: productId, bottleId },
            };
          });
          const document = invoice(`F${documents.length}`, ...lines);
          documents.push(document);
          invoices.push({ document, units });
          out.a += units.a;
          out.b += units.b;
        } else if ('typed' in happened) {
          giveBack(happened.typed);
        } else {
          // The office cancels an invoice only while all its goods are still with the customer.
          const chosen = invoices[happened.cancelled];
          if (!chosen || chosen.cancelled || chosen.units.a > out.a || chosen.units.b > out.b) continue;
          chosen.cancelled = true;
          out.a -= chosen.units.a;
          out.b -= chosen.units.b;
          const { id, lines } = chosen.document;
          documents.push(creditNote({ creditNoteType: 'cancellation', relatedInvoiceId: id }, ...lines!));
        }
        expect(Math.min(out.a, out.b)).toBeGreaterThanOrEqual(0);
      }
      giveBack([Number.POSITIVE_INFINITY]);
      expect(out).toEqual({ a: 0, b: 0 });
    }),
    { numRuns: 500 },
  );
});
