import { useState } from 'react';
import { Button } from '../kit/Button';
import { formatAriary, formatNombre } from '../kit/formats';
import { Icon } from '../kit/icons';
import { Num } from '../kit/Num';
import { Figure } from './BandeEncours';
import { DetailFraisLivraison } from './DetailFraisLivraison';
import { FoldButton } from './FoldButton';
import type { OrderFigures } from './orderFigures';

export interface PiedBonProps {
  figures: OrderFigures;
  isEmpty: boolean;
  /** A save is running. */
  busy: boolean;
  canSave: boolean;
  onSave: () => void;
}

/** What the order comes to, and the button that records it. */
export function PiedBon({ figures, isEmpty, busy, canSave, onSave }: PiedBonProps) {
  return (
    <>
      {!isEmpty && <Totals {...figures} />}
      <div className="order-foot">
        <p className="order-foot__total">
          <span className="caps">Total</span>
          <b>
            <Num>{formatAriary(figures.total)}</Num>
          </b>
        </p>
        <Button look="main" busy={busy} disabled={!canSave} onClick={onSave}>
          {busy ? 'Création…' : 'Créer le BC'}
        </Button>
      </div>
    </>
  );
}

function Totals({ subtotal, vatAmount, packagingDeposit, deliveryFee, delivery, quantity, units }: OrderFigures) {
  const [isOpen, setIsOpen] = useState(false);
  const [showsFee, setShowsFee] = useState(false);
  const amounts: [string, number][] = [['Sous-total', subtotal]];
  if (vatAmount > 0) amounts.push(['TVA', vatAmount]);
  if (packagingDeposit > 0) amounts.push(['Consigne', packagingDeposit]);
  return (
    <div className="order-totals">
      <FoldButton isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} className="order-totals__strip">
        <span className="order-figures">
          {[...amounts, ...(deliveryFee > 0 ? [['Livraison', deliveryFee] as const] : [])].map(([label, amount]) => (
            <Figure key={label} label={label} value={<Num>{formatAriary(amount)}</Num>} />
          ))}
        </span>
        <Icon name={isOpen ? 'unfold' : 'fold'} size={16} />
      </FoldButton>
      {isOpen && (
        <>
          <dl className="facts">
            <div>
              <dt>Quantités</dt>
              <dd>
                <Num>{formatNombre(quantity)}</Num> {units !== null && <Num>{`(${formatNombre(units)} u.)`}</Num>}
              </dd>
            </div>
            {amounts.map(([label, amount]) => (
              <div key={label}>
                <dt>{label}</dt>
                <dd>
                  <Num>{formatAriary(amount)}</Num>
                </dd>
              </div>
            ))}
          </dl>
          {delivery && (
            <DetailFraisLivraison
              info={delivery}
              fee={delivery.fee}
              label={delivery.label}
              open={showsFee}
              onToggle={() => setShowsFee(!showsFee)}
            />
          )}
        </>
      )}
    </div>
  );
}
