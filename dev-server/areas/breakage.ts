import { randomUUID } from 'node:crypto';
import { employeeName } from '../../src/staff/employeeRecord';
import type {
  ArticleCasse,
  BreakageAnswer,
  BreakageScope,
  EnteredBreakageLine,
  FicheCasse,
  LigneCasse,
} from '../../src/stock/breakage/casseApi';
import type { Office, User } from '../area';
import { callsFor } from '../rights';
import { sampleBreakageLines, sampleBreakageSheets } from '../samples/breakage';
import { calendarOf } from '../samples/calendar';
import type { Row } from '../table';
import type { StaffMember } from './payroll';

export interface BreakageSheet extends Row, Pick<FicheCasse, 'number' | 'scope' | 'status'> {
  date: string;
  warehouseId: string;
  notes?: string;
}

export interface BreakageLine extends Row, Omit<LigneCasse, 'id' | 'employeeName' | 'modifiable' | 'saisie'> {
  sheetId: string;
  /** The entry by which a telephone made or last changed it. */
  saisieId?: string;
  /** Entries that this one stands for: whichever of them still arrives changes nothing. */
  replaced?: readonly string[];
  /** Its user; a line from the office has none. */
  enteredBy?: string;
}

const ITEM_TYPES: Record<string, readonly string[]> = { product: ['product'], packaging: ['bottle', 'crate'] };

/** Breakage sheets. Until the office validates one, its lines change no stock. */
export function breakage(office: Office) {
  const { clock, collection, stamp } = office;
  const sheets = collection<BreakageSheet>('breakage_sheets');
  const lines = collection<BreakageLine>('breakage_lines');
  const employees = collection<StaffMember>('employees');
  const users = collection<User>('users');

  const call = callsFor(office, 'warehouses:casse_mobile');

  const findSheet = (id: string) => sheets.find(id, 'Fiche introuvable.');
  const linesOf = (sheetId: string) => lines.query({ where: { sheetId } });
  const showSheet = (sheet: BreakageSheet): FicheCasse => ({ ...sheet, totalLines: linesOf(sheet.id).length });

  const showLine = ({ sheetId, saisieId, replaced, enteredBy, ...line }: BreakageLine, user: User): LigneCasse => {
    const employee = employees.get(line.employeeId ?? '');
    return {
      ...line,
      employeeName: employee && employeeName(employee),
      modifiable: enteredBy === user.id && findSheet(sheetId).status === 'draft',
      saisie: enteredBy ? { source: 'telephone', parNom: users.get(enteredBy)?.fullName } : { source: 'bureau' },
    };
  };

  call('GET /_operations/casse-sheets-list', ({ query }) => ({
    fiches: sheets.query({ where: { warehouseId: query.get('warehouseId'), status: 'draft' } }).map(showSheet),
  }));

  call('GET /_operations/casse-sheet-read', ({ query, user }) => {
    const sheet = findSheet(query.get('id')!);
    return { fiche: showSheet(sheet), lignes: linesOf(sheet.id).map((line) => showLine(line, user)) };
  });

  call('GET /_operations/casse-catalogue', ({ query }): { articles: ArticleCasse[] } => ({
    articles: (ITEM_TYPES[query.get('scope')!] ?? []).flatMap((itemType) =>
      collection(`${itemType}s`)
        .rows()
        .map((item) => ({
          itemType,
          itemId: item.id,
          nom: String(item.name ?? item.designation),
          code: item.searchCode as string | undefined,
        })),
    ),
  }));

  call('GET /_operations/casse-employes', () => ({
    employes: employees.rows().map((employee) => ({ id: employee.id, nom: employeeName(employee) })),
  }));

  call<{ warehouseId: string; scope: BreakageScope; notes?: string }>(
    'POST /_operations/casse-sheet-create-saisie',
    ({ body: { warehouseId, scope, notes } }) => {
      const number = `FC-${String(11 + sheets.rows().length).padStart(4, '0')}`;
      const draft = { number, scope, status: 'draft', date: stamp(), warehouseId, notes };
      return { fiche: showSheet(sheets.insert({ id: randomUUID(), ...draft })) };
    },
  );

  call<EnteredBreakageLine>('POST /_operations/casse-line-save', ({ body, user }): BreakageAnswer => {
    const { id, remplace = [], ...values } = body;
    const entered = { ...values, enteredBy: user.id, replaced: remplace };
    const own = linesOf(values.sheetId);
    // First: the entry may have been recorded, and its answer lost, before the sheet was validated.
    const holds = ({ saisieId, replaced }: BreakageLine) =>
      saisieId === values.saisieId || replaced?.includes(values.saisieId);
    if (!id && own.some(holds)) return { enregistre: true };
    if (findSheet(values.sheetId).status !== 'draft')
      return { enregistre: false, message: 'Cette fiche est validée : rien n’a été enregistré.' };

    const earlier = own.find((line) => (id ? line.id === id : remplace.includes(line.saisieId ?? '')));
    if (earlier) lines.update(earlier.id, entered);
    else if (id) return { enregistre: false };
    else lines.insert({ id: randomUUID(), ...entered, itemName: itemNameOf(values.itemType, values.itemId) });
    return { enregistre: true };
  });

  call<{ sheetId: string; id: string }>('POST /_operations/casse-line-remove', ({ body }): BreakageAnswer => {
    if (findSheet(body.sheetId).status !== 'draft')
      return { enregistre: false, message: 'Cette fiche est validée : rien n’a été enregistré.' };
    if (lines.get(body.id)) lines.remove(body.id);
    return { enregistre: true };
  });

  const itemNameOf = (itemType: string, itemId: string) => {
    const { name, designation } = collection(`${itemType}s`).find(itemId, 'Article introuvable.');
    return String(name ?? designation);
  };

  const calendar = calendarOf(clock.now());
  for (const sheet of sampleBreakageSheets(calendar)) sheets.insert(sheet);
  for (const line of sampleBreakageLines()) lines.insert(line);

  return {
    /** The office adds a line: phones can read it, and no more. */
    addAtOffice(sheetId: string, itemType: string, itemId: string, quantity: number) {
      const itemName = itemNameOf(itemType, itemId);
      lines.insert({
        id: randomUUID(),
        sheetId,
        itemType,
        itemId,
        itemName,
        quantity: Number(quantity),
        employeeId: 'E1',
      });
    },
    /** The office validates a sheet. */
    validate: (sheetId: string) => void sheets.update(sheetId, { status: 'validated' }),
  };
}
