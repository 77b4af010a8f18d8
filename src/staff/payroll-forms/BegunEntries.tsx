import { SmallButton } from '../../kit/Button';
import { ADVANCE, type AdvanceEntry, advanceTitle } from './advanceWrite';
import { EARLIER_ENTRY } from './entryWrite';
import { PAYSLIP, type PayslipEntry, payslipTitle } from './payslipWrite';
import { RepriseBanner } from './RepriseBanner';
import { readReprise } from './useRepriseSaisie';

interface BegunEntriesProps {
  employeeId: string;
  /** Opens the sheet that finishes the entry; without it, its user may not. */
  onAdvance?: () => void;
  onPayslip?: () => void;
}

/**
 * On the employee's page, where an advance or a payslip looks recorded though its money has not left the cash box yet: the phone
 * may have ended the application in the middle.
 */
export function BegunEntries({ employeeId, onAdvance, onPayslip }: BegunEntriesProps) {
  const advance = onAdvance && readReprise<AdvanceEntry>(ADVANCE, employeeId);
  const payslip = onPayslip && readReprise<PayslipEntry>(PAYSLIP, employeeId);
  return (
    <>
      {advance && (
        <RepriseBanner reprise={advance} titre={advance.entry ? advanceTitle(advance.entry) : EARLIER_ENTRY}>
          <SmallButton onClick={onAdvance}>Reprendre</SmallButton>
        </RepriseBanner>
      )}
      {payslip && (
        <RepriseBanner reprise={payslip} titre={payslip.entry ? payslipTitle(payslip.entry) : EARLIER_ENTRY}>
          <SmallButton onClick={onPayslip}>Reprendre</SmallButton>
        </RepriseBanner>
      )}
    </>
  );
}
