/*
 * Payroll registers the phone routes for employees and their pay, loads the samples, and returns
 * what the office itself can do. Phone writes pass a check of rights and go straight into the
 * collections. The office functions tie advances, absences and deductions to a payslip through
 * deductedFromPaymentId, and undo that tie when the payslip is deleted. Money moves through the
 * cash book, where the document's id links a movement to its advance or payslip.
 */
import { randomUUID } from 'node:crypto';
import { roundToCent } from '../../src/kit/cents';
import type { Employee } from '../../src/staff/employeeRecord';
import { isAdvanceDueForPeriod } from '../../src/staff/payroll/payrollCalc';
import type {
  Absence,
  Bonus,
  EmployeeDeduction,
  SalaryAdvance,
  SalaryPayment,
} from '../../src/staff/payroll/payrollRecords';
import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkRight } from '../rights';
import { calendarOf } from '../samples/calendar';
import { manyEmployees, sampleEmployees } from '../samples/employees';
import {
  manyAdvancesAndBonuses,
  sampleAbsences,
  sampleAdvances,
  sampleBonuses,
  sampleDeductions,
  samplePayments,
  samplePayrollAccount,
  samplePayrollMovements,
} from '../samples/payroll';
import type { AnyRow, Row, Table } from '../table';
import { cashBook, type Movement, type Treasury } from './cashBook';

export type StaffMember = Employee &
  Row & {
    /** Recorded at the office. The phones know nothing of them, and so cannot pay him. */
    benefits?: readonly { label: string; amount: number }[];
  };

/**
 * These two rights serve both the routes below and payrollRight, so the record and its cash
 * movement ask for the same one.
 */
const ADVANCE = 'employees:advance';
const PAYMENT = 'employees:salary_payment';

/** The right with which a phone moves the money of an advance or a payslip; customers' payments are "PAY_…". */
export function payrollRight(documentId = ''): string | undefined {
  // "ADV1" gives the right to advances and "PAY1" the right to salaries. "PAY_1", a bare "PAY" and
  // an empty id give undefined, because the pattern needs one more character that is not an
  // underscore.
  if (documentId.startsWith('ADV')) return ADVANCE;
  return /^PAY[^_]/.test(documentId) ? PAYMENT : undefined;
}

/** Employees and their pay. A second payslip of a month is taken: the phones alone see to it that there is none. */
export function payroll(office: Office) {
  const { clock, collection, call, size, stamp } = office;
  const employees = collection<StaffMember>('employees');
  const advances = collection<SalaryAdvance & Row>('salary_advances');
  const bonuses = collection<Bonus & Row>('bonuses');
  const absences = collection<Absence & Row>('absences');
  const payments = collection<SalaryPayment & Row>('salary_payments');
  const deductions = collection<EmployeeDeduction & Row>('employee_deductions');
  const book = cashBook(office);

  call('POST /employees', ({ body, user }) => {
    checkRight(user, 'employees:create');
    return employees.insert(body as unknown as StaffMember);
  });
  call('PATCH /employees/:id', ({ id, body, user }) => {
    // Deletion is a patch that sets deletedAt, so the right depends on the body and not on the
    // route.
    checkRight(user, body.deletedAt ? 'employees:delete' : 'employees:edit');
    return employees.update(id, body);
  });

  // Sets up creation and change for one collection. The check runs on the row already inserted, so
  // a repeated id is met before it; when the check refuses, the row does not stay.
  const recordsOf = (name: string, right: string, check = (_: AnyRow) => {}) => {
    const records = collection<AnyRow>(name);
    call(`POST /${name}`, ({ body, user }) => {
      checkRight(user, right);
      const record = records.insert(body as AnyRow);
      check(record);
      return record;
    });
    // The presence of the key decides, not its value: setting it to null, which unties a record,
    // takes the payment right too.
    call(`PATCH /${name}/:id`, ({ id, body, user }) => {
      // Whoever pays a salary ties to it what he has deducted.
      checkRight(user, 'deductedFromPaymentId' in body ? PAYMENT : right);
      return records.update(id, body);
    });
  };
  recordsOf('salary_advances', ADVANCE);
  recordsOf('bonuses', 'employees:bonus');
  recordsOf('absences', 'employees:absence');
  recordsOf('employee_deductions', PAYMENT);
  // A phone works out the pay without benefits it has never seen, so its sums would be wrong for
  // an employee who has them.
  recordsOf('salary_payments', PAYMENT, ({ employeeId }) => {
    if (!employees.get(String(employeeId))?.benefits) return;
    const code = 'AVANTAGES_PAIE_DIFFERENTE';
    refuse(409, 'La fiche de paie ne contient pas les avantages de l’employé.', { code });
  });

  const calendar = calendarOf(clock.now());
  const fill = <T extends Row>(table: Table<T>, rows: readonly T[]) => {
    for (const row of rows) table.insert(row);
  };
  fill(employees, sampleEmployees(calendar));
  fill(advances, sampleAdvances(calendar));
  fill(bonuses, sampleBonuses(calendar));
  fill(absences, sampleAbsences(calendar));
  fill(payments, samplePayments(calendar));
  fill(deductions, sampleDeductions(calendar));
  // The account is inserted before the movements are recorded, so that one that names it finds it
  // there.
  collection<Treasury>('treasuries').insert(samplePayrollAccount(calendar));
  for (const movement of samplePayrollMovements(calendar)) book.record(movement);

  if (size === 'large') {
    // The count of the sample employees is passed on before more are added. The ids are read
    // afterwards, so the advances and bonuses cover both groups.
    fill(employees, manyEmployees(employees.rows().length));
    const ids = employees.rows().map(({ id }) => id);
    advances.insertLater(() => manyAdvancesAndBonuses(ids, calendar).advances);
    bonuses.insertLater(() => manyAdvancesAndBonuses(ids, calendar).bonuses);
  }

  /** What has left a treasury for this document comes back. */
  const giveBack = (documentId: string, description: string) => {
    // Reads the movements of the document itself, not a note on the advance or payslip, so what
    // was returned earlier is counted as well.
    const movements = collection<Movement>('treasury_movements').query({ where: { documentId } });
    // Outflows count as plus and inflows as minus. After 5,000 out, 5,000 is due back; once that
    // is recorded the sum is 0, and a second call stops below. Rounding keeps fractions left by
    // the addition from passing for money.
    const paid = roundToCent(movements.reduce((sum, { type, amount }) => sum + (type === 'out' ? amount : -amount), 0));
    // The whole sum goes back to the treasury of the first movement found. With no movement, as
    // for a payslip from payAtOffice, which books none, nothing is recorded.
    const [first] = movements;
    if (!first || paid <= 0) return;
    const document = { documentType: 'payment', documentId, documentNumber: documentId } as const;
    book.record({ treasuryId: first.treasuryId, type: 'in', amount: paid, description, ...document });
  };

  return {
    /** The office pays an employee's month ("2027-01"), and deducts the advances that are due. */
    payAtOffice(employeeId: string, period: string) {
      const { baseSalary, currency = 'MGA' } = employees.find(employeeId);
      const isOpen = ({ status }: SalaryAdvance) => status === 'approved' || status === 'pending';
      // An advance counts while it is approved or pending; one that is cancelled or already
      // deducted is left out before its period is looked at.
      const due = advances
        .query({ where: { employeeId } })
        .filter((advance) => isOpen(advance) && isAdvanceDueForPeriod(advance, period));
      const advanceDeduction = due.reduce((sum, { amount }) => sum + Number(amount), 0);
      // A salary of 300,000 with due advances of 50,000 and 20,000 leaves 230,000. Bonuses and
      // absences are not looked at here, and their sums are stored as 0.
      const netAmount = Number(baseSalary) - advanceDeduction;
      const sums = { baseSalary, bonusTotal: 0, advanceDeduction, absenceDeduction: 0, netAmount, currency };
      // The id is made first because the payslip and the advances it settles must both carry it.
      const [id, createdAt] = [randomUUID(), stamp()];
      payments.insert({ id, employeeId, period, date: createdAt.slice(0, 10), method: 'cash', createdAt, ...sums });
      // The new status keeps the next payslip from deducting the advance again, and the id lets
      // deletePayslip find it.
      for (const advance of due) advances.update(advance.id, { status: 'deducted', deductedFromPaymentId: id });
    },

    /** The office cancels an advance: its money comes back. */
    cancelAdvance(id: string) {
      // giveBack takes the treasury from the movement, so clearing treasuryId on the advance
      // afterwards loses nothing.
      giveBack(id, 'Avance annulée au bureau');
      advances.update(id, { status: 'cancelled', treasuryId: null, updatedAt: stamp() });
    },

    /** The office deletes a payslip: money, advances, absences and deductions come back. */
    deletePayslip(id: string) {
      giveBack(id, 'Fiche de paie supprimée au bureau');
      // Everything the payslip settled is found by its id, so each record must be freed through
      // this field and not by period or employee.
      const taken = { where: { deductedFromPaymentId: id } };
      const free = { deductedFromPaymentId: null };
      // Approved advances count as open, so the next payslip for a period in which they are due
      // deducts them again.
      for (const advance of advances.query(taken)) advances.update(advance.id, { status: 'approved', ...free });
      for (const absence of absences.query(taken)) absences.update(absence.id, free);
      for (const deduction of deductions.query(taken)) deductions.update(deduction.id, { status: 'pending', ...free });
      // The payslip keeps its row and is only marked as deleted.
      payments.update(id, { deletedAt: stamp() });
    },
  };
}
