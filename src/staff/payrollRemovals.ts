/*
 * What is deleted, and what stands in the way. Plain requests: whoever runs one reads the records again before it, applies the
 * refusals to them, and reads once more after it.
 */
import { timeNow } from '../journal/saveRecord';
import { toNumber } from '../kit/cents';
import { enumerate } from '../kit/enumerate';
import { formatAriary, formatDateCourte } from '../kit/formats';
import { recordPath } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import { type Employee, employeeName } from './employeeRecord';
import type { Staff } from './payrollReads';
import {
  type Absence,
  type Bonus,
  bonusMonth,
  type PayrollLists,
  paymentMonth,
  type SalaryAdvance,
  type SalaryPayment,
} from './payrollRecords';

/** A dialog of the page. */
export interface Question {
  title: string;
  message: string;
}

const IMPOSSIBLE = 'Suppression impossible';
const BLOCKED = 'Suppression bloquée';

// ---------- Refusals ----------

export function advanceRemovalRefusal({ status, treasuryId }: SalaryAdvance): Question | undefined {
  if (status === 'deducted') return { title: IMPOSSIBLE, message: "Cette avance est déjà déduite d'un salaire." };
  if (status !== 'approved' || !treasuryId) return undefined;
  return { title: IMPOSSIBLE, message: 'Cette avance est sortie en caisse. Annulez-la pour la rembourser.' };
}

/** One bonus cannot be told from another in the total of a payslip. */
export function bonusRemovalRefusal(bonus: Bonus, payments: readonly SalaryPayment[]): Question | undefined {
  const paid = payments.find(
    (payment) => paymentMonth(payment) === bonusMonth(bonus) && toNumber(payment.bonusTotal) > 0,
  );
  if (!paid) return undefined;
  return { title: BLOCKED, message: `Cette prime est incluse dans la fiche de paie ${paymentMonth(paid)}.` };
}

export const absenceRemovalRefusal = ({ deductedFromPaymentId }: Absence): Question | undefined =>
  deductedFromPaymentId ? { title: BLOCKED, message: 'Cette absence est liée à une fiche de paie.' } : undefined;

/** On his own page. */
export function employeeRemovalRefusal({ advances, bonuses, absences, payments }: PayrollLists): Question | undefined {
  if ([advances, bonuses, absences, payments].every(({ length }) => length === 0)) return undefined;
  const message = 'Cet employé a des données associées (paiements, avances, primes, absences).';
  return { title: IMPOSSIBLE, message };
}

/** In the list, which knows nothing of absences. */
export function listedEmployeeRemovalRefusal(employee: Employee, staff: Staff): Question | undefined {
  const count = (records: readonly { employeeId: string }[]) =>
    records.filter(({ employeeId }) => employeeId === employee.id).length;
  const [payments, advances, bonuses] = [count(staff.payments), count(staff.advances), count(staff.bonuses)];
  const parts = enumerate([
    payments > 0 && { alone: `${payments} paiement(s)` },
    advances > 0 && { alone: `${advances} avance(s)`, next: (before) => `${before}, ${advances} avance(s)` },
    bonuses > 0 && { alone: `${bonuses} prime(s)`, next: (before) => `${before}, ${bonuses} prime(s)` },
  ]);
  if (!parts) return undefined;
  return { title: IMPOSSIBLE, message: `${employeeName(employee)} a des données associées : ${parts}.` };
}

// ---------- Questions ----------

export const employeeRemovalQuestion = (employee: Employee): Question => ({
  title: 'Supprimer cet employé ?',
  message: `${employeeName(employee)} sera supprimé définitivement.`,
});

export const advanceRemovalQuestion = ({ amount, date }: SalaryAdvance): Question => ({
  title: "Supprimer l'avance ?",
  message: `Avance de ${formatAriary(amount)} du ${formatDateCourte(date)}`,
});

export const bonusRemovalQuestion = ({ amount }: Bonus): Question => ({
  title: 'Supprimer la prime ?',
  message: `Prime de ${formatAriary(amount)}`,
});

export const absenceRemovalQuestion = ({ startDate, endDate }: Absence): Question => ({
  title: "Supprimer l'absence ?",
  message: `${formatDateCourte(startDate)} → ${formatDateCourte(endDate)}`,
});

export const paymentRemovalQuestion = (payment: SalaryPayment): Question => ({
  title: 'Supprimer ce paiement de salaire ?',
  message: `Net : ${formatAriary(payment.netAmount)} — ${paymentMonth(payment)}. Les avances/absences déduites seront restaurées.`,
});

// ---------- Requests ----------

export const markDeleted = (collection: string, id: string): Promise<unknown> =>
  patch(collection, id, { deletedAt: timeNow() });

/** A payslip goes, and gives back what it had taken, one record after the other. */
export async function cancelPayment({ id }: SalaryPayment, lists: PayrollLists): Promise<void> {
  const updatedAt = timeNow();
  const free = { deductedFromPaymentId: null, updatedAt };
  const isTaken = ({ deductedFromPaymentId }: { deductedFromPaymentId?: string | null }) =>
    deductedFromPaymentId === id;
  await patch('salary_payments', id, { deletedAt: updatedAt });
  for (const advance of lists.advances.filter(isTaken))
    await patch('salary_advances', advance.id, { status: 'approved', ...free });
  for (const absence of lists.absences.filter(isTaken)) await patch('absences', absence.id, free);
  for (const deduction of lists.deductions.filter(isTaken))
    await patch('employee_deductions', deduction.id, { status: 'pending', ...free });
}

const patch = (collection: string, id: string, body: object) =>
  apiRequest(recordPath(collection, id), { method: 'PATCH', body });
