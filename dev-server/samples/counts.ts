import type { CountLine, CountSheet } from '../areas/counts';
import type { ItemType } from '../areas/stock';
import type { Calendar } from './calendar';
import { BOTTLES, CRATES, PRODUCTS } from './catalogue';

const KEEPER = 'Noro Rakotovao';

/** FI-0041 holds a line in every state; the other sheets differ in their own. */
export const sampleCountSheets = ({ day, dayKey }: Calendar): readonly CountSheet[] => [
  sheet(41, day(1), { status: 'in_progress', versionLignes: 6 }),
  sheet(42, day(1, 14)),
  // Late in the evening by the clock of Greenwich: in Antananarivo the next day has begun.
  sheet(40, `${dayKey(2)}T22:30:00.000Z`),
  sheet(38, day(400), { ancienneRegle: 1 }),
  sheet(37, day(30), { status: 'validated', versionLignes: 2 }),
  sheet(43, day(3), { warehouseId: '4' }),
];

function sheet(number: number, date: string, fields: Partial<CountSheet> = {}): CountSheet {
  const created = { date, createdByName: KEEPER, warehouseId: '3', status: 'draft', versionLignes: 0 };
  return { id: `FI${number}`, number: `FI-00${number}`, ...created, ...fields };
}

export const sampleCountLines = ({ day, today }: Calendar): readonly CountLine[] => {
  const counted = (version: number, a: string, photo: number, counted: number) => ({
    countedQuantity: counted,
    comptage: { parNom: KEEPER, a, photo, ecart: counted - photo },
    v: 1,
    changedAt: version,
  });
  const known = (version: number, ecart: number, photo: number) => ({
    ecartSaisi: ecart,
    comptage: { parNom: KEEPER, a: today(0.4), photo, ecart },
    v: 1,
    changedAt: version,
  });
  return [
    line('FI41', 'product', 'P1', 440, {
      pending: { paniers: { articles: 1, casiers: 2, vides: 3 }, transferts: { entrants: 1, sortants: 2 } },
    }),
    line('FI41', 'product', 'P2', 9.5, counted(1, today(0.3), 9.5, 10)),
    line('FI41', 'product', 'P3', 0, counted(2, today(0.35), 0, 0)),
    line('FI41', 'product', 'P6', 0),
    line('FI41', 'bottle', 'B1', 400, known(3, -3, 400)),
    line('FI41', 'bottle', 'B2', 4, known(4, 4, 4)),
    line('FI41', 'bottle', 'B3', 900, known(5, 0, 900)),
    // Taken over from an older server computer, which kept neither name nor time.
    line('FI41', 'crate', 'K1', 35, {
      countedQuantity: 1_000_000,
      comptage: { photo: 35, ecart: 999_965, paniers: { casiers: 4 } },
      v: 1,
      changedAt: 6,
    }),
    line('FI42', 'bottle', 'B1', 400),
    line('FI42', 'bottle', 'B2', 4),
    line('FI42', 'bottle', 'B3', 900),
    line('FI37', 'product', 'P1', 460, counted(1, day(30, 10), 460, 452)),
    line('FI37', 'product', 'P3', 6, counted(2, day(30, 11), 6, 6)),
    ...Array.from({ length: 400 }, (_, n) =>
      countLine('FI43', 'product', `A${n + 1}`, {
        itemName: `${SHELVES[n % SHELVES.length]} ${n + 1}`,
        itemCode: `R${n + 1}`,
        systemQuantity: n % 40,
      }),
    ),
  ];
};

const SHELVES = ['Eau gazeuse Tsiorano', 'Nectar Mahavelona', 'Limonade Ranomamy', 'Sirop Voasary', 'Cidre Manjavolo'];

function line(
  sheetId: string,
  itemType: ItemType,
  itemId: string,
  systemQuantity: number,
  fields: Partial<CountLine> = {},
): CountLine {
  const product = PRODUCTS.find(({ id }) => id === itemId);
  const packaging = [...BOTTLES, ...CRATES].find(({ id }) => id === itemId);
  const itemName = product?.name ?? packaging!.designation;
  const itemCode = product && 'searchCode' in product ? product.searchCode : undefined;
  return countLine(sheetId, itemType, itemId, { itemName, itemCode, systemQuantity, ...fields });
}

export const lineId = (sheetId: string, itemType: string, itemId: string) => `${sheetId}-${itemType}-${itemId}`;

export const countLine = (
  sheetId: string,
  itemType: ItemType,
  itemId: string,
  fields: Pick<CountLine, 'itemName'> & Partial<CountLine>,
): CountLine => ({
  id: lineId(sheetId, itemType, itemId),
  sheetId,
  itemType,
  itemId,
  countedQuantity: null,
  ecartSaisi: null,
  v: 0,
  changedAt: 0,
  entries: [],
  ...fields,
});
