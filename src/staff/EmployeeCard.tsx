import { memo, type RefObject } from 'react';
import { IconButton } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { formatAriary, formatDateHeure } from '../kit/formats';
import { useEntrance } from '../kit/lists/entrance';
import { ListCard } from '../kit/lists/ListCard';
import { Name, Num } from '../kit/Num';
import { EMPLOYEE_STATUSES, type Employee, employeeName, employeeStatus } from './employeeRecord';
import { Position } from './Position';
import type { MonthTotals } from './payroll/monthFigures';

export interface EmployeeCardProps {
  employee: Employee;
  /** Of the present month. */
  totals: MonthTotals | undefined;
  /** His place in the list. */
  index: number;
  /** The page has just opened: its cards enter one after another. */
  isOpening: RefObject<boolean>;
  onOpen: (employee: Employee) => void;
  /** None for a user who may neither correct nor delete. */
  onActions: ((employee: Employee) => void) | undefined;
}

/** One employee of the list. */
export const EmployeeCard = memo(function EmployeeCard(props: EmployeeCardProps) {
  const { employee, totals, index, isOpening, onOpen, onActions } = props;
  const { hireDate, updatedAt, baseSalary, phone, id } = employee;
  const { label, tone } = EMPLOYEE_STATUSES[employeeStatus(employee)];
  const amount = (value = 0) => ({ value: <Num>{formatAriary(value)}</Num>, muted: value === 0 });
  const since = hireDate ? `Embauché ${formatDateHeure(hireDate)}` : updatedAt && formatDateHeure(updatedAt);
  return (
    <ListCard
      title={<Name>{employeeName(employee)}</Name>}
      titleRight={
        <>
          <Chip tone={tone}>{label}</Chip>
          {onActions && <IconButton icon="other-actions" label="Actions" onClick={() => onActions(employee)} />}
        </>
      }
      breakdown={[
        { label: 'Avance', ...amount(totals?.advances) },
        { label: 'Prime', ...amount(totals?.bonuses) },
        { label: 'Salaire', value: <Num>{formatAriary(baseSalary)}</Num>, emphasis: true },
      ]}
      reference={
        <>
          <Position employee={employee} /> · <Name>{phone || id}</Name>
          {since && (
            // On a line of its own: behind a long position it would be cut.
            <>
              <br />
              <bdi className="is-muted">{since}</bdi>
            </>
          )}
        </>
      }
      animationDelay={useEntrance(isOpening, index)}
      onClick={() => onOpen(employee)}
      onLongPress={onActions && (() => onActions(employee))}
    />
  );
});
