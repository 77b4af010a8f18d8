import { useState } from 'react';
import { Field } from '../kit/Field';
import { FormSheet } from '../kit/FormSheet';
import { NumberField } from '../kit/NumberField';
import { PickedField } from '../kit/PickedField';
import type { Crate, SupplierPackaging } from './productRecord';
import {
  checkSupplierPackaging,
  editedPackaging,
  isStoredPackaging,
  type SupplierPackagingEntries,
  supplierPackagingEntries,
} from './supplierLink';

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
export function SupplierPackagingSheet({ pkg, crates, sansEtoile = false, ...sheet }: SupplierPackagingSheetProps) {
  const [entries, setEntries] = useState(() => supplierPackagingEntries(pkg));
  const change = (changes: Partial<SupplierPackagingEntries>) => setEntries({ ...entries, ...changes });
  const [alert, setAlert] = useState<string>();

  const save = () => {
    const refusal = checkSupplierPackaging(entries);
    if (refusal) return setAlert(refusal);
    sheet.onSave(editedPackaging(entries, pkg));
    sheet.onClose();
  };
  const number = (name: 'unitsPerPackage' | 'purchasePrice' | 'discount' | 'minPurchaseQty') => ({
    value: entries[name],
    onChange: (value: number | '') => change({ [name]: value }),
    onEnter: save,
  });
  const isStored = pkg !== undefined && isStoredPackaging(pkg);

  return (
    <FormSheet
      title={isStored ? 'Modifier conditionnement' : 'Nouveau conditionnement'}
      initialHeightPct={75}
      guard={{ busy: false, alert, close: sheet.onClose }}
      action={isStored ? 'Enregistrer' : 'Ajouter'}
      onSave={save}
    >
      <Field
        label="Libellé"
        required
        placeholder="ex : Carton 24, Pack 12"
        autoFocus
        value={entries.label}
        onChange={(label) => change({ label })}
        onEnter={save}
      />
      <div className="field-pair">
        <NumberField label="Unités / colis" required decimals={0} placeholder="6" {...number('unitsPerPackage')} />
        <NumberField label="Prix d'achat" required placeholder="0" {...number('purchasePrice')} />
      </div>
      <NumberField label="Remise (%)" placeholder="0" {...number('discount')} />
      {!sansEtoile && (
        <NumberField
          label="Achat minimum (en colis)"
          decimals={0}
          placeholder="Vide = pas de minimum"
          {...number('minPurchaseQty')}
        />
      )}
      {crates.length > 0 && (
        <PickedField
          label="Casier d'achat"
          placeholder="Aucun"
          mayBeEmpty
          options={crates.map(({ id, designation }) => ({ value: id, label: designation || id }))}
          value={entries.purchaseCrateId}
          onChange={(purchaseCrateId) => change({ purchaseCrateId })}
        />
      )}
    </FormSheet>
  );
}
