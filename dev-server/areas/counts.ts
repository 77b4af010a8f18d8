import { randomUUID } from 'node:crypto';
import type {
  CountScope,
  CountsAnswer,
  FicheInventaire,
  GapEntry,
  LigneInventaire,
  MouvementPendant,
  OuvertureLigne,
  ResultatComptage,
  SaisieComptage,
} from '../../src/stock/counts/comptageApi';
import type { Office, User } from '../area';
import { refuse } from '../refusal';
import { callsFor, holdsRight } from '../rights';
import { calendarOf } from '../samples/calendar';
import { countLine, lineId, sampleCountLines, sampleCountSheets } from '../samples/counts';
import type { Row } from '../table';
import type { Warehouse } from './company';
import { type ItemType, type StockMovement, stockAt, type WarehouseStock } from './stock';

export interface CountSheet extends Row, Pick<FicheInventaire, 'number' | 'status' | 'ancienneRegle'> {
  date: string;
  warehouseId: string;
  createdByName: string;
  notes?: string;
  /** One more with each recorded entry. */
  versionLignes: number;
}

export interface CountLine extends Row, Omit<LigneInventaire, 'id'> {
  sheetId: string;
  /** One more with each entry on this line. */
  v: number;
  /** The sheet's version at the last of them. */
  changedAt: number;
  /** Every entry of the line, the one in force last. */
  entries: readonly { saisieId: string; value: string; parNom: string; a: string }[];
  /** What is on its way to the item, or from it. */
  pending?: Pick<OuvertureLigne, 'paniers' | 'transferts'>;
}

type Entry = SaisieComptage | GapEntry;

const SEES_STOCK = 'warehouses:inventory_view_stock';
const MOST_UNITS = 1_000_000;

const ITEM_TYPES: Record<CountScope, readonly ItemType[]> = {
  full: ['product', 'bottle', 'crate'],
  products: ['product'],
  bottles: ['bottle'],
  crates: ['crate'],
};

/** Inventory sheets. A count changes no stock: it freezes its difference to the stock, which the office books later. */
export function counts(office: Office) {
  const { clock, collection, size, stamp } = office;
  const sheets = collection<CountSheet>('inventory_sheets');
  const lines = collection<CountLine>('inventory_lines');
  const movements = collection<StockMovement>('stock_movements');
  const warehouses = collection<Warehouse>('warehouses');
  /** What lay there when a line was opened, and how often the item had moved until then. */
  const openings = new Map<string, { line: CountLine; stock: number; moves: number }>();

  const call = callsFor(office, 'warehouses:inventory_mobile');

  const findSheet = (id: string) => sheets.find(id, 'Fiche introuvable.');
  const linesOf = (sheetId: string) => lines.query({ where: { sheetId } });
  const checkOpen = ({ status }: CountSheet) => {
    if (!isOpen(status)) refuse(409, 'Cette fiche n’est plus ouverte à la saisie : rien n’a été enregistré.');
  };

  const stockOf = ({ sheetId, itemType, itemId }: CountLine) =>
    stockAt(office, findSheet(sheetId).warehouseId, itemType, itemId);
  const movesOf = ({ sheetId, itemType, itemId }: CountLine) => {
    const { warehouseId } = findSheet(sheetId);
    return movements
      .query({ where: { itemType, itemId } })
      .filter((move) => move.warehouseId === warehouseId || move.toWarehouseId === warehouseId);
  };

  const showSheet = (sheet: CountSheet): FicheInventaire => {
    const own = linesOf(sheet.id);
    return {
      ...sheet,
      warehouseName: warehouses.get(sheet.warehouseId)?.name,
      totalLines: own.length,
      countedLines: own.filter(isCounted).length,
    };
  };

  call('GET /_operations/inventory-sheets-list', ({ query }) => ({
    fiches: sheets.query({ where: { warehouseId: query.get('warehouseId') } }).map(showSheet),
  }));

  call('GET /_operations/inventory-sheet-read', ({ query, user }) => {
    const sheet = findSheet(query.get('id')!);
    const lignes = linesOf(sheet.id).map((line) => showLine(line, user));
    return { fiche: showSheet(sheet), lignes, versionLignes: sheet.versionLignes };
  });

  call<{ warehouseId: string; scope: CountScope; notes?: string }>(
    'POST /_operations/inventory-sheet-create',
    ({ body: { warehouseId, scope, notes }, user }) => {
      const number = `FI-${String(38 + sheets.rows().length).padStart(4, '0')}`;
      const draft = { number, status: 'draft', date: stamp(), warehouseId, notes, createdByName: user.fullName };
      const sheet = sheets.insert({ id: randomUUID(), versionLignes: 0, ...draft });
      for (const line of newLines(office, sheet, ITEM_TYPES[scope])) lines.insert(line);
      return { fiche: showSheet(sheet) };
    },
  );

  const openLine = (line: CountLine) => {
    const jeton = randomUUID();
    const opening = { line, stock: stockOf(line), moves: movesOf(line).length };
    openings.set(jeton, opening);
    return { jeton, ...opening };
  };

  call('GET /_operations/inventory-line-open', ({ query, user }): OuvertureLigne => {
    const sheet = findSheet(query.get('sheetId')!);
    checkOpen(sheet);
    const line = lines.find(lineId(sheet.id, query.get('itemType')!, query.get('itemId')!), 'Article introuvable.');
    const { jeton, stock } = openLine(line);
    const others = lines.query({ where: { itemType: line.itemType, itemId: line.itemId } });
    const autresFiches = others
      .map(({ sheetId }) => findSheet(sheetId))
      .filter((other) => other !== sheet && other.warehouseId === sheet.warehouseId && isOpen(other.status))
      .map(({ number }) => number);
    const seen = holdsRight(user, SEES_STOCK) ? { stock } : {};
    return { jeton, v: line.v, ligne: showLine(line, user), ...line.pending, autresFiches, ...seen };
  });

  call('GET /_operations/inventory-line-check', ({ query }) => {
    const opening = openings.get(query.get('jeton')!);
    if (!opening) return { jetonPerdu: true };
    return movesOf(opening.line).length === opening.moves ? {} : { bouge: true, jeton: openLine(opening.line).jeton };
  });

  /** Puts an entry on its line. `photo`: the stock that it is compared with. */
  const record = (line: CountLine, entry: Entry, photo: number, parNom: string): CountLine => {
    const { versionLignes } = findSheet(line.sheetId);
    const a = stamp();
    sheets.update(line.sheetId, { status: 'in_progress', versionLignes: versionLignes + 1 });
    const ecart = 'compte' in entry ? entry.compte - photo : entry.ecart;
    return lines.update(line.id, {
      countedQuantity: 'compte' in entry ? entry.compte : null,
      ecartSaisi: 'compte' in entry ? null : entry.ecart,
      comptage: { parNom, a, photo, ecart, paniers: line.pending?.paniers },
      v: line.v + 1,
      changedAt: versionLignes + 1,
      entries: [...line.entries, { saisieId: entry.saisieId, value: enteredValue(entry), parNom, a }],
    });
  };

  const judge = (sheet: CountSheet, entry: Entry, user: User): ResultatComptage => {
    const line = lines.find(lineId(sheet.id, entry.itemType, entry.itemId), 'Article introuvable.');
    const recorded = (after: CountLine) => ({ enregistre: true, ligne: showLine(after, user) });

    // First: the entry may have been recorded, and its answer lost, before anything else changed.
    const known = line.entries.find(({ saisieId }) => saisieId === entry.saisieId);
    const last = line.entries.at(-1);
    if (known && known.value !== enteredValue(entry)) return { enregistre: false, raison: 'autre_valeur' };
    if (known && known === last) return recorded(line);
    if (known) return { enregistre: false, raison: 'saisie_remplacee', parNom: last?.parNom, a: last?.a };

    checkOpen(sheet);
    if (Math.abs('compte' in entry ? entry.compte : entry.ecart) > MOST_UNITS)
      refuse(409, 'La quantité dépasse 1 000 000 unités. Vérifiez-la. Rien n’a été enregistré.');
    if (entry.vVu !== line.v) {
      const { countedQuantity: compte, ecartSaisi, comptage } = line;
      return { enregistre: false, raison: 'deja_compte', parNom: comptage?.parNom, a: comptage?.a, compte, ecartSaisi };
    }
    const stock = stockOf(line);
    if (!('compte' in entry)) return recorded(record(line, entry, stock, user.fullName));

    const opening = openings.get(entry.jeton);
    if (!opening) return { enregistre: false, raison: 'jeton_perdu' };
    const moves = movesOf(line);
    const answered = entry.reponseMouvement && entry.repereVu === moves.length;
    if (moves.length > opening.moves && !answered) {
      const seen = holdsRight(user, SEES_STOCK) ? { stockOuverture: opening.stock, stockInstant: stock } : {};
      const mouvements = moves.slice(opening.moves).map((move) => describe(move, sheet.warehouseId));
      return { enregistre: false, raison: 'mouvement_pendant', mouvements, repereVu: moves.length, ...seen };
    }
    const photo = entry.reponseMouvement === 'compte_avant' ? opening.stock : stock;
    return recorded(record(line, entry, photo, user.fullName));
  };

  call<{ sheetId: string; lignes: Entry[]; depuis?: number }>(
    'POST /_operations/inventory-count-lines',
    ({ body: { sheetId, lignes, depuis = 0 }, user }): CountsAnswer => {
      const resultats = lignes.map((entry) => judge(findSheet(sheetId), entry, user));
      const changed = linesOf(sheetId).filter(({ changedAt }) => changedAt > depuis);
      return {
        resultats,
        version: findSheet(sheetId).versionLignes,
        lignesChangees: changed.map((line) => showLine(line, user)),
      };
    },
  );

  const calendar = calendarOf(clock.now());
  for (const sheet of sampleCountSheets(calendar)) sheets.insert(sheet);
  for (const line of sampleCountLines(calendar)) lines.insert(line);
  if (size === 'large') {
    const sheet = sheets.insert({ ...findSheet('FI42'), id: 'FI99', number: 'FI-0099' });
    lines.insertLater(() => newLines(office, sheet, ITEM_TYPES.full));
  }

  return {
    /** Another station counts an item. */
    countElsewhere(sheetId: string, itemId: string, quantity: number) {
      const [line] = lines.query({ where: { sheetId, itemId } });
      if (!line) return;
      const { itemType } = line;
      const entry = { itemType, itemId, saisieId: randomUUID(), compte: Number(quantity), jeton: '', vVu: line.v };
      record(line, entry, stockOf(line), 'Lova Kintana');
    },
    /** The server computer was started anew: it cannot tell any more what moved since a line was opened. */
    forgetTokens: () => openings.clear(),
    /** The office validates a sheet. */
    close: (sheetId: string) => void sheets.update(sheetId, { status: 'validated' }),
  };
}

const isOpen = (status: string) => status === 'draft' || status === 'in_progress';
const isCounted = ({ countedQuantity, ecartSaisi }: CountLine) => (countedQuantity ?? ecartSaisi ?? null) !== null;

/** What makes two sends the same entry. When the keeper counted, beside a movement, is no part of it. */
const enteredValue = (entry: Entry) => ('compte' in entry ? `${entry.compte}` : `${entry.ecart} ${entry.motif}`);

const describe = (move: StockMovement, warehouseId: string): MouvementPendant => ({
  sens: move.type === 'out' || (move.type === 'transfer' && move.warehouseId === warehouseId) ? 'sortie' : 'entree',
  quantite: move.quantity,
  document: move.documentType,
  heure: move.date,
});

/** A line for each item that lies in the sheet's warehouse, or once did. */
function newLines(
  office: Office,
  { id: sheetId, warehouseId }: CountSheet,
  itemTypes: readonly ItemType[],
): CountLine[] {
  const places = office.collection<WarehouseStock>('warehouse_stock').query({ where: { warehouseId } });
  return itemTypes.flatMap((itemType) => {
    const items = office.collection(`${itemType}s`);
    const quantities = new Map<string, number>();
    for (const { itemId, quantity, itemType: kind } of places) {
      if (kind === itemType) quantities.set(itemId, (quantities.get(itemId) ?? 0) + quantity);
    }
    return [...quantities].flatMap(([itemId, systemQuantity]) => {
      const item = items.get(itemId);
      if (!item || item.deletedAt) return [];
      const itemName = String(item.name ?? item.designation);
      const itemCode = (item.searchCode ?? item.abbreviation) as string | undefined;
      return countLine(sheetId, itemType, itemId, { itemName, itemCode, systemQuantity });
    });
  });
}

/** The line as this user's phone gets it. */
function showLine({ sheetId, v, changedAt, entries, pending, ...line }: CountLine, user: User): LigneInventaire {
  if (holdsRight(user, SEES_STOCK)) return line;
  const { systemQuantity, comptage, ...rest } = line;
  if (!comptage) return rest;
  const { photo, ecart, ...count } = comptage;
  return { ...rest, comptage: count };
}
