import { hasLeft, isTravelling, lireEcriture, type MarqueEcriture, oublierEcriture } from '../../journal/marker';
import { entrySentAt, MSG_STEP_UNVERIFIABLE } from '../../journal/recordSteps';
import type { Press } from '../../journal/useGuardedSend';
import type { RepereCompte } from '../../journal/verifierEnregistrement';
import { exceeds, sameAmount, toNumber } from '../../kit/cents';
import { formatAriary } from '../../kit/formats';
import { currentUser } from '../../link/session';
import { mouvementDocumentEnregistre } from '../../treasury/earlierEntries';
import type { Treasury } from '../../treasury/treasuryRecord';
import { currencyOf, type Employee, employeeName } from '../employeeRecord';
import type { SalaryAdvance } from '../payroll/payrollRecords';
import { ADVANCE_CHANGE, countMoves, isPaidOut, readAdvance, readAsPaid } from './advanceCash';
import {
  CASH,
  type CashMove,
  changeRecord,
  isWanted,
  MSG_GONE,
  madeRecord,
  moveCash,
  unreadable,
  writeEntry,
} from './entryWrite';
import { isBeingDeducted } from './payslipWrite';
import { lireCaisse, verifierCaisseAvantSortie } from './verifierCaisseAvantSortie';

export const ADVANCE = 'avance';

/** What is typed into the sheet. A stored advance may also be "deducted". */
export interface AdvanceForm {
  date: string;
  amount: number | '';
  reason: string;
  status: string;
  treasuryId: string;
}

/** A new advance. */
export interface AdvanceEntry {
  /** The record without its id and times. */
  advance: { employeeId: string; amount: number; treasuryId: string; [field: string]: unknown };
  cash: CashMove;
}

/** A stored advance that changes. */
export interface AdvanceChange {
  /** The fields that it takes, but for the time. */
  advance: { amount: number; [field: string]: unknown };
  /** The money that moves with it, and how often it had moved before. */
  cash?: CashMove & { before: RepereCompte };
}

export const advanceTitle = ({ advance }: AdvanceEntry | AdvanceChange): string =>
  `avance de ${formatAriary(advance.amount)}`;

// ---------- What is allowed ----------

/** Why an advance cannot be changed any more. One that was paid out can still be cancelled. */
export function advanceLock({ status, treasuryId }: SalaryAdvance): string | undefined {
  if (status === 'deducted') return "Cette avance est déjà déduite d'un paiement de salaire et ne peut être modifiée.";
  return isPaidOut({ status, treasuryId })
    ? 'Cette avance est déjà sortie en caisse et ne peut être modifiée. Annulez-la pour la retirer.'
    : undefined;
}

/** What is wrong with the form, if anything. `stored`: the advance that it changes. */
export function advanceRefusal(
  { date, amount, status, treasuryId }: AdvanceForm,
  treasuries: readonly Pick<Treasury, 'id' | 'balance'>[],
  stored?: SalaryAdvance,
): string | undefined {
  const lock = stored && advanceLock(stored);
  if (lock && !(isPaidOut(stored) && status === 'cancelled')) return lock;
  if (!date) return 'Date requise';
  if (!(Number(amount) > 0)) return 'Montant doit être > 0';
  if (status !== 'cancelled' && !treasuryId) return 'Veuillez sélectionner une caisse';
  const treasury = treasuries.find(({ id }) => id === treasuryId);
  const isShort = treasury && exceeds(Number(amount), toNumber(treasury.balance));
  return !stored && status === 'approved' && isShort ? MSG_SHORT : undefined;
}

const MSG_SHORT = 'Solde caisse insuffisant';

// ---------- A new advance ----------

interface AdvancePress<Entry> {
  form: AdvanceForm;
  employee: Employee;
  treasuries: readonly Treasury[];
  /** The entry that waits to be finished, when that is what the button says. */
  begun?: Entry;
}

/** One press on the button of a new advance. Gives false when an earlier entry was finished, nothing when the press has passed. */
export async function giveAdvance(
  { form, employee, treasuries, begun }: AdvancePress<AdvanceEntry>,
  press: Press,
): Promise<boolean | undefined> {
  if (!begun) await checkForm(form, treasuries);
  const marker = lireEcriture(ADVANCE, employee.id);
  const earlier = marker?.extra?.requetes as AdvanceEntry | undefined;
  if (marker && hasLeft(marker) && earlier?.advance) {
    const madeBy = ({ createdAt }: SalaryAdvance) => entrySentAt<AdvanceEntry>(marker, createdAt)?.advance;
    await readBegun(ADVANCE, employee.id, () => readAdvance(advanceId(marker)), madeBy);
  }
  return isWanted(press) ? writeAdvance(press, begun ?? advanceEntry(form, employee)) : undefined;
}

async function checkForm(form: AdvanceForm, treasuries: readonly Treasury[], stored?: SalaryAdvance): Promise<void> {
  const { status, treasuryId, amount } = form;
  const refusal =
    advanceRefusal(form, treasuries, stored) ??
    (status === 'approved' &&
      (await verifierCaisseAvantSortie(lireCaisse(treasuryId), Number(amount), () => MSG_SHORT, currentUser())));
  if (refusal) throw new Error(refusal);
}

function advanceEntry(form: AdvanceForm, employee: Employee): AdvanceEntry {
  const { date, status, treasuryId } = form;
  const [amount, reason, user] = [Number(form.amount), form.reason.trim(), currentUser()];
  return {
    advance: {
      employeeId: employee.id,
      date,
      amount,
      currency: currencyOf(employee),
      ...(reason && { reason }),
      status,
      treasuryId,
      createdBy: user?.id,
      createdByName: user?.fullName || user?.username,
    },
    cash: payOut(form, employee),
  };
}

function payOut({ amount, reason, treasuryId }: AdvanceForm, employee: Employee): CashMove {
  const [name, why] = [employeeName(employee), reason.trim()];
  const description = why ? `Avance employé: ${name} — ${why}` : `Avance employé: ${name}`;
  return { treasuryId, type: 'out', amount: Number(amount), description };
}

const advanceId = ({ id }: Pick<MarqueEcriture, 'id'>): string => `ADV${id}`;

/** What an entry makes of an advance. */
interface MadeAdvance {
  amount: number;
  status?: unknown;
}

/**
 * Before an entry is finished: its advance may have been cancelled or changed since, and the money must stay where it is. Gives
 * the advance as it is stored now.
 */
async function readBegun(
  type: string,
  id: string,
  read: () => Promise<SalaryAdvance | null>,
  madeBy: (stored: SalaryAdvance) => MadeAdvance | undefined,
): Promise<SalaryAdvance | null> {
  // As of the question: the advance may be made while the answer travels, which knows nothing of it.
  const wasMade = (lireEcriture(type, id)?.etapes.length ?? 0) > 0;
  const stored = await read().catch(() => {
    throw new Error(MSG_STEP_UNVERIFIABLE);
  });
  const isMade = wasMade || (type === ADVANCE && stored);
  if (!isMade || (stored && isAsMade(stored, madeBy(stored)))) return stored;
  oublierEcriture(type, id);
  throw new Error(stored ? 'Cette avance a changé depuis : rien n’a été envoyé.' : MSG_GONE);
}

const isAsMade = ({ status, amount }: SalaryAdvance, made: MadeAdvance | undefined): boolean =>
  made !== undefined && (status === made.status || status === 'deducted') && sameAmount(toNumber(amount), made.amount);

const { make, ...made } = madeRecord('salary_advances', 'avance', advanceId);

/** Gives false when an earlier entry was finished in place of this one. */
const writeAdvance = (press: Press, entry: AdvanceEntry): Promise<boolean> =>
  writeEntry(press, ADVANCE, entry.advance.employeeId, {
    entry,
    ...made,
    steps: ({ advance, cash }) => [make(advance), moveCash(cash, advanceId)],
  });

// ---------- A change ----------

/**
 * One press on the button of a stored advance. A payslip may have deducted it since the page was read, or a colleague may have
 * paid it out: it is read again first.
 */
export async function changeAdvance(
  { form, employee, treasuries, begun, advance }: AdvancePress<AdvanceChange> & { advance: SalaryAdvance },
  press: Press,
): Promise<boolean | undefined> {
  const { id } = advance;
  if (begun) {
    const isCancelled = begun.advance.status === 'cancelled';
    const read = () => (isCancelled ? readAdvance(id) : readAsPaid(id));
    const stored = await readBegun(ADVANCE_CHANGE, id, read, () => begun.advance);
    if (stored?.status === 'deducted') {
      oublierEcriture(ADVANCE_CHANGE, id);
      throw new Error(advanceLock(stored));
    }
    // Still to be cancelled: its money may have left since that was first tried.
    const isOpen = stored && isPaidOut(stored) && isCancelled;
    const change = isOpen ? { ...begun, cash: await payBack(stored, employee) } : begun;
    return isWanted(press) ? writeAdvanceChange(press, id, change) : undefined;
  }
  const refusal = advanceRefusal(form, treasuries, advance);
  if (refusal) throw new Error(refusal);
  const stored = await readAsPaid(id).catch(() => {
    throw unreadable(ADVANCE_CHANGE, id);
  });
  if (!stored) throw new Error(MSG_GONE);
  const isTaken = isBeingDeducted('salary_advances', stored);
  await checkForm(form, treasuries, isTaken ? { ...stored, status: 'deducted' } : stored);
  const change = await advanceChange(form, stored, employee);
  return isWanted(press) ? writeAdvanceChange(press, id, change) : undefined;
}

async function advanceChange(form: AdvanceForm, stored: SalaryAdvance, employee: Employee): Promise<AdvanceChange> {
  const { date, status } = form;
  const treasuryId = status === 'cancelled' ? null : form.treasuryId;
  const advance = { date, amount: Number(form.amount), reason: form.reason.trim() || null, status, treasuryId };
  if (status !== 'approved') return { advance, cash: await payBack(stored, employee) };
  const cash = payOut(form, employee);
  return { advance, cash: { ...cash, before: await countMoves(stored.id, cash) } };
}

/** What comes back when an advance is cancelled: nothing when the money has never left. */
async function payBack(stored: SalaryAdvance, employee: Employee): Promise<AdvanceChange['cash']> {
  if (!isPaidOut(stored)) return undefined;
  const first = lireEcriture(ADVANCE, stored.employeeId);
  if (first && advanceId(first) === stored.id && isTravelling(first)) throw unreadable(ADVANCE_CHANGE, stored.id);
  const amount = toNumber(stored.amount);
  const [out, back] = [
    await countMoves(stored.id, { type: 'out', amount }),
    await countMoves(stored.id, { type: 'in', amount }),
  ];
  // The office may pay out under other ids than those by which this phone knows an advance: it counts as paid once approved.
  const isFromPhone = /^ADV[0-9a-f]{20}$/.test(stored.id);
  if (isFromPhone && out.n <= back.n) return undefined;
  const description = `Annulation avance employé: ${employeeName(employee)}`;
  return { treasuryId: stored.treasuryId!, type: 'in', amount, description, before: back };
}

const writeAdvanceChange = (press: Press, id: string, change: AdvanceChange): Promise<boolean> =>
  writeEntry(press, ADVANCE_CHANGE, id, {
    entry: change,
    async find({ extra }) {
      const { cash } = (extra?.requetes ?? change) as AdvanceChange;
      if (!cash) return [];
      const isMoved = await mouvementDocumentEnregistre(id, cash.type, cash.amount, cash.before);
      if (isMoved === null) return null;
      return isMoved ? [CASH] : [];
    },
    steps({ advance, cash }) {
      const record = changeRecord('avance', 'salary_advances', id, () => advance);
      if (!cash) return [record];
      const { before: _, ...move } = cash;
      const movement = moveCash(move, () => id);
      // Were the cash refused to an advance that is approved already, its cancellation would bring back what has never left.
      return cash.type === 'out' ? [movement, record] : [record, movement];
    },
  });
