import { saveRecord } from '../journal/saveRecord';
import type { NewEntry } from '../journal/storeOnce';
import { nouvelIdPrefixe } from '../link/keys';
import { currencyOf, type Employee } from './employeeRecord';
import { dayOf } from './payroll/payrollRecords';

const TEXTS = [
  ...(['firstName', 'lastName', 'phone', 'email', 'address', 'nationalId', 'customPosition'] as const),
  ...(['notes', 'emergencyContact', 'emergencyPhone'] as const),
];

/** What stands in the fields of the form. */
interface EmployeeForm extends Record<(typeof TEXTS)[number], string> {
  position: string;
  status: string;
  hireDate: string;
  endDate: string;
  baseSalary: number | '';
  currency: string;
}

/** A new employee is a storekeeper until another position is chosen. */
export const employeeForm = (employee: Partial<Employee> = {}): EmployeeForm => ({
  ...(Object.fromEntries(TEXTS.map((field) => [field, employee[field] ?? ''])) as Record<
    (typeof TEXTS)[number],
    string
  >),
  position: employee.position || 'warehouse',
  status: employee.status || 'active',
  hireDate: dayOf(employee.hireDate),
  endDate: dayOf(employee.endDate),
  baseSalary: employee.baseSalary ?? '',
  currency: currencyOf(employee),
});

/** What is wrong with the entries, if anything. */
export function employeeRefusal({ firstName, lastName, baseSalary, position, customPosition }: EmployeeForm) {
  if (!firstName.trim() || !lastName.trim()) return 'Nom + prénom requis';
  if (baseSalary === '' || !(baseSalary >= 0)) return 'Salaire de base invalide';
  return position === 'other' && !customPosition.trim() ? 'Précisez le poste personnalisé' : undefined;
}

/** `id`: of the stored employee; none for a new one, of whom the sheet keeps an `entry`. */
export function saveEmployee(form: EmployeeForm, id: string | undefined, entry: NewEntry): Promise<string> {
  const texts = Object.fromEntries(TEXTS.map((field) => [field, form[field].trim() || null]));
  const { position, hireDate, endDate, baseSalary, currency, status } = form;
  return saveRecord({
    collection: 'employees',
    id,
    entry,
    newId: () => nouvelIdPrefixe('EMP', 3),
    fields: {
      ...texts,
      position,
      customPosition: position === 'other' ? texts.customPosition : null,
      hireDate: hireDate || null,
      endDate: endDate || null,
      baseSalary: Number(baseSalary),
      currency,
      status,
    },
  });
}
