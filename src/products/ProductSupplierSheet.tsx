import { useState } from 'react';
import { useSheetSave } from '../journal/useSheetSave';
import { Field } from '../kit/Field';
import { FormSheet } from '../kit/FormSheet';
import { NumberField } from '../kit/NumberField';
import { PickedField } from '../kit/PickedField';
import { readHealth } from '../kit/reads';
import { ToggleField } from '../kit/ToggleField';
import { useRead } from '../kit/useRead';
import { serveurSansColisDefaut } from './colisAchatParDefaut';
import { SectionRead } from './ProductFormSection';
import { PurchasePackagings } from './PurchasePackagings';
import type { Crate, ProductSupplier, Supplier, SupplierPackaging } from './productRecord';
import { readList } from './readList';
import { type LinkSends, saveSupplierLink } from './saveSupplierLink';
import { checkLink, type LinkEntries, linkEntries } from './supplierLink';

interface ProductSupplierSheetProps {
  productId: string;
  /** None for a new link. */
  ps: ProductSupplier | undefined;
  suppliers: readonly Supplier[];
  /** All links of the product. */
  existingItems: readonly ProductSupplier[];
  onSaved: (link: ProductSupplier) => void;
  onClose: () => void;
  onDoubt: () => void;
}

interface Draft {
  entries?: LinkEntries;
  packagings?: SupplierPackaging[];
}

/** From whom a product is bought, at which price, and in which packages. */
export function ProductSupplierSheet({ productId, ps, suppliers, existingItems, ...sheet }: ProductSupplierSheetProps) {
  const { data: health } = useRead({ of: 'health', read: readHealth });
  const { data: crates = [] } = useRead({ of: 'crates', read: () => readList<Crate>('/crates') });
  const stored = useRead({ of: ps?.id ?? '', known: ps ? undefined : [], read: () => readPackagings(ps?.id) });
  const sansEtoile = serveurSansColisDefaut(health);

  const [typed, setTyped] = useState<Draft>({});
  const entries = typed.entries ?? linkEntries(ps);
  // Without the stored ones, none is written.
  const packagings = typed.packagings ?? stored.data ?? [];
  const change = (changes: Partial<LinkEntries>) => setTyped({ ...typed, entries: { ...entries, ...changes } });
  const [sends] = useState<LinkSends>({ link: {}, packagings: new Map() });
  const guard = useSheetSave({ typed, ...sheet, timeoutText: 'Délai dépassé', failure: 'Erreur' });

  const save = () => {
    const refusal = checkLink(entries, packagings);
    if (refusal) return guard.showAlert(refusal);
    const listed = new Set(packagings.map(({ id }) => id));
    const removedIds = (stored.data ?? []).flatMap(({ id }) => (listed.has(id) ? [] : id));
    const link = { productId, link: ps, entries, links: existingItems };
    guard.save(async (goOn) =>
      sheet.onSaved(await saveSupplierLink({ ...link, packagings, removedIds, storesStars: !sansEtoile, sends }, goOn)),
    );
  };
  const number = (name: 'purchasePrice' | 'discount') => ({
    value: entries[name],
    onChange: (value: number | '') => change({ [name]: value }),
    onEnter: save,
  });

  return (
    <FormSheet
      title={ps ? 'Modifier fournisseur' : 'Lier un fournisseur'}
      initialHeightPct={70}
      guard={guard}
      action={ps ? 'Enregistrer' : 'Ajouter'}
      onSave={save}
    >
      <PickedField
        label="Fournisseur"
        required
        leadingIcon="suppliers"
        placeholder="Choisir"
        options={suppliers.map(({ id, name }) => ({ value: id, label: name }))}
        value={entries.supplierId}
        onChange={(supplierId) => change({ supplierId })}
      />
      <div className="field-pair">
        <NumberField label="Prix d'achat" required placeholder="0" {...number('purchasePrice')} />
        <NumberField label="Remise (%)" placeholder="0" {...number('discount')} />
      </div>
      <Field
        label="Référence fournisseur"
        kind="code"
        placeholder="ex : SKU-12345"
        value={entries.reference}
        onChange={(reference) => change({ reference })}
        onEnter={save}
      />
      <ToggleField
        icon={entries.isDefault ? 'default' : 'not-default'}
        label="Fournisseur par défaut"
        text={entries.isDefault ? 'Oui' : 'Non'}
        value={entries.isDefault}
        onChange={(isDefault) => change({ isDefault })}
      />
      <SectionRead read={stored}>
        {() => (
          <PurchasePackagings
            packagings={packagings}
            crates={crates}
            sansEtoile={sansEtoile}
            onChange={(changed) => setTyped({ ...typed, packagings: changed })}
          />
        )}
      </SectionRead>
    </FormSheet>
  );
}

const readPackagings = async (linkId: string | undefined): Promise<SupplierPackaging[]> =>
  (await readList<SupplierPackaging>('/supplier_packagings')).filter(
    ({ productSupplierId }) => productSupplierId === linkId,
  );
