import { sortByName } from '../../kit/lists/nameOrder';
import { listOf, queryCollection, recordOf, recordPath } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import { ErreurApi, isMissing } from '../../link/errors';
import { type Employee, employeeName } from '../employeeRecord';
import { holderOf } from './cancelledPayslips';
import {
  type Absence,
  type Bonus,
  type EmployeeDeduction,
  type PayrollLists,
  paymentMonth,
  type SalaryAdvance,
  type SalaryPayment,
} from './payrollRecords';

/** One employee, with all that is known of his pay. */
export interface EmployeePay {
  employee: Employee;
  lists: PayrollLists;
}

/** Fails like the request for a missing record when he was deleted. */
export async function readEmployeePay(id: string): Promise<EmployeePay> {
  async function list<T extends PayrollLists[keyof PayrollLists][number]>(
    collection: string,
    dayOf: (record: T) => string | null | undefined,
  ): Promise<T[]> {
    const records = await queryCollection<T>(collection, { where: { employeeId: id } });
    const own = records.filter(({ employeeId, deletedAt }) => employeeId === id && !deletedAt);
    return own.sort((a, b) => newestFirst(dayOf(a), dayOf(b)) || newestFirst(a.createdAt, b.createdAt));
  }
  const [employee, advances, bonuses, absences, payments, deductions] = await Promise.all([
    readLive<Employee>('employees', id),
    list<SalaryAdvance>('salary_advances', ({ date }) => date),
    list<Bonus>('bonuses', ({ date }) => date),
    list<Absence>('absences', ({ startDate }) => startDate),
    list<SalaryPayment>('salary_payments', paymentMonth),
    list<EmployeeDeduction>('employee_deductions', ({ period }) => period),
  ]);
  if (!employee) throw new ErreurApi(404, 'Employé introuvable');
  // The list of payslips may leave deleted ones out.
  const holders = new Set([...advances, ...absences, ...deductions].flatMap((record) => holderOf(record) ?? []));
  for (const { id } of payments) holders.delete(id);
  const others = await Promise.all([...holders].map((id) => readAny<SalaryPayment>('salary_payments', id)));
  const halfCancelled = others.flatMap((payment) => (payment?.deletedAt ? [payment] : []));
  return { employee, lists: { advances, bonuses, absences, payments: [...halfCancelled, ...payments], deductions } };
}

function newestFirst(a: string | null | undefined, b: string | null | undefined): number {
  const [first, second] = [a ?? '', b ?? ''];
  return first < second ? 1 : first > second ? -1 : 0;
}

/** Everybody who works here, by name, and what the list says of their pay. */
export interface Staff {
  employees: readonly Employee[];
  advances: readonly SalaryAdvance[];
  bonuses: readonly Bonus[];
  payments: readonly SalaryPayment[];
}

export async function readStaff(): Promise<Staff> {
  const live = async <T extends { deletedAt?: string | null }>(collection: string) =>
    listOf<T>(await apiRequest(`/${collection}`)).filter(({ deletedAt }) => !deletedAt);
  const [employees, advances, bonuses, payments] = await Promise.all([
    live<Employee>('employees'),
    live<SalaryAdvance>('salary_advances'),
    live<Bonus>('bonuses'),
    live<SalaryPayment>('salary_payments'),
  ]);
  return { employees: sortByName(employees, employeeName), advances, bonuses, payments };
}

/** The record as it is stored now; null when there is none, or when it was deleted. */
export async function readLive<T extends { id: string; deletedAt?: string | null }>(
  collection: string,
  id: string,
): Promise<T | null> {
  const record = await readAny<T>(collection, id);
  return record?.deletedAt ? null : record;
}

async function readAny<T extends { id: string }>(collection: string, id: string): Promise<T | null> {
  try {
    const answer = await apiRequest(recordPath(collection, id));
    return answer ? recordOf<T>(answer) : null;
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}
