import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Button } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { LineForm } from '../kit/entry/LineForm';
import { FoldButton } from '../kit/FoldButton';
import { QuantityStepper } from '../kit/fields/QuantityStepper';
import { estNombreColisValide } from '../kit/fields/quantity';
import { formatAriary, formatNombre } from '../kit/formats';
import { Icon } from '../kit/icons';
import { Note } from '../kit/Note';
import { Name, Num } from '../kit/Num';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { SheetButtons } from '../kit/sheets/SheetButtons';
import { TotalLine } from '../kit/TotalLine';
import { nomEntrepot } from '../kit/warehouses';
import { platform, type Stop } from '../link/platform';
import { PackageChips } from '../products/article-search/PackageChips';
import type { Product, ProductPackaging } from '../products/productRecord';
import { type ProductStock, stockTone } from '../products/stockEntrepot';
import { AvisColis } from './AvisColis';
import {
  colisParDefaut,
  colisSelectionnables,
  MSG_CONDITIONNEMENT_INDISPONIBLE,
  msgColisIllisibles,
  packageChoice,
  trouverColis,
  unitesEffectives,
} from './colisDeVente';
import type { ColisState } from './orderCatalogue';
import { type PrixResolu, prixRemise } from './prices';

export interface AjoutArticleSheetProps {
  onClose: () => void;
  product: Product;
  packagings: readonly ProductPackaging[];
  resolvePrice: (product: Product, packagingId?: string) => PrixResolu;
  stockInfo: Pick<ProductStock, 'current' | 'warehouse'>;
  /** What the active warehouse has left after the cart. */
  forecast: number;
  stockBreakdown: ProductStock['others'];
  /** Null is the single unit. */
  onAdd: (quantity: number, packaging: ProductPackaging | null) => void;
  colisEtat: ColisState['etat'];
  colisErreur: string | null;
  onReessayerColis: () => void;
}

/** A second tap within this time is the same one. */
const ADD_GUARD_MS = 300;

const SOURCES: Record<PrixResolu['source'], ReactNode> = {
  category: <Chip tone="info">Catégorie client</Chip>,
  packaging: <Chip tone="warning">Tarif colis</Chip>,
  product: <Chip>Tarif produit</Chip>,
};

/** Puts one article into the cart: in what package, and how many. */
export function AjoutArticleSheet({
  onClose,
  product,
  packagings,
  resolvePrice,
  stockInfo,
  forecast,
  stockBreakdown,
  onAdd,
  colisEtat,
  colisErreur,
  onReessayerColis,
}: AjoutArticleSheetProps) {
  const [quantity, setQuantity] = useState<number | ''>(1);
  const { packaging, isLost, choose, touch } = usePackageChoice(packagings);
  const [isAdding, setIsAdding] = useState(false);
  const endAdding = useRef<Stop>(undefined);
  useEffect(() => () => endAdding.current?.(), []);

  const isReadable = colisEtat === 'ok';
  const isValid = estNombreColisValide(quantity);
  const counted = isValid ? quantity : 0;
  const units = unitesEffectives(counted, packaging);
  const { unitPrice, discount, basePrice, source } = resolvePrice(product, packaging?.id);
  const price = prixRemise(unitPrice, discount);
  const remaining = forecast - units;
  const offered = colisSelectionnables(packagings, packaging?.id);
  const canAdd = isValid && isReadable && !isLost;

  const add = () => {
    if (!canAdd || isAdding) return;
    setIsAdding(true);
    endAdding.current = platform.after(ADD_GUARD_MS, () => setIsAdding(false));
    onAdd(quantity, packaging);
  };

  return (
    <BottomSheet
      onClose={onClose}
      title={<Name>{product.name || '—'}</Name>}
      initialHeightPct={82}
      footer={
        <>
          <QuantityStepper
            label="Quantité"
            value={quantity}
            lowest={1}
            onEnter={add}
            large
            units={packaging ? units : undefined}
            onChange={(changed) => {
              setQuantity(changed);
              if (isReadable) touch();
            }}
          />
          <TotalLine label="Total ligne">
            <Num>{formatAriary(price * counted)}</Num>
          </TotalLine>
          <SheetButtons busy={isAdding} onCancel={onClose}>
            <Button look="main" icon="add" busy={isAdding} disabled={!canAdd} onClick={add}>
              {isAdding ? 'Ajout…' : 'Ajouter'}
            </Button>
          </SheetButtons>
        </>
      }
    >
      <LineForm onEnter={add}>
        {colisEtat === 'lecture' && (
          <p className="entry-waiting">
            <Icon name="waiting" size={16} />
            <span>Lecture des colis de vente…</span>
          </p>
        )}
        {colisEtat === 'erreur' && (
          <AvisColis message={msgColisIllisibles(colisErreur || 'erreur de lecture')} onReessayer={onReessayerColis} />
        )}
        {isReadable && (offered.length > 0 || isLost) && (
          <section>
            <h3 className="field__label">Conditionnement</h3>
            {isLost && <Note tone="error" className="order-section__note" text={MSG_CONDITIONNEMENT_INDISPONIBLE} />}
            <PackageChips
              packages={offered.map((offer) => {
                const resolved = resolvePrice(product, offer.id);
                return { ...packageChoice(offer), price: prixRemise(resolved.unitPrice, resolved.discount) };
              })}
              selected={isLost ? undefined : (packaging?.id ?? null)}
              onChoose={(id) => choose(trouverColis(offered, id))}
            />
          </section>
        )}
        <dl className="facts subject">
          <div>
            <dt>Prix unitaire</dt>
            <dd>
              {discount > 0 && (
                <s className="is-muted">
                  <Num>{formatAriary(basePrice)}</Num>
                </s>
              )}{' '}
              <Num>{formatAriary(price)}</Num>
            </dd>
          </div>
          <div>
            <dt>Source</dt>
            <dd>{SOURCES[source]}</dd>
          </div>
          {discount > 0 && (
            <div>
              <dt>Remise client</dt>
              <dd className="is-success">{`−${discount}% appliqué`}</dd>
            </div>
          )}
        </dl>
        <div className="entry-stock">
          <Stock label="Stock global" quantity={stockInfo.current} />
          <Stock label="Entrepôt" quantity={stockInfo.warehouse} tone={stockTone(stockInfo.warehouse)} />
          <Stock label="Après ligne" quantity={remaining} tone={remaining === 0 ? 'warning' : stockTone(remaining)} />
        </div>
        {remaining < 0 && (
          <Note
            tone="warning"
            role="alert"
            text="Quantité demandée supérieure au stock entrepôt — la commande pourra être prise mais le BL nécessitera un réapprovisionnement."
          />
        )}
        {stockBreakdown.length > 0 && <OtherWarehouses stocks={stockBreakdown} />}
      </LineForm>
    </BottomSheet>
  );
}

/**
 * The chosen package. Until the user has touched anything it follows the packages as they are read again; after that, one
 * that was deleted meanwhile has to be replaced by him.
 */
function usePackageChoice(packagings: readonly ProductPackaging[]) {
  const [choice, setChoice] = useState(() => ({
    packaging: colisParDefaut(packagings),
    isTouched: false,
    isLost: false,
    from: packagings,
  }));
  if (choice.from !== packagings) {
    const { packaging, isTouched, isLost } = choice;
    const current = isTouched ? trouverColis(packagings, packaging?.id) : colisParDefaut(packagings);
    setChoice({
      packaging: current,
      isTouched,
      from: packagings,
      isLost: isLost || (isTouched && packaging !== null && !current),
    });
  }
  return {
    packaging: choice.packaging,
    isLost: choice.isLost,
    touch: () => setChoice((before) => (before.isTouched ? before : { ...before, isTouched: true })),
    choose: (packaging: ProductPackaging | null) =>
      setChoice((before) => ({ ...before, packaging, isTouched: true, isLost: false })),
  };
}

interface StockProps {
  label: string;
  quantity: number;
  tone?: string;
}

const Stock = ({ label, quantity, tone }: StockProps) => (
  <div>
    <span className="caps">{label}</span>
    <b className={tone && `is-${tone}`}>
      <Num>{formatNombre(quantity, 2)}</Num>
    </b>
  </div>
);

const SHOWN_WAREHOUSES = 5;

function OtherWarehouses({ stocks }: { stocks: ProductStock['others'] }) {
  const [isOpen, setIsOpen] = useState(false);
  const more = stocks.length - SHOWN_WAREHOUSES;
  return (
    <div>
      <FoldButton isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} className="order-fold">
        <Icon name="warehouse" size={16} />
        <span className="order-fold__text">{`Stock autres entrepôts (${stocks.length})`}</span>
        <Icon name={isOpen ? 'fold' : 'unfold'} size={16} />
      </FoldButton>
      {isOpen && (
        <dl className="facts order-fold__detail">
          {stocks.slice(0, SHOWN_WAREHOUSES).map(({ whId, qty }) => (
            <div key={whId}>
              <dt>
                <Name>{nomEntrepot(whId)}</Name>
              </dt>
              <dd className={`is-${stockTone(qty)}`}>
                <Num>{formatNombre(qty, 2)}</Num>
              </dd>
            </div>
          ))}
          {more > 0 && <p className="field__help">{`+ ${more} autres entrepôts`}</p>}
        </dl>
      )}
    </div>
  );
}
