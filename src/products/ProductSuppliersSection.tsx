import { useState } from 'react';
import { timeNow } from '../journal/saveRecord';
import { IconButton, SmallButton } from '../kit/Button';
import { confirmerSuppression } from '../kit/controleSuppression';
import { Name } from '../kit/Num';
import { RecordRow } from '../kit/RecordRow';
import { recordPath } from '../kit/reads/reads';
import { isTrue } from '../kit/reads/recordValues';
import { type Read, useRead } from '../kit/reads/useRead';
import type { Confirm } from '../kit/sheets/ConfirmProvider';
import { useOneAction } from '../kit/useOneAction';
import { apiRequest } from '../link/apiRequest';
import type { Supplier } from '../purchasing/supplierRecord';
import { formatPrice } from './amounts';
import { discountFact } from './discountFact';
import { ProductFormSection, SectionRead } from './ProductFormSection';
import { ProductSupplierSheet } from './ProductSupplierSheet';
import type { ProductSupplier } from './productRecord';
import { controlerLienFournisseurProduit } from './productReferences';
import { readList } from './readList';
import { defaultFirst, withSavedDefault } from './savedList';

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
      if (!(await isUnlinkWanted(link, nameOf(link.supplierId), confirm))) return;
      const path = recordPath('product_suppliers', link.id);
      await apiRequest(path, { method: 'PATCH', body: { deletedAt: timeNow() } });
      links.change((before) => before.filter(({ id }) => id !== link.id));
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
          onSaved={(saved) =>
            links.change((before) => defaultFirst(withSavedDefault(before, saved, 'isDefault'), 'isDefault'))
          }
          onDoubt={links.refresh}
          onClose={() => setEdited(undefined)}
        />
      )}
    </ProductFormSection>
  );
}

/** First whether it is possible, then whether it is meant. */
async function isUnlinkWanted(
  { supplierId, productId }: ProductSupplier,
  supplier: string,
  confirm: Confirm,
): Promise<boolean> {
  const isPossible = await confirmerSuppression({
    controler: () => controlerLienFournisseurProduit(supplierId, productId),
    confirmer: confirm,
    texteLiens: () => 'Ce fournisseur est lié à des bons de commande pour ce produit.',
  });
  return (
    isPossible &&
    confirm({
      title: 'Supprimer ce fournisseur ?',
      message: `${supplier} sera dissocié de ce produit.`,
      confirmLabel: 'Supprimer',
      danger: true,
    })
  );
}
