import { useState } from 'react';
import { useRecordForm } from '../../journal/useRecordForm';
import { Field } from '../../kit/fields/Field';
import { NumberField } from '../../kit/fields/NumberField';
import { ToggleField } from '../../kit/fields/ToggleField';
import { editTitle, FormSheet } from '../../kit/sheets/FormSheet';
import type { ProductPackaging } from '../productRecord';
import { checkPackaging, packagingEntries } from './packagingRules';
import { estPlusVendu } from './salePackageStates';
import { type PackagingEntry, savePackaging } from './savePackaging';

interface SalePackagingSheetProps {
  productId: string;
  /** None for a new one. */
  packaging: ProductPackaging | undefined;
  existingItems: readonly ProductPackaging[];
  onSaved: (packaging: ProductPackaging) => void;
  onClose: () => void;
  onDoubt: () => void;
}

/** Creates a package of a product, or corrects one. */
export function SalePackagingSheet({ productId, packaging, existingItems, ...sheet }: SalePackagingSheetProps) {
  const [entry] = useState<PackagingEntry>({});
  const form = useRecordForm({
    ...sheet,
    opening: packagingEntries(packaging),
    check: checkPackaging,
    save: (entries, goOn) => savePackaging(entries, { productId, packaging, entry, packagings: existingItems }, goOn),
    timeoutText: 'Délai dépassé',
    failure: 'Erreur',
  });
  const { field } = form;
  const { isDefault } = form.entries;
  const isOff = estPlusVendu(packaging);

  return (
    <FormSheet
      title={packaging ? editTitle(packaging.label) : 'Nouveau conditionnement'}
      initialHeightPct={70}
      form={form}
      action={packaging ? 'Enregistrer' : 'Ajouter'}
    >
      <Field
        label="Libellé"
        required
        placeholder="ex : Carton, Pack 6, Demi-pack"
        autoFocus={!packaging}
        {...field('label')}
      />
      <div className="field-pair">
        <NumberField label="Unités / colis" required decimals={0} placeholder="6" {...field('unitsPerPackage')} />
        <NumberField label="Prix vente" required grouped placeholder="0" {...field('salePrice')} />
      </div>
      <NumberField label="Remise (%)" placeholder="0" {...field('discount')} />
      <ToggleField
        icon={isDefault ? 'default' : 'not-default'}
        label="Par défaut (vente)"
        text={isOff ? MSG_RESUME_FIRST : isDefault ? 'Oui' : 'Non'}
        disabled={isOff}
        {...field('isDefault')}
      />
    </FormSheet>
  );
}

const MSG_RESUME_FIRST = 'Remettez-le en vente pour en faire le conditionnement par défaut.';
