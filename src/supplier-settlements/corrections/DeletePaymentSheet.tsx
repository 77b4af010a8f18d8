import { useState } from 'react';
import { Button } from '../../kit/Button';
import { Field } from '../../kit/fields/Field';
import { formatAriary } from '../../kit/formats';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SheetButtons } from '../../kit/sheets/SheetButtons';
import type { SupplierDocument } from '../../purchasing/supplierRecord';
import { documentNumber } from '../settlementRecord';

interface DeletePaymentSheetProps {
  payment: SupplierDocument;
  /** An action runs on the page. */
  busy: boolean;
  onDelete: (motif: string) => void;
  onClose: () => unknown;
}

const SHORTEST_REASON = 3;

/** Asks why a payment is deleted. */
export function DeletePaymentSheet({ payment, busy, onDelete, onClose }: DeletePaymentSheetProps) {
  const [motif, setMotif] = useState('');
  const close = () => (busy ? false : onClose());
  return (
    <BottomSheet
      onClose={close}
      title="Supprimer le paiement ?"
      initialHeightPct={55}
      footer={
        <SheetButtons busy={busy} onCancel={close}>
          <Button
            look="accent"
            tone="danger"
            busy={busy}
            disabled={motif.trim().length < SHORTEST_REASON}
            onClick={() => onDelete(motif)}
          >
            {busy ? 'Suppression…' : 'Supprimer'}
          </Button>
        </SheetButtons>
      }
    >
      <p>{`Paiement ${documentNumber(payment)} (${formatAriary(payment.amount)}) sera supprimé.`}</p>
      <p>
        {payment.treasuryId
          ? 'La caisse sera re-créditée du montant et le solde du bordereau recalculé.'
          : 'Le solde du bordereau sera recalculé.'}
      </p>
      <Field
        label="Motif de la suppression (obligatoire)"
        lines={3}
        maxLength={300}
        disabled={busy}
        value={motif}
        onChange={setMotif}
      />
    </BottomSheet>
  );
}
