import { lireEcriture, type MarqueEcriture, oublierEcriture } from '../../journal/marker';
import { ErreurEtapes, repriseEnAttente, type Step } from '../../journal/recordSteps';
import type { Press } from '../../journal/useGuardedSend';
import { sameAmount, toNumber } from '../../kit/cents';
import { formatAriary } from '../../kit/formats';
import { checkLock } from '../../kit/locks/locks';
import type { ErreurApi } from '../../link/errors';
import { mayStillArrive } from '../../link/markerStorage';
import { currentUser } from '../../link/session';
import { mouvementDeDocumentExiste } from '../../treasury/earlierEntries';
import type { Treasury } from '../../treasury/treasuryRecord';
import { currencyOf, employeeName } from '../employeeRecord';
import { withoutCancelled } from '../payroll/cancelledPayslips';
import type { EmployeePay } from '../payroll/payrollReads';
import { type PayrollLists, paymentMonth, type SalaryPayment, sumOf } from '../payroll/payrollRecords';
import {
  CASH,
  changeRecord,
  giveUp,
  isWanted,
  MSG_GONE,
  madeRecord,
  moveCash,
  unreadable,
  writeEntry,
} from './entryWrite';
import {
  MSG_NET_ABOVE_BALANCE,
  type PayslipFigures,
  type PayslipForm,
  type PayslipTies,
  payslipFigures,
} from './payslipFigures';
import { lireCaisse, verifierCaisseAvantSortie } from './verifierCaisseAvantSortie';

export const PAYSLIP = 'paie';
/** The kind of a payslip's lock. A new one takes that of its employee. */
export const PAYSLIP_LOCK = 'employeeSalaryPayment';

export interface PayslipEntry {
  /** The record without its id and times. */
  payslip: { employeeId: string; period: string; netAmount: number; treasuryId: string; [field: string]: unknown };
  employeeName: string;
  /** What it takes, by id. */
  ties: PayslipTies;
}

export const payslipTitle = ({ payslip: { period, netAmount } }: PayslipEntry): string =>
  `fiche de paie ${period} (net ${formatAriary(netAmount)})`;

/** A payslip of this phone that waits to be finished has deducted it, and will say so on the record only then. */
export function isBeingDeducted(
  list: keyof PayslipTies,
  { id, employeeId }: { id: string; employeeId: string },
): boolean {
  const payslip = repriseEnAttente(PAYSLIP, employeeId)?.extra?.requetes as PayslipEntry | undefined;
  return payslip?.ties?.[list].includes(id) ?? false;
}

interface PayslipPress {
  form: PayslipForm;
  /** As the page shows it. */
  pay: EmployeePay;
  treasuries: readonly Treasury[];
  /** Reads all of it again; null when that failed. */
  refresh: () => Promise<EmployeePay | null>;
  /** The entry that waits to be finished, when that is what the button says. */
  begun?: PayslipEntry;
}

/**
 * One press on the button of a payslip. Another phone may have paid this month, or an advance may have gone since the page was
 * read: it is read again before each press. Gives false when an earlier entry was finished, nothing when the press has passed.
 */
export async function paySalary(
  { form, pay, treasuries, refresh, begun }: PayslipPress,
  press: Press,
): Promise<boolean | undefined> {
  const figuresOf = ({ employee, lists }: EmployeePay) => {
    const begunBefore = lireEcriture(PAYSLIP, employee.id);
    // A payslip that has arrived long after its press does not stand in its own way: it is finished.
    const payments = lists.payments.filter((payment) => !begunBefore || payment.id !== payslipId(begunBefore));
    const figures = payslipFigures(form, { employee, lists: { ...lists, payments }, treasuries });
    if (figures.refusal) throw new Error(figures.refusal);
    return figures;
  };
  const { id } = pay.employee;
  const shown = begun ? undefined : figuresOf(pay);
  // Before the read: that shows what the phone has paid which held the lock until now.
  await checkLock(PAYSLIP_LOCK, id);
  const now = await refresh();
  if (!now) throw unreadable(PAYSLIP, id);
  if (!isWanted(press)) return undefined;
  const lists = withoutCancelled(now.lists);
  if (begun) return writePayslip(press, begun, lists);

  const figures = figuresOf(now);
  const { netAmount } = figures.amounts;
  if (!sameAmount(netAmount, shown!.amounts.netAmount)) throw new Error(MSG_NET_CHANGED);
  const refusal = await verifierCaisseAvantSortie(lireCaisse(form.treasuryId), netAmount, () => MSG_NET_ABOVE_BALANCE);
  if (refusal) throw new Error(refusal);
  return isWanted(press) ? writePayslip(press, payslipEntry(form, now, figures), lists) : undefined;
}

const MSG_NET_CHANGED =
  'Le net à payer a changé : rien n’a été enregistré. Vérifiez les montants, puis appuyez de nouveau.';

function payslipEntry(
  { period, date, method, reference, notes, treasuryId }: PayslipForm,
  { employee }: Pick<EmployeePay, 'employee'>,
  { amounts, ties }: Pick<PayslipFigures, 'amounts' | 'ties'>,
): PayslipEntry {
  const user = currentUser();
  return {
    payslip: {
      employeeId: employee.id,
      period,
      date,
      ...amounts,
      currency: currencyOf(employee),
      method,
      reference: reference.trim() || null,
      notes: notes.trim() || null,
      treasuryId,
      createdBy: user?.id,
      createdByName: user?.fullName || user?.username,
    },
    employeeName: employeeName(employee),
    ties,
  };
}

const payslipId = ({ id }: Pick<MarqueEcriture, 'id'>): string => `PAY${id}`;

/** The application names the treasury of a payslip before the money leaves. Those of the office are paid once they name one. */
export const isFromPhone = ({ id }: Pick<SalaryPayment, 'id'>): boolean => /^PAY[0-9a-f]{20}$/.test(id);

/** Whether no money has left for a payslip that names its treasury: the cash box may have refused it. False when nobody can tell. */
export async function isUnpaid(payslip: Pick<SalaryPayment, 'id' | 'employeeId'>): Promise<boolean> {
  const marker = lireEcriture(PAYSLIP, payslip.employeeId);
  const isBegun = marker !== null && payslipId(marker) === payslip.id;
  // So soon after it was sent, that the money has not left proves nothing.
  const isOnItsWay = isBegun && marker.requests[CASH]?.state !== 'planned' && mayStillArrive(marker.creeLe);
  return isFromPhone(payslip) && !isOnItsWay && (await mouvementDeDocumentExiste(payslip.id)) === false;
}

/** It was cancelled: nothing is left to finish, and what it had deducted is free. */
export function forgetPayslip({ id, employeeId }: Pick<SalaryPayment, 'id' | 'employeeId'>): void {
  const marker = lireEcriture(PAYSLIP, employeeId);
  if (marker && payslipId(marker) === id) oublierEcriture(PAYSLIP, employeeId);
}

/** `lists`: as they stand now. Gives false when an earlier entry was finished in place of this one. */
async function writePayslip(press: Press, entry: PayslipEntry, lists: PayrollLists): Promise<boolean> {
  const { employeeId } = entry.payslip;
  const { make, stored, ...made } = madeRecord<SalaryPayment>('salary_payments', 'fiche', payslipId);
  let isOutdated = false;
  try {
    const isThis = await writeEntry(press, PAYSLIP, employeeId, {
      entry,
      ...made,
      steps(begun, recorded) {
        if (recorded.length > 0 && !stored()) giveUp(PAYSLIP, employeeId, MSG_GONE);
        const marker = lireEcriture(PAYSLIP, employeeId);
        const ownId = marker && payslipId(marker);
        const { period } = begun.payslip;
        const isPaid = lists.payments.some((payment) => payment.id !== ownId && paymentMonth(payment) === period);
        if (isPaid && !recorded.includes(CASH)) throw new Error(`Une fiche de paie existe déjà pour ${period}.`);
        isOutdated = !isStillDue(begun, lists, ownId);
        if (!isOutdated) return [make(begun.payslip), ...stepsAfter(begun)];
        if (recorded.length > 0) throw new Error(MSG_DEDUCTIONS_CHANGED);
        // It has never arrived: without a step nothing leaves, and the sheet begins anew.
        return [];
      },
    });
    if (isOutdated) throw new Error(MSG_NET_CHANGED);
    return isThis;
  } catch (error) {
    throw hasOtherBenefits(error) ? new Error(MSG_BENEFITS) : error;
  }
}

const MSG_DEDUCTIONS_CHANGED =
  'Ce que cette fiche de paie déduit a changé depuis : elle ne peut plus être finie. Faites-la supprimer au bureau, puis recommencez.';

/** What a payslip deducts may have been given back, changed or deducted by another one since it was begun. */
function isStillDue(
  { payslip, ties }: PayslipEntry,
  { advances, absences, deductions }: PayrollLists,
  ownId: string | null,
): boolean {
  const dueOf = <T extends { id: string; status?: string | null; deductedFromPaymentId?: string | null }>(
    records: readonly T[],
    ids: readonly string[],
  ) =>
    records.filter(({ id, status, deductedFromPaymentId: holder }) => {
      const isFree = !holder && status !== 'deducted';
      return ids.includes(id) && status !== 'cancelled' && (isFree || holder === ownId);
    });
  const due = dueOf(advances, ties.salary_advances);
  return (
    sameAmount(sumOf(due, 'amount'), toNumber(payslip.advanceDeduction)) &&
    dueOf(absences, ties.absences).length === ties.absences.length &&
    dueOf(deductions, ties.employee_deductions).length === ties.employee_deductions.length
  );
}

/** What follows the record. */
function stepsAfter({ payslip, employeeName, ties }: PayslipEntry): Step[] {
  const { netAmount: amount, treasuryId, period } = payslip;
  const tie = (prefix: string, collection: keyof PayslipTies, fields: object = {}) =>
    ties[collection].map((id) =>
      changeRecord(`${prefix}:${id}`, collection, id, (marker) => ({
        ...fields,
        deductedFromPaymentId: payslipId(marker),
      })),
    );
  const cash = { treasuryId, type: 'out', amount, description: `Salaire ${period}: ${employeeName}` } as const;
  return [
    ...(amount > 0 ? [moveCash(cash, payslipId)] : []),
    ...tie('adv', 'salary_advances', { status: 'deducted' }),
    ...tie('abs', 'absences'),
    ...tie('ded', 'employee_deductions', { status: 'deducted' }),
  ];
}

const MSG_BENEFITS =
  'Cet employé a un avantage : payez ce salaire au bureau, sur un poste à jour. Rien n’a été enregistré.';

function hasOtherBenefits(error: unknown): boolean {
  if (error instanceof ErreurEtapes && error.faites > 0) return false;
  const failures = [error, (error as ErreurEtapes).causeOriginale] as (Partial<ErreurApi> | undefined)[];
  return failures.some(
    (failure) =>
      failure?.code === 'AVANTAGES_PAIE_DIFFERENTE' ||
      failure?.brut?.includes('ne contient pas les avantages de l’employé'),
  );
}
