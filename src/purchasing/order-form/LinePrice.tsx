import { SmallButton } from '../../kit/Button';
import { useScreenState } from '../../kit/screenState';
import type { DocumentLine } from '../../orders/orderRecord';
import type { LineStanding } from '../order-lines/closedLines';
import { priceChangeOf } from '../order-lines/priceOffer';
import type { PurchasePrice } from './changePurchasePrice';
import { PriceWindow } from './PriceWindow';
import type { PurchaseEntry } from './purchaseEntry';

interface LinePriceProps {
  entry: PurchaseEntry;
  price: PurchasePrice;
  line: DocumentLine;
  standing: LineStanding | undefined;
  /** Another package is chosen: its price is not that of the line. */
  isRepacked: boolean;
}

/** "Modifier le PA" for a line, its window, or why there is none. For users who may change prices. */
export function LinePrice({ entry, price, line, standing, isRepacked }: LinePriceProps) {
  const { lines } = useScreenState(entry);
  const { catalog, unreadable } = useScreenState(entry.references);
  const { openFor } = useScreenState(price);
  if (unreadable.catalog) {
    return (
      <p className="field__help">
        Catalogue du fournisseur illisible : « Modifier le PA » n’est pas proposé tant qu’il n’est pas relu. Touchez «
        Recharger » sur le bon.
      </p>
    );
  }
  const change = isRepacked ? null : priceChangeOf(line, lines, catalog, standing);
  if (!change) return null;
  if ('changed' in change) {
    const { aujourdhui, ligne, retirable } = change.changed;
    return (
      <p className="field__help">
        <span>{`« Modifier le PA » n’est pas proposé pour cette ligne : le prix du colis d’aujourd’hui (×${aujourdhui}) ne s’applique pas à ses colis de ×${ligne}.`}</span>{' '}
        {retirable && <span>Pour le colis d’aujourd’hui, retirez cette ligne puis ajoutez l’article de nouveau.</span>}
      </p>
    );
  }
  if (openFor === line.id) return <PriceWindow price={price} supplier={entry.opened.supplier.name} {...change} />;
  return (
    <div className="field__under">
      <SmallButton icon="edit" onClick={() => price.open(line)}>
        Modifier le PA
      </SmallButton>
    </div>
  );
}
