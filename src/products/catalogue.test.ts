import { expect, test } from 'vitest';
import { isFalse } from '../kit/reads/recordValues';
import { checkFamilies, famillesIntegrees, familyNames, libelleFamille, trierFamilles } from './families';
import type { WarehouseStockRow } from './productRecord';
import {
  colisDefautEnVente,
  colisEnVente,
  colisEnVenteSauf,
  lireUsagesColis,
  serveurSansPlusVendu,
} from './sale-packages/salePackageStates';
import { productStocks, stockEntrepotCourant, stockOfProduct, stocksEntrepotParArticle } from './stockEntrepot';

const row = (warehouseId: string, itemId: string, quantity?: number, itemType = 'product') =>
  ({ id: '', warehouseId, itemId, itemType, quantity }) as WarehouseStockRow;

const ROWS = [
  row('4', 'P1', 180),
  row('3', 'P1', 5),
  row('3', 'P1', 3),
  row('3', 'P2'),
  row('3', 'K1', 35, 'crate'),
  row('3', 'X1', 1, 'pallet'),
  row('5', 'P1', 200),
  row('6', 'P1', -2),
];

test('several rows of an item add up in lists and orders; the page of a product shows the first', () => {
  const stocks = stocksEntrepotParArticle(ROWS, '3');
  expect([...stocks.product]).toEqual([
    ['P1', 8],
    ['P2', 0],
  ]);
  expect([stocks.crate.get('K1'), stocks.bottle.size]).toEqual([35, 0]);
  expect(stocksEntrepotParArticle(ROWS, null).product.size + stocksEntrepotParArticle(null, '3').product.size).toBe(0);

  const ofProduct = ROWS.filter(({ itemId }) => itemId === 'P1');
  expect(stockEntrepotCourant(ofProduct, '3', false)).toEqual({
    courant: 5,
    autres: ofProduct.filter(({ warehouseId }) => warehouseId !== '3'),
  });
  expect(stockEntrepotCourant(ofProduct, '9', false).courant).toBe(0);
  expect(stockEntrepotCourant(ofProduct, '3', true)).toEqual({ courant: null, autres: [] });

  const index = productStocks(ROWS);
  expect(stockOfProduct(index, 'P1', '3')).toEqual({
    current: 386,
    warehouse: 8,
    others: [
      { whId: '5', qty: 200 },
      { whId: '4', qty: 180 },
    ],
  });
  expect(stockOfProduct(index, 'P1', null).warehouse).toBe(386);
  expect(stockOfProduct(index, 'P9', '3')).toEqual({ current: 0, warehouse: 0, others: [] });
});

test('families: a live label wins, then that of the family deleted last; unknown keys name themselves', () => {
  const { labelOf, map } = familyNames([
    { value: 'Beer', labelFr: 'Bière' },
    { value: 'Beer', labelFr: 'Ancienne bière', deletedAt: '2026-05-01' },
    { value: 'Ice', labelFr: 'Glace pilée', deletedAt: '2026-05-01' },
    { value: 'Ice', labelFr: 'Glace', deletedAt: '2025-01-01' },
    { value: ' Wine ', labelFr: ' ' },
    { value: ' ', labelFr: 'Sans clé' },
  ]);
  expect(['Beer', 'Ice', ' Wine', 'Unknown', '  ', null].map(labelOf)).toEqual([
    ...['Bière', 'Glace pilée', 'Wine', 'Unknown', '', ''],
  ]);
  expect(map.size).toBe(3);
  expect(familyNames(null).labelOf('Beer')).toBe('Bière');
});

test.each([
  ['Rosé Wine', 'rose', true],
  ['Cleaning Products', "produits d'entretien", true],
  ['Cleaning Products', ' PRODUITS  D’Entretien ', true],
  ['Beer', 'biere', true],
  ['Beer', 'vin', false],
  ['Beer', '', true],
  ['Beer', ' ', false],
  ['Mineral Water', ' ', true],
])('the family %s is found by "%s": %s', (key, query, found) => {
  const { matches } = familyNames(null);
  expect(matches(key, query)).toBe(found);
  // Asked again after another text, it must not answer for that one.
  matches(key, 'zzz');
  expect(matches(key, query)).toBe(found);
});

test('families are offered with the general ones first, then by label', () => {
  const sorted = trierFamilles(famillesIntegrees().reverse());
  expect(sorted).toHaveLength(60);
  expect(sorted.slice(0, 5).map(libelleFamille)).toEqual([
    ...['Autres', 'Alimentaire', 'Accessoires', 'Apéritif', 'Bière'],
  ]);
  const values = sorted.map(({ value }) => value);
  expect(values.indexOf('Milk')).toBeLessThan(values.indexOf('Dairy'));
});

test('a list of families without one in use is a failed read', () => {
  expect(() => checkFamilies({})).toThrow('réponse inattendue du serveur (liste attendue)');
  const unusable = [{ value: 'Beer', deletedAt: '2026-05-01' }, { value: '  ' }, null];
  expect(() => checkFamilies(unusable)).toThrow('le serveur a renvoyé une liste vide');
  expect(checkFamilies([...unusable, { value: 'Beer' }])).toHaveLength(3);
});

test('packages on sale, and the default one among them', () => {
  const list = [
    { id: 'a', isDefaultSale: 1, notForSale: '1' },
    null,
    { id: 'b', deletedAt: '2026-05-01', isDefaultSale: true },
    { id: 'c', notForSale: 'TRUE', deletedAt: '' },
    { id: 4, notForSale: 0 },
  ];
  expect(colisEnVente(list).map(({ id }) => id)).toEqual(['c', 4]);
  expect(colisEnVenteSauf(list, '4').map(({ id }) => id)).toEqual(['c']);
  expect(colisDefautEnVente(list)).toBeNull();
  expect(colisDefautEnVente([...list, { id: 'd', isDefaultSale: 'true' }])?.id).toBe('d');
  expect(colisEnVente(undefined)).toEqual([]);
});

const NONE = {
  orders: 0,
  returns: 0,
  invoices: 0,
  deliveryNotes: 0,
  creditNotes: 0,
  transfers: 0,
  purchaseOrders: 0,
};

test.each<[unknown, string, number?]>([
  [{}, 'serveurAncien'],
  [{ verifie: true, ...NONE, total: 0 }, 'libre'],
  [{ verifie: true, ...NONE, orders: 2, total: 0 }, 'cite', 2],
  [{ verifie: true, ...NONE, orders: 2, total: 5 }, 'cite', 5],
  [{ verifie: true, ...NONE, invoices: '1', total: 1 }, 'illisible'],
  [{ verifie: true, ...NONE }, 'illisible'],
  [{ verifie: 1, ...NONE, total: 0 }, 'illisible'],
  [[], 'illisible'],
  [null, 'illisible'],
])('%j on what uses a package means "%s"', (answer, etat, total) => {
  const reading = lireUsagesColis(answer);
  expect(reading.etat).toBe(etat);
  if (reading.etat === 'cite') expect(reading.usages).toEqual({ ...NONE, orders: 2, total });
});

test('only a healthy server that lacks the capability is known to be too old for it', () => {
  const reports = [{ ok: true }, { status: 'ok' }, { ok: true, colisPlusVendu: 1 }, { status: 'down' }, null];
  expect(reports.map(serveurSansPlusVendu)).toEqual([true, true, false, false, false]);
});

test('a flag is off in each form in which "no" arrives; a missing one is on', () => {
  expect([false, 0, '0', 'false', ' False '].every(isFalse)).toBe(true);
  expect([undefined, null, '', true, 1, 'no'].some(isFalse)).toBe(false);
});
