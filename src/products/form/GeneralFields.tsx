import type { RecordForm } from '../../journal/useRecordForm';
import { Field } from '../../kit/fields/Field';
import { FormSection } from '../../kit/fields/FormSection';
import { NumberField } from '../../kit/fields/NumberField';
import { PickedField } from '../../kit/fields/PickedField';
import { Note, NoteButton } from '../../kit/Note';
import type { Supplier } from '../../purchasing/supplierRecord';
import type { Bottle, Crate } from '../productRecord';
import type { ProductFamilies } from '../useProductFamilies';
import { categoryOptions, marginOf, type ProductEntries, supplierNameOptions } from './productEntries';

/** What a product is given. Of what could not be read there is nothing to choose. */
export interface ProductChoices {
  crates: readonly Crate[];
  bottles: readonly Bottle[];
  suppliers: readonly Supplier[];
}

interface GeneralFieldsProps {
  form: RecordForm<ProductEntries>;
  choices: ProductChoices;
  families: ProductFamilies;
  isNew: boolean;
}

/** The product's own fields. */
export function GeneralFields({ form, choices, families, isNew }: GeneralFieldsProps) {
  const { entries, change, field } = form;
  const { crates, bottles, suppliers } = choices;
  const margin = marginOf(entries);
  return (
    <>
      <FormSection title="Identité">
        <Field label="Nom" required placeholder="Nom du produit" autoFocus={isNew} {...field('name')} />
        <Field label="Code de recherche" kind="capitals" placeholder="ex : ST150, COCA33" {...field('searchCode')} />
        <PickedField
          label="Catégorie"
          required
          placeholder="Choisir une catégorie"
          displayValue={entries.category.trim() && <bdi>{families.labelOf(entries.category)}</bdi>}
          options={categoryOptions(families.rows, entries.category, families.labelOf)}
          {...field('category')}
        />
        <FamiliesWarning families={families} />
        <PickedField
          label="Fournisseur"
          required
          placeholder="Choisir un fournisseur"
          displayValue={entries.supplier}
          options={supplierNameOptions(suppliers)}
          {...field('supplier')}
        />
      </FormSection>
      <FormSection title="Prix" help={margin && `Marge : ${margin} %`}>
        <div className="field-pair">
          <NumberField label="Prix d'achat" required grouped placeholder="0" {...field('purchasePrice')} />
          <NumberField label="Prix de vente" required grouped placeholder="0" {...field('salePrice')} />
        </div>
        <Field
          label="Devise"
          kind="capitals"
          placeholder="MGA"
          {...field('currency')}
          onChange={(currency) => change({ currency: currency.toUpperCase().slice(0, 8) })}
        />
      </FormSection>
      {crates.length + bottles.length > 0 && (
        <FormSection title="Conditionnement" help="Optionnel — utile si le produit se vend en casier ou avec consigne.">
          {crates.length > 0 && (
            <PickedField
              label="Casier de vente"
              placeholder="Aucun casier"
              mayBeEmpty
              options={crates.map(({ id, designation, capacity }) => ({
                value: id,
                label: designation || id,
                sublabel: capacity ? `Capacité ${capacity}` : undefined,
                translate: 'sublabel',
              }))}
              {...field('saleCrateId')}
            />
          )}
          {bottles.length > 0 && (
            <PickedField
              label="Bouteille (consigne)"
              placeholder="Aucune bouteille"
              mayBeEmpty
              options={bottles.map(({ id, designation }) => ({ value: id, label: designation || id }))}
              {...field('bottleId')}
            />
          )}
        </FormSection>
      )}
    </>
  );
}

function FamiliesWarning({ families: { error, rows, reload } }: { families: ProductFamilies }) {
  if (error === null) return null;
  return (
    <Note
      tone="warning"
      text={
        rows
          ? `Relecture des familles impossible (${error}) : liste du dernier chargement proposée.`
          : `Liste des familles illisible (${error}) : la liste d'origine est proposée.`
      }
      button={<NoteButton action={reload}>Réessayer</NoteButton>}
    />
  );
}
