import { memo, type ReactNode } from 'react';
import { IconButton } from '../../kit/Button';
import { Chip } from '../../kit/Chip';
import { DetailSection } from '../../kit/DetailSection';
import { formatAriary, formatDateCourte, formatNombre } from '../../kit/formats';
import type { IconName } from '../../kit/icons';
import { RecordRow } from '../../kit/lists/RecordRow';
import { Name, Num } from '../../kit/Num';
import { isPaidAbsence } from './payrollCalc';
import {
  type Absence,
  advanceStatusChip,
  type Bonus,
  type EditableRecord,
  type EmployeeDeduction,
  type PayrollLists,
  type SalaryAdvance,
  type SalaryPayment,
} from './payrollRecords';

interface PayrollSectionsProps {
  lists: PayrollLists;
  /** For which kinds the user has actions. */
  advances: boolean;
  bonuses: boolean;
  absences: boolean;
  /** The record that is being deleted. */
  busyId: string | undefined;
  onActions: (record: EditableRecord) => void;
}

/** All records of an employee's pay. They are drawn once: a sheet that opens above them changes nothing here. */
export const PayrollSections = memo(function PayrollSections({
  lists,
  busyId,
  onActions,
  ...may
}: PayrollSectionsProps) {
  const actions = (entry: EditableRecord) => (
    <IconButton
      icon="other-actions"
      label="Actions"
      busy={busyId === entry.record.id}
      onClick={() => onActions(entry)}
    />
  );
  return (
    <>
      <RecordListSection title="Avances" items={lists.advances} emptyMessage="Aucune avance">
        {(advance) => (
          <AdvanceRow key={advance.id} advance={advance}>
            {may.advances && actions({ kind: 'advance', record: advance })}
          </AdvanceRow>
        )}
      </RecordListSection>
      <RecordListSection title="Primes" items={lists.bonuses} emptyMessage="Aucune prime">
        {(bonus) => (
          <BonusRow key={bonus.id} bonus={bonus}>
            {may.bonuses && actions({ kind: 'bonus', record: bonus })}
          </BonusRow>
        )}
      </RecordListSection>
      <RecordListSection title="Absences" items={lists.absences} emptyMessage="Aucune absence">
        {(absence) => (
          <AbsenceRow key={absence.id} absence={absence}>
            {may.absences && actions({ kind: 'absence', record: absence })}
          </AbsenceRow>
        )}
      </RecordListSection>
      <RecordListSection title="Paiements salaire" items={lists.payments} emptyMessage="Aucun paiement">
        {(payment) => (
          <PaymentRow key={payment.id} payment={payment}>
            {actions({ kind: 'payment', record: payment })}
          </PaymentRow>
        )}
      </RecordListSection>
      {lists.deductions.length > 0 && (
        <RecordListSection title="Déductions" items={lists.deductions} emptyMessage="">
          {(deduction) => <DeductionRow key={deduction.id} deduction={deduction} />}
        </RecordListSection>
      )}
    </>
  );
});

interface RecordListSectionProps<T> {
  title: string;
  items: readonly T[];
  emptyMessage: string;
  children: (item: T) => ReactNode;
}

const RecordListSection = <T,>({ title, items, emptyMessage, children }: RecordListSectionProps<T>) => (
  <DetailSection title={title} button={<span className="badge">{items.length}</span>}>
    {items.length > 0 ? <ul>{items.map(children)}</ul> : <p className="staff__none">{emptyMessage}</p>}
  </DetailSection>
);

// ---------- Rows ----------

interface RowProps {
  children?: ReactNode;
}

const ICONS = {
  advance: 'cash',
  bonus: 'bonus',
  absence: 'absence',
  payment: 'payslip',
  deduction: 'breakage',
} satisfies Record<string, IconName>;

const amount = (value: number | null | undefined) => <Num>{formatAriary(value)}</Num>;
const day = (text: string | null | undefined) => <Num>{formatDateCourte(text)}</Num>;
const own = (text: string | null | undefined) => text && <Name>{text}</Name>;

const AdvanceRow = ({ advance, children }: RowProps & { advance: SalaryAdvance }) => {
  const { label, tone } = advanceStatusChip(advance);
  return (
    <RecordRow
      icon={ICONS.advance}
      title={amount(advance.amount)}
      chip={<Chip tone={tone}>{label}</Chip>}
      facts={[
        day(advance.date),
        own(advance.reason),
        advance.createdByName && (
          <>
            par <Name>{advance.createdByName}</Name>
          </>
        ),
      ]}
    >
      {children}
    </RecordRow>
  );
};

const BonusRow = ({ bonus, children }: RowProps & { bonus: Bonus }) => (
  <RecordRow
    icon={ICONS.bonus}
    title={amount(bonus.amount)}
    facts={[day(bonus.date), own(bonus.type), own(bonus.description)]}
  >
    {children}
  </RecordRow>
);

const AbsenceRow = ({ absence, children }: RowProps & { absence: Absence }) => (
  <RecordRow
    icon={ICONS.absence}
    title={<Num>{`${formatDateCourte(absence.startDate)} → ${formatDateCourte(absence.endDate)}`}</Num>}
    chip={isPaidAbsence(absence) ? <Chip tone="success">Payée</Chip> : <Chip tone="warning">Non payée</Chip>}
    facts={[own(absence.type), own(absence.reason)]}
  >
    {children}
  </RecordRow>
);

const PaymentRow = ({ payment, children }: RowProps & { payment: SalaryPayment }) => (
  <RecordRow
    icon={ICONS.payment}
    title={amount(payment.netAmount)}
    chip={payment.deletedAt ? <Chip>Annulée</Chip> : <Chip tone="success">Net</Chip>}
    facts={[payment.period ? <Num key="month">{payment.period}</Num> : day(payment.date), own(payment.method)]}
  >
    {children}
  </RecordRow>
);

const DeductionRow = ({ deduction }: { deduction: EmployeeDeduction }) => (
  <RecordRow
    icon={ICONS.deduction}
    title={amount(deduction.totalAmount)}
    chip={
      deduction.status && (
        <Chip>
          <Name>{deduction.status}</Name>
        </Chip>
      )
    }
    facts={[
      <Name key="item">{`${deduction.itemName ?? ''} × ${formatNombre(deduction.quantity, 2)}`}</Name>,
      deduction.period && <Num>{deduction.period}</Num>,
    ]}
  />
);
