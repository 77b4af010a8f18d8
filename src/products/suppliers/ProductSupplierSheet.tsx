import { useState } from 'react';
import { useRecordForm } from '../../journal/useRecordForm';
import { Field } from '../../kit/fields/Field';
import { NumberField } from '../../kit/fields/NumberField';
import { PickedField } from '../../kit/fields/PickedField';
import { ToggleField } from '../../kit/fields/ToggleField';
import { readHealth } from '../../kit/reads/reads';
import { useRead } from '../../kit/reads/useRead';
import { FormSheet } from '../../kit/sheets/FormSheet';
import type { Supplier } from '../../purchasing/supplierRecord';
import { serveurSansColisDefaut } from '../colisAchatParDefaut';
import { SectionRead } from '../form/ProductFormSection';
import type { Crate, ProductSupplier, SupplierPackaging } from '../productRecord';
import { readList } from '../readList';
import { PurchasePackagings } from './PurchasePackagings';
import { type LinkSends, saveSupplierLink } from './saveSupplierLink';
import { checkLink, linkEntries } from './supplierLink';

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

/** From whom a product is bought, at which price, and in which packages. */
export function ProductSupplierSheet({ productId, ps, suppliers, existingItems, ...sheet }: ProductSupplierSheetProps) {
  const { data: health } = useRead({ of: 'health', read: readHealth });
  const { data: crates = [] } = useRead({ of: 'crates', read: () => readList<Crate>('/crates') });
  const stored = useRead({ of: ps?.id ?? '', known: ps ? undefined : [], read: () => readPackagings(ps?.id) });
  const sansEtoile = serveurSansColisDefaut(health);

  const [sends] = useState<LinkSends>({ link: {}, packagings: new Map() });
  const form = useRecordForm({
    ...sheet,
    // Without the stored packages, none is written.
    opening: { ...linkEntries(ps), packagings: stored.data ?? [] },
    check: (entries) => checkLink(entries, entries.packagings),
    save({ packagings, ...entries }, goOn) {
      const link = { productId, link: ps, entries, links: existingItems };
      const lists = { packagings, stored: stored.data ?? [] };
      return saveSupplierLink({ ...link, ...lists, storesStars: !sansEtoile, sends }, goOn);
    },
    timeoutText: 'Délai dépassé',
    failure: 'Erreur',
  });
  const { entries, change, field } = form;

  return (
    <FormSheet
      title={ps ? 'Modifier fournisseur' : 'Lier un fournisseur'}
      initialHeightPct={70}
      form={form}
      action={ps ? 'Enregistrer' : 'Ajouter'}
    >
      <PickedField
        label="Fournisseur"
        required
        leadingIcon="suppliers"
        placeholder="Choisir"
        options={suppliers.map(({ id, name }) => ({ value: id, label: name }))}
        {...field('supplierId')}
      />
      <div className="field-pair">
        <NumberField label="Prix d'achat" required grouped placeholder="0" {...field('purchasePrice')} />
        <NumberField label="Remise (%)" placeholder="0" {...field('discount')} />
      </div>
      <Field label="Référence fournisseur" kind="code" placeholder="ex : SKU-12345" {...field('reference')} />
      <ToggleField
        icon={entries.isDefault ? 'default' : 'not-default'}
        label="Fournisseur par défaut"
        text={entries.isDefault ? 'Oui' : 'Non'}
        {...field('isDefault')}
      />
      <SectionRead read={stored}>
        {() => (
          <PurchasePackagings
            packagings={entries.packagings}
            crates={crates}
            sansEtoile={sansEtoile}
            onChange={(packagings) => change({ packagings })}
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
