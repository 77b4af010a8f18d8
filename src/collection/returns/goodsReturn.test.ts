import { expect, test } from 'vitest';
import {
  enteredLines,
  goodsReturn,
  msgConsigneNonCalculee,
  msgConsignesIllisibles,
  NOTHING_TYPED,
  refusalOfEntry,
  setReturn,
  typeReturn,
} from './goodsReturn';
import type { ReturnLine } from './returnLimits';

const lemonade = (fields: Partial<ReturnLine> = {}): ReturnLine => ({
  key: 'P1::B1',
  productId: 'P1',
  designation: 'Limonade',
  unitPrice: 1_000,
  vatRate: 20,
  invoiceQty: 24,
  alreadyReturned: 5,
  productLimit: 19,
  maxReturnable: 19,
  unitsPerPackage: 1,
  saleBottleId: 'B1',
  bottleId: 'B1',
  bottleDesignation: 'Bouteille 65 cl',
  bottleUnitPrice: 700,
  ...fields,
});
const cider = lemonade({
  key: 'P2::-',
  productId: 'P2',
  designation: 'Cidre',
  warehouseId: '4',
  saleBottleId: undefined,
  bottleId: undefined,
  bottleUnitPrice: undefined,
});

test('returned goods are credited before tax, each with the deposit of its bottle', () => {
  const typed = setReturn(typeReturn(NOTHING_TYPED, 'P1::B1', '4', 19), 'P2::-', 1);
  const lines = enteredLines([lemonade(), cider], typed);
  expect(lines.map(({ qty, credit }) => [qty, credit])).toEqual([
    [4, 7_600],
    [1, 1_200],
  ]);
  expect(goodsReturn(lines)).toMatchObject({
    libelle: 'Retour de marchandise : 5 unités, 8\u202f800\u00a0Ar',
    signature: '["P1::B1:4","P2::-:1"]',
    warehouseId: '4',
    lines: [
      { type: 'product', productId: 'P1', quantity: 4, unitPrice: 1_000, totalPrice: 4_000, vatRate: 20 },
      { type: 'packaging', bottleId: 'B1', quantity: 4, totalPrice: 2_800, vatRate: 0, skipStockAdjust: true },
      { type: 'product', productId: 'P2', quantity: 1, totalPrice: 1_000, warehouseId: '4' },
    ],
  });
});

test('too much typed on one line of a product marks all its lines, and the refusal names them', () => {
  const offered = [lemonade({ productLimit: 20 }), lemonade({ key: 'P1::B2', productLimit: 20, invoiceQty: 8 })];
  const typed = typeReturn(setReturn(NOTHING_TYPED, 'P1::B2', 8), 'P1::B1', '15', 12);
  const shared = '20 u au plus pour ce produit sur ce bordereau, toutes lignes confondues';
  expect(refusalOfEntry(enteredLines(offered, typed))).toBe(
    `Quantité à corriger — Limonade : Quantité max : 12 — ${shared} ; Limonade : Quantité max : 5 — ${shared}. Rien n'a été enregistré.`,
  );
  const unreadable = typeReturn(NOTHING_TYPED, 'P1::B1', '1,5', 19);
  expect(refusalOfEntry(enteredLines([lemonade()], unreadable))).toContain('Quantité en unités entières (ex. 12).');
  expect(refusalOfEntry(enteredLines([lemonade()], typeReturn(unreadable, 'P1::B1', ' 0', 19)))).toBeUndefined();
});

test('a deposit that cannot be worked out is never left out', () => {
  const back = (line: ReturnLine) => enteredLines([line], setReturn(NOTHING_TYPED, line.key, 1));
  expect(msgConsigneNonCalculee({ bottles: 'Refus' }, back(cider))).toBeUndefined();
  expect(msgConsigneNonCalculee({ bottles: 'Refus' }, back(lemonade()))).toBe(
    "La consigne des bouteilles n'a pas pu être calculée (liste des bouteilles illisible : Refus) : rien n'a été enregistré. Vérifiez la connexion, touchez « Recharger » puis réessayez.",
  );
  expect(msgConsigneNonCalculee({ products: 'Refus' }, back(cider))).toContain('liste des produits illisible : Refus');
  expect(msgConsignesIllisibles({})).toBeUndefined();
  expect(msgConsignesIllisibles({ products: 'Refus', bottles: 'Refus', details: 'invoices F1 : Refus' })).toBe(
    "Liste des produits et des bouteilles illisible : la consigne des bouteilles ne peut pas être calculée. Détail des ventes illisible (invoices F1 : Refus) : les quantités retournables ne peuvent pas être calculées. Un retour qui en a besoin sera refusé (rien d'enregistré) — touchez « Recharger ».",
  );
});
