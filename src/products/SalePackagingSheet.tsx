import { useState } from 'react';
import { useSheetSave } from '../journal/useSheetSave';
import { Field } from '../kit/Field';
import { editTitle, FormSheet } from '../kit/FormSheet';
import { NumberField } from '../kit/NumberField';
import { ToggleField } from '../kit/ToggleField';
import { checkPackaging, type PackagingEntries, packagingEntries } from './packagingRules';
import type { ProductPackaging } from './productRecord';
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
  const [typed, setTyped] = useState<PackagingEntries>();
  const entries = typed ?? packagingEntries(packaging);
  const change = (changes: Partial<PackagingEntries>) => setTyped({ ...entries, ...changes });
  const [entry] = useState<PackagingEntry>({});
  const guard = useSheetSave({ typed, ...sheet, timeoutText: 'Délai dépassé', failure: 'Erreur' });

  const save = () => {
    const refusal = checkPackaging(entries);
    if (refusal) return guard.showAlert(refusal);
    guard.save(async (goOn) =>
      sheet.onSaved(await savePackaging(entries, { productId, packaging, entry, packagings: existingItems }, goOn)),
    );
  };
  const number = (name: 'unitsPerPackage' | 'salePrice' | 'discount') => ({
    value: entries[name],
    onChange: (value: number | '') => change({ [name]: value }),
    onEnter: save,
  });
  const isOff = estPlusVendu(packaging);

  return (
    <FormSheet
      title={packaging ? editTitle(packaging.label) : 'Nouveau conditionnement'}
      initialHeightPct={70}
      guard={guard}
      action={packaging ? 'Enregistrer' : 'Ajouter'}
      onSave={save}
    >
      <Field
        label="Libellé"
        required
        placeholder="ex : Carton, Pack 6, Demi-pack"
        autoFocus={!packaging}
        value={entries.label}
        onChange={(label) => change({ label })}
        onEnter={save}
      />
      <div className="field-pair">
        <NumberField label="Unités / colis" required decimals={0} placeholder="6" {...number('unitsPerPackage')} />
        <NumberField label="Prix vente" required placeholder="0" {...number('salePrice')} />
      </div>
      <NumberField label="Remise (%)" placeholder="0" {...number('discount')} />
      <ToggleField
        icon={entries.isDefault ? 'default' : 'not-default'}
        label="Par défaut (vente)"
        text={isOff ? MSG_RESUME_FIRST : entries.isDefault ? 'Oui' : 'Non'}
        value={entries.isDefault}
        onChange={(isDefault) => change({ isDefault })}
        disabled={isOff}
      />
    </FormSheet>
  );
}

const MSG_RESUME_FIRST = 'Remettez-le en vente pour en faire le conditionnement par défaut.';
