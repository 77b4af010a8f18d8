import { useState } from 'react';
import type { NewEntry } from '../journal/storeOnce';
import { type RecordForm, useRecordForm } from '../journal/useRecordForm';
import { SmallButton } from '../kit/Button';
import { ChoiceField } from '../kit/fields/ChoiceField';
import { Field } from '../kit/fields/Field';
import { FormSection } from '../kit/fields/FormSection';
import { ToggleField } from '../kit/fields/ToggleField';
import { RecordEditor } from '../kit/locks/RecordEditor';
import { Name, Num } from '../kit/Num';
import { useRead } from '../kit/reads/useRead';
import { editTitle, FormSheet } from '../kit/sheets/FormSheet';
import { PickerField, PickerSheet } from '../kit/sheets/PickerSheet';
import type { Warehouse } from '../kit/warehouses';
import {
  checkName,
  fieldsOf,
  readChoices,
  saveTreasury,
  type TreasuryFields,
  type User,
  whatIsWrong,
} from './treasuryForm';
import { TREASURY_TYPES, type Treasury } from './treasuryRecord';
import './TreasuryFormSheet.css';

interface TreasuryFormSheetProps {
  /** None for a new one. */
  treasury?: Treasury;
  onSaved: () => void;
  onClose: () => void;
}

/** Creates a cash box or an account, or changes what belongs to the phone: money and state are the server's. */
export function TreasuryFormSheet({ treasury, ...sheet }: TreasuryFormSheetProps) {
  return (
    <RecordEditor
      collection="treasuries"
      docType="treasury"
      copy={treasury}
      title={
        <>
          Caisse <Name>{treasury?.name}</Name>
        </>
      }
      onClose={sheet.onClose}
    >
      {(record, reading) => <TreasuryForm {...sheet} treasury={record} reading={reading} />}
    </RecordEditor>
  );
}

function TreasuryForm({ treasury, reading, onSaved, onClose }: TreasuryFormSheetProps & { reading: boolean }) {
  const { data: choices } = useRead({ of: 'choices', read: readChoices });
  const [entry] = useState<NewEntry>({});
  const form = useRecordForm({
    opening: fieldsOf(treasury),
    check: whatIsWrong,
    checkStored: (fields) => checkName(fields, treasury?.id ?? entry.id),
    save: (fields) => saveTreasury(fields, treasury, entry),
    onSaved,
    onClose,
    onDoubt: onSaved,
    typingClearsAlert: true,
    failure: "Erreur lors de l'enregistrement",
  });
  const { entries, change } = form;

  return (
    <FormSheet
      title={treasury ? editTitle(treasury.name) : 'Nouvelle caisse'}
      initialHeightPct={90}
      form={form}
      action={treasury ? 'Enregistrer' : 'Créer'}
      reading={reading || !choices}
    >
      <Identity form={form} isNew={!treasury} />
      {choices && choices.warehouses.length > 0 && (
        <AttachedWarehouse
          warehouses={choices.warehouses}
          chosenId={entries.warehouseId}
          onChoose={(warehouseId) => change({ warehouseId: warehouseId || null })}
        />
      )}
      <AssignedUsers
        users={choices?.users ?? []}
        assigned={entries.assignedUserIds}
        onChange={(assignedUserIds) => change({ assignedUserIds })}
      />
    </FormSheet>
  );
}

// ---------- Sections ----------

const TYPES = Object.entries(TREASURY_TYPES).map(([value, { label, icon }]) => ({ value, label, icon }));

const Identity = ({ form: { change, field }, isNew }: { form: RecordForm<TreasuryFields>; isNew: boolean }) => (
  <FormSection title="Identité">
    <Field label="Nom de la caisse" required placeholder="Ex: Caisse principale" autoFocus={isNew} {...field('name')} />
    <ChoiceField label="Type" columns={3} options={TYPES} {...field('type')} />
    <Field
      label="Devise"
      kind="code"
      placeholder="MGA"
      {...field('currency')}
      onChange={(text) => change({ currency: text.toUpperCase().slice(0, 8) })}
    />
  </FormSection>
);

interface AttachedWarehouseProps {
  warehouses: readonly Warehouse[];
  chosenId: string | null;
  /** The empty text for none. */
  onChoose: (id: string) => void;
}

function AttachedWarehouse({ warehouses, chosenId, onChoose }: AttachedWarehouseProps) {
  const [choosing, setChoosing] = useState(false);
  const title = 'Entrepôt rattaché';
  const none = 'Aucun entrepôt — toutes';
  return (
    <section>
      <PickerField
        label={title}
        leadingIcon="warehouse"
        displayValue={warehouses.find(({ id }) => id === chosenId)?.name}
        placeholder={none}
        onClick={() => setChoosing(true)}
      />
      <p className="field__help">Optionnel. Une caisse non rattachée est disponible depuis tous les entrepôts.</p>
      {choosing && (
        <PickerSheet
          onClose={() => setChoosing(false)}
          title={title}
          options={warehouses.map(({ id, name }) => ({ value: id, label: name }))}
          value={chosenId ?? ''}
          onChange={onChoose}
          searchable
          allowEmpty
          emptyLabel={none}
        />
      )}
    </section>
  );
}

interface AssignedUsersProps {
  users: readonly User[];
  assigned: readonly string[];
  onChange: (assigned: string[]) => void;
}

function AssignedUsers({ users, assigned, onChange }: AssignedUsersProps) {
  return (
    <FormSection
      title="Utilisateurs assignés"
      icon="person"
      help="Sur mobile, seuls les utilisateurs cochés peuvent ouvrir/utiliser cette caisse."
    >
      <div className="chips assigned">
        <SmallButton onClick={() => onChange(users.map(({ id }) => id))}>Tout sélectionner</SmallButton>
        <SmallButton onClick={() => onChange([])}>Aucun</SmallButton>
        <Num className="assigned__count">
          {assigned.length} / {users.length}
        </Num>
      </div>
      {users.length === 0 ? (
        <p className="is-muted">Aucun utilisateur disponible</p>
      ) : (
        <div className="assigned__users">
          {users.map(({ id, fullName, username }) => (
            <ToggleField
              key={id}
              icon="person"
              label={<Name>{fullName || username || id}</Name>}
              value={assigned.includes(id)}
              onChange={(isAssigned) =>
                onChange(isAssigned ? [...assigned, id] : assigned.filter((other) => other !== id))
              }
            />
          ))}
        </div>
      )}
      {assigned.length === 0 && (
        <p className="is-warning">
          ⚠ Sans utilisateur assigné, cette caisse ne sera utilisable que par les administrateurs.
        </p>
      )}
    </FormSection>
  );
}
