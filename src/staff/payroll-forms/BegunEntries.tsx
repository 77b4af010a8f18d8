import { SmallButton } from '../../kit/Button';
import type { SalaryAdvance } from '../payroll/payrollRecords';
import { ADVANCE, ADVANCE_CHANGE } from './advanceCash';
import { advanceTitle } from './advanceWrite';
import { EARLIER_ENTRY } from './entryWrite';
import { PAYSLIP, payslipTitle } from './payslipWrite';
import { RepriseBanner } from './RepriseBanner';
import { readReprise } from './useRepriseSaisie';

interface BegunEntriesProps {
  employeeId: string;
  advances: readonly SalaryAdvance[];
  /** Opens the sheet that finishes the entry, or the change of an advance; without it, its user may not. */
  onAdvance?: (changed?: SalaryAdvance) => void;
  onPayslip?: () => void;
}

/**
 * On the employee's page, where an advance or a payslip looks recorded or cancelled though its money has not moved yet: the phone
 * may have ended the application in the middle.
 */
export const BegunEntries = ({ employeeId, advances, onAdvance, onPayslip }: BegunEntriesProps) => (
  <>
    {onAdvance && (
      <>
        <BegunEntry type={ADVANCE} id={employeeId} titleOf={advanceTitle} onResume={() => onAdvance()} />
        {advances.map((advance) => (
          <BegunEntry
            key={advance.id}
            type={ADVANCE_CHANGE}
            id={advance.id}
            titleOf={advanceTitle}
            onResume={() => onAdvance(advance)}
          />
        ))}
      </>
    )}
    {onPayslip && <BegunEntry type={PAYSLIP} id={employeeId} titleOf={payslipTitle} onResume={onPayslip} />}
  </>
);

interface BegunEntryProps<Entry> {
  /** Of its marker. */
  type: string;
  id: string;
  titleOf: (entry: Entry) => string;
  onResume: () => void;
}

function BegunEntry<Entry>({ type, id, titleOf, onResume }: BegunEntryProps<Entry>) {
  const reprise = readReprise<Entry>(type, id);
  return (
    reprise && (
      <RepriseBanner reprise={reprise} titre={reprise.entry ? titleOf(reprise.entry) : EARLIER_ENTRY}>
        <SmallButton onClick={onResume}>Reprendre</SmallButton>
      </RepriseBanner>
    )
  );
}
