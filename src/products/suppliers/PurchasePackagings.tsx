import { useState } from 'react';
import { IconButton, SmallButton } from '../../kit/Button';
import { FormSection } from '../../kit/fields/FormSection';
import { Icon } from '../../kit/icons';
import { RecordRow } from '../../kit/lists/RecordRow';
import { Note } from '../../kit/Note';
import { Name } from '../../kit/Num';
import { formatPrice } from '../amounts';
import { achatMinimum, colisEnDouble, estColisDefaut } from '../colisAchatParDefaut';
import { discountFact } from '../discountFact';
import type { Crate, SupplierPackaging } from '../productRecord';
import { withSaved } from '../savedList';
import { SupplierPackagingSheet } from './SupplierPackagingSheet';

interface PurchasePackagingsProps {
  packagings: readonly SupplierPackaging[];
  crates: readonly Crate[];
  /** The server computer can store neither stars nor minimums. */
  sansEtoile: boolean;
  onChange: (packagings: SupplierPackaging[]) => void;
}

/** The packages in which a supplier sells the product. They are stored with his link. */
export function PurchasePackagings({ packagings, crates, sansEtoile, onChange }: PurchasePackagingsProps) {
  /** `pkg`: none for a new one. */
  const [edited, setEdited] = useState<{ pkg?: SupplierPackaging }>();
  const doubles = new Set(colisEnDouble(packagings).flat());
  const star = (starred?: SupplierPackaging) =>
    onChange(packagings.map((packaging) => ({ ...packaging, isDefault: packaging === starred })));

  return (
    <FormSection title="Conditionnements achat" count={packagings.length || undefined}>
      {packagings.length === 0 && (
        <p className="is-muted">Aucun colisage spécifique. Le prix d'achat ci-dessus s'applique par unité.</p>
      )}
      {sansEtoile && packagings.length > 0 && <Note tone="warning" text={MSG_OLD_SERVER} />}
      <ul>
        {packagings.map((packaging) => {
          const isStarred = estColisDefaut(packaging) && !sansEtoile;
          const crate = crates.find(({ id }) => id === packaging.purchaseCrateId);
          const minimum = sansEtoile ? null : achatMinimum(packaging);
          return (
            <RecordRow
              key={packaging.id}
              start={
                <IconButton
                  icon={isStarred ? 'default' : 'not-default'}
                  className={isStarred ? 'is-brand' : 'is-muted'}
                  label={sansEtoile ? MSG_OLD_SERVER : isStarred ? MSG_DEFAULT : MSG_MAKE_DEFAULT}
                  disabled={sansEtoile}
                  onClick={() => star(isStarred ? undefined : packaging)}
                />
              }
              title={<Name>{`${packaging.label} ×${packaging.unitsPerPackage}`}</Name>}
              facts={[
                `PA ${formatPrice(packaging.purchasePrice)}`,
                discountFact(packaging.discount),
                crate && (
                  <>
                    <Icon name="crate" size={14} />
                    <Name>{crate.designation}</Name>
                  </>
                ),
              ]}
              notes={
                <>
                  {minimum !== null && <p className="record-row__note is-soft">{`Achat minimum : ${minimum} colis`}</p>}
                  {doubles.has(packaging) && (
                    <p className="record-row__note is-warning">
                      Conditionnement en double (même nom, mêmes unités) : gardez-en un seul.
                    </p>
                  )}
                </>
              }
            >
              <IconButton icon="edit" label="Modifier" onClick={() => setEdited({ pkg: packaging })} />
              <IconButton
                icon="delete"
                label="Supprimer"
                onClick={() => onChange(packagings.filter((other) => other !== packaging))}
              />
            </RecordRow>
          );
        })}
      </ul>
      {!sansEtoile && packagings.length > 0 && !packagings.some(estColisDefaut) && (
        <p className="field__help">Aucune étoile : le premier conditionnement est proposé à l’achat.</p>
      )}
      <SmallButton icon="add" onClick={() => setEdited({})}>
        Ajouter
      </SmallButton>
      {edited && (
        <SupplierPackagingSheet
          pkg={edited.pkg}
          crates={crates}
          sansEtoile={sansEtoile}
          onSave={(packaging) => onChange(withSaved(packagings, packaging))}
          onClose={() => setEdited(undefined)}
        />
      )}
    </FormSection>
  );
}

const MSG_OLD_SERVER =
  'Le poste serveur n’est pas encore en 2.0.37 : le conditionnement par défaut (★) et l’achat minimum ne peuvent pas être enregistrés. Mettez d’abord le poste serveur à jour ; le premier conditionnement reste proposé.';
const MSG_DEFAULT = 'Conditionnement proposé par défaut à l’achat';
const MSG_MAKE_DEFAULT = 'Proposer ce conditionnement par défaut à l’achat';
