import { useState } from 'react';
import type { NewEntry } from '../journal/storeOnce';
import { useRecordForm } from '../journal/useRecordForm';
import { Field } from '../kit/fields/Field';
import { FormSection } from '../kit/fields/FormSection';
import { NumberField } from '../kit/fields/NumberField';
import { PickedField } from '../kit/fields/PickedField';
import { FAMILY_NAME } from '../kit/homonyms';
import { RecordEditor } from '../kit/locks/RecordEditor';
import { Name } from '../kit/Num';
import { editTitle, FormSheet } from '../kit/sheets/FormSheet';
import { employeeForm, employeeRefusal, saveEmployee } from './employeeForm';
import { EMPLOYEE_POSITIONS, EMPLOYEE_STATUSES, type Employee, employeeName, employeeStatus } from './employeeRecord';
import { labelOptions } from './labelOptions';

const CURRENCIES = labelOptions({
  MGA: { label: 'Ariary (MGA)' },
  EUR: { label: 'Euro (EUR)' },
  USD: { label: 'Dollar US (USD)' },
});

interface EmployeeFormSheetProps {
  /** None for a new one. */
  editing: Employee | undefined;
  /** He was saved, or may have been: the page reads again. */
  onSaved: () => unknown;
  onClose: () => void;
}

/** Hires an employee, or corrects his record while no other station does. */
export const EmployeeFormSheet = ({ editing, onSaved, onClose }: EmployeeFormSheetProps) => (
  <RecordEditor
    collection="employees"
    docType="employee"
    copy={editing}
    title={
      <>
        Employé <Name>{editing && employeeName(editing)}</Name>
      </>
    }
    onClose={onClose}
  >
    {(employee, reading) => (
      <Entries employee={employee} isNew={!editing} reading={reading} onSaved={onSaved} onClose={onClose} />
    )}
  </RecordEditor>
);

interface EntriesProps extends Omit<EmployeeFormSheetProps, 'editing'> {
  employee: Employee | undefined;
  isNew: boolean;
  reading: boolean;
}

function Entries({ employee, isNew, reading, onSaved, onClose }: EntriesProps) {
  const [entry] = useState<NewEntry>({});
  const form = useRecordForm({
    opening: employeeForm(employee),
    check: employeeRefusal,
    save: (entries) => saveEmployee(entries, employee?.id, entry),
    onSaved,
    onClose,
    onDoubt: onSaved,
    timeoutText: 'Délai dépassé',
    failure: 'Erreur',
  });
  const { field, entries } = form;
  return (
    <FormSheet
      title={isNew ? 'Nouvel employé' : editTitle(employee && employeeName(employee))}
      initialHeightPct={92}
      form={form}
      action={isNew ? 'Créer' : 'Mettre à jour'}
      reading={reading}
    >
      <FormSection title="Identité">
        <div className="field-pair">
          <Field label="Prénom" required autoFocus {...field('firstName')} />
          <Field label={FAMILY_NAME} required {...field('lastName')} />
        </div>
        <Field label="CIN" kind="code" placeholder="N° carte d'identité" {...field('nationalId')} />
      </FormSection>
      <FormSection title="Coordonnées">
        <Field label="Téléphone" kind="phone" {...field('phone')} />
        <Field label="Email" kind="email" {...field('email')} />
        <Field label="Adresse" lines={2} {...field('address')} />
      </FormSection>
      <FormSection title="Poste">
        <PickedField
          label="Fonction"
          placeholder="— Sélectionner —"
          options={labelOptions(EMPLOYEE_POSITIONS)}
          displayValue={entries.position in EMPLOYEE_POSITIONS ? undefined : entries.position}
          {...field('position')}
        />
        {entries.position === 'other' && <Field label="Poste personnalisé" required {...field('customPosition')} />}
        <PickedField
          label="Statut"
          placeholder="— Sélectionner —"
          searchable={false}
          options={labelOptions(EMPLOYEE_STATUSES)}
          displayValue={<span>{EMPLOYEE_STATUSES[employeeStatus(entries)].label}</span>}
          {...field('status')}
        />
        <div className="field-pair">
          <Field label="Date d'embauche" kind="date" {...field('hireDate')} />
          <Field label="Date de fin" kind="date" {...field('endDate')} />
        </div>
        <div className="field-pair">
          <NumberField label="Salaire de base" required grouped placeholder="0" {...field('baseSalary')} />
          <PickedField
            label="Devise"
            placeholder="— Sélectionner —"
            searchable={false}
            options={CURRENCIES}
            displayValue={entries.currency}
            {...field('currency')}
          />
        </div>
      </FormSection>
      <FormSection title="Urgence">
        <Field label="Contact d'urgence" placeholder="Nom de la personne à prévenir" {...field('emergencyContact')} />
        <Field label="Téléphone d'urgence" kind="phone" {...field('emergencyPhone')} />
      </FormSection>
      <Field label="Notes" lines={3} placeholder="Optionnel" {...field('notes')} />
    </FormSheet>
  );
}
