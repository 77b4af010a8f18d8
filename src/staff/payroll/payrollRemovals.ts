/* What is deleted, and what stands in the way. Each request is plain: `useRemoval` guards it. */
import { timeNow } from '../../journal/saveRecord';
import { toNumber } from '../../kit/cents';
import { enumerate } from '../../kit/enumerate';
import { formatAriary, formatDateCourte } from '../../kit/formats';
import { acquireLock, MSG_LOCKED, releaseLock } from '../../kit/locks/locks';
import { recordPath } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import { ErreurApi } from '../../link/errors';
import { type Employee, employeeName } from '../employeeRecord';
import { isMoneyOut } from '../payroll-forms/advanceCash';
import { MSG_PERHAPS_HALF_DONE } from '../payroll-forms/entryWrite';
import { forgetPayslip, isBeingDeducted, isFromPhone, isUnpaid, PAYSLIP_LOCK } from '../payroll-forms/payslipWrite';
import { GIVEN_BACK, holderOf } from './cancelledPayslips';
import type { EmployeePay, Staff } from './payrollReads';
import { bonusMonth, type EditableRecord, type PayrollLists, paymentMonth, type SalaryPayment } from './payrollRecords';

/** A dialog of the page. */
export interface Question {
  title: string;
  message: string;
}

/** `Data`: what the page reads. */
export interface Removal<Data> {
  /** Of the record. */
  id: string;
  /** Why it cannot go, by what was read; "gone" when somebody else has deleted it. */
  refusal: (data: Data) => Question | 'gone' | undefined;
  question: Question;
  /** The same by what only a request can tell. */
  lateRefusal?: () => Promise<Question | undefined>;
  run: (data: Data) => Promise<unknown>;
  /** Begins the sentence about a failure. */
  failure: string;
  advice?: string;
}

const IMPOSSIBLE = 'Suppression impossible';
const BLOCKED = 'Suppression bloquée';
const PAID_OUT = {
  title: IMPOSSIBLE,
  message: 'Cette avance est sortie en caisse. Annulez-la pour la rembourser.',
};

/** Nobody knows yet whether that payslip is recorded. */
const PAYSLIP_BEGUN = {
  title: BLOCKED,
  message: 'Une fiche de paie à reprendre en tient compte : finissez-la d’abord, ou abandonnez-la.',
};

/** The money of a payslip has left a treasury, unless `isUnpaid`: it can neither be changed nor cancelled here. */
export const isPaidOut = ({ treasuryId, deletedAt }: SalaryPayment): boolean => Boolean(treasuryId) && !deletedAt;

export const MSG_PAID_OUT = 'Paiement sorti en caisse — verrouillé (non modifiable).';
const SALARY_PAID_OUT = { title: BLOCKED, message: MSG_PAID_OUT };

// ---------- Records of an employee's pay ----------

export function recordRemoval(entry: EditableRecord): Removal<EmployeePay> {
  const { kind, record } = entry;
  const { id } = record;
  /** Applies a refusal to the record as it stands now. */
  const asRead =
    <List extends keyof PayrollLists>(
      list: List,
      refuse: (now: PayrollLists[List][number], lists: PayrollLists) => Question | undefined,
    ) =>
    ({ lists }: EmployeePay) => {
      const now = lists[list].find((other) => other.id === id);
      return now ? refuse(now, lists) : 'gone';
    };
  switch (kind) {
    case 'advance':
      return {
        id,
        refusal: asRead('advances', (advance) => {
          const { status, treasuryId } = advance;
          if (status === 'deducted')
            return { title: IMPOSSIBLE, message: "Cette avance est déjà déduite d'un salaire." };
          if (isBeingDeducted('salary_advances', advance)) return PAYSLIP_BEGUN;
          if (status !== 'approved' || !treasuryId) return undefined;
          return PAID_OUT;
        }),
        question: {
          title: "Supprimer l'avance ?",
          message: `Avance de ${formatAriary(record.amount)} du ${formatDateCourte(record.date)}`,
        },
        lateRefusal: async () => ((await isMoneyOut(id)) ? PAID_OUT : undefined),
        run: () => markDeleted('salary_advances', id),
        failure: 'Suppression de l’avance impossible',
      };
    case 'bonus':
      return {
        id,
        // One bonus cannot be told from another in the total of a payslip.
        refusal: asRead('bonuses', (bonus, { payments }) => {
          const holds = (payment: SalaryPayment) =>
            !payment.deletedAt && paymentMonth(payment) === bonusMonth(bonus) && toNumber(payment.bonusTotal) > 0;
          const paid = payments.find(holds);
          if (!paid) return undefined;
          return { title: BLOCKED, message: `Cette prime est incluse dans la fiche de paie ${paymentMonth(paid)}.` };
        }),
        question: { title: 'Supprimer la prime ?', message: `Prime de ${formatAriary(record.amount)}` },
        run: () => markDeleted('bonuses', id),
        failure: 'Suppression de la prime impossible',
      };
    case 'absence':
      return {
        id,
        refusal: asRead('absences', (absence) => {
          if (absence.deductedFromPaymentId)
            return { title: BLOCKED, message: 'Cette absence est liée à une fiche de paie.' };
          return isBeingDeducted('absences', absence) ? PAYSLIP_BEGUN : undefined;
        }),
        question: {
          title: "Supprimer l'absence ?",
          message: `${formatDateCourte(record.startDate)} → ${formatDateCourte(record.endDate)}`,
        },
        run: () => markDeleted('absences', id),
        failure: 'Suppression de l’absence impossible',
      };
    case 'payment':
      return {
        id,
        // The office may have paid it out since.
        refusal: asRead('payments', (payment) =>
          isPaidOut(payment) && !isFromPhone(payment) ? SALARY_PAID_OUT : undefined,
        ),
        question: {
          title: 'Supprimer ce paiement de salaire ?',
          message: `Net : ${formatAriary(record.netAmount)} — ${paymentMonth(record)}. Les avances/absences déduites seront restaurées.`,
        },
        lateRefusal: () => refusePaid(record),
        run: ({ lists }) =>
          cancelPayment(id, lists)
            .then(() => forgetPayslip(record))
            .finally(() => void freePay(record)),
        failure: 'Suppression du paiement interrompue',
        advice: MSG_PERHAPS_HALF_DONE,
      };
  }
}

/** Whoever pays the employee holds this lock: the money of a payslip may be on its way from another phone. */
const freePay = ({ employeeId }: SalaryPayment) => releaseLock(PAYSLIP_LOCK, employeeId);

/** Where nothing is refused, nobody pays him until `freePay`. */
async function refusePaid(payslip: SalaryPayment): Promise<Question | undefined> {
  const lock = await acquireLock(PAYSLIP_LOCK, payslip.employeeId);
  if (lock.etat === 'occupe') return { title: 'Document verrouillé', message: MSG_LOCKED };
  if (!isPaidOut(payslip) || (await isUnpaid(payslip))) return undefined;
  void freePay(payslip);
  return SALARY_PAID_OUT;
}

/** A payslip goes first: while it stands, what it gives back would be deducted twice. */
async function cancelPayment(id: string, { payments, ...lists }: PayrollLists): Promise<void> {
  const updatedAt = timeNow();
  const isGone = payments.some((payment) => payment.id === id && payment.deletedAt);
  if (!isGone) await patch('salary_payments', id, { deletedAt: updatedAt });
  const giveBack = async (list: keyof typeof GIVEN_BACK, collection: string) => {
    for (const record of lists[list]) {
      if (holderOf(record) === id) await patch(collection, record.id, { ...GIVEN_BACK[list], updatedAt });
    }
  };
  try {
    await giveBack('advances', 'salary_advances');
    await giveBack('absences', 'absences');
    await giveBack('deductions', 'employee_deductions');
  } catch (error) {
    const { status, message } = error as ErreurApi;
    // A part is recorded, whatever became of this one.
    throw new ErreurApi(status, message, { peutEtreEnregistre: true });
  }
}

// ---------- Employees ----------

/** On his own page. */
export const employeeRemoval = (employee: Employee): Removal<EmployeePay> => ({
  ...removalOf(employee),
  refusal({ lists: { advances, bonuses, absences, payments } }) {
    if ([advances, bonuses, absences, payments].every(({ length }) => length === 0)) return undefined;
    const message = 'Cet employé a des données associées (paiements, avances, primes, absences).';
    return { title: IMPOSSIBLE, message };
  },
});

/** In the list, which knows nothing of absences. */
export const listedEmployeeRemoval = (employee: Employee): Removal<Staff> => ({
  ...removalOf(employee),
  refusal(staff) {
    if (!staff.employees.some(({ id }) => id === employee.id)) return 'gone';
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
  },
});

const removalOf = (employee: Employee) => ({
  id: employee.id,
  question: {
    title: 'Supprimer cet employé ?',
    message: `${employeeName(employee)} sera supprimé définitivement.`,
  },
  run: () => markDeleted('employees', employee.id),
  failure: 'Suppression de l’employé impossible',
});

// ---------- Requests ----------

const markDeleted = (collection: string, id: string): Promise<unknown> =>
  patch(collection, id, { deletedAt: timeNow() });

const patch = (collection: string, id: string, body: object) =>
  apiRequest(recordPath(collection, id), { method: 'PATCH', body });
