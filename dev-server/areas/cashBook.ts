import { randomUUID } from 'node:crypto';
import { roundToCent } from '../../src/kit/cents';
import type { Office } from '../area';
import { refuse } from '../refusal';
import type { Row } from '../table';

export interface Treasury extends Row {
  name: string;
  type: 'cash' | 'mobile_money' | 'bank';
  currency: string;
  /** The sum of its live movements. */
  balance: number;
  isOpen: boolean;
  /** Some rows hold the list as JSON text. */
  assignedUserIds: readonly string[] | string;
  warehouseId: string | null;
  /** Of the present or last session. */
  initialBalance?: number;
  openedAt?: string | null;
  openedByUserId?: string;
  openedByUserName?: string;
  /** Of the last closing. */
  closedAt?: string | null;
  finalBalance?: number;
}

export interface Movement extends Row {
  treasuryId: string;
  type: 'in' | 'out';
  amount: number;
  description: string;
  /** When the money moved; `createdAt` says when that was recorded. */
  date: string;
  createdAt: string;
  /** Of the treasury after it. */
  balance: number;
  reference?: string;
  documentId?: string;
  documentType?: 'opening' | 'closing' | 'payment' | 'supplier_payment' | 'transfer';
  documentNumber?: string;
}

/** What was found in a treasury when it was closed. */
export interface Receipt extends Row {
  treasuryId: string;
  closedAt: string;
  closedByUserName: string;
  initialBalance: number;
  expectedBalance: number;
  actualBalance: number;
  difference: number;
  totalIn: number;
  totalOut: number;
  movements: readonly Pick<Movement, 'date' | 'createdAt' | 'type' | 'amount' | 'description'>[];
  /** Banknotes and coins by their value; absent when the balance was typed in. */
  denominations?: Record<string, number>;
  denominationTotal?: number;
  /** Set when the closing's transfer was refused or withdrawn. */
  cancelledAt?: string;
}

/** A movement before it is recorded. */
export type Entry = Omit<Movement, 'id' | 'date' | 'createdAt' | 'balance'> &
  Partial<Pick<Movement, 'id' | 'date' | 'createdAt'>>;

/** The treasuries and their movements: nothing else changes a balance. */
export function cashBook({ collection, stamp }: Office) {
  const treasuries = collection<Treasury>('treasuries');
  const movements = collection<Movement>('treasury_movements');

  const find = (id: string) => treasuries.find(id, 'Caisse introuvable.');

  const setBalance = (id: string, balance: number) => {
    if (balance < 0) refuse(409, 'Solde de caisse insuffisant.');
    treasuries.update(id, { balance });
  };

  return {
    find,

    record(entry: Entry): Movement {
      if (!Number.isFinite(entry.amount) || entry.amount <= 0) refuse(400, 'Le montant doit être supérieur à 0.');
      const balance = roundToCent(find(entry.treasuryId).balance + effect(entry));
      setBalance(entry.treasuryId, balance);
      const { id = randomUUID(), createdAt = stamp(), date = createdAt } = entry;
      return movements.insert({ ...entry, id, date, createdAt, balance });
    },

    /** Takes a movement out, also out of the balances that the later ones carry. */
    strike(movement: Movement): void {
      setBalance(movement.treasuryId, roundToCent(find(movement.treasuryId).balance - effect(movement)));
      const all = movements.query({ where: { treasuryId: movement.treasuryId } });
      for (const { id, balance } of all.slice(all.indexOf(movement) + 1)) {
        movements.update(id, { balance: roundToCent(balance - effect(movement)) });
      }
      movements.update(movement.id, { deletedAt: stamp() });
    },
  };
}

const effect = ({ type, amount }: Pick<Movement, 'type' | 'amount'>) => (type === 'in' ? amount : -amount);

/** A movement as a closing's receipt keeps it. */
export const receiptLine = ({ date, createdAt, type, amount, description }: Movement): Receipt['movements'][number] => {
  return { date, createdAt, type, amount, description };
};
