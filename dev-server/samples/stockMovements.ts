import type { StockMovement } from '../areas/stock';
import type { Calendar } from './calendar';

const TWO_YEARS_MS = 730 * 86_400_000;

/** So many rows of one delivery have one time, across the end of the first page that the phone reads. */
const SAME_TIME = { from: 180, to: 220 };

/** The history of the stock: P1 has a long one, B1 some pages, P2 a single row, P6 none. */
export function* sampleStockMovements({ today }: Calendar, ofP1 = 1_450): Iterable<StockMovement> {
  const newest = Date.parse(today(0.2));
  const dateAt = (rank: number, count: number) =>
    new Date(newest - Math.floor((rank * TWO_YEARS_MS) / count)).toISOString();

  for (let n = 0; n < ofP1; n++) {
    const rank = n >= SAME_TIME.from && n < SAME_TIME.to ? SAME_TIME.from : n;
    yield { ...ofProduct(n), id: `SMP1-${n}`, itemType: 'product', itemId: 'P1', date: dateAt(rank, ofP1) };
  }
  for (let n = 0; n < 65; n++) {
    const isReturn = n % 3 > 0;
    yield {
      id: `SMB1-${n}`,
      type: isReturn ? 'return' : 'out',
      itemType: 'bottle',
      itemId: 'B1',
      quantity: 12 * (1 + (n % 4)),
      warehouseId: '3',
      stockKind: 'empty',
      documentType: isReturn ? 'packaging_return' : 'delivery_note',
      documentId: `${isReturn ? 'AV' : 'BL'}${1_000 - n}`,
      date: dateAt(n, 65),
    };
  }
  yield {
    id: 'SMP2-0',
    type: 'out',
    itemType: 'product',
    itemId: 'P2',
    quantity: 6.5,
    warehouseId: '3',
    documentType: 'delivery_note',
    documentId: 'BL0112',
    date: today(0.6),
    userName: 'Mirana Lalankely',
  };
}

type Fields = Omit<StockMovement, 'id' | 'itemType' | 'itemId' | 'date'>;

/** In turn: every kind, every document, and what only older rows hold. */
const KINDS: readonly Fields[] = [
  { type: 'out', quantity: 36, warehouseId: '3', documentType: 'delivery_note', userName: 'Mirana Lalankely' },
  { type: 'in', quantity: 240, warehouseId: '3', documentType: 'purchase_order', stockKind: 'full' },
  { type: 'out', quantity: 6, warehouseId: '3', documentType: 'invoice' },
  { type: 'transfer', quantity: 48, warehouseId: '3', toWarehouseId: '4', documentType: 'transfer' },
  { type: 'return', quantity: 12, warehouseId: '3', documentType: 'product_return', stockKind: 'empty' },
  { type: 'out', quantity: 24, warehouseId: '4', documentType: 'delivery' },
  { type: 'transfer', quantity: 20, warehouseId: '7', toWarehouseId: '3', documentType: 'transfer' },
  {
    type: 'out',
    quantity: 2.5,
    warehouseId: '3',
    documentType: 'casse',
    description: 'Palette tombée du camion pendant le déchargement, deux bouteilles et demie retrouvées sous la bâche',
  },
  { type: 'adjustment', quantity: 3, warehouseId: '3', documentType: 'inventory' },
  { type: 'transfer', quantity: 15, warehouseId: '4', toWarehouseId: '7', documentType: 'transfer' },
  { type: 'adjustment', quantity: 1, documentType: 'manual_adjustment' },
  { type: 'in', quantity: 120, warehouseId: '3', documentType: 'supplier_document' },
  { type: 'production', quantity: 5, warehouseId: '3', documentType: 'conditionnement' },
  { type: 'out', quantity: 1_200, warehouseId: '3', documentType: 'closing' },
  { type: 'in', quantity: 1_200, warehouseId: '3', documentType: 'opening' },
  { type: 'adjustment', quantity: 2, warehouseId: '3', documentType: 'inventory_rectify' },
  { type: 'return', quantity: 24, warehouseId: '3', documentType: 'return' },
  { type: 'return', quantity: 12, warehouseId: '3', documentType: 'packaging_return' },
  { type: 'adjustment', quantity: 4, warehouseId: '3', documentType: 'adjustment' },
  { type: 'in', quantity: 60 },
];

function ofProduct(n: number): Fields {
  const fields = KINDS[n % KINDS.length]!;
  return fields.documentType ? { ...fields, documentId: `${100_000 - n}` } : fields;
}
