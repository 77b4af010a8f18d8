import { useRecordForm } from '../../journal/useRecordForm';
import { Field } from '../../kit/fields/Field';
import { NumberField } from '../../kit/fields/NumberField';
import { PickedField } from '../../kit/fields/PickedField';
import { FormSheet } from '../../kit/sheets/FormSheet';
import type { Crate, SupplierPackaging } from '../productRecord';
import { checkSupplierPackaging, editedPackaging, isStoredPackaging, supplierPackagingEntries } from './supplierLink';

interface SupplierPackagingSheetProps {
  /** None for a new one. */
  pkg: SupplierPackaging | undefined;
  crates: readonly Crate[];
  /** The server computer cannot store minimums. */
  sansEtoile?: boolean;
  /** Nothing is sent: the package is stored with its link. */
  onSave: (packaging: SupplierPackaging) => void;
  onClose: () => void;
}

/** One package of a supplier, for the list of his link. */
export function SupplierPackagingSheet({
  pkg,
  crates,
  sansEtoile = false,
  onSave,
  onClose,
}: SupplierPackagingSheetProps) {
  const form = useRecordForm({
    onClose,
    opening: supplierPackagingEntries(pkg),
    check: checkSupplierPackaging,
    save: async (entries) => editedPackaging(entries, pkg),
    onSaved: onSave,
  });
  const { field } = form;
  const isStored = pkg !== undefined && isStoredPackaging(pkg);

  return (
    <FormSheet
      title={isStored ? 'Modifier conditionnement' : 'Nouveau conditionnement'}
      initialHeightPct={75}
      form={form}
      action={isStored ? 'Enregistrer' : 'Ajouter'}
    >
      <Field label="Libellé" required placeholder="ex : Carton 24, Pack 12" autoFocus {...field('label')} />
      <div className="field-pair">
        <NumberField label="Unités / colis" required decimals={0} placeholder="6" {...field('unitsPerPackage')} />
        <NumberField label="Prix d'achat" required grouped placeholder="0" {...field('purchasePrice')} />
      </div>
      <NumberField label="Remise (%)" placeholder="0" {...field('discount')} />
      {!sansEtoile && (
        <NumberField
          label="Achat minimum (en colis)"
          decimals={0}
          placeholder="Vide = pas de minimum"
          {...field('minPurchaseQty')}
        />
      )}
      {crates.length > 0 && (
        <PickedField
          label="Casier d'achat"
          placeholder="Aucun"
          mayBeEmpty
          options={crates.map(({ id, designation }) => ({ value: id, label: designation || id }))}
          {...field('purchaseCrateId')}
        />
      )}
    </FormSheet>
  );
}
