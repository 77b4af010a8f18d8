import type { Entry, Receipt, Treasury } from '../areas/cashBook';
import { SIGN_INS } from '../areas/company';
import type { Transfer } from '../areas/transfers';
import type { Calendar } from './calendar';

/** The treasuries before any money moved: their balances follow from the movements. */
export const sampleTreasuries = ({ day, today }: Calendar): readonly Treasury[] => [
  cashBox('T1', 'Caisse tournée Hery', '3', ['U-recouvre'], opened('recouvre', today(0.1), 50_000)),
  cashBox('T2', 'Caisse comptoir', '3', ['U-caisse', 'U-pdv'], opened('caisse', day(1, 8), 100_000)),
  cashBox('T3', 'Caisse PDV Tsarafandry', '4', ['U-pdv'], closed('pdv', day(1, 8), 30_000, day(1, 18), 84_000)),
  // Its closing transfer was refused: the money is back, and stays at the next opening.
  cashBox('T4', 'Caisse dépôt', '3', ['U-caisse'], closed('caisse', day(4, 8), 10_000, day(4, 18), 25_000)),
  account('T5', 'Banque Fanilosoa', ['U-chef', 'U-pdv'], opened('chef', day(85), 2_803_000)),
  // Customers pay into it also while it is closed.
  account('T6', 'Mobile Sariaka', '["U-caisse","U-recouvre"]', {
    ...closed('caisse', day(60), 592_000, day(30), 592_000),
    type: 'mobile_money',
  }),
  account('T7', 'Compte en euros', ['U-chef'], { ...opened('chef', day(40), 1_250.75), currency: 'EUR' }),
  cashBox('T8', 'Coffre direction', null, [], opened('admin', day(20), 900_000)),
  // Never used: the only one that can be deleted.
  cashBox('T9', 'Caisse secours', null, ['U-caisse']),
  cashBox(
    'T10',
    'Caisse principale du dépôt central d’Ambatofisaka-Nord et de ses annexes',
    '3',
    ['U-chef'],
    opened('chef', day(1, 8), 50_000_000),
  ),
];

/** All of it went to the suppliers. */
export const purchasesAccount = ({ day }: Calendar, paid: number): Treasury =>
  account('T11', 'Compte des achats', [], closed('admin', day(360), paid, day(1, 18), 0));

export function cashBox(
  id: string,
  name: string,
  warehouseId: string | null,
  assignedUserIds: Treasury['assignedUserIds'],
  fields: Partial<Treasury> = {},
): Treasury {
  const empty = { balance: 0, isOpen: false, currency: 'MGA', type: 'cash' } as const;
  return { ...empty, id, name, warehouseId, assignedUserIds, ...fields };
}

const account = (id: string, name: string, users: Treasury['assignedUserIds'], fields: Partial<Treasury>): Treasury =>
  cashBox(id, name, null, users, { type: 'bank', ...fields });

/** The movements that belong to no customer's payment. */
export function sampleMovements({ day, today }: Calendar): Entry[] {
  const move = (
    treasuryId: string,
    amount: number,
    createdAt: string,
    description: string,
    document: Pick<Entry, 'documentType' | 'documentId' | 'documentNumber'> = {},
  ): Entry => {
    return {
      treasuryId,
      type: amount > 0 ? 'in' : 'out',
      amount: Math.abs(amount),
      description,
      createdAt,
      ...document,
    };
  };
  const opening = (treasuryId: string, amount: number, createdAt: string) =>
    move(treasuryId, amount, createdAt, 'Ouverture de caisse', { documentType: 'opening' });
  const transfer = (documentId: string) => ({ documentType: 'transfer', documentId }) as const;
  const closure = (documentId: string) => ({ documentType: 'closing', documentId }) as const;

  return [
    opening('T1', 50_000, today(0.1)),
    move('T1', -15_000, today(0.5), 'Avance sur salaire', {
      documentType: 'payment',
      documentId: 'ADV20270114081500123456',
    }),
    move('T1', 20_000, today(0.6), 'Apport monnaie'),
    move('T1', -5_000, today(0.7), 'Carburant moto'),
    move('T1', -60_000, today(0.8), 'Transfert vers Banque Fanilosoa', transfer('TR1')),

    opening('T2', 100_000, day(1, 8)),
    move('T2', 167_450.5, day(1, 14), 'Ventes comptoir'),
    move('T2', -75_000, day(1, 15), 'Transfert vers Banque Fanilosoa', transfer('TR4')),
    move('T2', -10_000, day(1, 16), 'Transfert vers Coffre direction', transfer('TR5')),
    move('T2', 10_000, day(1, 17), 'Retour du transfert vers Coffre direction', transfer('TR5')),

    opening('T3', 30_000, day(1, 8)),
    move('T3', 20_000, day(1, 12), 'Ventes comptoir'),
    move('T3', -5_500, day(1, 13), 'Achat fournitures'),
    move('T3', -500, day(1, 18), 'Écart de clôture', { documentType: 'closing' }),
    move('T3', -84_000, day(1, 18), 'Transfert vers Caisse comptoir', closure('TR2')),

    opening('T4', 10_000, day(4, 8)),
    move('T4', 5_000, day(4, 12), 'Vente au dépôt'),
    move('T4', -25_000, day(4, 14), 'Réparation du triporteur'),
    move('T4', -25_000, day(4, 18), 'Transfert vers Coffre direction', closure('TR3')),
    move('T4', 25_000, day(3), 'Retour du transfert vers Coffre direction', transfer('TR3')),

    opening('T5', 2_803_000, day(85)),
    move('T5', -919.6, day(30), 'Frais bancaires'),
    move('T5', 75_000, day(1, 17), 'Transfert reçu de Caisse comptoir', transfer('TR4')),

    opening('T6', 592_000, day(60)),
    opening('T7', 1_250.75, day(40)),
    opening('T8', 900_000, day(20)),

    opening('T10', 50_000_000, day(1, 8)),
    ...Array.from({ length: 62 }, () => move('T10', 1_000_000, day(1, 9), 'Ventes comptoir')),
    move('T10', 450_000, day(1, 10), 'Ventes comptoir'),
  ];
}

export function sampleTransfers({ day, today }: Calendar): Transfer[] {
  const send = (
    id: string,
    [fromTreasuryId, toTreasuryId]: readonly [string, string],
    amount: number,
    by: string,
    createdAt: string,
    fields: Partial<Transfer>,
  ): Transfer => {
    const creator = { createdByUserId: `U-${by}`, createdByUserName: nameOf(by) };
    return { id, fromTreasuryId, toTreasuryId, amount, status: 'pending', ...creator, createdAt, ...fields };
  };
  const decided = (status: Transfer['status'], by: string, decidedAt: string, reason?: string) => {
    return { status, decidedByUserId: `U-${by}`, decidedAt, reason };
  };
  return [
    send('TR1', ['T1', 'T5'], 60_000, 'chef', today(0.8), { description: 'Versement du matin' }),
    send('TR2', ['T3', 'T2'], 84_000, 'pdv', day(1, 18), { transferType: 'closure', receiptId: 'R3' }),
    send('TR3', ['T4', 'T8'], 25_000, 'caisse', day(4, 18), {
      transferType: 'closure',
      receiptId: 'R4',
      ...decided('rejected', 'admin', day(3), 'Refusé depuis mobile'),
    }),
    send('TR4', ['T2', 'T5'], 75_000, 'caisse', day(1, 15), decided('validated', 'chef', day(1, 17))),
    send('TR5', ['T2', 'T8'], 10_000, 'caisse', day(1, 16), {
      ...decided('cancelled', 'caisse', day(1, 17), 'Annulé depuis mobile'),
    }),
  ];
}

export const sampleReceipts = ({ day }: Calendar): readonly Omit<Receipt, 'movements'>[] => [
  {
    id: 'R3',
    treasuryId: 'T3',
    closedAt: day(1, 18),
    closedByUserName: nameOf('pdv'),
    initialBalance: 30_000,
    totalIn: 60_000,
    totalOut: 5_500,
    expectedBalance: 84_500,
    actualBalance: 84_000,
    difference: -500,
    denominations: { 20000: 3, 10000: 2, 2000: 2 },
    denominationTotal: 84_000,
  },
  {
    id: 'R4',
    treasuryId: 'T4',
    closedAt: day(4, 18),
    closedByUserName: nameOf('caisse'),
    cancelledAt: day(3),
    initialBalance: 10_000,
    totalIn: 40_000,
    totalOut: 25_000,
    expectedBalance: 25_000,
    actualBalance: 25_000,
    difference: 0,
  },
];

const nameOf = (username: string) => SIGN_INS.find(([name]) => name === username)?.[1] ?? '';

function opened(username: string, openedAt: string, initialBalance: number) {
  return {
    isOpen: true,
    openedAt,
    openedByUserId: `U-${username}`,
    openedByUserName: nameOf(username),
    initialBalance,
  };
}

function closed(username: string, openedAt: string, initialBalance: number, closedAt: string, finalBalance: number) {
  return { ...opened(username, openedAt, initialBalance), isOpen: false, closedAt, finalBalance };
}
