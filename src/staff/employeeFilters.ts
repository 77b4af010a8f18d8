import { searchIn } from '../kit/search';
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

/** By name, telephone or the code of the position. */
export const searchEmployees = (employees: readonly Employee[], search: string): readonly Employee[] =>
  searchIn(employees, search, (employee) => [employeeName(employee), employee.phone, employee.position]);

/** Of all employees, whatever is filtered. */
export function countByStatus(employees: readonly Employee[]): { active: number; terminated: number; all: number } {
  const terminated = employees.filter((employee) => employeeStatus(employee) === 'terminated').length;
  return { active: employees.length - terminated, terminated, all: employees.length };
}
