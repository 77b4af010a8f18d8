import { toNumber } from '../../kit/cents';
import type { Tone } from '../../kit/colors';
import { STOCK_IN, STOCK_OUT } from '../../kit/homonyms';
import type { IconName } from '../../kit/icons';
import type { DatedRow } from '../../kit/reads/pagesParDate';

export type ItemType = 'product' | 'bottle' | 'crate';

/** One row of the history of the stock. */
export interface StockMovement extends DatedRow {
  id: string;
  /** A key of `MOVEMENT_KINDS`, or one that this version does not know. */
  type: string;
  itemType: string;
  itemId: string;
  quantity?: number | null;
  /** The source of a transfer. */
  warehouseId?: string | null;
  toWarehouseId?: string | null;
  stockKind?: string | null;
  documentType?: string | null;
  documentId?: string | null;
  userName?: string | null;
  description?: string | null;
}

export interface MovementKind {
  label: string;
  tone: Tone;
  /** Before the quantity. */
  sign: string;
  icon: IconName;
}

export const MOVEMENT_KINDS = {
  in: { label: STOCK_IN, tone: 'success', sign: '+', icon: 'money-in' },
  out: { label: STOCK_OUT, tone: 'brand', sign: '−', icon: 'money-out' },
  return: { label: 'Retour', tone: 'info', sign: '+', icon: 'resume' },
  adjustment: { label: 'Ajustement', tone: 'warning', sign: '', icon: 'adjustment' },
  transfer: { label: 'Transfert', tone: 'info', sign: '', icon: 'transfer' },
} satisfies Record<string, MovementKind>;

export type KindFilter = keyof typeof MOVEMENT_KINDS | 'all';

/** An unknown kind looks like an entry, and is in no total. */
export const movementKind = (type: string): MovementKind =>
  (MOVEMENT_KINDS as Record<string, MovementKind>)[type] ?? MOVEMENT_KINDS.in;

const DOCUMENT_TYPE_LABELS: Record<string, string> = {
  delivery: 'Livraison',
  delivery_note: 'BL',
  invoice: 'Facture',
  purchase_order: 'BC achat',
  supplier_document: 'Doc. fournisseur',
  inventory: 'Inventaire',
  casse: 'Casse',
  inventory_rectify: 'Inventaire rectifié',
  manual_adjustment: 'Ajustement',
  adjustment: 'Ajustement',
  transfer: 'Transfert',
  opening: 'Ouverture',
  closing: 'Clôture',
  return: 'Retour',
  packaging_return: 'Retour emballage',
  product_return: 'Retour produit',
};

export const documentLabel = (type: string | null | undefined): string =>
  type ? (DOCUMENT_TYPE_LABELS[type] ?? type) : '';

export interface MovementFilter {
  kind: KindFilter;
  warehouseId: string | null;
  search: string;
}

export function filterMovements(
  movements: readonly StockMovement[],
  { kind, warehouseId, search }: MovementFilter,
): StockMovement[] {
  const query = search.trim().toLowerCase();
  const isHere = (id: string | null | undefined) => String(id ?? '') === warehouseId;
  return movements.filter(
    (move) =>
      (kind === 'all' || move.type === kind) &&
      (!warehouseId || !move.warehouseId || isHere(move.warehouseId) || isHere(move.toWarehouseId)) &&
      (!query || contains(move.documentId, query) || contains(move.description, query)),
  );
}

const contains = (text: string | null | undefined, query: string): boolean =>
  String(text ?? '')
    .toLowerCase()
    .includes(query);

export interface MovementTotals {
  entries: number;
  exits: number;
  /** These two are numbers of movements. */
  transfers: number;
  adjustments: number;
}

export function movementTotals(movements: readonly StockMovement[]): MovementTotals {
  const totals = { entries: 0, exits: 0, transfers: 0, adjustments: 0 };
  for (const { type, quantity } of movements) {
    if (type === 'in' || type === 'return') totals.entries += toNumber(quantity);
    else if (type === 'out') totals.exits += toNumber(quantity);
    else if (type === 'transfer') totals.transfers++;
    else if (type === 'adjustment') totals.adjustments++;
  }
  return totals;
}
