import { type ReactNode, useState } from 'react';
import { AmountInput } from '../../kit/fields/AmountInput';
import { Field } from '../../kit/fields/Field';
import { FormSection } from '../../kit/fields/FormSection';
import { PickedField } from '../../kit/fields/PickedField';
import { useEntries } from '../../kit/fields/useEntries';
import { RecordEditor } from '../../kit/locks/RecordEditor';
import { Note } from '../../kit/Note';
import { Name } from '../../kit/Num';
import { FormSheet } from '../../kit/sheets/FormSheet';
import type { PickerOption } from '../../kit/sheets/PickerSheet';
import { useTreasuries } from '../../treasury/useTreasuries';
import { currencyUnit, type Employee, employeeName } from '../employeeRecord';
import { advanceStatusChip, dayOf, type SalaryAdvance } from '../payroll/payrollRecords';
import { today } from '../today';
import { ADVANCE, ADVANCE_CHANGE, isPaidOut } from './advanceCash';
import {
  type AdvanceChange,
  type AdvanceEntry,
  type AdvanceForm,
  advanceLock,
  advanceTitle,
  changeAdvance,
  giveAdvance,
} from './advanceWrite';
import { SourceTreasuryField } from './SourceTreasuryField';
import { useEntrySheet } from './useEntrySheet';

interface SalaryAdvanceSheetProps {
  employee: Employee;
  /** None for a new one. */
  editing?: SalaryAdvance;
  /** Something may have been recorded: the page reads again. */
  onSaved: () => unknown;
  onClose: () => void;
}

/** Gives an employee money ahead of his pay, or changes what was given while no other station does. */
export const SalaryAdvanceSheet = ({ editing, ...sheet }: SalaryAdvanceSheetProps) => (
  <RecordEditor
    collection="salary_advances"
    docType="employeeAdvance"
    copy={editing}
    title="Avance employé"
    onClose={sheet.onClose}
  >
    {(advance, reading) => <Entries {...sheet} id={editing?.id} stored={advance} reading={reading} />}
  </RecordEditor>
);

interface EntriesProps extends Omit<SalaryAdvanceSheetProps, 'editing'> {
  /** Of the advance that changes. */
  id: string | undefined;
  stored: SalaryAdvance | undefined;
  reading: boolean;
}

function Entries({ employee, id, stored, reading, onSaved, onClose }: EntriesProps) {
  const isNew = id === undefined;
  const treasuries = useTreasuries();
  const firstOpen = treasuries.open[0]?.id ?? '';
  // A treasury that is read later must not turn up in an advance that has none.
  const [openedWith] = useState(firstOpen);
  const [opened] = useState(newAdvance);
  const opening = isNew ? opened : storedAdvance(stored, openedWith);
  const { entries: form, typed, change, field } = useEntries<AdvanceForm>(opening);
  // It stays: a fresh list must not send the money elsewhere under the user's thumb.
  if (isNew && !typed.treasuryId && firstOpen) change({ treasuryId: firstOpen });

  const sheet = useEntrySheet<AdvanceEntry | AdvanceChange>(isNew ? ADVANCE : ADVANCE_CHANGE, id ?? employee.id, {
    record(press, begun) {
      const entry = { form, employee, treasuries: treasuries.open };
      if (!stored) return giveAdvance({ ...entry, begun: begun as AdvanceEntry }, press);
      return changeAdvance({ ...entry, begun: begun as AdvanceChange, advance: stored }, press);
    },
    titleOf: advanceTitle,
    timeoutText:
      'Délai dépassé — l’avance a peut-être été enregistrée : vérifiez, puis appuyez sur Reprendre si besoin.',
    onSaved,
    onClose,
  });
  const lock = stored && advanceLock(stored);
  const isOut = stored !== undefined && isPaidOut(stored);
  const explanation = EXPLANATIONS[isOut && form.status === 'cancelled' ? 'paidBack' : form.status];
  const name = <Name>{employeeName(employee)}</Name>;

  return (
    <FormSheet
      title={isNew ? <>Avance — {name}</> : <>Modifier avance — {name}</>}
      initialHeightPct={80}
      form={sheet.form}
      action={sheet.isResumed ? 'Reprendre' : isNew ? 'Enregistrer' : 'Mettre à jour'}
      reading={reading}
    >
      {sheet.banner}
      {lock && !sheet.form.alert && <Note tone="warning" icon="lock" text={lock} />}
      <FormSection title="Avance sur salaire" icon="cash">
        <Field label="Date" kind="date" required {...field('date')} />
        <AmountInput label="Montant" required unit={currencyUnit(employee)} autoFocus {...field('amount')} />
        {isNew ? (
          <Note
            icon="success"
            text={
              <>
                Statut : <strong>Approuvée</strong> (validée à la saisie)
              </>
            }
          >
            <span>Déduction auto à la paie</span>
          </Note>
        ) : (
          <PickedField
            label="Statut"
            title="Statut de l'avance"
            placeholder="— Sélectionner —"
            searchable={false}
            displayValue={<span>{advanceStatusChip(form).label}</span>}
            options={isOut ? PAID_OUT_OPTIONS : STATUS_OPTIONS}
            {...field('status')}
          />
        )}
        {form.status !== 'cancelled' && !sheet.isResumed && (
          <SourceTreasuryField treasuries={treasuries} {...field('treasuryId')} />
        )}
        <Field label="Motif" lines={2} placeholder="ex : urgence médicale, frais scolaires…" {...field('reason')} />
        {!sheet.isResumed && explanation && <Note text={explanation} />}
      </FormSection>
    </FormSheet>
  );
}

const newAdvance = (): AdvanceForm => ({ date: today(), amount: '', reason: '', status: 'approved', treasuryId: '' });

const storedAdvance = (advance: Partial<SalaryAdvance> = {}, treasuryId: string): AdvanceForm => ({
  date: dayOf(advance.date),
  amount: advance.amount ?? '',
  reason: advance.reason ?? '',
  status: advance.status ?? 'pending',
  treasuryId: advance.treasuryId || treasuryId,
});

const STATUS_OPTIONS: PickerOption[] = [
  { value: 'pending', sublabel: 'À sortir de la caisse plus tard' },
  { value: 'approved', sublabel: 'Sortie immédiate de la caisse' },
  { value: 'cancelled', sublabel: 'Aucun impact caisse' },
].map((option) => ({ ...option, label: advanceStatusChip({ status: option.value }).label, translate: 'both' }));

/** Of an advance that was paid out: its cancellation does move money. */
const PAID_OUT_OPTIONS = STATUS_OPTIONS.map((option) =>
  option.value === 'cancelled' ? { ...option, sublabel: undefined } : option,
);

const EXPLANATIONS: Record<string, ReactNode> = {
  pending: (
    <>
      L'avance sera créée avec le statut <strong>En attente</strong>. La sortie en caisse se fera à l'approbation côté
      desktop.
    </>
  ),
  approved: (
    <>
      L'avance sera créée avec le statut <strong>Approuvée</strong>. Un mouvement <strong>OUT</strong> sera enregistré
      sur la caisse sélectionnée.
    </>
  ),
  cancelled: (
    <>
      L'avance sera enregistrée avec le statut <strong>Annulée</strong> à des fins de traçabilité. Aucun impact caisse.
    </>
  ),
  paidBack: (
    <>
      L'avance sera enregistrée avec le statut <strong>Annulée</strong> à des fins de traçabilité. Si elle est sortie
      d’une caisse, un mouvement IN y sera enregistré.
    </>
  ),
};
