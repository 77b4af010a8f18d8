import { describe, expect, test } from 'vitest';
import type { Warehouse } from '../../kit/warehouses';
import { ErreurApi } from '../../link/errors';
import type { Order } from '../../orders/orderRecord';
import type { WarehouseStockRow } from '../../products/productRecord';
import { type ConversionFacts, etatConfirmation } from './confirmState';
import {
  analyserPlafonds,
  type ConversionCeilings,
  cartePlafonds,
  causePlafonds,
  ceilingsAdvice,
  fusionnerPlafondsServeur,
  recalculerPlafonds,
} from './conversionCeilings';
import { classerErreurConversion } from './conversionFailures';
import { type ConversionLine, conversionLines } from './conversionLines';
import { entrepotParDefaut, entrepotsAutorises } from './conversionReads';
import { regleTransformerBl } from './conversionRule';
import { controleStockLignes, infoStockLigne, warehouseChoices } from './conversionStock';

const line = (id: string, productId: string, quantity: number, unitsPerPackage?: number): ConversionLine => ({
  id,
  productId,
  quantity,
  unitsPerPackage,
  unitPrice: 100,
  totalPrice: 100 * quantity,
});
const row = (warehouseId: string, itemId: string, quantity: number, itemType: unknown = 'product') =>
  ({ warehouseId, itemId, quantity, itemType }) as WarehouseStockRow;
const read = (...lignes: WarehouseStockRow[]) => ({ etat: 'lu', lignes }) as const;

describe('the stock of a delivery', () => {
  test('lines of one product from one warehouse share what lies there', () => {
    const lines = [line('a', 'P', 6), line('b', 'P', 6), line('c', 'P', 6), line('d', 'Q', 3, 12)];
    const warehouses = { a: '3', b: '3', c: '4', d: '3' };
    const stock = read(row('3', 'P', 4), row('3', 'P', 6, null), row('3', 'P', 90, 'crate'), row('3', 'Q', 25));
    const check = controleStockLignes(lines, warehouses, stock);
    expect([...check.parLigne]).toEqual([
      ['a', { dispo: 10, unites: 6, besoinCumul: 12, manque: 2, max: 4 }],
      ['b', { dispo: 10, unites: 6, besoinCumul: 12, manque: 2, max: 4 }],
      ['c', { dispo: 0, unites: 6, besoinCumul: 6, manque: 6, max: 0 }],
      ['d', { dispo: 25, unites: 36, besoinCumul: 36, manque: 11, max: 2 }],
    ]);
    expect(check.manques.map(({ productId, entrepotId, manque }) => [productId, entrepotId, manque])).toEqual([
      ['P', '3', 2],
      ['P', '4', 6],
      ['Q', '3', 11],
    ]);
    expect(infoStockLigne(check.parLigne.get('d'), lines[3]!, 'lu')).toMatchObject({
      colis: 2,
      enManque: true,
      max: 2,
    });
  });

  test.each([
    ['enough', [line('a', 'P', 10)], { a: '3' }, true],
    ['a line without a quantity', [line('a', 'P', 0)], { a: '3' }, false],
    ['a line without a warehouse, of which nothing is known', [line('a', 'P', 99)], {}, true],
    ['no line', [], {}, false],
  ])('%s', (_, lines, warehouses, ok) => {
    expect(controleStockLignes(lines, warehouses, read(row('3', 'P', 10)))).toMatchObject({ ok, manques: [] });
  });

  test('a line can leave from a warehouse that holds enough for the others too', () => {
    const lines = [line('a', 'P', 6), line('b', 'P', 6)];
    const offered = [
      { id: '3', name: 'Dépôt', isPrimaryMerchandise: 1 },
      { id: '4', name: 'Magasin' },
      { id: '5', name: 'Hangar' },
      { id: '6', name: 'Vide' },
    ];
    const choices = (...rows: WarehouseStockRow[]) =>
      warehouseChoices(lines[0]!, lines, { a: '3', b: '3' }, offered, read(...rows));
    const { choix, noneHasEnough } = choices(row('3', 'P', 10), row('4', 'P', 6), row('5', 'P', 2));
    expect(choix.map(({ etat, manque, quantite }) => [etat, manque, quantite])).toEqual([
      ['manque', 2, 10],
      ['assez', 0, 6],
      ['manque', 4, 2],
      ['aucun', 6, 0],
    ]);
    expect(choix[0]).toMatchObject({ principal: true, choisi: true });
    expect([noneHasEnough, choices(row('3', 'P', 5)).noneHasEnough]).toEqual([false, true]);
  });
});

describe('the warehouses that a user delivers from', () => {
  const warehouses: Warehouse[] = [
    { id: '1', name: 'Vides', isDefault: true, isEmptyPackagingOnly: '1' },
    { id: '2', name: 'Dépôt', assignedUserIds: '["U1"]' },
    { id: '3', name: 'Fermé', isActive: 0, isPrimaryMerchandise: true },
    { id: '4', name: 'Parti', deletedAt: '2026-01-01' },
  ];
  const user = (id: string, role: string) => ({
    id,
    role,
    username: id,
    fullName: '',
    warehouseIds: [],
    modules: null,
  });
  test.each([
    ['an administrator', user('U9', 'admin '), ['1', '2'], '2'],
    ['a user on a list', user('U1', 'manager'), ['2'], '2'],
    ['a user on none', user('U2', 'manager'), [], undefined],
  ])('%s', (_, who, offered, first) => {
    const allowed = entrepotsAutorises(warehouses, who);
    expect(allowed.map(({ id }) => id)).toEqual(offered);
    expect(entrepotParDefaut(allowed)?.id).toBe(first);
  });
});

const CEILINGS: ConversionCeilings = {
  merchandiseOutstanding: 900,
  packagingOutstanding: 50,
  totalOutstanding: 950,
  merchandiseCeiling: 1_000,
  packagingCeiling: null,
  activeBordereauLimit: 7,
  activeBordereauCount: 6,
  merchandiseExceeded: false,
  packagingExceeded: false,
  bordereauLimitExceeded: false,
};
const ceilings = (fields: object) => ({ ...CEILINGS, ...fields }) as ConversionCeilings;

describe('the ceilings of a customer', () => {
  test.each([
    ['no answer', undefined, 'réponse vide ou illisible'],
    ['an empty answer', { ok: true, info: null as unknown as ConversionCeilings }, 'réponse vide ou illisible'],
    ['a failure', { ok: false, cause: 'Délai dépassé' }, 'Délai dépassé'],
    ['a debt of null', { ok: true, info: ceilings({ packagingOutstanding: null }) }, 'encours du client illisible'],
    [
      'a ceiling as text',
      { ok: true, info: ceilings({ merchandiseCeiling: '1000' }) },
      'plafond de la fiche du client illisible',
    ],
  ] as const)('%s cannot be judged', (_, answer, cause) => {
    const state = analyserPlafonds(answer);
    expect(state.etat === 'illisible' && causePlafonds(state)).toBe(cause);
  });

  test.each([
    [900, 100, 1_000, false],
    [900, 100.01, 1_000, true],
    // The sum has crumbs below the cent.
    [331_608.09, 20 * 1_184.42, 355_296.49, false],
    [0, 1, 0, true],
    [900, 1e9, null, false],
  ])('%d and %d more against %d', (merchandiseOutstanding, nu, merchandiseCeiling, isOver) => {
    const info = ceilings({ merchandiseOutstanding, merchandiseCeiling });
    expect(recalculerPlafonds(info, { nu, emballage: 1e9 })).toMatchObject({
      merchandiseExceeded: isOver,
      packagingExceeded: false,
    });
  });

  test('the texts of what is judged anew go, once', () => {
    const errors = ['NU', 'EMB', 'BRD'];
    const asked = ceilings({ merchandiseExceeded: 1, packagingExceeded: true, bordereauLimitExceeded: 1, errors });
    const judged = recalculerPlafonds(asked, { nu: 0, emballage: 0 });
    expect(judged.errors).toEqual(['BRD']);
    expect(recalculerPlafonds(judged, { nu: 1e9, emballage: 0 }).errors).toEqual(['BRD']);
    expect(analyserPlafonds({ ok: true, info: judged })).toMatchObject({ depasse: true, lignesErreur: ['BRD'] });
  });

  test('a refusal brings newer figures', () => {
    const figures = { nu: { encours: 2_000, plafond: null }, emballage: { encours: 'x', plafond: 5 } };
    expect(fusionnerPlafondsServeur({ ok: true, info: CEILINGS }, figures)).toEqual({
      ok: true,
      info: { ...CEILINGS, merchandiseOutstanding: 2_000, merchandiseCeiling: null, totalOutstanding: 2_050 },
    });
  });

  const over = { packagingCeiling: 60, merchandiseExceeded: true, packagingExceeded: true };
  const slips = { activeBordereauCount: 8, bordereauLimitExceeded: true };
  test.each([
    [{ ...over, packagingCeiling: null }, /validation: NU 100\sAr$/],
    [{ ...over, merchandiseCeiling: null }, /validation: EMB 40\sAr$/],
    [over, /validation: NU 100\sAr \+ EMB 40\sAr$/],
    [{ ...over, ...slips, packagingCeiling: null }, /validation: NU 100\sAr \+ 2 bordereau\(x\) à régler$/],
    [{ ...over, ...slips }, /validation: NU 100\sAr \+ EMB 40\sAr \+ 2 bordereau\(x\) à régler$/],
    [{ ...slips, merchandiseCeiling: null }, /^💡 Le client doit régler au moins 2 bordereau\(x\) avant/],
  ])('what has to be settled first: %o', (fields, advice) => {
    expect(ceilingsAdvice(cartePlafonds(ceilings(fields), { nu: 200, emballage: 50 }))).toMatch(advice);
  });
});

test('what stands in the way of a delivery is told in one order', () => {
  const bc = { id: 'DO1', clientId: 'C1', lines: [] } as unknown as Order;
  const nothing = new Map();
  const refs = { bouteilles: nothing, casiers: nothing, zones: nothing, client: null, produits: nothing };
  // Everything is wrong at first; then one thing after the other is mended.
  let facts: ConversionFacts = {
    bc,
    lignes: [],
    entrepotsLignes: {},
    enLigne: false,
    envoiEnCours: true,
    sendInDoubt: true,
    references: { etat: 'illisible', quoi: 'frais', cause: 'coupé' },
    stock: { etat: 'illisible', cause: 'coupé' },
    plafonds: undefined,
  };
  const mends: [code: string | undefined, Partial<ConversionFacts>][] = [
    ['envoi', { envoiEnCours: false }],
    ['horsReseau', { enLigne: true }],
    ['aucunArticle', { lignes: [line('a', 'P', 2)] }],
    [undefined, { sendInDoubt: false }],
    ['entrepot', { entrepotsLignes: { a: '3' } }],
    ['references', { references: { etat: 'lu', refs } }],
    ['stockIllisible', { stock: read(row('3', 'P', 1)) }],
    ['stockInsuffisant', { stock: read(row('3', 'P', 2)) }],
    ['plafondsLecture', { plafonds: { ok: false, cause: 'coupé' } }],
    ['plafondsIllisibles', { plafonds: { ok: true, info: ceilings({ merchandiseCeiling: 1_099 }) } }],
    ['plafondsDepasses', { plafonds: { ok: true, info: ceilings({ merchandiseCeiling: 1_100 }) } }],
    [undefined, {}],
  ];
  for (const [code, mend] of mends) {
    expect(etatConfirmation(facts).confirmer).toMatchObject({ actif: code === undefined, code });
    facts = { ...facts, ...mend };
  }
});

test('every line of goods is delivered, in whatever form it was stored', () => {
  const lines = JSON.stringify([
    { id: 7, productId: 'P', quantity: '3', unitPrice: 100, totalPrice: 300, unitsPerPackage: '12' },
    { productId: 'Q', type: 'product', quantity: 1, unitPrice: 50 },
    { id: 'c', type: 'packaging', crateId: 'K', quantity: 1, unitPrice: 8_000, totalPrice: 8_000 },
  ]);
  expect(conversionLines({ id: 'DO1', lines } as unknown as Order)).toMatchObject([
    { id: '7', quantity: 3, unitsPerPackage: 12 },
    { id: 'DO1_2', quantity: 1, totalPrice: 0 },
  ]);
});

test.each([
  [409, 'Plafond dépassé', { code: 'PLAFOND_CLIENT_DEPASSE' }, 'plafond'],
  [409, 'Stock insuffisant', { code: 'PLAFONDS_ILLISIBLES' }, 'plafondsIllisibles'],
  [409, 'Quantité', { code: 'QUANTITE_INVALIDE' }, 'quantite'],
  [403, 'Tarif', { code: 'TARIF_LIGNE_REFUSE', motif: 'droit' }, 'droit'],
  [403, 'Tarif', { code: 'TARIF_LIGNE_REFUSE' }, 'autre'],
  [409, 'Refusé', { brut: 'STOCK ENTREPOT « Dépôt »\ninsuffisant pour Cidre' }, 'stock'],
  [409, 'Insufficient stock', {}, 'stock'],
  [0, 'Stock insuffisant', {}, 'autre'],
])('a refusal with %d "%s" %o', (status, message, fields, type) => {
  expect(classerErreurConversion(new ErreurApi(status, message, fields))).toMatchObject({ type, message });
});

test.each([
  [{}, true],
  [{ type: 'delivery' }, true],
  [{ type: 'pos' }, false],
  [{ status: 'delivered' }, false],
  [{ deletedAt: '2027-01-01' }, false],
  [{ warehouseId: ' ' }, false],
  [{ warehouseId: null }, false],
])('an order with %o offers its delivery note: %s', (fields, visible) => {
  const order = { status: 'pending', warehouseId: '3', ...fields } as Order;
  const rule = (right: boolean, enLigne: boolean) => regleTransformerBl(order, { peut: () => right, enLigne });
  expect(rule(true, true)).toMatchObject({ visible, actif: visible, raison: null });
  expect(rule(true, false)).toMatchObject({ visible, actif: false });
  expect(rule(false, true).visible).toBe(false);
});
