import { randomUUID } from 'node:crypto';
import type { Office } from '../area';
import { refuse } from '../refusal';
import type { Row, Table } from '../table';

export interface Treasury extends Row {
  name: string;
  type: 'cash' | 'mobile_money' | 'bank';
  balance: number;
  currency: string;
  isOpen: boolean;
  openedAt: string | null;
  closedAt: string | null;
  assignedUserIds: readonly string[];
  warehouseId: string | null;
}

export interface Movement extends Row {
  treasuryId: string;
  type: 'in' | 'out';
  amount: number;
  description: string;
  date: string;
  createdAt: string;
  reference?: string;
  documentId?: string;
  documentType?: string;
  documentNumber?: string;
}

export function treasury(office: Office) {
  const { collection, call, time } = office;
  const treasuries = collection<Treasury>('treasuries');
  for (const [id, name, type, balance] of TREASURIES) {
    treasuries.insert({
      id,
      name,
      type,
      balance,
      currency: 'MGA',
      isOpen: true,
      openedAt: time(0.2),
      closedAt: time(0.8),
      assignedUserIds: [],
      warehouseId: null,
    });
  }

  treasuries.update('T5', { deletedAt: time(30) });

  const move = cashBook(office);
  call<Omit<Movement, 'id' | 'createdAt'>>('POST /_operations/treasury-movement', ({ body }) => {
    if (!(body.amount > 0) || !body.description) refuse(400, 'Montant et libellé obligatoires.');
    return move(body);
  });
}

/** Records money that comes into a treasury or leaves it: the one way in which a balance changes. */
export function cashBook({ collection, time }: Office) {
  const treasuries = collection<Treasury>('treasuries');
  const movements: Table<Movement> = collection('treasury_movements');

  return function move(
    movement: Omit<Movement, 'id' | 'createdAt' | 'date'> & { id?: string; date?: string },
  ): Movement {
    const { id, balance, isOpen } = treasuries.find(movement.treasuryId, 'Caisse introuvable.');
    const after = movement.type === 'in' ? balance + movement.amount : balance - movement.amount;
    if (!isOpen) refuse(409, 'La caisse est fermée : ouvrez-la d’abord.');
    if (after < 0 && movement.type === 'out') refuse(409, 'Solde de caisse insuffisant.');
    treasuries.update(id, { balance: after });
    return movements.insert({ id: randomUUID(), date: time(), createdAt: time(), ...movement });
  };
}

const TREASURIES: readonly [string, string, Treasury['type'], number][] = [
  ['T1', 'Caisse centrale', 'cash', 1_250_000],
  ['T2', 'Mobile money', 'mobile_money', 480_500],
  ['T3', 'Banque', 'bank', 112_450_000],
  ['T4', 'Banque de secours', 'bank', -85_000],
  ['T5', 'Ancienne caisse', 'cash', 0],
];
