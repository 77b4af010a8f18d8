import { useState } from 'react';
import { SmallButton } from '../../kit/Button';
import { Note } from '../../kit/Note';
import { readHealth } from '../../kit/reads/reads';
import { type Read, useRead } from '../../kit/reads/useRead';
import { ProductFormSection, SectionRead } from '../form/ProductFormSection';
import type { ProductPackaging } from '../productRecord';
import { withSavedDefault } from '../savedList';
import { DefaultPackagingChoiceSheet } from './DefaultPackagingChoiceSheet';
import { sortPackagings } from './packagingRules';
import { MSG_NO_LONGER_OFFERED, msgUnused } from './packagingState';
import { SalePackagingRow } from './SalePackagingRow';
import { SalePackagingSheet } from './SalePackagingSheet';
import { colisEnVenteSauf, serveurSansPlusVendu } from './salePackageStates';
import { type ReplacementQuestion, usePackagingActions } from './usePackagingActions';

interface SalePackagingsSectionProps {
  productId: string;
  packagings: Read<ProductPackaging[]>;
}

/** The packages that a product is sold in, beside the single unit. */
export function SalePackagingsSection({ productId, packagings }: SalePackagingsSectionProps) {
  const { data: health } = useRead({ of: 'health', read: readHealth });
  const isOldServer = serveurSansPlusVendu(health);
  const actions = usePackagingActions(packagings, isOldServer);
  /** `packaging`: none for a new one. */
  const [edited, setEdited] = useState<{ packaging?: ProductPackaging }>();
  const rows = sortPackagings(packagings.data ?? []);

  return (
    <ProductFormSection title="Conditionnements" count={packagings.data?.length} productId={productId}>
      <SectionRead read={packagings}>
        {() => (
          <>
            {isOldServer && rows.length > 0 && <Note tone="warning" text={MSG_OLD_SERVER} />}
            {rows.length === 0 && <p className="is-muted">Aucun conditionnement.</p>}
            <ul>
              {rows.map((packaging) => (
                <SalePackagingRow
                  key={packaging.id}
                  packaging={packaging}
                  phase={actions.busy?.id === packaging.id ? actions.busy.phase : undefined}
                  disabled={actions.busy !== undefined}
                  cannotSwitchSale={isOldServer ? MSG_OLD_SERVER : undefined}
                  onEdit={() => setEdited({ packaging })}
                  onSwitchSale={() => actions.switchSale(packaging)}
                  onRemove={() => actions.remove(packaging)}
                />
              ))}
            </ul>
            <SmallButton icon="add" onClick={() => setEdited({})}>
              Ajouter un conditionnement
            </SmallButton>
          </>
        )}
      </SectionRead>
      {edited && (
        <SalePackagingSheet
          productId={productId}
          packaging={edited.packaging}
          existingItems={rows}
          onSaved={(saved) => packagings.change((before) => withSavedDefault(before, saved, 'isDefaultSale'))}
          onDoubt={packagings.refresh}
          onClose={() => setEdited(undefined)}
        />
      )}
      {actions.question && <ReplacementSheet {...actions.question} packagings={rows} />}
    </ProductFormSection>
  );
}

const MSG_OLD_SERVER = 'Cette option demande la version 2.0.49 sur l’ordinateur serveur.';

function ReplacementSheet({
  packaging: { id, label },
  action,
  answer,
  packagings,
}: ReplacementQuestion & { packagings: readonly ProductPackaging[] }) {
  const isArchive = action === 'archive';
  return (
    <DefaultPackagingChoiceSheet
      titre={isArchive ? `Supprimer « ${label} »` : `Ne plus vendre « ${label} » ?`}
      message={isArchive ? msgUnused(label) : MSG_NO_LONGER_OFFERED}
      remplacants={colisEnVenteSauf(packagings, id)}
      confirmLabel={isArchive ? 'Supprimer' : 'Ne plus vendre'}
      danger={isArchive}
      onAnnuler={() => answer()}
      onConfirmer={(newDefaultId) => answer({ newDefaultId })}
    />
  );
}
