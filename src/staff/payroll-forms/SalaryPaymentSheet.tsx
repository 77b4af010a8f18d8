import { useMemo, useState } from 'react';
import { InfoRow } from '../../kit/DetailSection';
import { formatMontant } from '../../kit/fields/amount';
import { Field } from '../../kit/fields/Field';
import { FormSection } from '../../kit/fields/FormSection';
import { NumberField } from '../../kit/fields/NumberField';
import { PickedField } from '../../kit/fields/PickedField';
import { useEntries } from '../../kit/fields/useEntries';
import { formatAriary } from '../../kit/formats';
import { RecordEditor } from '../../kit/locks/RecordEditor';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { FormSheet } from '../../kit/sheets/FormSheet';
import { useTreasuries } from '../../treasury/useTreasuries';
import { currencyUnit, employeeName } from '../employeeRecord';
import { labelOptions } from '../labelOptions';
import type { EmployeePay } from '../payroll/payrollReads';
import { dayOf, paymentMonth, SALARY_METHODS, type SalaryPayment } from '../payroll/payrollRecords';
import { currentMonth, today } from '../today';
import { type PayslipForm, payslipFigures, retainedNote } from './payslipFigures';
import { PAYSLIP, PAYSLIP_LOCK, type PayslipEntry, paySalary, payslipTitle } from './payslipWrite';
import { SourceTreasuryField } from './SourceTreasuryField';
import { useEntrySheet } from './useEntrySheet';

interface SalaryPaymentSheetProps {
  /** The employee and his records, as the page shows them: they follow what it reads. */
  pay: EmployeePay;
  /** Reads them again. */
  refresh: () => Promise<EmployeePay | null>;
  /** An existing payslip, which is shown and not changed. */
  editing?: SalaryPayment;
  onClose: () => void;
}

/** Pays an employee's month. */
export const SalaryPaymentSheet = ({ editing, ...sheet }: SalaryPaymentSheetProps) => (
  <RecordEditor
    collection="salary_payments"
    docType={PAYSLIP_LOCK}
    copy={editing}
    newLockId={sheet.pay.employee.id}
    title="Paiement salaire"
    onClose={sheet.onClose}
  >
    {(payment, reading) => <Entries {...sheet} id={editing?.id} shown={payment} reading={reading} />}
  </RecordEditor>
);

interface EntriesProps extends Omit<SalaryPaymentSheetProps, 'editing'> {
  /** Of the payslip that is shown. */
  id: string | undefined;
  shown: SalaryPayment | undefined;
  reading: boolean;
}

function Entries({ pay, refresh, id, shown, reading, onClose }: EntriesProps) {
  const { employee, lists } = pay;
  const treasuries = useTreasuries();
  const { open } = treasuries;
  const [opened] = useState(openingOf);
  const treasuryId = shown?.treasuryId || open[0]?.id || '';
  const opening: PayslipForm = { ...(id ? openingOf(shown) : opened), treasuryId };
  const { entries: form, typed, change, field } = useEntries(opening);
  // It stays: a fresh list must not send the money elsewhere under the user's thumb.
  if (!id && !typed.treasuryId && treasuryId) change({ treasuryId });
  const { counts, totals, amounts, retained } = payslipFigures(form, { employee, lists, treasuries: open, shown });
  /** Shows the total of the month until something is typed. */
  const amount = (name: keyof typeof totals) => ({
    grouped: true,
    unit: currencyUnit(employee),
    placeholder: formatMontant(totals[name]),
    ...field(name),
    value: form[name] ?? totals[name],
  });

  const sheet = useEntrySheet<PayslipEntry>(id ? `${PAYSLIP}-modif` : PAYSLIP, id ?? employee.id, {
    record: (press, begun) => paySalary({ form, pay, treasuries: open, refresh, begun }, press),
    titleOf: payslipTitle,
    timeoutMs: 90_000,
    timeoutText:
      'Délai dépassé — la fiche a peut-être été enregistrée : vérifiez, puis appuyez sur Reprendre si besoin.',
    onSaved: refresh,
    onClose,
  });
  const methods = useMemo(() => labelOptions(SALARY_METHODS), []);

  const frame = {
    title: (
      <>
        Fiche de paie — <Name>{employeeName(employee)}</Name>
      </>
    ),
    initialHeightPct: 92,
    form: sheet.form,
    reading,
  };
  if (sheet.isResumed) {
    // The fields count for nothing, and name another sum and cash box than those of the entry that is finished.
    return (
      <FormSheet {...frame} action="Reprendre">
        {sheet.banner}
      </FormSheet>
    );
  }

  return (
    <FormSheet
      {...frame}
      total={{
        label: 'Net à payer',
        value: <Num className={amounts.netAmount > 0 ? 'is-brand' : undefined}>{formatAriary(amounts.netAmount)}</Num>,
      }}
      action={id ? 'Mettre à jour' : 'Payer'}
      readOnly={id !== undefined}
    >
      {sheet.banner}
      <FormSection title="Période" icon="agenda">
        <Field label="Mois (YYYY-MM)" kind="month" required {...field('period')} />
        <Field label="Date paiement" kind="date" required {...field('date')} />
      </FormSection>
      <FormSection title="Calcul" icon="payslip">
        <InfoRow label="Salaire base" value={<Num>{formatAriary(amounts.baseSalary)}</Num>} />
        <NumberField label={`Primes (${counts.bonuses})`} {...amount('bonusTotal')} />
        <NumberField label={`Avances déduites (${counts.advances})`} {...amount('advanceDeduction')} />
        <InfoRow
          label={`Déduction absences (${counts.absences} non payées)`}
          value={<Num>{lessAmount(amounts.absenceDeduction)}</Num>}
        />
        {retained.map((pair) => (
          <Note key={pair[0].id} tone="info" text={retainedNote(pair)} />
        ))}
        <NumberField label="Déductions casse/manque" allowNegative={false} {...amount('breakageDeduction')} />
      </FormSection>
      <FormSection title="Mode de paiement" icon="cash">
        <PickedField
          label="Méthode"
          title="Mode de paiement"
          placeholder="— Sélectionner —"
          searchable={false}
          options={methods}
          {...field('method')}
        />
        <SourceTreasuryField treasuries={treasuries} {...field('treasuryId')} />
        <Field label="Référence" kind="code" placeholder="N° chèque, mobile money..." {...field('reference')} />
        <Field label="Notes" lines={2} placeholder="Optionnel" {...field('notes')} />
      </FormSection>
      <Note
        text={
          <>
            En sauvegardant, les avances en attente seront marquées <strong>déduites</strong>, les absences{' '}
            <strong>liées à cette paie</strong>, et un mouvement OUT de{' '}
            <strong>{formatAriary(Math.max(amounts.netAmount, 0))}</strong> sera enregistré sur la caisse.
          </>
        }
      />
    </FormSheet>
  );
}

const lessAmount = (amount: number): string => (amount > 0 ? `− ${formatAriary(amount)}` : formatAriary(amount));

function openingOf(payment?: SalaryPayment): Omit<PayslipForm, 'treasuryId'> {
  if (!payment) return { period: currentMonth(), date: today(), method: 'cash', reference: '', notes: '' };
  const { bonusTotal, advanceDeduction, breakageDeduction, method, reference, notes } = payment;
  return {
    period: paymentMonth(payment),
    date: dayOf(payment.date),
    bonusTotal: bonusTotal ?? 0,
    advanceDeduction: advanceDeduction ?? 0,
    breakageDeduction: breakageDeduction ?? 0,
    method: method ?? 'cash',
    reference: reference ?? '',
    notes: notes ?? '',
  };
}
