import { useState } from 'react';
import { Button } from '../kit/Button';
import { TotalCell, TotalDetailRow, TotalsFooter } from '../kit/entry/TotalsFooter';
import { formatAriary, formatNombre } from '../kit/formats';
import { Num } from '../kit/Num';
import { DetailFraisLivraison } from './DetailFraisLivraison';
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
  const { subtotal, vatAmount, packagingDeposit, deliveryFee } = figures;
  return (
    <TotalsFooter
      total={figures.total}
      cells={
        !isEmpty && (
          <>
            <TotalCell label="Sous-total" value={<Amount of={subtotal} />} />
            {vatAmount > 0 && <TotalCell label="TVA" value={<Amount of={vatAmount} />} />}
            {packagingDeposit > 0 && <TotalCell label="Consigne" value={<Amount of={packagingDeposit} />} />}
            {deliveryFee > 0 && <TotalCell label="Livraison" value={<Amount of={deliveryFee} />} />}
          </>
        )
      }
      button={
        <Button look="main" busy={busy} disabled={!canSave} onClick={onSave}>
          {busy ? 'Création…' : 'Créer le BC'}
        </Button>
      }
    >
      <Details {...figures} />
    </TotalsFooter>
  );
}

function Details({ subtotal, vatAmount, packagingDeposit, delivery, quantity, units }: OrderFigures) {
  const [showsFee, setShowsFee] = useState(false);
  return (
    <>
      <dl className="facts">
        <TotalDetailRow label="Quantités">
          <Num>{formatNombre(quantity)}</Num> {units !== null && <Num>{`(${formatNombre(units)} u.)`}</Num>}
        </TotalDetailRow>
        <TotalDetailRow label="Sous-total">
          <Amount of={subtotal} />
        </TotalDetailRow>
        {vatAmount > 0 && (
          <TotalDetailRow label="TVA">
            <Amount of={vatAmount} />
          </TotalDetailRow>
        )}
        {packagingDeposit > 0 && (
          <TotalDetailRow label="Consigne">
            <Amount of={packagingDeposit} />
          </TotalDetailRow>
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
  );
}

const Amount = ({ of }: { of: number }) => <Num>{formatAriary(of)}</Num>;
