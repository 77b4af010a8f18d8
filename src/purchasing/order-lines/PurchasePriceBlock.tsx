import type { ReactNode } from 'react';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Icon } from '../../kit/icons';
import { Name, Num } from '../../kit/Num';
import { discountText, lineAmounts } from '../purchaseTotals';
import type { ArticleChoice } from './articleChoice';

interface PurchasePriceBlockProps {
  choice: ArticleChoice;
  /** The user may change prices. */
  canEdit: boolean;
  /** The change of the price. */
  children?: ReactNode;
}

/** What one package or unit costs, and why. */
export function PurchasePriceBlock({ choice, canEdit, children }: PurchasePriceBlockProps) {
  const { price, colis, vat, notes } = choice;
  const { unitPrice, discount, vatRate } = price;
  return (
    <section className="purchase-price">
      <h3 className="field__label">Prix d'achat</h3>
      <p className="purchase-price__amount">
        <b>
          <Num>{formatAriary(unitPrice)}</Num>
        </b>{' '}
        <span className="is-soft">
          {colis ? (
            <>
              <span>par colis</span> <Name>{colis.label}</Name> <Num>{`×${colis.unitsPerPackage}`}</Num>
            </>
          ) : (
            'par unité'
          )}
        </span>
      </p>
      {discount !== 0 && (
        <p className={discount > 0 ? 'is-success' : 'is-warning'}>
          <Num>{discountText(discount)}</Num>
          {' · '}
          <span>net</span> <Num>{formatAriary(lineAmounts(unitPrice, 1, discount, 0).net)}</Num>
        </p>
      )}
      {vatRate > 0 && (
        <p className="field__help">{`TVA ${formatNombre(vatRate, 2)} % comprise dans le total de la ligne (${formatAriary(vat)}).`}</p>
      )}
      {notes.length > 0 && (
        <p className="field__help">
          {notes.map((note) => (
            <span key={note}>{note} </span>
          ))}
        </p>
      )}
      {!canEdit && (
        <p className="field__help purchase-price__lock">
          <Icon name="lock" size={16} />
          <span>
            Prix d’achat non modifiable ici : le droit « Modifier le prix d’achat à la saisie » n’est pas accordé à ce
            compte.
          </span>
        </p>
      )}
      {children}
    </section>
  );
}
