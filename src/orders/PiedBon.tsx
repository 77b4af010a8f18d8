import { type ReactNode, useState } from 'react';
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
            <Amount of={figures.total} />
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
  return (
    <div className="order-totals">
      <FoldButton isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} className="order-totals__strip">
        <span className="order-figures">
          <Figure label="Sous-total" value={<Amount of={subtotal} />} />
          {vatAmount > 0 && <Figure label="TVA" value={<Amount of={vatAmount} />} />}
          {packagingDeposit > 0 && <Figure label="Consigne" value={<Amount of={packagingDeposit} />} />}
          {deliveryFee > 0 && <Figure label="Livraison" value={<Amount of={deliveryFee} />} />}
        </span>
        <Icon name={isOpen ? 'unfold' : 'fold'} size={16} />
      </FoldButton>
      {isOpen && (
        <>
          <dl className="facts">
            <Fact label="Quantités">
              <Num>{formatNombre(quantity)}</Num> {units !== null && <Num>{`(${formatNombre(units)} u.)`}</Num>}
            </Fact>
            <Fact label="Sous-total">
              <Amount of={subtotal} />
            </Fact>
            {vatAmount > 0 && (
              <Fact label="TVA">
                <Amount of={vatAmount} />
              </Fact>
            )}
            {packagingDeposit > 0 && (
              <Fact label="Consigne">
                <Amount of={packagingDeposit} />
              </Fact>
            )}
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

const Amount = ({ of }: { of: number }) => <Num>{formatAriary(of)}</Num>;

const Fact = ({ label, children }: { label: string; children: ReactNode }) => (
  <div>
    <dt>{label}</dt>
    <dd>{children}</dd>
  </div>
);
