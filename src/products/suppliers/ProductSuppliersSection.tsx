import { useState } from 'react';
import { useOneAction } from '../../journal/useOneAction';
import { IconButton, SmallButton } from '../../kit/Button';
import { RecordRow } from '../../kit/lists/RecordRow';
import { Name } from '../../kit/Num';
import { isTrue } from '../../kit/reads/recordValues';
import { type Read, useRead } from '../../kit/reads/useRead';
import type { Supplier } from '../../purchasing/supplierRecord';
import { formatPrice } from '../amounts';
import { discountFact } from '../discountFact';
import { ProductFormSection, SectionRead } from '../form/ProductFormSection';
import type { ProductSupplier } from '../productRecord';
import { readList } from '../readList';
import { defaultFirst, withSavedDefault } from '../savedList';
import { ProductSupplierSheet } from './ProductSupplierSheet';
import { unlinkSupplier } from './unlinkSupplier';

interface ProductSuppliersSectionProps {
  productId: string;
  links: Read<ProductSupplier[]>;
}

/** From whom the product is bought. */
export function ProductSuppliersSection({ productId, links }: ProductSuppliersSectionProps) {
  const suppliers = useRead({ of: 'suppliers', read: () => readList<Supplier>('/suppliers') });
  const nameOf = (id: string) => suppliers.data?.find((supplier) => supplier.id === id)?.name || id;
  /** `link`: none for a new one. */
  const [edited, setEdited] = useState<{ link?: ProductSupplier }>();
  const { busyId, run, confirm } = useOneAction(links.refresh);
  const unlink = (link: ProductSupplier) =>
    run(link.id, async () => {
      const isGone = await unlinkSupplier(link, nameOf(link.supplierId), confirm);
      if (isGone) links.change((before) => before.filter(({ id }) => id !== link.id));
    });

  return (
    <ProductFormSection title="Fournisseurs" count={links.data?.length} productId={productId}>
      <SectionRead read={links}>
        {(rows) => (
          <SectionRead read={suppliers}>
            {() => (
              <>
                {rows.length === 0 && <p className="is-muted">Aucun fournisseur lié.</p>}
                <ul>
                  {rows.map((link) => (
                    <RecordRow
                      key={link.id}
                      icon="suppliers"
                      title={<Name>{nameOf(link.supplierId)}</Name>}
                      isDefault={isTrue(link.isDefault)}
                      facts={[
                        `PA ${formatPrice(link.purchasePrice)}`,
                        discountFact(link.discount),
                        link.reference && `Réf ${link.reference}`,
                      ]}
                    >
                      <IconButton icon="edit" label="Modifier" onClick={() => setEdited({ link })} />
                      <IconButton
                        icon="delete"
                        label="Supprimer"
                        busy={busyId === link.id}
                        onClick={() => unlink(link)}
                      />
                    </RecordRow>
                  ))}
                </ul>
                <SmallButton icon="add" onClick={() => setEdited({})}>
                  Ajouter un fournisseur
                </SmallButton>
              </>
            )}
          </SectionRead>
        )}
      </SectionRead>
      {edited && (
        <ProductSupplierSheet
          productId={productId}
          ps={edited.link}
          suppliers={suppliers.data ?? []}
          existingItems={links.data ?? []}
          onSaved={(saved) => {
            links.change((before) => defaultFirst(withSavedDefault(before, saved, 'isDefault'), 'isDefault'));
            // What was not changed here was not written: a buyer may have set another price.
            void links.refresh();
          }}
          onDoubt={links.refresh}
          onClose={() => setEdited(undefined)}
        />
      )}
    </ProductFormSection>
  );
}
