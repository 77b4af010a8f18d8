import { memo } from 'react';
import { useOpening } from '../kit/lists/entrance';
import { LongList } from '../kit/lists/LongList';
import { useListPlace } from '../kit/lists/listPlace';
import { EmployeeCard, type EmployeeCardProps } from './EmployeeCard';
import type { Employee } from './employeeRecord';
import type { MonthTotals } from './payroll/monthFigures';

interface EmployeeRowsProps extends Pick<EmployeeCardProps, 'onOpen' | 'onActions'> {
  employees: readonly Employee[];
  /** Names what chose these employees: with other filters, another list begins. */
  chosenBy: string;
  totals: ReadonlyMap<string, MonthTotals>;
}

const CARD_HEIGHT_PX = 141;

/** The cards of the list. A typed letter is drawn before them. */
export const EmployeeRows = memo(function EmployeeRows({
  employees,
  chosenBy,
  totals,
  ...commands
}: EmployeeRowsProps) {
  const isOpening = useOpening();
  const place = useListPlace(chosenBy);
  return (
    <LongList items={employees} of={chosenBy} heightPx={CARD_HEIGHT_PX} place={place}>
      {(employee, index) => (
        <EmployeeCard
          key={employee.id}
          employee={employee}
          totals={totals.get(employee.id)}
          index={index}
          isOpening={isOpening}
          {...commands}
        />
      )}
    </LongList>
  );
});
