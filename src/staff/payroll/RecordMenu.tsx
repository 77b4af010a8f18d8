import { Note } from '../../kit/Note';
import { useRead } from '../../kit/reads/useRead';
import { ActionSheetItem } from '../../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { isUnpaid } from '../payroll-forms/payslipWrite';
import type { EditableRecord } from './payrollRecords';
import { isPaidOut, MSG_PAID_OUT } from './payrollRemovals';

const TITLES = { advance: 'Avance', bonus: 'Prime', absence: 'Absence', payment: 'Paiement salaire' } as const;

interface RecordMenuProps {
  entry: EditableRecord;
  /** The user may pay salaries. */
  mayPay: boolean;
  onPrint: () => void;
  onEdit: () => void;
  onDelete: () => void;
  onClose: () => void;
}

/** What can be done with one record of an employee's pay. */
export function RecordMenu({ entry, mayPay, onPrint, onEdit, onDelete, onClose }: RecordMenuProps) {
  const isPayment = entry.kind === 'payment';
  const namesTreasury = isPayment && isPaidOut(entry.record);
  const unpaid = useRead({ of: mayPay && namesTreasury ? entry.record.id : '', read: () => isUnpaid(entry.record) });
  const isLocked = namesTreasury && !unpaid.data;
  return (
    <BottomSheet onClose={onClose} title={TITLES[entry.kind]} initialHeightPct={35}>
      {isPayment && <ActionSheetItem icon="print" label="Imprimer le bulletin" onClick={onPrint} />}
      {(!isPayment || (mayPay && !isLocked)) && (
        <>
          <ActionSheetItem icon="edit" label="Modifier" onClick={onEdit} />
          <ActionSheetItem
            icon="delete"
            danger
            label={isPayment ? 'Supprimer (annuler)' : 'Supprimer'}
            onClick={onDelete}
          />
        </>
      )}
      {mayPay && isLocked && <Note tone="warning" icon="lock" text={MSG_PAID_OUT} />}
    </BottomSheet>
  );
}
