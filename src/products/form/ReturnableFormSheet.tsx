import { useState } from 'react';
import type { NewEntry } from '../../journal/storeOnce';
import { useRecordForm } from '../../journal/useRecordForm';
import { Field } from '../../kit/fields/Field';
import { FormSection } from '../../kit/fields/FormSection';
import { NumberField } from '../../kit/fields/NumberField';
import { PickedField } from '../../kit/fields/PickedField';
import { Num } from '../../kit/Num';
import { editTitle, FormSheet } from '../../kit/sheets/FormSheet';
import type { PickerOption } from '../../kit/sheets/PickerSheet';
import { formatQuantity } from '../amounts';
import type { Crate } from '../productRecord';
import {
  ABBREVIATION_LENGTH,
  checkReturnable,
  type ReturnableEntries,
  type ReturnableKind,
  returnableEntries,
  saveReturnable,
} from './returnableEntries';
import '../products.css';

/** What the form of a catalogue record gets from the page. */
export interface RecordFormProps<Saved> {
  /** As it was read when the form opened; none for a new one. */
  record: Saved | undefined;
  reading: boolean;
  onSaved: (saved: Saved) => void;
  onClose: () => void;
  onDoubt: () => void;
}

export const CrateFormSheet = (sheet: RecordFormProps<Crate>) => <ReturnableFormSheet kind="crate" {...sheet} />;
export const BottleFormSheet = (sheet: RecordFormProps<Crate>) => <ReturnableFormSheet kind="bottle" {...sheet} />;

type PackagingType = ReturnableEntries['packagingType'];

/** How the two sheets differ, beside their fields. */
const SHEETS = {
  crate: {
    newTitle: 'Nouveau casier',
    heightPct: 88,
    example: 'ex : Casier 12×33cl',
    typeLabel: 'Type de conditionnement',
    typeTitle: 'Type de conditionnement',
    types: { consigned: 'Consigné', disposable: 'Jetable' },
    notes: 'Notes, matériau, couleur…',
    timeoutText: undefined,
    failure: "Erreur lors de l'enregistrement",
  },
  bottle: {
    newTitle: 'Nouvelle bouteille',
    heightPct: 85,
    example: 'ex : Bouteille 33cl',
    typeLabel: 'Type',
    typeTitle: 'Type de bouteille',
    types: { consigned: 'Consignée', disposable: 'Jetable' },
    notes: 'Couleur, matériau, contenance…',
    timeoutText: 'Délai dépassé',
    failure: 'Erreur',
  },
};

/** Creates a crate or a bottle, or corrects one. */
function ReturnableFormSheet({ kind, record, reading, ...sheet }: RecordFormProps<Crate> & { kind: ReturnableKind }) {
  const texts = SHEETS[kind];
  const [entry] = useState<NewEntry>({});
  const form = useRecordForm({
    ...sheet,
    opening: returnableEntries(record),
    check: (entries) => checkReturnable(kind, entries),
    save: (entries) => saveReturnable(kind, entries, record, entry),
    timeoutText: texts.timeoutText,
    failure: texts.failure,
  });
  const { entries, change, field } = form;
  const price = (
    <NumberField label="Prix unitaire" grouped placeholder="0" allowNegative={false} {...field('unitPrice')} />
  );
  const weight = <NumberField label="Poids (g)" placeholder="0" decimals={0} {...field('weight')} />;
  const currency = (
    <Field
      label="Devise"
      kind="capitals"
      placeholder={kind === 'crate' ? 'MGA' : undefined}
      {...field('currency')}
      onChange={(value) => change({ currency: value.toUpperCase().slice(0, 8) })}
    />
  );

  return (
    <FormSheet
      title={record ? editTitle(record.designation) : texts.newTitle}
      initialHeightPct={texts.heightPct}
      form={form}
      action={record ? 'Enregistrer' : 'Créer'}
      reading={reading}
    >
      <FormSection title="Identité">
        <Field label="Désignation" required placeholder={texts.example} autoFocus={!record} {...field('designation')} />
        {kind === 'crate' && (
          <Field
            label="Abréviation (≤ 10 car.)"
            placeholder="C33"
            maxLength={ABBREVIATION_LENGTH}
            {...field('abbreviation')}
          />
        )}
        <PickedField
          label={texts.typeLabel}
          title={texts.typeTitle}
          required
          placeholder="Sélectionner"
          searchable={false}
          displayValue={<span>{texts.types[entries.packagingType]}</span>}
          options={typeOptions(texts.types)}
          value={entries.packagingType}
          onChange={(type) => change({ packagingType: type as PackagingType })}
        />
        {record && <Stock record={record} />}
      </FormSection>
      <FormSection title="Caractéristiques">
        {kind === 'crate' ? (
          <>
            <div className="field-pair">
              <NumberField label="Capacité" required placeholder="12" decimals={0} {...field('capacity')} />
              {weight}
            </div>
            <div className="field-pair">
              {price}
              {currency}
            </div>
          </>
        ) : (
          <>
            <div className="field-pair">
              {price}
              {weight}
            </div>
            {currency}
          </>
        )}
        <Field label="Description" lines={2} placeholder={texts.notes} {...field('description')} />
      </FormSection>
    </FormSheet>
  );
}

const typeOptions = (types: Record<PackagingType, string>): PickerOption[] => [
  { value: 'consigned', label: types.consigned, sublabel: 'Récupérable, lié à une consigne', translate: 'both' },
  { value: 'disposable', label: types.disposable, sublabel: 'Non récupérable', translate: 'both' },
];

/** What the server computer counts; no form changes it. */
const Stock = ({ record: { stock, fullStock, emptyStock } }: { record: Crate }) => (
  <p className="field__help">
    📦 Stock actuel : <Quantity>{stock ?? 0}</Quantity>
    {fullStock != null && (
      <>
        {' · Plein : '}
        <Quantity>{fullStock}</Quantity>
      </>
    )}
    {emptyStock != null && (
      <>
        {' · Vide : '}
        <Quantity>{emptyStock}</Quantity>
      </>
    )}
  </p>
);

const Quantity = ({ children }: { children: number }) => (
  <strong>
    <Num>{formatQuantity(children)}</Num>
  </strong>
);
