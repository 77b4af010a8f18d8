import type { Treasury } from '../../dev-server/areas/cashBook';
import type { Slip } from '../../dev-server/areas/slipBook';
import type { Business } from '../../dev-server/core';
import { formatAriary } from '../../src/kit/formats';
import type { SupplierSettlement } from '../../src/purchasing/supplierRecord';
import type { signIn } from '../support/business';
import type { Balance } from './sheetsBalance';
import { readable } from './sheetsScreen';
import type { Sum } from './sheetsWish';

type Office = Awaited<ReturnType<typeof signIn>>;

/** A sheet as somebody uses it who wants one thing recorded. */
export interface SheetKind {
  prepare?(business: Business): void;
  /** It cannot be done a second time. The page then says so, where the way to the sheet has gone. */
  isOnce?: true | RegExp;
  path: string;
  /** The buttons that lead to it from its page. */
  way: string[];
  /** The fields for the amounts, by the part that each of them records. */
  fields: Record<string, string>;
  /** What else he fills in, and chooses. */
  others?: Record<string, string>;
  choices?: Record<string, string>;
  /** How messages write an amount that he has typed, where it is no money. */
  words?(amount: number): string;
  records(business: Business, sum: Sum): number;
  balance?: Balance;
  /** What somebody else does with the same record. */
  elsewhere?: { lock?: [type: string, id: string]; change(office: Office, amount: number): Promise<unknown> };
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

/** Empty bottles, for 700 Ar each. */
const packagingReturn: SheetKind = {
  ...payment,
  way: ['Actions', 'Retour emballage'],
  fields: { bottles: 'Bouteille 65 cl' },
  words: (bottles) => readable(formatAriary(700 * bottles)),
  records: ({ collection }, { amount }) =>
    collection<Slip>('settlement_slips')
      .get(SLIP)!
      .documents.filter(({ lines }) => lines?.[0]?.quantity === amount).length,
  balance: undefined,
};

/** The money of a cash box that belongs to no other document. */
const cash: SheetKind = {
  path: '/tresorerie/T2',
  way: ['Encaisser'],
  fields: { in: 'Montant à encaisser' },
  others: { Motif: 'Vente comptoir' },
  records: (business, { part, amount }) =>
    count(business, 'treasury_movements', { treasuryId: 'T2', type: part, amount }),
};

const transfer: SheetKind = {
  path: '/tresorerie/T5',
  way: ['Transférer'],
  fields: { transfer: 'Montant à transférer' },
  choices: { '— Sélectionner une caisse —': 'Coffre direction' },
  records: (business, { amount }) => count(business, 'treasury_transfers', { amount }),
};

const EMPLOYEE = '/employes/E10';
const advance: SheetKind = {
  path: EMPLOYEE,
  way: ['Avance'],
  fields: { advance: 'Montant' },
  records: (business, { amount }) => count(business, 'salary_advances', { amount }),
};

const payslip: SheetKind = {
  path: EMPLOYEE,
  prepare: ({ collection }) => void collection('employees').update('E10', { baseSalary: 20_000 }),
  isOnce: true,
  way: ['Payer'],
  fields: { payslip: 'Déductions casse/manque' },
  records: (business, { amount }) => count(business, 'salary_payments', { breakageDeduction: amount }),
};

const opening: SheetKind = {
  path: '/tresorerie/T4',
  isOnce: /· Ouverte/,
  way: ['Ouvrir cette caisse'],
  fields: { fund: 'Apport supplémentaire' },
  records: (business, { amount }) =>
    count(business, 'treasury_movements', { treasuryId: 'T4', documentType: 'opening', amount }),
};

const closing: SheetKind = {
  path: '/tresorerie/T2',
  isOnce: /· Fermée/,
  way: ['Clôturer', 'Saisie directe'],
  fields: { found: 'Solde réel constaté' },
  choices: { '⚠ Sélectionner une caisse': 'Coffre direction' },
  records: (business, { amount }) => count(business, 'treasury_receipts', { treasuryId: 'T2', actualBalance: amount }),
  balance: {
    shown: / · Solde : ([\d ]+) Ar/,
    path: '/treasuries',
    now: ({ collection }) => Math.round(collection<Treasury>('treasuries').get('T2')!.balance),
  },
  elsewhere: {
    change: (office, amount) =>
      office('POST', '/_operations/treasury-movement', { treasuryId: 'T2', type: 'in', amount, description: 'Vente' }),
  },
};

const SETTLEMENT = 'BF02';
const supplierPayment: SheetKind = {
  path: `/fournisseurs/SUP5/bordereaux/${SETTLEMENT}`,
  way: ["Plus d'actions", 'Enregistrer un paiement'],
  fields: { product: 'NU' },
  records: (business, { amount }) =>
    count(business, 'supplier_documents', { settlementId: SETTLEMENT, type: 'payment', amount }),
  balance: {
    shown: /Solde : ([\d ]+) Ar/,
    path: '/supplier_documents/query',
    now: ({ collection }) => collection<SupplierSettlement>('supplier_settlements').get(SETTLEMENT)!.amount!,
  },
  elsewhere: {
    lock: ['supplierSettlement', SETTLEMENT],
    change: (office, amount) =>
      office('POST', '/_operations/supplier-add-payment', {
        settlementId: SETTLEMENT,
        payment: { id: `ELSEWHERE-${amount}`, type: 'payment', amount, paymentType: 'product', treasuryId: 'T2' },
      }),
  },
};

const supplierInvoice: SheetKind = {
  ...supplierPayment,
  way: ["Plus d'actions", 'Ajouter une facture'],
  fields: { invoice: 'Montant TTC' },
  others: { 'N° de facture': 'F-1' },
  records: (business, { amount }) =>
    count(business, 'supplier_documents', { settlementId: SETTLEMENT, type: 'invoice', amount }),
  balance: undefined,
};

export const SHEETS = {
  payment,
  'payment of both parts': { ...payment, fields: { product: 'NU', packaging: 'Emballage' } },
  'return of packaging': packagingReturn,
  cash,
  'cash that leaves': { ...cash, way: ['Décaisser'], fields: { out: 'Montant à décaisser' } },
  transfer,
  advance,
  payslip,
  opening,
  closing,
  'supplier payment': supplierPayment,
  'supplier payment of both parts': {
    ...supplierPayment,
    fields: { product: 'NU', packaging: 'Emballage' },
  },
  'supplier invoice': supplierInvoice,
} satisfies Record<string, SheetKind>;
export type SheetName = keyof typeof SHEETS;
