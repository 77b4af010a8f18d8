import { Name } from '../kit/Num';
import { type Employee, employeePosition } from './employeeRecord';

/** What an employee does, in the words of the interface or in those of whoever has hired him. */
export function Position({ employee }: { employee: Employee }) {
  const { text, isOwn } = employeePosition(employee);
  return isOwn ? <Name>{text}</Name> : <span>{text}</span>;
}
