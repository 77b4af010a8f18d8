import type { EmployeePay } from '../../src/staff/payroll/payrollReads';
import type { SalaryAdvance, SalaryPayment } from '../../src/staff/payroll/payrollRecords';
import type { AdvanceChange, AdvanceEntry, AdvanceForm } from '../../src/staff/payroll-forms/advanceWrite';
import type { BonusAbsenceForm } from '../../src/staff/payroll-forms/bonusAbsenceWrite';
import type { PayslipForm } from '../../src/staff/payroll-forms/payslipFigures';
import type { PayslipEntry } from '../../src/staff/payroll-forms/payslipWrite';
import type { Treasury } from '../../src/treasury/treasuryRecord';
import { startCollector } from './collector';
import { WAITING_PRESS } from './press';

export const JANUARY = '2027-01';

/** The manager's phone, and what its sheets do without their fields. The salaries' account is T12. */
export async function startPayer(username = 'chef') {
  const user = await startCollector(
    async () => ({
      ...(await import('../../src/staff/payroll-forms/advanceCash')),
      ...(await import('../../src/staff/payroll-forms/advanceWrite')),
      ...(await import('../../src/staff/payroll-forms/payslipWrite')),
      ...(await import('../../src/staff/payroll-forms/bonusAbsenceWrite')),
      ...(await import('../../src/staff/payroll/payrollReads')),
      ...(await import('../../src/staff/payroll/payrollRemovals')),
      ...(await import('../../src/journal/marker')),
      ...(await import('../../src/journal/recordSteps')),
    }),
    username,
  );
  const { app, business, answerTo } = user;
  const treasuries = () => business.collection<Treasury & { id: string }>('treasuries').rows();
  /** The sheet opens, and offers what waits to be finished. */
  const open = <Entry>(type: string, id: string) => {
    const begun = app().repriseEnAttente(type, id)?.extra?.requetes;
    return Array.isArray(begun) ? undefined : (begun as Entry | undefined);
  };
  const read = (id: string) => answerTo(app().readEmployeePay(id));
  const payslip: PayslipForm = {
    period: JANUARY,
    date: '2027-01-04',
    method: 'cash',
    reference: '',
    notes: '',
    treasuryId: 'T12',
  };
  const advance: AdvanceForm = {
    date: '2027-01-04',
    amount: 50_000,
    reason: '',
    status: 'approved',
    treasuryId: 'T12',
  };
  return {
    ...user,
    read,
    /** `shown`: what the page has read before. */
    async pay(id: string, typed: Partial<PayslipForm> = {}, shown?: EmployeePay) {
      const pay = shown ?? (await read(id));
      const begun = open<PayslipEntry>('paie', id);
      const refresh = () =>
        app()
          .readEmployeePay(id)
          .catch(() => null);
      const press = { form: { ...payslip, ...typed }, pay, treasuries: treasuries(), refresh, begun };
      return answerTo(app().paySalary(press, WAITING_PRESS));
    },
    async advance(id: string, typed: Partial<AdvanceForm> = {}) {
      const { employee } = await read(id);
      const begun = open<AdvanceEntry>('avance', id);
      const press = { form: { ...advance, ...typed }, employee, treasuries: treasuries(), begun };
      return answerTo(app().giveAdvance(press, WAITING_PRESS));
    },
    async change(shown: SalaryAdvance, typed: Partial<AdvanceForm>) {
      const { employee } = await read(shown.employeeId);
      const begun = open<AdvanceChange>('avance-modif', shown.id);
      const form = { ...advance, amount: shown.amount!, ...typed };
      return answerTo(
        app().changeAdvance({ form, employee, treasuries: treasuries(), begun, advance: shown }, WAITING_PRESS),
      );
    },
    /** `openedAt`: when its sheet was opened, in ms. */
    async bonus(amount: number, openedAt = 0) {
      const { employee } = await read('E1');
      const form: BonusAbsenceForm = {
        type: 'food',
        amount,
        startDate: '2027-01-04',
        endDate: '',
        isPaid: false,
        text: ' ',
      };
      return answerTo(app().recordBonusAbsence(WAITING_PRESS, 'bonus', form, employee, openedAt));
    },
    payslips: (employeeId = 'E1', period = JANUARY) =>
      business.collection<SalaryPayment>('salary_payments').query({ where: { employeeId, period } }),
    advances: (employeeId: string) =>
      business.collection<SalaryAdvance>('salary_advances').query({ where: { employeeId } }),
    balance: (id = 'T12') => treasuries().find((treasury) => treasury.id === id)!.balance,
    /** Which records a payslip has taken. */
    takenBy: (id: string) =>
      ['salary_advances', 'absences', 'employee_deductions'].map((collection) =>
        business
          .collection(collection)
          .query({ where: { deductedFromPaymentId: id } })
          .map((record) => record.id),
      ),
    /**
     * Loses the answer of the next such write, and whoever could say what became of it; `after` false: the write itself. It counts
     * from the answer to `read`, the last thing that the phone reads before.
     */
    loseNext(path: string, after: boolean, read = '/salary_payments/query') {
      const { levers } = business;
      const hide = () => {
        levers.host = 'gone';
        return {};
      };
      const begin = () => {
        levers.loseNextAnswer({ path, after });
        levers.changeNextAnswer(hide, { path });
        return {};
      };
      levers.changeNextAnswer(begin, { path: read });
    },
  };
}
