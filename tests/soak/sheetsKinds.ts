import type { Slip } from '../../dev-server/areas/slipBook';
import type { Business } from '../../dev-server/core';
import type { signIn } from '../support/business';
import type { Balance } from './sheetsBalance';
import type { Sum } from './sheetsWish';

type Office = Awaited<ReturnType<typeof signIn>>;

/** A sheet as somebody uses it who wants one thing recorded. */
export interface SheetKind {
  path: string;
  /** The buttons that lead to it from its page. */
  way: string[];
  /** The fields for the amounts, by the part that each of them records. */
  fields: Record<string, string>;
  /** What else he fills in. */
  others?: Record<string, string>;
  records(business: Business, sum: Sum): number;
  balance?: Balance;
  /** What somebody else does with the same record. */
  elsewhere?: { lock: [type: string, id: string]; change(office: Office, amount: number): Promise<unknown> };
}

const count = ({ collection }: Business, table: string, where: Record<string, unknown>) =>
  collection(table).count(where);

const SLIP = 'S04';
const payment: SheetKind = {
  path: `/bordereaux/${SLIP}`,
  way: ['Actions', 'Ajouter un paiement'],
  fields: { product: 'NU' },
  records: (business, { part, amount }) => count(business, 'payments', { paymentType: part, amount }),
  balance: {
    shown: / · Reste : ([\d ]+) Ar/,
    path: `/settlement_slips/${SLIP}`,
    now: ({ collection }) => collection<Slip>('settlement_slips').get(SLIP)!.totalAmount!,
  },
  elsewhere: {
    lock: ['settlement', SLIP],
    change: (office, amount) =>
      office('POST', '/_operations/settlement-add-payment', {
        slipId: SLIP,
        treasuryId: 'T2',
        payment: { id: `ELSEWHERE-${amount}`, type: 'payment', amount, paymentType: 'product', method: 'cash' },
      }),
  },
};

export const SHEETS = {
  payment,
  'payment of both parts': { ...payment, fields: { product: 'NU', packaging: 'Emballage' } },
} satisfies Record<string, SheetKind>;
export type SheetName = keyof typeof SHEETS;
