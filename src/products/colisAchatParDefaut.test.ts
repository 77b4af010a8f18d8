import { expect, test } from 'vitest';
import { platform } from '../link/platform';
import {
  achatMinimum,
  appliquerAchatMinimum,
  clesLignesGardees,
  colisAchatDefaut,
  colisDefautEnTete,
  colisEnDouble,
  entrepotsMarchandise,
  estColisDefaut,
  estOuvertAchat,
  etatLignesFermees,
  etatRepriseAchats,
  ligneAchatValide,
  lireAchatMinimum,
  manqueAchatMinimum,
  nouvelIdLigne,
  planAchatOuvert,
  produitsFermesNouveaux,
  serveurSansColisDefaut,
} from './colisAchatParDefaut';
import type { SupplierPackaging } from './productRecord';
import { msgArticlesNonProposes, msgLignesFermees, msgReapproFermes } from './purchaseTexts';

const WAREHOUSES = [
  { id: 'A', name: 'A' },
  { id: 'B', name: 'B', isActive: 1 },
  { id: 'V', name: 'V', isEmptyPackagingOnly: ' TRUE ' },
  { id: 'X', name: 'X', isActive: ' False ' },
  { id: 'Y', name: 'Y', deletedAt: '2026-01-01' },
];
const SWITCHES = [
  { productId: 'P0', warehouseId: 'A', forPurchase: 1, deletedAt: '2026-01-01' },
  // Of two live rows the first decides.
  { productId: 'P1', warehouseId: 'A', forPurchase: 0 },
  { productId: 'P1', warehouseId: 'A', forPurchase: 1 },
  { productId: 'P2', warehouseId: 'A', forPurchase: ' TRUE ' },
  { productId: 'P3', warehouseId: 'V', forPurchase: '1' },
  { productId: 'P4', warehouseId: 'X', forPurchase: true },
];

test.each<[string, Parameters<typeof planAchatOuvert>, string | null]>([
  ['one warehouse', [null, SWITCHES, 'A', null], 'P2'],
  ['no warehouse: any active one, those for empties too', [null, SWITCHES, '', WAREHOUSES], 'P2,P3'],
  ['no active warehouse at all', [null, SWITCHES, null, []], 'P0,P1,P2,P3,P4'],
  ['an old server computer', ['serveur_ancien', SWITCHES, 'A', null], 'P0,P1,P2,P3,P4'],
  ['an old server computer, nothing read yet', ['serveur_ancien', null, 'A', null], null],
  ['warehouses not read yet', [null, SWITCHES, '', null], null],
])('what may be bought: %s', (_, given, open) => {
  const plan = planAchatOuvert(...given);
  const products = ['P0', 'P1', 'P2', 'P3', 'P4'].filter((id) => estOuvertAchat(plan, id));
  expect(plan && products.join()).toBe(open);
  expect(entrepotsMarchandise(WAREHOUSES)).toEqual(['A', 'B']);
});

const SAVED = [
  { productId: 'P1' },
  { productId: 'P1', supplierPackagingId: 'SP1' },
  { product: { id: 'P3' } },
  { productId: 'P4', packagingType: 'crate' },
  { productId: 'P4', type: 'packaging' },
  null,
];
const ALL_SAVED = 'P1__,P1__SP1,P3__';

test.each([
  ['A', 'A', false, ALL_SAVED],
  ['A', 'B', true, ''],
  ['A', '', true, ''],
  [null, 'B', false, ''],
  [null, 'B', true, ALL_SAVED],
  ['', null, false, ALL_SAVED],
])('lines of an order saved for %j, now for %j (tolerant: %j), count as kept: %s', (saved, now, tolerant, keys) => {
  expect([...clesLignesGardees(SAVED, saved, now, { tolerateNoWarehouse: tolerant })].join()).toBe(keys);
});

test('a closed line that the order had stays, a new one has to go', () => {
  const plan = { open: new Set(['P2']) };
  const lines = [...SAVED, { productId: 'P2' }, { productId: 'P5' }, { productId: 'P5', supplierPackagingId: 'SP9' }];
  const kept = new Set(['P1__', 'P3__']);
  expect([...etatLignesFermees(lines, plan, kept)]).toEqual([
    ['P1__', 'gardee'],
    ['P1__SP1', 'nouvelle'],
    ['P3__', 'gardee'],
    ['P5__', 'nouvelle'],
    ['P5__SP9', 'nouvelle'],
  ]);
  expect(produitsFermesNouveaux(lines, kept, plan)).toEqual(['P1', 'P5']);
  expect([etatLignesFermees(lines, null, kept).size, produitsFermesNouveaux(lines, kept, null)]).toEqual([0, []]);
});

test('a purchase line is valid when each value that it has lies within its limits', () => {
  const valid = [
    {},
    { discount: '', purchasePrice: null },
    { discount: 100 },
    { discount: -100, unitsPerPackage: '1' },
  ];
  const wrong = [{ discount: 100.5 }, { discount: 'x' }, { purchasePrice: -0.01 }, { unitsPerPackage: 0 }];
  expect([valid.every(ligneAchatValide), wrong.some(ligneAchatValide)]).toEqual([true, false]);
});

test('of a supplier’s packages the starred one comes first, and doubles are found by name and units', () => {
  const packaging = (label: string, unitsPerPackage: unknown, fields: Partial<SupplierPackaging> = {}) =>
    ({ label, unitsPerPackage, ...fields }) as SupplierPackaging;
  const gone = packaging('Carton 24', 24, { isDefault: true, deletedAt: '2026-01-01' });
  const carton = packaging('Carton 24', 24, { isDefault: ' true' });
  const twin = packaging(' CARTON  24', '24.9', { isDefault: '1' });
  const half = packaging('Carton 24', 12);
  const list = [gone, carton, twin, half, packaging(' ', 1), packaging(' ', 1)];
  expect(list.map(estColisDefaut)).toEqual([true, false, true, false, false, false]);
  expect(colisAchatDefaut(list)).toBe(twin);
  expect([colisAchatDefaut([gone, half, carton]), colisAchatDefaut([gone])]).toEqual([half, null]);
  expect(colisDefautEnTete([half, carton, twin])).toEqual([twin, half, carton]);
  expect(colisEnDouble(list)).toEqual([[carton, twin]]);
  expect(colisEnDouble([packaging('Ⅻ', ''), packaging('xii', 1)])).toHaveLength(1);
});

test.each([
  ['', null],
  [undefined, null],
  [0, null],
  [' 1 000 ', 1_000],
  [100_000, 100_000],
  ['12', 12],
  ['1,5', undefined],
  [-1, undefined],
  [100_001, undefined],
])('a typed minimum of %j is read as %j', (typed, valeur) => {
  expect(lireAchatMinimum(typed)).toEqual(valeur === undefined ? { ok: false } : { ok: true, valeur });
});

test('a quantity below the minimum is reported, and raised', () => {
  const five = { minPurchaseQty: '5.9' };
  expect(manqueAchatMinimum(3, five)).toEqual({ minimum: 5, manque: 2 });
  expect([5, 0, Number.NaN].map((quantity) => manqueAchatMinimum(quantity, five))).toEqual([null, null, null]);
  expect([3, 7, -2, ''].map((quantity) => appliquerAchatMinimum(quantity, five))).toEqual([5, 7, 0, 0]);
  expect([null, '', 0.5, 'x'].map((minPurchaseQty) => achatMinimum({ minPurchaseQty }))).toEqual([
    null,
    null,
    null,
    null,
  ]);
});

test.each([
  [null, null, false],
  [{ ok: true }, 'serveur_ancien', true],
  [{ status: 'ok' }, null, true],
  [{ ok: true, regleAchat: '2', colisAchatParDefaut: 1 }, null, false],
  [{ ok: false, repriseAchats: { raison: 'disque_plein' } }, 'disque_plein', false],
  [{ repriseAchats: {} }, 'autre', false],
])('the report %j says: rules %j, stars cannot be stored: %j', (report, state, lacksStars) => {
  expect([etatRepriseAchats(report), serveurSansColisDefaut(report)]).toEqual([state, lacksStars]);
});

test('lines made in one millisecond have different ids', () => {
  const now = platform.now();
  const ids = Array.from({ length: 50 }, nouvelIdLigne);
  expect(new Set(ids.map((id) => id.slice(0, 14))).size).toBe(50);
  expect(Number(ids[0]!.slice(1, 14))).toBeGreaterThanOrEqual(now);
});

test('messages count their articles, and name the warehouse where there is one', () => {
  expect(msgLignesFermees(['Cidre', 'Sirop'], 'Dépôt')).toMatch(
    /^« Cidre », « Sirop » ne sont pas ouverts à l’achat pour l’entrepôt « Dépôt »/,
  );
  expect(msgLignesFermees(['Cidre'], '')).toMatch(/^« Cidre » n’est ouvert à l’achat dans aucun entrepôt/);
  expect(msgArticlesNonProposes(2, '', { emptyOnly: true, inactive: true, noCatalog: true })).toMatch(
    /^2 articles ne sont pas proposés : leur achat n’est ouvert dans aucun/,
  );
  expect([msgArticlesNonProposes(0, 'Dépôt'), msgReapproFermes(0, 'Dépôt')]).toEqual([null, null]);
});
