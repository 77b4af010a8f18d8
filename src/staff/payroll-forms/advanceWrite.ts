import type { MarqueEcriture } from '../../journal/marker';
import type { Step } from '../../journal/recordSteps';
import type { Press } from '../../journal/useGuardedSend';
import type { RepereCompte } from '../../journal/verifierEnregistrement';
import { exceeds, sameAmount, toNumber } from '../../kit/cents';
import { formatAriary } from '../../kit/formats';
import { currentUser } from '../../link/session';
import { mouvementDocumentEnregistre, repereMouvementDocument } from '../../treasury/earlierEntries';
import type { Treasury } from '../../treasury/treasuryRecord';
import { currencyOf, type Employee, employeeName } from '../employeeRecord';
import type { SalaryAdvance } from '../payroll/payrollRecords';
import { ADVANCE, ADVANCE_CHANGE, advanceId, isPaidOut, type PaidAdvance, readAdvance } from './advanceCash';
import {
  CASH,
  type CashMove,
  changeRecord,
  giveUp,
  isWanted,
  MSG_GONE,
  madeRecord,
  moveCash,
  unreadable,
  writeEntry,
} from './entryWrite';
import { isBeingDeducted } from './payslipWrite';
import { lireCaisse, verifierCaisseAvantSortie } from './verifierCaisseAvantSortie';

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
  /** Its status before. */
  from: SalaryAdvance['status'];
  /** The money that moves with it, and how often it had moved before. */
  cash?: CashMove & { before: RepereCompte };
}

export const advanceTitle = ({ advance }: AdvanceEntry | AdvanceChange): string =>
  `avance de ${formatAriary(advance.amount)}`;

// ---------- What is allowed ----------

/** Why an advance cannot be changed any more. One that was paid out can still be cancelled. */
export function advanceLock({ status, treasuryId, out }: PaidAdvance): string | undefined {
  if (status === 'deducted') return "Cette avance est déjà déduite d'un paiement de salaire et ne peut être modifiée.";
  return isPaidOut({ status, treasuryId, out })
    ? 'Cette avance est déjà sortie en caisse et ne peut être modifiée. Annulez-la pour la retirer.'
    : undefined;
}

/** What is wrong with the form, if anything. `stored`: the advance that it changes. */
export function advanceRefusal(
  { date, amount, status, treasuryId }: AdvanceForm,
  treasuries: readonly Pick<Treasury, 'id' | 'balance'>[],
  stored?: PaidAdvance,
): string | undefined {
  const lock = stored && advanceLock(stored);
  if (lock && (status !== 'cancelled' || stored.status === 'deducted')) return lock;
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
  if (!isWanted(press)) return undefined;
  const { make, stored, ...made } = madeRecord<SalaryAdvance>('salary_advances', 'avance', advanceId);
  return writeEntry(press, ADVANCE, employee.id, {
    entry: begun ?? advanceEntry(form, employee),
    ...made,
    steps({ advance, cash }, recorded) {
      if (recorded.length > 0 && !isAsMade(stored(), advance)) {
        giveUp(ADVANCE, employee.id, stored() ? MSG_CHANGED : MSG_GONE);
      }
      return [make(advance), moveCash(cash, advanceId)];
    },
  });
}

async function checkForm(form: AdvanceForm, treasuries: readonly Treasury[], stored?: PaidAdvance): Promise<void> {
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

/** It may have been cancelled or changed before it was paid: the money must stay where it is. */
const isAsMade = (stored: SalaryAdvance | null, { status, amount }: AdvanceEntry['advance']): boolean =>
  stored !== null && [status, 'deducted'].includes(stored.status) && sameAmount(toNumber(stored.amount), amount);

const MSG_CHANGED = 'Cette avance a changé depuis : rien n’a été envoyé.';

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
  if (isBeingDeducted('salary_advances', advance)) throw new Error(advanceLock({ ...advance, status: 'deducted' }));
  const change = begun ?? (await advanceChange(form, advance, employee, treasuries));
  if (!isWanted(press)) return undefined;
  /** As the question what became of earlier presses has found it. */
  let now: PaidAdvance | null | undefined;
  return writeEntry(press, ADVANCE_CHANGE, id, {
    entry: change,
    async find({ extra }: MarqueEcriture) {
      const { cash } = (extra?.requetes ?? change) as AdvanceChange;
      const isMoved = cash ? await mouvementDocumentEnregistre(id, cash.type, cash.amount, cash.before) : false;
      // Read last, so that it knows of the money that was found.
      now = await readAdvance(id);
      if (isMoved === null) return null;
      return isMoved ? [CASH] : [];
    },
    steps(begun, recorded) {
      const refusal = now !== undefined && begunRefusal(begun, now, recorded);
      if (refusal) giveUp(ADVANCE_CHANGE, id, refusal);
      return changeSteps(id, begun);
    },
  });
}

async function advanceChange(
  form: AdvanceForm,
  shown: SalaryAdvance,
  employee: Employee,
  treasuries: readonly Treasury[],
): Promise<AdvanceChange> {
  const refusal = advanceRefusal(form, treasuries, shown);
  if (refusal) throw new Error(refusal);
  const { id } = shown;
  const stored = await readAdvance(id).catch(() => {
    throw unreadable(ADVANCE_CHANGE, id);
  });
  if (!stored) throw new Error(MSG_GONE);
  await checkForm(form, treasuries, stored);

  const { date, status } = form;
  const treasuryId = status === 'cancelled' ? null : form.treasuryId;
  const advance = { date, amount: Number(form.amount), reason: form.reason.trim() || null, status, treasuryId };
  const cash = status === 'approved' ? payOut(form, employee) : payBack(stored, employee);
  const from = stored.status;
  if (!cash) return { advance, from };
  const before = await repereMouvementDocument(id, cash.type, cash.amount);
  if (!before) throw unreadable(ADVANCE_CHANGE, id);
  return { advance, from, cash: { ...cash, before } };
}

const payBack = ({ out }: PaidAdvance, employee: Employee): CashMove | undefined =>
  out && { ...out, type: 'in', description: `Annulation avance employé: ${employeeName(employee)}` };

/** Why a change that was begun is not finished, if anything: others may have changed the advance since, or moved its money. */
function begunRefusal(change: AdvanceChange, now: PaidAdvance | null, recorded: readonly string[]): string | undefined {
  if (!now) return MSG_GONE;
  return isAsLeft(change, now, recorded) ? undefined : (advanceLock(now) ?? MSG_CHANGED);
}

function isAsLeft(
  { advance, from, cash }: AdvanceChange,
  { status, out }: PaidAdvance,
  recorded: readonly string[],
): boolean {
  // The money stays with the employee, whose salary was cut.
  if (status === 'deducted') return false;
  if (cash?.type === 'in') return status === advance.status || (recorded.length === 0 && out !== undefined);
  if (cash && recorded.includes(CASH)) return out?.treasuryId === cash.treasuryId;
  return !out && (status === from || (!cash && status === advance.status));
}

function changeSteps(id: string, { advance, cash }: AdvanceChange): Step[] {
  const record = changeRecord('avance', 'salary_advances', id, () => advance);
  if (!cash) return [record];
  const { before: _, ...move } = cash;
  const movement = moveCash(move, () => id);
  // Were the cash refused to an advance that is approved already, its cancellation would bring back what has never left.
  return cash.type === 'out' ? [movement, record] : [record, movement];
}
