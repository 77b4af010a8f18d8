import { useState } from 'react';
import { LineFooter } from '../../kit/entry/LineFooter';
import { LineForm } from '../../kit/entry/LineForm';
import { QuantityStepper } from '../../kit/fields/QuantityStepper';
import { formatAriary } from '../../kit/formats';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { PackageChips } from '../../products/article-search/PackageChips';
import type { ProductPackaging } from '../../products/productRecord';
import { colisSelectionnables, packageChoice, trouverColis } from '../colisDeVente';
import { BadgeTarifLigne, ChoixTarifLigne } from './ChoixTarifLigne';
import { type LineEditInput, lineEdit } from './lineEdit';
import { type ChosenTariff, tarifDeLigne } from './lineTariffs';

export interface ModifierLigneSheetProps
  extends Pick<
    LineEditInput,
    'line' | 'packagings' | 'colisLisibles' | 'prixPour' | 'peutTarifLigne' | 'etatTarifs' | 'choixTarifs'
  > {
  onClose: () => void;
  /** An absent package or tariff is unchanged; null is the single unit. */
  onSave: (quantity: number, packaging: ProductPackaging | null | undefined, tariff: ChosenTariff | undefined) => void;
  onRemove: () => void;
  /** The user came to change the quantity. */
  focusQuantite: boolean;
  onReessayerTarifs: () => void;
  /** The prices are being read again. */
  prixEnRelecture: boolean;
}

/** Changes one line of the cart: its quantity, its package, and for some users its tariff. */
export function ModifierLigneSheet({
  onClose,
  onSave,
  onRemove,
  focusQuantite,
  onReessayerTarifs,
  prixEnRelecture,
  ...input
}: ModifierLigneSheetProps) {
  const { line, packagings, colisLisibles, peutTarifLigne, etatTarifs } = input;
  const [quantity, setQuantity] = useState<number | ''>(line.quantity);
  const [chosen, setChosen] = useState<ProductPackaging | null>();
  const [chosenKey, setChosenKey] = useState<string>();
  const edit = lineEdit({ ...input, quantity, chosen, chosenKey });
  const { isBlocked, result, isRepacked, priceBefore, units } = edit;

  const offered = colisSelectionnables(packagings, line.packagingId, chosen?.id);
  const hasLostPackage = Boolean(line.packagingId) && !trouverColis(packagings, line.packagingId);
  const ownTariff = tarifDeLigne(line);
  const confirm = () => {
    if (result) onSave(result.quantity, result.packaging, result.tariff);
  };
  const price = (amount: number) => <Num>{isBlocked ? '—' : formatAriary(amount)}</Num>;

  return (
    <BottomSheet
      onClose={onClose}
      title={line.product ? <Name>{line.product.name || '—'}</Name> : 'Modifier la quantité'}
      initialHeightPct={80}
      footer={
        <LineFooter
          total={price(edit.total)}
          canConfirm={Boolean(result)}
          onRemove={onRemove}
          onCancel={onClose}
          onConfirm={confirm}
        />
      }
    >
      <LineForm onEnter={confirm}>
        <div className="subject">
          <dl className="facts">
            <div>
              <dt>Prix unitaire</dt>
              <dd>{price(edit.unitPrice)}</dd>
            </div>
            {line.packagingLabel && !isRepacked && (
              <div>
                <dt>Conditionnement</dt>
                <dd>
                  <Name>{`${line.packagingLabel} (×${line.unitsPerPackage})`}</Name>
                </dd>
              </div>
            )}
            {ownTariff && (
              <div>
                <dt>Tarif</dt>
                <dd>
                  <BadgeTarifLigne name={line.linePricingCategoryName} />
                </dd>
              </div>
            )}
          </dl>
          {priceBefore !== undefined && <p className="field__help">{`actuellement ${formatAriary(priceBefore)}`}</p>}
          {!peutTarifLigne && (
            <p className="field__help">
              Le prix de cette ligne est celui du tarif du client (lecture seule). Pour un autre prix, utilisez le tarif
              de ligne.
            </p>
          )}
        </div>
        {colisLisibles && (offered.length > 0 || hasLostPackage) && (
          <section>
            <h3 className="field__label">Conditionnement</h3>
            <PackageChips
              packages={offered.map(packageChoice)}
              selected={edit.packagingId ?? null}
              onChoose={(id) => setChosen(trouverColis(offered, id))}
            />
          </section>
        )}
        {!colisLisibles && line.packagingLabel && (
          <p className="field__help">
            Liste des colis de vente non lue : seule la quantité peut être changée pour l'instant.
          </p>
        )}
        <QuantityStepper
          label="Quantité"
          value={quantity}
          onChange={setQuantity}
          lowest={1}
          large
          units={units}
          autoFocus={focusQuantite}
        />
        {edit.showsTariffs && (
          <ChoixTarifLigne
            etat={etatTarifs}
            choix={edit.tariffs}
            cle={edit.key}
            onChoisir={setChosenKey}
            onReessayer={onReessayerTarifs}
            enRelecture={prixEnRelecture}
            quantite={Number(quantity)}
            colisIndisponible={edit.colisIndisponible}
            ligneMarquee={ownTariff !== null}
          />
        )}
      </LineForm>
    </BottomSheet>
  );
}
