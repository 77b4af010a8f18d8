import { useState } from 'react';
import { useSheetWrite } from '../../journal/useSheetWrite';
import { AmountInput } from '../../kit/fields/AmountInput';
import { Field } from '../../kit/fields/Field';
import { FormSection } from '../../kit/fields/FormSection';
import { PickedField } from '../../kit/fields/PickedField';
import { ToggleField } from '../../kit/fields/ToggleField';
import { useEntries } from '../../kit/fields/useEntries';
import { RecordEditor } from '../../kit/locks/RecordEditor';
import { Name } from '../../kit/Num';
import { FormSheet } from '../../kit/sheets/FormSheet';
import { platform } from '../../link/platform';
import { currencyUnit, type Employee, employeeName } from '../employeeRecord';
import { labelOptions } from '../labelOptions';
import { isPaidAbsence } from '../payroll/payrollCalc';
import { ABSENCE_TYPES, type Absence, BONUS_TYPES, type Bonus, dayOf } from '../payroll/payrollRecords';
import { today } from '../today';
import {
  type BonusAbsenceForm,
  type BonusAbsenceKind,
  bonusAbsenceRefusal,
  changeBonusAbsence,
  recordBonusAbsence,
  WRITES,
} from './bonusAbsenceWrite';
import { MSG_EARLIER_FINISHED } from './entryWrite';

interface BonusAbsenceSheetProps {
  kind: BonusAbsenceKind;
  employee: Employee;
  /** None for a new one. */
  editing?: Bonus | Absence;
  /** Something was recorded: the page reads again. */
  onSaved: () => unknown;
  onClose: () => void;
}

/** Records a bonus or an absence, or corrects one while no other station does. */
export const BonusAbsenceSheet = ({ kind, editing, ...sheet }: BonusAbsenceSheetProps) => (
  <RecordEditor
    collection={WRITES[kind].collection}
    docType={kind === 'bonus' ? 'employeeBonus' : 'employeeAbsence'}
    copy={editing}
    title={kind === 'bonus' ? 'Bonus employé' : 'Absence employé'}
    onClose={sheet.onClose}
  >
    {(stored, reading) => <Entries {...sheet} kind={kind} id={editing?.id} stored={stored} reading={reading} />}
  </RecordEditor>
);

interface EntriesProps extends Omit<BonusAbsenceSheetProps, 'editing'> {
  /** Of the record that changes. */
  id: string | undefined;
  stored: Bonus | Absence | undefined;
  reading: boolean;
}

function Entries({ kind, employee, id, stored, reading, onSaved, onClose }: EntriesProps) {
  const [openedAt] = useState(platform.now);
  // A new one keeps the day on which its sheet was opened.
  const [opened] = useState(() => openingOf(kind));
  const { entries: form, field } = useEntries(id ? openingOf(kind, stored) : opened);
  const { write, ...guard } = useSheetWrite({
    onSuccess: onSaved,
    onDoubt: onSaved,
    onClose,
    timeoutText: 'Délai dépassé',
    overtaken: id ? undefined : MSG_EARLIER_FINISHED,
    failure: 'Erreur',
  });
  const save = () => {
    const refusal = bonusAbsenceRefusal(kind, form, stored);
    if (refusal) return guard.showAlert(refusal);
    write(form, async (press) => {
      const isThis = await (id
        ? changeBonusAbsence(press, kind, form, id)
        : recordBonusAbsence(press, kind, form, employee, openedAt));
      if (isThis !== false) return isThis === true;
      onSaved();
      throw new Error(MSG_EARLIER_FINISHED);
    });
  };

  const name = <Name>{employeeName(employee)}</Name>;
  const isBonus = kind === 'bonus';
  return (
    <FormSheet
      title={
        isBonus ? (
          id ? (
            <>Modifier Prime — {name}</>
          ) : (
            <>Prime — {name}</>
          )
        ) : id ? (
          <>Modifier Absence — {name}</>
        ) : (
          <>Absence — {name}</>
        )
      }
      initialHeightPct={isBonus ? 75 : 80}
      form={{ ...guard, save }}
      action={id ? 'Mettre à jour' : 'Enregistrer'}
      reading={reading}
    >
      {isBonus ? (
        <FormSection title="Nouvelle prime" icon="bonus">
          <Field label="Date" kind="date" required {...field('startDate')} />
          <PickedField
            label="Type de prime"
            required
            placeholder="Sélectionner"
            options={labelOptions(BONUS_TYPES)}
            searchable={false}
            {...field('type')}
          />
          <AmountInput label="Montant" required unit={currencyUnit(employee)} {...field('amount')} />
          <Field label="Description" lines={2} placeholder="ex : objectifs Q1 atteints" {...field('text')} />
        </FormSection>
      ) : (
        <FormSection title="Nouvelle absence" icon="absence">
          <div className="field-pair">
            <Field label="Date de début" kind="date" required {...field('startDate')} />
            <Field label="Date de fin" kind="date" required min={form.startDate} {...field('endDate')} />
          </div>
          <PickedField
            label="Type d'absence"
            required
            placeholder="Sélectionner"
            options={labelOptions(ABSENCE_TYPES)}
            searchable={false}
            {...field('type')}
          />
          <ToggleField
            label="Absence rémunérée"
            text={form.isPaid ? '✓ Payée (sans déduction)' : 'Non payée (déduction au prorata)'}
            {...field('isPaid')}
          />
          <Field label="Motif" lines={2} placeholder="ex : grippe, certificat médical" {...field('text')} />
        </FormSection>
      )}
    </FormSheet>
  );
}

function openingOf(kind: BonusAbsenceKind, stored?: Bonus | Absence): BonusAbsenceForm {
  const none = { amount: '', startDate: today(), endDate: today(), isPaid: false, text: '' } as const;
  if (kind === 'bonus') {
    const bonus = stored as Bonus | undefined;
    const type = bonus?.type ?? 'performance';
    if (!bonus) return { ...none, type };
    return { ...none, type, amount: bonus.amount ?? '', startDate: dayOf(bonus.date), text: bonus.description ?? '' };
  }
  const absence = stored as Absence | undefined;
  const type = absence?.type ?? 'sick';
  if (!absence) return { ...none, type };
  const days = { startDate: dayOf(absence.startDate), endDate: dayOf(absence.endDate) };
  return { ...none, ...days, type, isPaid: isPaidAbsence(absence), text: absence.reason ?? '' };
}
