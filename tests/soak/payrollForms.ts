/* The sheets of an advance and a payslip, without their fields. */
import { MSG_VERIFICATION_IMPOSSIBLE } from '../../src/journal/record';
import { repriseEnAttente } from '../../src/journal/recordSteps';
import { type EmployeePay, readEmployeePay } from '../../src/staff/payroll/payrollReads';
import { ADVANCE } from '../../src/staff/payroll-forms/advanceCash';
import { type AdvanceEntry, giveAdvance } from '../../src/staff/payroll-forms/advanceWrite';
import { MSG_EARLIER_FINISHED } from '../../src/staff/payroll-forms/entryWrite';
import { PAYSLIP, type PayslipEntry, paySalary } from '../../src/staff/payroll-forms/payslipWrite';
import type { Form, Tell } from './forms';

const EMPLOYEE = { id: 'E10', firstName: 'Soa', lastName: 'Lova' };
const DAY = '2027-01-04';

export const advance = (tell: Tell): Form =>
  entrySheet<AdvanceEntry>(tell, {
    type: ADVANCE,
    numberOf: ({ advance }) => Number(advance.reason),
    shownOn: ({ lists }) => lists.advances.map(({ reason }) => reason),
    record({ number, amount }, press, begun) {
      const form = { date: DAY, amount, reason: String(number), status: 'approved', treasuryId: 'T2' };
      return giveAdvance({ form, employee: EMPLOYEE, treasuries: [], begun }, press);
    },
  });

/** Each entry pays a month of its own. */
export const monthOf = (number: number): string => new Date(Date.UTC(2027, 1 + number, 1)).toISOString().slice(0, 7);

export function payslip(tell: Tell): Form {
  /** As its page shows it. */
  let pay: EmployeePay | undefined;
  const refresh = async () => {
    const read = await readEmployeePay(EMPLOYEE.id).catch(() => null);
    pay = read ?? pay;
    return read;
  };
  return entrySheet<PayslipEntry>(tell, {
    type: PAYSLIP,
    numberOf: ({ payslip }) => Number(payslip.notes),
    shownOn: ({ lists }) => lists.payments.map(({ notes }) => notes),
    async record({ number }, press, begun) {
      const shown = pay ?? (await refresh());
      if (!shown) throw new Error(MSG_VERIFICATION_IMPOSSIBLE);
      const form = { period: monthOf(number), date: DAY, method: 'cash', reference: '', notes: String(number) };
      return paySalary({ form: { ...form, treasuryId: 'T12' }, pay: shown, treasuries: [], refresh, begun }, press);
    },
  });
}

interface EntrySheet<E> {
  type: string;
  numberOf: (entry: E) => number;
  /** The numbers that the employee's page shows, among other texts. */
  shownOn: (pay: EmployeePay) => unknown[];
  record: (
    entry: Parameters<Form['press']>[0],
    press: Parameters<Form['press']>[1],
    begun: E | undefined,
  ) => Promise<boolean | undefined>;
}

function entrySheet<E>(tell: Tell, { type, numberOf, shownOn, record }: EntrySheet<E>): Form {
  const { id } = EMPLOYEE;
  const begunEntry = () => repriseEnAttente(type, id)?.extra?.requetes as E | undefined;
  return {
    async press(entry, press) {
      const begun = begunEntry();
      const isThis = await record(entry, press, begun).catch((error) => {
        // The banner above the fields speaks, too.
        throw begunEntry() ? new Error('Cette saisie a peut-être été enregistrée.') : error;
      });
      if (isThis === undefined) return false;
      if (isThis) {
        tell(begun ? numberOf(begun) : entry.number, 'recorded');
        return true;
      }
      // Told that an earlier one was finished, its user looks which.
      const pay = await readEmployeePay(id).catch(() => {
        throw new Error(MSG_VERIFICATION_IMPOSSIBLE);
      });
      const shown = shownOn(pay).filter(Number).map(Number);
      for (const number of shown) tell(number, 'recorded');
      if (shown.includes(entry.number)) return true;
      throw new Error(MSG_EARLIER_FINISHED);
    },
    end() {},
  };
}
