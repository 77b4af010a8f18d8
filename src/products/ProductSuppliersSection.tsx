import { useRef, useState } from 'react';
import { IconButton, SmallButton } from '../kit/Button';
import { type Confirm, useConfirm } from '../kit/ConfirmProvider';
import { confirmerSuppression } from '../kit/controleSuppression';
import { recordPath } from '../kit/reads';
import { isTrue } from '../kit/recordValues';
import { type Read, useRead } from '../kit/useRead';
import { apiRequest } from '../link/apiRequest';
import { type ErreurApi, messageOf } from '../link/errors';
import { formatPrice } from './amounts';
import { ProductFormSection, SectionRead } from './ProductFormSection';
import { ProductSupplierSheet } from './ProductSupplierSheet';
import type { ProductSupplier, Supplier } from './productRecord';
import { controlerLienFournisseurProduit } from './productReferences';
import { discountFact, RecordRow } from './RecordRow';
import { readList } from './readList';
import { defaultFirst, withSavedDefault } from './savedList';
import { timeNow } from './saveRecord';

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
  const unlinking = useUnlinking(links);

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
                      name={nameOf(link.supplierId)}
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
                        busy={unlinking.id === link.id}
                        onClick={() => unlinking.unlink(link, nameOf(link.supplierId))}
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

/** Ends the link between the product and one supplier at a time. `id`: of the link that is ending. */
function useUnlinking(links: Read<ProductSupplier[]>) {
  const confirm = useConfirm();
  const isRunning = useRef(false);
  const [id, setId] = useState<string>();

  const unlink = async (link: ProductSupplier, supplier: string) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setId(link.id);
    try {
      if (await isUnlinkWanted(link, supplier, confirm)) {
        const path = recordPath('product_suppliers', link.id);
        await apiRequest(path, { method: 'PATCH', body: { deletedAt: timeNow() } });
        links.change((rows) => rows.filter((row) => row.id !== link.id));
      }
    } catch (error) {
      if ((error as ErreurApi).peutEtreEnregistre) void links.refresh();
      const message = messageOf(error) || 'Suppression impossible';
      await confirm({ title: 'Erreur', message, confirmLabel: 'OK', hideCancel: true });
    } finally {
      isRunning.current = false;
      setId(undefined);
    }
  };
  return { id, unlink };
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
