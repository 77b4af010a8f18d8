import { roundToCent, toNumber } from '../kit/cents';
import { nouvelUuid } from '../link/keys';
import type { PaymentMethod } from '../slips/slipRecord';

/** A cash receipt that a collector took on this phone. It stays here until it is settled on the customer's slips. */
export interface OfflinePayment {
  /** "OFP_" and the id of the entry's write marker. */
  id: string;
  clientId: string;
  clientName: string;
  amount: number;
  method: PaymentMethod;
  reference?: string;
  note?: string;
  /** ISO time of the entry. */
  collectedAt: string;
  collectedByUserId: string;
  collectedByUserName: string;
  status: 'pending' | 'reconciled';
  /** What is settled of it. More than the amount when the server computer turned out to hold more than the phone knew. */
  reconciledAmount: number;
  /** In the order in which they were started. None is ever removed. */
  reconciliations: ReconciliationAttempt[];
  arrondiReste?: ArrondiReste;
  resteCompte?: ResteCompte;
  resteClasse?: ResteClasse;
}

/** One attempt to settle part of a receipt on a slip, in up to three writes. */
export interface ReconciliationAttempt {
  /** The ids of its documents at the server computer begin with it. */
  sessionId: string;
  slipId: string;
  slipNumber: string;
  /** What goes on the slip's goods, and on its packaging. */
  nuAmount: number;
  embAmount: number;
  /** The attempt settles the slip's gap as rounding, too: due less cash, for each part. The receipt is not credited it. */
  isRounding?: boolean;
  roundNu?: number;
  roundEmb?: number;
  /** ISO time of its start, or of its discovery at the server computer. */
  reconciledAt: string;
  status: 'sending' | 'done' | 'aborted';
  /** ISO time at which each part was last sent. Attempts of older versions have none. */
  envois?: Partial<Record<AttemptPart, string>>;
  /** The payments that the slip held just before the first send. */
  repere?: string[];
  treasuryId?: string;
  /** Planned, but not credited: the server computer may hold it yet. */
  resteNu?: number;
  resteEmb?: number;
  abandonneeLe?: string;
  /** The server computer had recorded it, and this phone had lost it. */
  retrouveeAuServeur?: boolean;
}

/** In the order in which they are sent. */
export const ATTEMPT_PARTS = ['product', 'packaging', 'round'] as const;
export type AttemptPart = (typeof ATTEMPT_PARTS)[number];

/** A small remainder that goes into a cash box as a rounding gain. */
export interface ArrondiReste {
  /** Of the movement at the server computer. */
  id: string;
  montant: number;
  treasuryId: string;
  status: 'sending' | 'done';
  commenceLe: string;
  /** Absent while its request is known not to have left. */
  envoiLe?: string;
  faitLe?: string;
}

/** A remainder that was in the cash box already when that was closed and counted. */
export interface ResteCompte {
  montant: number;
  cloture?: string;
  caisse?: string;
  vuLe: string;
}

/** Such a remainder, once the server computer has noted it as counted. */
export interface ResteClasse {
  montant: number;
  cloture?: string;
  caisse?: string;
  journalId?: string;
  faitLe: string;
}

export const resteARapprocher = (receipt: OfflinePayment): number => Math.max(0, signedRemainder(receipt));

/** How much more than its amount is settled of a receipt. */
export const tropPercuEncaissement = (receipt: OfflinePayment | null | undefined): number =>
  receipt ? Math.max(0, roundToCent(toNumber(receipt.reconciledAmount) - toNumber(receipt.amount))) : 0;

/** Below 0 when more than the amount is settled. */
export const signedRemainder = ({ amount, reconciledAmount }: OfflinePayment): number =>
  roundToCent(toNumber(amount) - toNumber(reconciledAmount));

/** The receipt with so much more of it settled. */
export function creditReceipt(receipt: OfflinePayment, credit: number): OfflinePayment {
  const credited = { ...receipt, reconciledAmount: roundToCent(toNumber(receipt.reconciledAmount) + credit) };
  return { ...credited, status: signedRemainder(credited) <= 0 ? 'reconciled' : 'pending' };
}

type PartsOfAttempt = Pick<ReconciliationAttempt, 'nuAmount' | 'embAmount' | 'isRounding' | 'roundNu' | 'roundEmb'>;

/** The parts of which an attempt consists. */
export function partsDeTentative({
  nuAmount,
  embAmount,
  isRounding,
  roundNu,
  roundEmb,
}: PartsOfAttempt): AttemptPart[] {
  const holds = { product: nuAmount > 0, packaging: embAmount > 0, round: isRounding && (roundNu || roundEmb) };
  return ATTEMPT_PARTS.filter((part) => holds[part]);
}

export const getSendingReconciliation = ({ reconciliations }: OfflinePayment): ReconciliationAttempt | null =>
  reconciliations.find(({ status }) => status === 'sending') ?? null;

export const hasSendingReconciliation = (receipt: OfflinePayment): boolean =>
  getSendingReconciliation(receipt) !== null;

/** Nothing of it is settled or may be: it can still be corrected and deleted. */
export const isOfflinePaymentIntact = (receipt: OfflinePayment): boolean =>
  receipt.status === 'pending' && toNumber(receipt.reconciledAmount) === 0 && !hasSendingReconciliation(receipt);

/** The id of a new attempt. All that the server computer holds of a receipt begins with the receipt's id and a dash. */
export const newReconciliationSessionId = (receiptId: string): string =>
  `${receiptId}-${nouvelUuid().replace(/-/g, '').slice(0, 10)}`;
