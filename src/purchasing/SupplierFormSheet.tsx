import { useState } from 'react';
import type { NewEntry } from '../journal/storeOnce';
import { useRecordForm } from '../journal/useRecordForm';
import { Field } from '../kit/fields/Field';
import { FormSection } from '../kit/fields/FormSection';
import { NumberField } from '../kit/fields/NumberField';
import { RecordEditor } from '../kit/locks/RecordEditor';
import { Name } from '../kit/Num';
import { FormSheet } from '../kit/sheets/FormSheet';
import { checkSupplier, supplierEntries, supplierFields } from './supplierForm';
import type { Supplier } from './supplierRecord';
import { addSupplier, updateSupplier } from './supplierWrites';

interface SupplierFormSheetProps {
  /** None for a new one. */
  supplier: Supplier | null;
  /** Called with the supplier as he was saved, before the sheet closes. */
  onSaved: (supplier: Supplier) => void;
  onClose: () => void;
  /** The sheet was closed, and nobody knows what became of its last save. */
  onDoubt: () => void;
}

/** Creates a supplier, or corrects one while no other station does. */
export function SupplierFormSheet({ supplier, ...sheet }: SupplierFormSheetProps) {
  return (
    <RecordEditor
      collection="suppliers"
      docType="supplier"
      copy={supplier ?? undefined}
      title={
        <>
          Fournisseur <Name>{supplier?.name}</Name>
        </>
      }
      onClose={sheet.onClose}
    >
      {(record, reading) => <Entries {...sheet} supplier={record} reading={reading} />}
    </RecordEditor>
  );
}

interface EntriesProps extends Pick<SupplierFormSheetProps, 'onSaved' | 'onClose' | 'onDoubt'> {
  supplier: Supplier | undefined;
  reading: boolean;
}

function Entries({ supplier, reading, ...sheet }: EntriesProps) {
  const [entry] = useState<NewEntry>({});
  const form = useRecordForm({
    ...sheet,
    opening: supplierEntries(supplier),
    check: checkSupplier,
    save: (entries) => {
      const fields = supplierFields(entries);
      return supplier ? updateSupplier(supplier.id, fields) : addSupplier(fields, entry);
    },
    typingClearsAlert: true,
    failure: "Erreur lors de l'enregistrement",
  });
  const { field } = form;
  return (
    <FormSheet
      title={supplier ? 'Modifier le fournisseur' : 'Nouveau fournisseur'}
      initialHeightPct={92}
      form={form}
      action={supplier ? 'Enregistrer' : 'Créer'}
      reading={reading}
    >
      <FormSection title="Contact">
        <Field label="Nom" required placeholder="Nom du fournisseur" autoFocus={!supplier} {...field('name')} />
        <Field label="Email" required kind="email" placeholder="nom@exemple.mg" {...field('email')} />
        <Field label="Téléphone" required kind="phone" placeholder="+261 ..." {...field('phone')} />
        <NumberField
          label="Délai de paiement (jours)"
          decimals={0}
          allowNegative={false}
          unit="jours"
          placeholder="30"
          {...field('paymentTerms')}
        />
      </FormSection>
      <FormSection title="Adresse">
        <Field label="Adresse" required lines={2} placeholder="Adresse complète" {...field('address')} />
      </FormSection>
      <FormSection title="Informations légales">
        <Field label="NIF" kind="code" placeholder="NIF" {...field('nif')} />
        <Field label="STAT" kind="code" placeholder="STAT" {...field('stat')} />
        <Field label="RCS" kind="code" placeholder="RCS" {...field('rcs')} />
      </FormSection>
    </FormSheet>
  );
}
