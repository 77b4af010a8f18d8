/** Two orders to a supplier of the sample business, with amounts worked out by hand. */
import { beforeEach, expect, test } from 'vitest';
import { calendarOf } from '../../../dev-server/samples/calendar';
import { BOTTLES, CRATES, PRODUCTS } from '../../../dev-server/samples/catalogue';
import { samplePurchaseOrders } from '../../../dev-server/samples/purchaseOrders';
import { PRODUCT_SUPPLIERS, PRODUCT_WAREHOUSES, SUPPLIER_PACKAGINGS } from '../../../dev-server/samples/suppliers';
import { createPhone } from '../../../tests/support/phone';
import type { Warehouse } from '../../kit/warehouses';
import { installPlatform } from '../../link/platform';
import type { Bottle, Crate, Product } from '../../products/productRecord';
import { purchaseFigures, purchasePlan, standingsOf } from '../order-form/purchaseFigures';
import { readPurchaseOrder } from '../purchaseOrder';
import { lineAfterAddText, orderQuantitiesText } from '../purchaseTotals';
import { addArticle, changeQuantity, editLine, type LinesOrRefusal, withUnitPrice } from './lineCommands';
import { contentOf, type Lines, linesForPackaging } from './orderLines';
import { computePackagingLines, depositsChangedText } from './purchaseDeposits';
import { byId, type PurchaseReferences } from './purchaseReferences';
import { buildSupplierCatalog, findPackaging, linePriceOf } from './supplierCatalogue';
import { NO_TRANSPORT_FEE, type TransportFee } from './transportFee';

const NOW = Date.UTC(2027, 0, 4, 8);
const products = byId(PRODUCTS as readonly Product[]);
const catalog = buildSupplierCatalog('SUP1', PRODUCT_SUPPLIERS, SUPPLIER_PACKAGINGS);
const references = {
  isLoaded: true,
  catalog,
  products,
  unreadable: {},
  rules: null,
  switches: PRODUCT_WAREHOUSES,
  bottles: byId(BOTTLES as readonly Bottle[]),
  crates: byId((CRATES as readonly Crate[]).filter(({ deletedAt }) => !deletedAt)),
  warehouses: [
    { id: '3', name: 'Dépôt' },
    { id: '4', name: 'Annexe' },
  ] as Warehouse[],
} as unknown as PurchaseReferences;

beforeEach(() => installPlatform(createPhone({ now: NOW }).platform));

const linesIn = (result: LinesOrRefusal): Lines => {
  if (result.refusal !== undefined) throw new Error(result.refusal);
  return result.lines;
};
const add = (lines: Lines, productId: string, quantity: number, packagingId?: string): Lines => {
  const product = products.get(productId)!;
  const packaging = findPackaging(catalog, productId, packagingId);
  return linesIn(addArticle(lines, { product, quantity, packaging, price: linePriceOf(catalog, product, packaging) }));
};
const pieces = (deposits: Lines) =>
  deposits.map(({ bottleId, crateId, quantity, unitPrice }) => `${bottleId ?? crateId} ${quantity} × ${unitPrice}`);

test('a new order: packages and single units, discounts and a surcharge, pooled crates, transport, a new price', () => {
  let lines = add([], 'P1', 3, 'SP1');
  expect(lines[0]).toMatchObject({ supplierPackagingLabel: 'Carton 24 (×24)', unitPrice: 14_900, totalPrice: 52_298 });
  lines = linesIn(changeQuantity(lines, lines[0]!, 5));
  lines = add(add(add(lines, 'P2', 3, 'SP6'), 'P2', 3), 'P3', 7);
  expect(lines.map(({ unitPrice, discount, totalPrice }) => [unitPrice, discount, totalPrice])).toEqual([
    [14_900, 2.5, 87_164],
    [12_188, 0, 43_877],
    [812.5, 4, 2_807.5],
    [2_950, -5, 26_018],
  ]);
  const transport: TransportFee = { mode: 'per_package', unitCost: 350, unitCount: 0, total: 0 };
  const figures = purchaseFigures({ lines, transport }, references, undefined);
  expect(pieces(figures.deposits)).toEqual(['B1 120 × 700', 'B2 48 × 500', 'K2 7 × 10000']);
  expect(figures.totals).toEqual({
    productSubtotal: 133_222.5,
    packagingSubtotal: 178_000,
    subtotal: 311_222.5,
    vatAmount: 26_644,
    totalDiscount: 929,
    transportFee: 6_300,
    total: 344_166.5,
  });
  expect(orderQuantitiesText(lines)).toBe('8 colis · 175 unités');

  lines = withUnitPrice(lines, linesForPackaging(lines, 'P1', 'SP1'), 15_250);
  expect(lines.map(({ totalPrice }) => totalPrice)).toEqual([89_213, 43_877, 2_807.5, 26_018]);
  expect(purchaseFigures({ lines, transport }, references, undefined).totals.total).toBe(346_215.5);

  const dearer = new Map(references.bottles).set('B1', { ...references.bottles.get('B1')!, unitPrice: 750 });
  const { lines: deposits } = computePackagingLines(lines, { ...references, bottles: dearer });
  expect(depositsChangedText(deposits, figures.deposits).replace(/\s/g, ' ')).toBe(
    'Les emballages ont changé depuis l’affichage (184 000 au lieu de 178 000 : fiche produit, bouteille ou casier modifiée entre-temps — emballages recalculés : Bouteille 65 cl (bouteille) 120 × 750 ; Bouteille 33 cl (bouteille) 48 × 500 ; Casier 24 (casier) 7 × 10 000) : rien n’a été enregistré. Vérifiez les montants affichés, puis enregistrez à nouveau.',
  );
  expect(purchaseFigures({ lines, transport }, { ...references, bottles: dearer }, undefined).totals).toMatchObject({
    subtotal: 318_929.5,
    vatAmount: 26_986,
    transportFee: 6_300,
    total: 352_215.5,
  });
});

test('a stored order, received in part: a line joins another one, a quantity stops at what has come in', () => {
  const stored = samplePurchaseOrders(calendarOf(NOW)).find(({ id }) => id === 'PO1')!;
  // Old rows hold numbers as texts.
  const order = readPurchaseOrder({
    ...stored,
    lines: stored.lines.map((line) => ({ ...line, quantity: `${line.quantity}` })),
  });
  let { lines, transport, warehouseId } = contentOf(order);
  const total = () => purchaseFigures({ lines, transport }, references, order).totals.total;
  const { warehouses, switches } = references;
  const plan = purchasePlan(warehouseId, order, { allowedIds: null, activeId: '3' }, warehouses, switches, null);
  const standings = () => lines.map(({ id }) => standingsOf(lines, plan).get(id!)!);
  expect(total()).toBe(112_752_160);
  expect(standings().map(({ state, frozen }) => `${state} ${frozen}`)).toEqual([
    ...['undefined recue', 'undefined undefined', 'undefined undefined', 'gardee gardee'],
  ]);

  const priceOf = linePriceOf.bind(null, catalog);
  const edit = { quantity: 4, packaging: findPackaging(catalog, 'P2', 'SP6'), product: products.get('P2'), priceOf };
  lines = linesIn(editLine(lines, lines[2]!, edit));
  expect(lineAfterAddText(lines[1]!)).toBe('Ligne après l’ajout : 6 colis · 90 unités');
  expect([lines[1]!.totalPrice, total()]).toEqual([84_169, 112_849_369]);

  lines = linesIn(changeQuantity(lines, lines[0]!, 4, standings()[0]));
  expect(changeQuantity(lines, lines[0]!, 3, standings()[0]).refusal).toMatch(/^Une partie de cette ligne est déjà/);
  expect(total()).toBe(112_714_249);

  transport = { ...NO_TRANSPORT_FEE, mode: 'per_bottle', unitCost: 35 };
  expect(total()).toBe(112_714_114);
  // What had come in of the deposits is not received again.
  expect(
    purchaseFigures({ lines, transport }, references, order).deposits.map((line) => [
      line.bottleId ?? line.crateId,
      line.quantity,
      line.receivedQuantity,
    ]),
  ).toEqual([
    ['B1', 48, 48],
    ['B2', 90, undefined],
    ['K2', 6, 2],
  ]);
});
