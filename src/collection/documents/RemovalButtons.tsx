import { useEffect, useState } from 'react';
import { Button } from '../../kit/Button';
import { Field } from '../../kit/fields/Field';
import { readHealth } from '../../kit/reads/reads';
import { useConfirm } from '../../kit/sheets/ConfirmProvider';
import { PickerField, PickerSheet } from '../../kit/sheets/PickerSheet';
import { arrondisLiesAuPaiement, serveurSoldeEcart } from '../../slips/restesArrondi';
import type { SlipDocument } from '../../slips/slipRecord';
import { type DocumentKind, documentKind } from './documentKind';
import {
  creditNoteRemoval,
  isMotifComplete,
  MOTIF_LABELS,
  MOTIFS_RETRAIT,
  paymentRemoval,
  type Removal,
  stockRefusal,
} from './documentRemoval';

interface RemovalProps {
  busy: boolean;
  remove: (removal: Removal) => Promise<void>;
}

export function CreditNoteRemoval({ creditNote, busy, remove }: RemovalProps & { creditNote: SlipDocument }) {
  const confirm = useConfirm();
  const [isChecking, setChecking] = useState(false);
  const press = async () => {
    setChecking(true);
    const refusal = await stockRefusal(creditNote);
    setChecking(false);
    if (refusal) {
      await confirm({ title: 'Suppression impossible', message: refusal, confirmLabel: 'OK', hideCancel: true });
      return;
    }
    await remove(creditNoteRemoval(creditNote));
  };
  return (
    <Button look="outline" tone="danger" icon="delete" busy={busy || isChecking} onClick={press}>
      Supprimer cet avoir
    </Button>
  );
}

const REMOVE: Partial<Record<DocumentKind, string>> = {
  gain: 'Supprimer cet arrondi',
  loss: 'Supprimer cet arrondi',
  refund: 'Supprimer ce remboursement',
};

interface PaymentRemovalProps extends RemovalProps {
  payment: SlipDocument;
  documents: readonly SlipDocument[];
}

export function PaymentRemoval({ payment, documents, busy, remove }: PaymentRemovalProps) {
  const [motifCode, setMotifCode] = useState('');
  const [motif, setMotif] = useState('');
  const [isChoosing, setChoosing] = useState(false);
  const roundings = arrondisLiesAuPaiement(documents, payment);
  const takesRoundings = useTakesRoundings(roundings.length > 0);
  const press = () => remove(paymentRemoval(payment, { motifCode, motif }, roundings, takesRoundings));
  return (
    <>
      <PickerField
        label="Motif du retrait (obligatoire)"
        placeholder="Choisissez un motif…"
        displayValue={motifCode && <>{MOTIF_LABELS[motifCode as keyof typeof MOTIF_LABELS]}</>}
        disabled={busy}
        onClick={() => setChoosing(true)}
      />
      <Field
        ariaLabel="Motif du retrait (obligatoire)"
        placeholder="Expliquez en quelques mots (obligatoire)"
        help="3 caractères au moins. Le paiement retiré reste barré dans le bordereau, avec votre nom, la date et le motif."
        lines={2}
        maxLength={500}
        disabled={busy}
        value={motif}
        onChange={setMotif}
      />
      <div>
        <Button
          look="outline"
          tone="danger"
          icon="delete"
          busy={busy}
          disabled={!isMotifComplete(motifCode, motif)}
          onClick={press}
        >
          {REMOVE[documentKind(payment)] ?? 'Supprimer ce paiement'}
        </Button>
        <p className="field__help">
          Refusé si la caisse a été clôturée ou si un transfert sortant a été effectué depuis.
        </p>
      </div>
      {isChoosing && (
        <PickerSheet
          onClose={() => setChoosing(false)}
          title="Motif du retrait (obligatoire)"
          options={MOTIFS_RETRAIT.paiement.map((value) => ({ value, label: MOTIF_LABELS[value], translate: 'label' }))}
          value={motifCode}
          onChange={setMotifCode}
          allowEmpty
          emptyLabel="Choisissez un motif…"
        />
      )}
    </>
  );
}

/** Whether the server computer removes the roundings together with their payment; null while nobody knows. */
function useTakesRoundings(hasRoundings: boolean): boolean | null {
  const [takes, setTakes] = useState<boolean | null>(null);
  useEffect(() => {
    if (!hasRoundings) return;
    let isOpen = true;
    void readHealth().then((health) => isOpen && setTakes(serveurSoldeEcart(health)));
    return () => {
      isOpen = false;
    };
  }, [hasRoundings]);
  return takes;
}
