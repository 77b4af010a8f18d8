import { normaliserRecherche } from '../kit/lists/search';
import { type Employee, type EmployeeStatus, employeeName, employeeStatus } from './employeeRecord';

export interface EmployeeFilters {
  /** "active" also shows those who are on leave. */
  status: EmployeeStatus | 'all';
  /** The code of a position, or "all". */
  position: string;
}

export const filterEmployees = (
  employees: readonly Employee[],
  { status, position }: EmployeeFilters,
): readonly Employee[] =>
  employees.filter((employee) => hasStatus(employee, status) && (position === 'all' || employee.position === position));

function hasStatus(employee: Employee, wanted: EmployeeFilters['status']): boolean {
  if (wanted === 'all') return true;
  const status = employeeStatus(employee);
  return wanted === 'active' ? status !== 'terminated' : status === wanted;
}

/** By what each can be found: name, telephone, and the code of the position. Prepared before anyone types. */
export const searchTexts = (employees: readonly Employee[]): ReadonlyMap<Employee, string> =>
  new Map(
    employees.map((employee) => {
      const { phone, position } = employee;
      return [employee, normaliserRecherche([employeeName(employee), phone, position].join('\n'))];
    }),
  );

export function searchEmployees(
  employees: readonly Employee[],
  texts: ReadonlyMap<Employee, string>,
  search: string,
): readonly Employee[] {
  const query = normaliserRecherche(search.trim());
  return query ? employees.filter((employee) => texts.get(employee)?.includes(query)) : employees;
}

/** Of all employees, whatever is filtered. */
export function countByStatus(employees: readonly Employee[]): { active: number; terminated: number; all: number } {
  const terminated = employees.filter((employee) => employeeStatus(employee) === 'terminated').length;
  return { active: employees.length - terminated, terminated, all: employees.length };
}
