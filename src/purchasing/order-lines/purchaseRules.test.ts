/*
 * Checks the rules behind the entry of a purchase order: prices, deposits, transport, destination
 * warehouses, closed articles and the refusals before a save. The functions are called directly on
 * small literal records, without screen or server. Tables hold the inputs with the expected
 * results, and small builders fill in the fields that a case does not care about. The default
 * line, `L1` for product `P1`, runs through most groups, so changing it shifts many expectations
 * at once. French texts are compared in whole or in part, which means that rewording a message can
 * fail a test here although the rule still holds.
 */
import { expect, test } from 'vitest';
import type { Warehouse } from '../../kit/warehouses';
import type { DocumentLine } from '../../orders/orderRecord';
import type { Bottle, Crate, Product, ProductSupplier, SupplierPackaging } from '../../products/productRecord';
import { missingSheetsText, unreadableListsText } from '../order-form/purchaseNotices';
import { isCrate } from '../purchaseLines';
import { discountText, lineAmounts } from '../purchaseTotals';
import { type LineStanding, lineStandings, type PurchaseChoice } from './closedLines';
import {
  exclusionOf,
  optionNote,
  planDestinationWarehouses,
  type WarehouseExclusion,
  warehouseReplacedNotice,
} from './destinationWarehouse';
import { changeQuantity, removeLine } from './lineCommands';
import {
  contentOf,
  enteredLines,
  entryFingerprint,
  frozenPackagingView,
  isDeposit,
  storedOrderFingerprint,
} from './orderLines';
import { type CheckedOrder, refuseLines, validatePurchaseOrder } from './purchaseChecks';
import { computePackagingLines } from './purchaseDeposits';
import { byId } from './purchaseReferences';
import {
  buildSupplierCatalog,
  type CatalogPackaging,
  priceSourceOf,
  priceSourceText,
  purchasePriceFor,
} from './supplierCatalogue';
import { NO_TRANSPORT_FEE, recomputeTransportFee, type TransportFee, validateTransportFee } from './transportFee';

const line = (fields: Partial<DocumentLine>): DocumentLine => ({
  id: 'L1',
  productId: 'P1',
  quantity: 1,
  unitPrice: 100,
  totalPrice: 100,
  ...fields,
});
/**
 * A pack price of 0 stands for "no price of its own": the default pack therefore makes the price
 * rules fall back on the unit price times 3.
 */
const packaging = (fields: Partial<CatalogPackaging>): CatalogPackaging => ({
  id: 'SP1',
  label: 'Carton',
  unitsPerPackage: 3,
  purchasePrice: 0,
  discount: 0,
  isDefault: false,
  minPurchaseQty: null,
  ...fields,
});

// ---------- Prices ----------

test('of two links to a product the later one counts, with its own packages, the starred one first', () => {
  const link = (id: string, fields: Partial<ProductSupplier> = {}) =>
    ({ id, productId: 'P1', supplierId: 'S1', purchasePrice: 5, ...fields }) as ProductSupplier;
  const row = (id: string, productSupplierId: string, fields: object = {}) =>
    ({ id, productSupplierId, label: '', ...fields }) as SupplierPackaging;
  // C comes later than B but is deleted, and D belongs to another supplier, so B is the last link
  // that counts. Package 1 hangs on A and must go with it.
  const catalog = buildSupplierCatalog(
    'S1',
    [link('A'), link('B'), link('C', { deletedAt: 'x' }), link('D', { supplierId: 'S2' })],
    [row('1', 'A'), row('2', 'B', { unitsPerPackage: 12 }), row('3', 'B', { isDefault: 1 }), row('4', 'D')],
  );
  expect([...catalog.values()].map(({ productSupplierId }) => productSupplierId)).toEqual(['B']);
  // Package 3 comes first because it is the default, although it was read after 2. Empty labels
  // are made up from the number of units, and a package without a number holds 1.
  expect(catalog.get('P1')!.packagings.map(({ id, label, unitsPerPackage }) => [id, label, unitsPerPackage])).toEqual([
    ['3', 'Pack 1', 1],
    ['2', 'Pack 12', 12],
  ]);
});

// The order of sources is the pack price, then the supplier’s unit price, then that of the
// product. A multiplied price is rounded, 12.345 × 3 = 37.035 giving 37, while a single unit keeps
// 12.345 as it is.
test.each<[CatalogPackaging | null, number, number, number, string]>([
  [packaging({ purchasePrice: 40 }), 12.345, 9, 40, 'Source : prix du colis chez le fournisseur.'],
  [packaging({}), 12.345, 9, 37, 'donc prix du fournisseur à l’unité (12 Ar) × 3 unités.'],
  [packaging({ unitsPerPackage: 1 }), 12.345, 9, 12.345, 'prix du fournisseur à l’unité (12 Ar) × 1 unité.'],
  [packaging({}), 0, 9, 27, 'donc prix d’achat de la fiche produit (9 Ar) × 3 unités.'],
  [null, 12.345, 9, 12.345, 'Source : prix du fournisseur à l’unité.'],
  [null, 0, 9, 9, 'Source : prix d’achat de la fiche produit (aucun prix chez ce fournisseur).'],
  [packaging({}), 0, 0, 0, 'la ligne sera à 0.'],
])(
  'a new line in %j, at %d of the supplier and %d of the product, costs %d: %s',
  (pack, supplier, product, price, text) => {
    expect(purchasePriceFor(pack, supplier, product)).toBe(price);
    // Number formats and French punctuation may use no-break spaces; they are turned into plain
    // ones before the comparison.
    expect(priceSourceText(priceSourceOf(pack, supplier, product)).replace(/\s/g, ' ')).toContain(text);
  },
);

// Discount and tax are rounded one after the other, the tax on the net amount: 2,450 × 12 =
// 29,400, less 882 is 28,518, and 20 % of that is 5,703.6, so 5,704. A negative discount is a
// surcharge and raises the net. Halves go upwards, which is why 0.5 gives 1 but −0.5 gives 0.
test.each([
  [1_000, 3, 5, 20, [150, 2_850, 570, 3_420]],
  [999, 1, 2.5, 0, [25, 974, 0, 974]],
  [1_000, 1, -10, 0, [-100, 1_100, 0, 1_100]],
  [100, 1, 0.5, 0, [1, 99, 0, 99]],
  [100, 1, -0.5, 0, [0, 100, 0, 100]],
  [2_450, 12, 3, 20, [882, 28_518, 5_704, 34_222]],
])('%d × %d at %d %% and %d %% of tax', (price, quantity, discount, vat, expected) => {
  const amounts = lineAmounts(price, quantity, discount, vat);
  // Rounding −0.5 can give −0, which `toEqual` tells apart from 0; adding 0 removes the sign.
  expect([amounts.discountAmt + 0, amounts.net, amounts.vat, amounts.total]).toEqual(expected);
});

test('a discount is written with a minus, a surcharge with a plus', () => {
  expect([2.5, 0, -5].map(discountText)).toEqual(['−2,5 %', '0 %', '+5 %']);
});

// ---------- Deposits ----------

const BOTTLES = byId([
  { id: 'B1', designation: 'Verre', unitPrice: 700 },
  { id: 'B2', unitPrice: 50, packagingType: 'disposable' },
  { id: 'B3', unitPrice: 'abc' as unknown as number },
] as Bottle[]);
/**
 * K2 and K3 differ on purpose: a capacity of 0 counts as 1, whereas an unreadable one is a problem
 * and yields no crates.
 */
const CRATES = byId([
  { id: 'K1', designation: 'Casier 24', capacity: 24, unitPrice: 10 },
  { id: 'K2', capacity: 0, unitPrice: 10 },
  { id: 'K3', capacity: 'x' as unknown as number, unitPrice: 10 },
] as Crate[]);
/**
 * Builds one product and one line for each tuple, P0, P1 and so on. The lines have no package
 * size, so the quantity is also the number of units. The answer is shortened to strings such as
 * "25 B1,2 K1", bottles before crates, and problems are cut at the dash to leave out the advice.
 */
const deposits = (...goods: [quantity: number, bottleId?: string, purchaseCrateId?: string][]) => {
  const products = goods.map(([, bottleId, purchaseCrateId], n) => ({ id: `P${n}`, bottleId, purchaseCrateId }));
  const references = { catalog: new Map(), products: byId(products as Product[]), bottles: BOTTLES, crates: CRATES };
  const lines = goods.map(([quantity], n) => line({ productId: `P${n}`, quantity }));
  const { lines: found, problems, missing } = computePackagingLines(lines, references);
  return {
    pieces: found.map(({ bottleId, crateId, quantity }) => `${quantity} ${bottleId ?? crateId}`).join(),
    problems: problems.map((text) => text.split(' — ')[0]),
    missing: missing.map(({ kind, id }) => `${kind} ${id}`),
  };
};

// The first row shows why units are added before rounding up: 20 and 5 make 25, one more than a
// crate of 24 holds, hence 2 K1. In the third row the disposable bottle vanishes, yet its 6 units
// still need a crate. The two lines with B9 report it once.
test.each<[string, ReturnType<typeof deposits>, Partial<ReturnType<typeof deposits>>]>([
  ['products share their crates', deposits([20, 'B1', 'K1'], [5, 'B1', 'K1']), { pieces: '25 B1,2 K1' }],
  ['a crate without a capacity holds one', deposits([3, undefined, 'K2']), { pieces: '3 K2' }],
  ['what is thrown away carries none', deposits([6, 'B2', 'K1']), { pieces: '1 K1' }],
  ['a deleted record is left out', deposits([6, 'B9'], [6, 'B9', 'K9']), { missing: ['bottle B9', 'crate K9'] }],
  ['an unreadable price', deposits([6, 'B3']), { problems: ['Bouteille « B3 » : prix illisible (abc)'] }],
  [
    'an unreadable capacity',
    deposits([6, 'B1', 'K3']),
    { pieces: '6 B1', problems: ['Casier « K3 » : capacité invalide (x)'] },
  ],
  ['no readable quantity', deposits([0, 'B1']), { problems: ['Ligne « P0 » : nombre d’unités invalide (0 × 1)'] }],
])('deposits: %s', (_, found, expected) => {
  // A row names only what is not empty; the defaults make sure that nothing else was found, such
  // as a problem beside a missing record.
  expect(found).toEqual({ pieces: '', problems: [], missing: [], ...expected });
});

test('a deposit from elsewhere is never taken for goods or for a bottle, and goods without an id get one', () => {
  expect(
    [{ crateId: 'K1' }, { bottleId: 'B1' }, { packagingType: 'crate' as const }].map((fields) => isCrate(line(fields))),
  ).toEqual([true, false, true]);
  // Either field is enough to make a line a deposit, `type` or `packagingType`, as the second and
  // third lines show. Only the first is left as goods, and it receives an id since it came without
  // one.
  const lines = [line({ id: undefined }), line({ type: 'packaging' }), line({ packagingType: 'crate' })];
  expect(lines.map(isDeposit)).toEqual([false, true, true]);
  expect(enteredLines(lines).map(({ id }) => id)).toEqual([expect.stringMatching(/^L\d+/)]);
});

test('an entry is the same as the stored order until something of it is changed', () => {
  // The count of its transport fee is that of earlier lines, and one line has no id.
  const order = {
    id: 'PO1',
    supplierId: 'S1',
    lines: [line({ id: undefined, quantity: 3, unitsPerPackage: 12 }), line({ type: 'packaging', bottleId: 'B1' })],
    expectedDate: '2027-01-11T00:00:00.000Z',
    transportFeeMode: 'per_bottle',
    transportFeeUnitCost: 50,
    transportFeeUnitCount: 10,
    transportFee: 500,
  } as const;
  const content = contentOf(order);
  const changes = [
    { expectedDate: '2027-01-12' },
    { warehouseId: '3' },
    { transport: NO_TRANSPORT_FEE },
    { lines: [] },
  ];
  // The stored fee of 500 was for 10 bottles. The lines now hold 3 × 12 = 36, so the content shows
  // 36 × 50 = 1,800. Even so the fingerprints must agree, or merely opening such an order would
  // pass for a change by the user.
  expect([content.transport.total, entryFingerprint(content)]).toEqual([1_800, storedOrderFingerprint(order)]);
  // Keeps the changes that the fingerprint fails to notice, so a failure shows which field was
  // forgotten.
  expect(
    changes.filter((change) => entryFingerprint({ ...content, ...change }) === storedOrderFingerprint(order)),
  ).toEqual([]);
});

// ---------- Transport ----------

test.each<[Partial<TransportFee>, [unitCount: number, total: number] | null, string | null]>([
  [{ mode: 'none', total: 5_000 }, null, null],
  [{ mode: 'flat', unitCost: 12_000 }, [1, 12_000], null],
  [{ mode: 'per_bottle', unitCost: 50 }, [36, 1_800], null],
  [{ mode: 'per_package', unitCost: 50, unitCount: 10, total: 500 }, null, null],
  [{ mode: 'flat' }, [1, 0], 'saisissez un montant positif'],
  [{ mode: 'flat', unitCost: Number.NaN }, [1, Number.NaN], 'Montant des frais de transport illisible'],
])('the transport fee %j', (given, changed, refusal) => {
  const fee = { ...NO_TRANSPORT_FEE, ...given };
  // Null means that there is nothing to update: no fee at all, or a count and total that already
  // fit, like 10 packages × 50 = 500. With 36 bottles at 50 the result is 1,800. A flat fee has a
  // count of 1.
  const now = recomputeTransportFee(fee, { totalBottles: 36, totalPackages: 10 });
  expect(now && [now.unitCount, now.total]).toEqual(changed);
  // When nothing was recomputed, the fee as given is the one to be judged.
  const text = validateTransportFee(now ?? fee);
  // Without an expected refusal the text itself must be null; otherwise it is enough that it
  // contains the given words.
  expect(refusal === null ? text : text?.includes(refusal)).toBe(refusal === null ? null : true);
});

// ---------- Warehouses ----------

const WAREHOUSES = [
  { id: '1', name: 'Dépôt', isDefault: 1 },
  { id: '2', name: 'Annexe', isPrimaryMerchandise: '1' },
  { id: '3', name: 'Vides', isEmptyPackagingOnly: true },
  { id: '4', name: 'Ancien', isActive: 0 },
  { id: '5', name: 'Supprimé', deletedAt: 'x' },
  { id: '6', name: '', code: 'PT' },
] as Warehouse[];
/**
 * `currentId` is the warehouse that the order has already, `activeId` that of the phone, and
 * `allowedIds` those of the account, where null sets no limit.
 */
const destinations = (currentId: string | null, activeId: string | null = null, allowedIds: string[] | null = null) =>
  planDestinationWarehouses({ warehouses: WAREHOUSES, allowedIds, currentId, activeId });

// Warehouses 3, 4 and 5 are not offered: one takes empties only, one is inactive, one is deleted.
// The phone’s own is proposed only if it is among those offered, so with 4 the choice falls to 2,
// the one for goods. An order that already has 4 sees it first in the list, but 2 is still what
// would be proposed.
test.each<[string, ReturnType<typeof destinations>, string, string]>([
  ['the phone’s own is proposed', destinations(null, '6'), '1,2,6', '6'],
  ['else that for goods', destinations(null, '4'), '1,2,6', '2'],
  ['else the default one', destinations(null, null, ['1', '6', '3']), '1,6', '1'],
  ['else none', destinations(null, null, ['6']), '6', ''],
  ['an order keeps its own', destinations('4'), '4,1,2,6', '2'],
])('warehouses of an order: %s', (_, plan, offered, proposed) => {
  expect([plan.options.map(({ entrepot }) => entrepot.id).join(), plan.defautId]).toEqual([offered, proposed]);
});

// The account may use 2, 3, 4 and 6. A current warehouse stays in the options with a note that
// says why it would not be offered otherwise. Warehouse 5 is deleted but still has a record to
// show; 9 is in no list, so it has no option and hence no note.
test.each<[string, WarehouseExclusion | null, string | undefined]>([
  ['2', null, 'Proposé d’office pour un bon neuf'],
  ['4', 'inactif', 'Inactif — entrepôt actuel du bon'],
  ['3', 'vides', 'Emballages vides uniquement — entrepôt actuel du bon'],
  ['1', 'hors-compte', 'Hors de vos entrepôts — entrepôt actuel du bon'],
  ['5', 'absent', 'Hors de vos entrepôts — entrepôt actuel du bon'],
  ['9', 'absent', undefined],
])('a new order for warehouse %s: %s', (id, reason, note) => {
  const plan = destinations(id, null, ['2', '3', '4', '6']);
  const option = plan.options.find(({ entrepot }) => entrepot.id === id);
  expect([exclusionOf(plan, id), option && optionNote(option, true)]).toEqual([reason, note]);
});

test('a warehouse that was replaced is named with its reason and its replacement', () => {
  expect(warehouseReplacedNotice('Ancien', 'inactif', 'Annexe')).toBe(
    'L’entrepôt « Ancien » est inactif : il n’est pas proposé pour un bon de commande.\nEntrepôt posé à sa place : « Annexe ». Vérifiez-le avant d’enregistrer.',
  );
  // Without a replacement the user is asked to choose, instead of being told what was put in its
  // place.
  expect(warehouseReplacedNotice('7', 'absent', '')).toMatch(/\nChoisissez l’entrepôt destinataire avant/);
});

// ---------- Closed articles ----------

const OPEN = { open: new Set(['P1']) };
/**
 * Nothing is open here, which differs from a plan of null: that one means it is not known what is
 * open.
 */
const CLOSED = { open: new Set<string>() };
const received = line({ receivedQuantity: 4, quantity: 6 });

// The expected values are state, frozen and chip. A closed line is kept only if the stored order
// has it in the same package and warehouse; in any other case it counts as new. Several reasons
// can freeze a line, and just one is given: a part already received goes before a changed
// warehouse. While the plan is unknown no line is called closed, but one from the stored order is
// frozen.
test.each<[string, DocumentLine, Partial<PurchaseChoice>, (string | undefined)[]]>([
  ['open', line({}), { plan: OPEN }, []],
  ['closed and new', line({}), {}, ['nouvelle', undefined, 'Achat fermé : à retirer']],
  ['closed and kept', line({}), { stored: stored('3') }, ['gardee', 'gardee', 'Achat fermé : ligne gardée']],
  [
    'in another package',
    line({ supplierPackagingId: 'X' }),
    { stored: stored('3') },
    ['nouvelle', undefined, 'Achat fermé : à retirer'],
  ],
  [
    'moved to a warehouse',
    line({}),
    { stored: stored('4') },
    ['nouvelle', 'entrepot-enregistre', 'Achat fermé : à retirer'],
  ],
  ['moved, and open there', line({}), { plan: OPEN, stored: stored('4') }, [undefined, 'entrepot-enregistre']],
  [
    'of an order without a warehouse',
    line({}),
    { stored: stored(null) },
    ['nouvelle', undefined, 'Achat fermé : à retirer'],
  ],
  ['not known yet', line({}), { plan: null, stored: stored('4') }, [undefined, 'inconnu']],
  ['received in part', received, {}, ['nouvelle', 'recue', 'Achat fermé : cocher la case']],
  [
    'received, and moved',
    received,
    { stored: stored('4') },
    ['nouvelle', 'recue', 'Achat fermé : rétablir l’entrepôt'],
  ],
])('a line whose article is %s', (_, given, choice, [state, frozen, chip]) => {
  // `choice` is spread last so that a row can replace the closed plan, even with null. An open
  // line may have no standing at all, hence the optional access and the empty expectation in the
  // first row.
  const standing = lineStandings([given], { warehouseId: '3', warehouse: 'Dépôt', plan: CLOSED, ...choice }).get('L1');
  expect([standing?.state, standing?.frozen, standing?.chip]).toEqual([state, frozen, chip]);
});

/**
 * A function declaration, because the table above calls it before this point and a `const` could
 * not be used yet. The stored line equals the default one, so only the warehouse, or what a row
 * changes in its own line, makes a difference.
 */
function stored(warehouseId: string | null): PurchaseChoice['stored'] {
  return { lines: [line({})], warehouseId, plan: CLOSED, warehouse: 'Annexe' };
}

test('“−” does not remove a line that could not come back; the bin does, unless a part of it has come in', () => {
  const one = line({});
  // A quantity of 0 is what “−” asks for on a line of one piece.
  const last = (standing: LineStanding) => changeQuantity([one], one, 0, standing);
  expect(last({ state: 'gardee' }).refusal).toMatch(/^Ligne gardée d’un article fermé.* touchez la corbeille\.$/);
  expect(last({ frozen: 'inconnu' }).refusal).toMatch(/^Cases « BC \(achat\) ».* touchez la corbeille\.$/);
  // A line frozen only by its former warehouse goes away with “−” as well. `removeLine` takes no
  // standing: what it looks at is the line, and there the received quantity decides.
  expect([last({ frozen: 'entrepot-enregistre' }), removeLine([one], one)]).toEqual([{ lines: [] }, { lines: [] }]);
  expect(removeLine([received], received).refusal).toMatch(/^Une partie de cette ligne est déjà entrée/);
});

test('a line keeps the package in which it was bought', () => {
  // The stored label carries the number of units and a trailing space; both are cut off to give
  // "Carton 24". The units come from the line, 12, even though the package of that name now holds
  // 24.
  const bought = line({ supplierPackagingId: 'SP1', supplierPackagingLabel: 'Carton 24 (x12) ', unitsPerPackage: 12 });
  const today = packaging({ label: 'Carton 24', unitsPerPackage: 24 });
  const before = { label: 'Carton 24', unitsPerPackage: 12 };
  expect(frozenPackagingView(bought, today)).toEqual({ colis: before, autresUnites: 24 });
  expect(frozenPackagingView(bought, null)).toEqual({ colis: before, autresUnites: null });
  // With equal units there is nothing to tell apart, so today’s package is shown itself and no
  // other number is given.
  expect(frozenPackagingView({ ...bought, unitsPerPackage: 24 }, today)).toEqual({ colis: today, autresUnites: null });
});

// ---------- Why an order cannot be saved ----------

test('the reasons against a save come in their order', () => {
  const products = byId([{ id: 'P1', bottleId: 'B1' }] as Product[]);
  // Starts with all the obstacles at once, so that each text proves which check comes before the
  // others still standing.
  let order: CheckedOrder = {
    warehouseId: null,
    warehouseOptional: false,
    expectedDate: '',
    lines: [],
    catalogLoading: true,
    references: { catalog: new Map(), products, bottles: BOTTLES, crates: CRATES },
    unreadable: { products: 'coupure', bottles: 'coupure', crates: 'coupure' },
    depositProblems: ['Casier illisible.'],
    transport: { ...NO_TRANSPORT_FEE, mode: 'per_bottle', unitCost: 50 },
  };
  // Each step takes away the obstacle named by the text before it. The empty first step shows the
  // order as it starts.
  const steps: Partial<CheckedOrder>[] = [
    ...[
      {},
      { warehouseOptional: true },
      { expectedDate: '2027-01-05' },
      { lines: [line({})] },
      { catalogLoading: false },
    ],
    ...[{ unreadable: { crates: 'coupure' } }, { depositProblems: [] }, { transport: NO_TRANSPORT_FEE }],
  ];
  const texts = steps.map((step) => {
    // Changes add up: a step keeps what the earlier ones have put right.
    order = { ...order, ...step };
    return validatePurchaseOrder(order);
  });
  // The fifth text leaves out the crates although their list failed too, because product P1 has
  // none. For the same reason a failure of the crates alone no longer blocks in the sixth, where
  // the deposit problem comes to light.
  expect(texts).toEqual([
    'Sélectionnez un entrepôt destinataire',
    'La date prévue de réception est requise',
    'Ajoutez au moins une ligne produit',
    'Chargement du catalogue en cours : patientez quelques secondes puis réessayez (rien n’a été enregistré).',
    'Les prix d’achat et les emballages automatiques n’ont pas pu être calculés (liste des produits illisible : coupure ; liste des bouteilles illisible : coupure) : rien n’a été enregistré. Vérifiez la connexion, touchez « Recharger » puis réessayez.',
    'Casier illisible. Rien n’a été enregistré.',
    'Frais de transport (par bouteille) invalides : le total des frais de transport doit être supérieur à 0 : aucune bouteille dans la commande pour l’instant. Rien n’a été enregistré.',
    null,
  ]);
});

test('then wrong values, closed articles, and those that cannot be removed', () => {
  // The default plan applies only to undefined, so an explicit null goes through as "unknown".
  const refusal = (lines: DocumentLine[], plan: PurchaseChoice['plan'] = CLOSED) => {
    const choice = { warehouseId: '3', warehouse: 'Dépôt', plan };
    return refuseLines(lines, choice, lineStandings(lines, choice));
  };
  expect(refusal([line({ discount: 101 })])?.text).toMatch(/^Une remise hors de −100 à 100/);
  expect(refusal([line({})])?.text).toMatch(/^« P1 » n’est pas ouvert à l’achat pour l’entrepôt « Dépôt »/);
  // One line could be removed and the other has partly come in; the text about the second wins.
  expect(refusal([line({}), received])?.text).toMatch(/^1 ligne déjà reçue en partie est fermée à l’achat/);
  // As long as nobody knows what is open, closed articles do not stop a save here.
  expect(refusal([received], null)).toBeNull();
});

test('unreadable lists and missing records are told in one sentence', () => {
  expect(unreadableListsText({})).toBeNull();
  expect(unreadableListsText({ crates: 'x' })).toMatch(
    /^Casiers illisible : impossible de calculer les emballages auto/,
  );
  expect(unreadableListsText({ catalog: 'x', bottles: 'x', crates: 'x' })).toMatch(
    /^Catalogue du fournisseur \(produits associés, colis d’achat\), bouteilles et casiers illisibles : impossible de calculer les prix d’achat du fournisseur et les emballages automatiques\./,
  );
  const missing = [
    { kind: 'bottle', id: 'B9', product: 'Cidre' },
    { kind: 'crate', id: 'K9', product: 'Cidre' },
  ] as const;
  expect(missingSheetsText(missing, {})).toContain(': bouteille de « Cidre » (B9) et casier de « Cidre » (K9). ');
  // When the bottles could not be read their list is empty, and a bottle would look deleted
  // without being so. Only the crate, whose list was read, may be reported.
  expect(missingSheetsText(missing, { bottles: 'x' })).toContain(': casier de « Cidre » (K9). ');
  expect(missingSheetsText(missing, { bottles: 'x', crates: 'x' })).toBeNull();
});
