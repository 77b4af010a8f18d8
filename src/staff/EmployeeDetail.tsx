import { useCallback, useState } from 'react';
import { useParams } from 'react-router';
import { IconButton } from '../kit/Button';
import { useGo } from '../kit/go';
import { Name } from '../kit/Num';
import { PageHeader } from '../kit/PageHeader';
import { imprimerHtml } from '../kit/printing/printing';
import { QuickActionTile } from '../kit/QuickActionTile';
import { ReadView } from '../kit/reads/ReadView';
import { readCompany } from '../kit/reads/reads';
import { useRead } from '../kit/reads/useRead';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { IndicateurChargement } from '../shell/IndicateurChargement';
import { usePermissions } from '../shell/rights';
import { EmployeeFormSheet } from './EmployeeFormSheet';
import { EmployeeFacts, EmployeeIdentity, EmployeeNotes, EstimateCard } from './EmployeeSummary';
import { employeeName } from './employeeRecord';
import { PageAlert } from './PageAlert';
import { estimateMonth } from './payroll/monthFigures';
import { PayrollSections } from './payroll/PayrollSections';
import { type EmployeePay, readEmployeePay } from './payroll/payrollReads';
import type { EditableRecord, SalaryPayment } from './payroll/payrollRecords';
import { employeeRemoval, recordRemoval } from './payroll/payrollRemovals';
import { buildPayslipHtml } from './payroll/payslipPrint';
import { RecordMenu } from './payroll/RecordMenu';
import { useRemoval } from './payroll/useRemoval';
import { BegunEntries } from './payroll-forms/BegunEntries';
import { BonusAbsenceSheet } from './payroll-forms/BonusAbsenceSheet';
import { SalaryAdvanceSheet } from './payroll-forms/SalaryAdvanceSheet';
import { SalaryPaymentSheet } from './payroll-forms/SalaryPaymentSheet';
import { currentMonth } from './today';
import './staff.css';

/** One employee: what he may still be paid this month, and all records of his pay. */
export function EmployeeDetail() {
  const { id = '' } = useParams();
  return <EmployeePage key={id} id={id} />;
}

type OpenSheet =
  | { name: 'actions' | 'form' }
  /** Without a record, a new one is made. */
  | { name: EditableRecord['kind']; record?: EditableRecord['record'] }
  | { name: 'menu'; entry: EditableRecord };

function EmployeePage({ id }: { id: string }) {
  const read = useRead({ of: id, read: () => readEmployeePay(id), failure: 'Erreur' });
  const { data: pay, refresh } = read;
  const [sheet, setSheet] = useState<OpenSheet>();
  const close = () => setSheet(undefined);
  const showMenu = useCallback((entry: EditableRecord) => setSheet({ name: 'menu', entry }), []);
  const removal = useRemoval(read);
  const go = useGo();
  const { can } = usePermissions();
  const mayEdit = can('employees:edit');
  const mayDelete = can('employees:delete');
  const may = {
    advances: can('employees:advance'),
    bonuses: can('employees:bonus'),
    absences: can('employees:absence'),
  };
  const mayPay = can('employees:salary_payment');
  const month = currentMonth();

  return (
    <main className="page">
      <PageHeader
        title="Employé"
        showBack
        variant="primary"
        rightAction={
          pay &&
          (mayEdit || mayDelete) && (
            <IconButton icon="other-actions" label="Actions" onClick={() => setSheet({ name: 'actions' })} />
          )
        }
      />
      <PageAlert text={removal.alert} onClose={removal.closeAlert} />
      <ReadView read={read} missing="Employé introuvable" waiting={<IndicateurChargement />}>
        {({ employee, lists }) => {
          const estimate = estimateMonth(employee.baseSalary, lists, month);
          return (
            <div className="scroll stack">
              {!sheet && (
                <BegunEntries
                  employeeId={id}
                  advances={lists.advances}
                  onAdvance={may.advances ? (record) => setSheet({ name: 'advance', record }) : undefined}
                  onPayslip={mayPay ? () => setSheet({ name: 'payment' }) : undefined}
                />
              )}
              <EmployeeIdentity employee={employee} month={month} estimate={estimate} />
              <EstimateCard month={month} estimate={estimate} />
              {(may.advances || may.bonuses || may.absences || mayPay) && (
                <div className="quick-actions">
                  {may.advances && (
                    <QuickActionTile icon="cash" label="Avance" onClick={() => setSheet({ name: 'advance' })} />
                  )}
                  {may.bonuses && (
                    <QuickActionTile icon="bonus" label="Prime" onClick={() => setSheet({ name: 'bonus' })} />
                  )}
                  {may.absences && (
                    <QuickActionTile icon="absence" label="Absence" onClick={() => setSheet({ name: 'absence' })} />
                  )}
                  {mayPay && (
                    <QuickActionTile icon="payslip" label="Payer" onClick={() => setSheet({ name: 'payment' })} />
                  )}
                </div>
              )}
              <EmployeeFacts employee={employee} />
              <PayrollSections lists={lists} {...may} busyId={removal.busyId} onActions={showMenu} />
              <EmployeeNotes employee={employee} />
            </div>
          );
        }}
      </ReadView>

      {pay && sheet && openSheet(pay, sheet)}
    </main>
  );

  function openSheet(pay: EmployeePay, sheet: OpenSheet) {
    const { employee } = pay;
    const own = { employee, onSaved: refresh, onClose: close };
    switch (sheet.name) {
      case 'actions':
        return (
          <BottomSheet onClose={close} title={<Name>{employeeName(employee)}</Name>} initialHeightPct={30}>
            {mayEdit && (
              <ActionSheetItem icon="edit" label="Modifier la fiche" onClick={() => setSheet({ name: 'form' })} />
            )}
            {mayDelete && (
              <ActionSheetItem
                icon="delete"
                danger
                label="Supprimer l'employé"
                onClick={() => {
                  close();
                  void removal.remove(employeeRemoval(employee), () => go('/employes', { replace: true }));
                }}
              />
            )}
          </BottomSheet>
        );
      case 'form':
        return <EmployeeFormSheet editing={employee} onSaved={refresh} onClose={close} />;
      case 'menu': {
        const { entry } = sheet;
        return (
          <RecordMenu
            entry={entry}
            mayPay={mayPay}
            onPrint={() => {
              close();
              void printPayslip(pay, entry.record);
            }}
            onEdit={() => setSheet({ name: entry.kind, record: entry.record })}
            onDelete={() => {
              close();
              void removal.remove(recordRemoval(entry));
            }}
            onClose={close}
          />
        );
      }
      case 'advance':
        return <SalaryAdvanceSheet {...own} editing={sheet.record} />;
      case 'payment':
        return <SalaryPaymentSheet pay={pay} refresh={refresh} editing={sheet.record} onClose={close} />;
      default:
        return <BonusAbsenceSheet {...own} kind={sheet.name} editing={sheet.record} />;
    }
  }
}

async function printPayslip({ employee, lists }: EmployeePay, payment: SalaryPayment): Promise<void> {
  const settings = await readCompany();
  imprimerHtml(buildPayslipHtml(payment, employee, { ...lists, settings }), 'Bulletin de paie', 'A5');
}
