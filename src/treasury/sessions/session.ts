import { roundToCent, toNumber } from '../../kit/cents';
import { isTrue } from '../../kit/reads/recordValues';
import type { Treasury, TreasuryMovement, TreasuryReceipt } from '../treasuryRecord';
import { type CountedBanknotes, receiptBanknotes } from './banknotes';
import type { TreasuryReceiptTicket } from './treasuryTicket';

/** One session of a cash box, from its opening to its closing: its movements, its sums and its ticket. */

/**
 * The movements of the session that began at `openedAt`, or all without it, in their order. One that is entered under an
 * earlier day moves this session's balance too, so the later of its two times counts.
 */
export function sessionMovements(
  movements: readonly TreasuryMovement[],
  openedAt: string | null | undefined,
): TreasuryMovement[] {
  const start = timeOf(openedAt);
  return movements.filter(({ date, createdAt }) => Math.max(timeOf(date), timeOf(createdAt)) >= start);
}

const timeOf = (text: string | null | undefined): number => Date.parse(text ?? '') || 0;

/** What came in and what went out between opening and closing. */
export function sessionTotals(session: readonly TreasuryMovement[]): { totalIn: number; totalOut: number } {
  const counted = session.filter(({ documentType }) => documentType !== 'opening' && documentType !== 'closing');
  const total = (wanted: TreasuryMovement['type']) =>
    roundToCent(counted.reduce((sum, { type, amount }) => sum + (type === wanted ? toNumber(amount) : 0), 0));
  return { totalIn: total('in'), totalOut: total('out') };
}

/** Above 0 there is more money than there should be. */
export const balanceGap = (actualBalance: number, expectedBalance: number): number =>
  roundToCent(actualBalance - expectedBalance);

/**
 * The ticket of the last closing when the treasury is closed and its receipt could be read, else that of the present or
 * last session. `movements`: the latest of the treasury; `receipt`: of its last closing.
 */
export function sessionTicket(
  treasury: Treasury,
  movements: readonly TreasuryMovement[],
  receipt?: TreasuryReceipt | null,
): TreasuryReceiptTicket {
  const session = sessionMovements(movements, treasury.openedAt);
  const { totalIn, totalOut } = sessionTotals(session);
  const closing = isTrue(treasury.isOpen) ? null : receipt;
  const initialBalance = toNumber(closing?.initialBalance ?? treasury.initialBalance);
  const expectedBalance = roundToCent(toNumber(closing?.expectedBalance ?? initialBalance + totalIn - totalOut));
  const actualBalance = toNumber((closing ? closing.actualBalance : treasury.balance) ?? expectedBalance);
  return {
    ...openingOf(treasury),
    initialBalance,
    closedAt: closing && (closing.closedAt || treasury.closedAt),
    closedByUserName: closing?.closedByUserName,
    expectedBalance,
    actualBalance,
    difference: balanceGap(actualBalance, expectedBalance),
    totalIn: toNumber(closing?.totalIn ?? totalIn),
    totalOut: toNumber(closing?.totalOut ?? totalOut),
    movements: ticketMovements(Array.isArray(closing?.movements) ? closing.movements : session, session),
    denominations: closing?.denominations ? receiptBanknotes(closing, treasury.currency) : undefined,
    receiptId: receipt?.id,
  };
}

/** What is known of a closing before it is sent. */
interface ClosingPreview {
  actualBalance: number;
  denominations?: readonly CountedBanknotes[];
  closedAt: string;
  closedByUserName: string;
}

export function closingPreviewTicket(
  treasury: Treasury,
  movements: readonly TreasuryMovement[],
  closing: ClosingPreview,
): TreasuryReceiptTicket {
  const session = sessionMovements(movements, treasury.openedAt);
  const expectedBalance = toNumber(treasury.balance);
  return {
    ...openingOf(treasury),
    initialBalance: toNumber(treasury.initialBalance),
    ...closing,
    expectedBalance,
    difference: balanceGap(closing.actualBalance, expectedBalance),
    ...sessionTotals(session),
    movements: ticketMovements(session, session),
  };
}

const openingOf = ({ name, type, currency, openedAt, openedByUserName }: Treasury) => ({
  treasuryName: name,
  treasuryType: type,
  currency,
  openedAt,
  openedByUserName,
});

type ReceiptMovement = NonNullable<TreasuryReceipt['movements']>[number];

/** A receipt does not keep whose words a description is: the movements of its session tell. */
function ticketMovements(
  movements: readonly ReceiptMovement[],
  session: readonly TreasuryMovement[],
): TreasuryReceiptTicket['movements'] {
  const documents = new Map(session.map(({ description, documentType }) => [description, documentType]));
  return movements.map(({ date, createdAt, type, amount, description }) => ({
    date: date || createdAt,
    type,
    amount: toNumber(amount),
    description: description ?? '',
    documentType: documents.get(description),
  }));
}
