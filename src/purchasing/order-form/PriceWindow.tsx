import { AmountInput } from '../../kit/fields/AmountInput';
import { formatAriary } from '../../kit/formats';
import { Name, Num } from '../../kit/Num';
import { useScreenState } from '../../kit/screenState';
import type { PriceOffer } from '../order-lines/priceOffer';
import { discountText } from '../purchaseTotals';
import type { PurchasePrice } from './changePurchasePrice';

interface PriceWindowProps {
  price: PurchasePrice;
  offer: PriceOffer;
  supplier: string;
}

/** A new price for what a line buys: recorded at the supplier, and applied to the lines of the order that buy the same. */
export function PriceWindow({ price, offer, supplier }: PriceWindowProps) {
  const { typed, sending } = useScreenState(price);
  const { rec, count, lineDiscounts } = offer;
  return (
    <div className="subject price-window">
      <dl className="facts">
        <div>
          <dt>Fournisseur</dt>
          <dd>
            <Name>{supplier}</Name>
          </dd>
        </div>
        <div>
          <dt>Colis d’achat de la ligne</dt>
          <dd>{rec.label ? <Name>{rec.label}</Name> : 'À l’unité (sans colis)'}</dd>
        </div>
        <div>
          <dt>Prix enregistré chez le fournisseur</dt>
          <dd>
            <Num>{formatAriary(rec.price)}</Num>
            {rec.discount !== 0 && (
              <>
                {' · '}
                <Num>{discountText(rec.discount)}</Num>
              </>
            )}
          </dd>
        </div>
        <div>
          <dt>Remise des lignes sur ce bon (gardée)</dt>
          <dd>
            <Num>{lineDiscounts || '—'}</Num>
          </dd>
        </div>
      </dl>
      <AmountInput
        label={rec.pkgId ? 'Nouveau prix du colis' : 'Nouveau prix d’achat'}
        value={typed}
        onChange={price.type}
        disabled={sending}
        autoFocus
        onEnter={price.save}
        help={
          <>
            <span>
              {rec.pkgId
                ? `Le nouveau prix est enregistré chez « ${supplier} » (fiche produit › Fournisseurs associés : les prochains bons le prennent) et appliqué à ${count} ligne(s) de ce colis sur ce bon. Les autres lignes ne changent pas.`
                : `Le nouveau prix est enregistré chez « ${supplier} » (fiche produit › Fournisseurs associés : les prochains bons le prennent) et appliqué à ${count} ligne(s) de cet article à l’unité sur ce bon. Les autres lignes ne changent pas.`}
            </span>
            <br />
            <span>La remise de chaque ligne du bon est gardée.</span>
          </>
        }
      />
    </div>
  );
}
