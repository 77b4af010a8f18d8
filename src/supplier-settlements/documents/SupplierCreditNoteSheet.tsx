import { useState } from 'react';
import { useDocumentSend } from '../../journal/useDocumentSend';
import type { Press } from '../../journal/useGuardedSend';
import { utcDay } from '../../kit/days';
import { AmountInput } from '../../kit/fields/AmountInput';
import { Field } from '../../kit/fields/Field';
import { ToggleField } from '../../kit/fields/ToggleField';
import { formatAriary } from '../../kit/formats';
import { Note } from '../../kit/Note';
import { platform } from '../../link/platform';
import type { SupplierDocument } from '../../purchasing/supplierRecord';
import { supplierOperation } from '../../purchasing/supplierWrites';
import { documentNumber } from '../settlementRecord';
import { DocumentFormSheet, SettlementName } from './DocumentFormSheet';
import {
  CREDIT_NOTE_TITLES,
  type CreditNoteEntry,
  type CreditNoteMode,
  creditNoteContent,
  creditNoteDocument,
  creditNoteMarker,
  creditNoteReference,
  refusalOfCreditNote,
} from './documentEntry';
import { CREDIT_NOTE, checkEarlierDocument, recordSupplierDocument } from './documentWrite';
import type { DocumentSheetProps } from './SupplierInvoiceSheet';

interface SupplierCreditNoteSheetProps extends DocumentSheetProps {
  mode: CreditNoteMode;
  /** The invoice that it lowers; else the whole part of the settlement. */
  sourceInvoice?: SupplierDocument;
}

interface ModeWords {
  amount: string;
  warning: string;
  confirmation: string;
}

const WORDS: Readonly<Record<CreditNoteMode, ModeWords>> = {
  product: {
    amount: 'Montant NU (HT)',
    warning:
      'Réduction sur facture marchandise — sans sortie de stock. Pour un retour réel de marchandise avec ajustement du stock, utilisez le Desktop (« Retour produit »).',
    confirmation:
      "Je confirme que cet avoir est uniquement comptable (réduction du solde NU du bordereau) et que le stock ne sera pas modifié. Pour un retour avec ajustement de stock, j'utiliserai le Desktop.",
  },
  packaging: {
    amount: 'Montant consigne',
    warning:
      "Réduction sur consigne emballage — sans réintégration vide. Pour un retour réel d'emballages vides avec ajustement du stock, utilisez le Desktop (« Retour vides »).",
    confirmation:
      "Je confirme que cet avoir est uniquement comptable (réduction du solde Emballage du bordereau) et que le stock ne sera pas modifié. Pour un retour avec ajustement de stock, j'utiliserai le Desktop.",
  },
};

const proposedNumber = () => `AV${String(platform.now()).slice(-6)}`;

const newCreditNote = (invoice: SupplierDocument | undefined): CreditNoteEntry => ({
  number: proposedNumber(),
  date: utcDay(new Date(platform.now())),
  amount: '',
  reference: creditNoteReference(invoice),
  isConfirmed: false,
});

/** Lowers what a settlement owes. The stock stays as it is. */
export function SupplierCreditNoteSheet({
  settlement,
  supplier,
  mode,
  sourceInvoice: invoice,
  onSaved,
  onClose,
}: SupplierCreditNoteSheetProps) {
  const target = { mode, invoice };
  const markerId = creditNoteMarker(settlement, target);
  const { send, ...sending } = useDocumentSend({
    type: CREDIT_NOTE.type,
    id: markerId,
    check: checkEarlierDocument(CREDIT_NOTE),
    failure: "Erreur lors de l'enregistrement",
    onSuccess: onSaved,
    onClose,
  });
  const [entry, setEntry] = useState(() => newCreditNote(invoice));
  const change = (changes: Partial<CreditNoteEntry>) => {
    sending.showAlert();
    setEntry({ ...entry, ...changes });
  };
  const words = WORDS[mode];

  const save = () => {
    const refusal = refusalOfCreditNote(entry);
    if (refusal) return sending.showAlert(refusal);
    const content = creditNoteContent(entry, target);
    const write = (press: Press) =>
      recordSupplierDocument(press, CREDIT_NOTE, markerId, content, (idempotencyKey, marker) => {
        const creditNote = creditNoteDocument(entry, target, { settlement, supplier }, marker);
        const body = { settlementId: settlement.id, creditNote, stockAdjustments: [] };
        return supplierOperation('supplier-add-credit-note', body, { idempotencyKey });
      });
    send(entry, write, content.libelle);
  };

  return (
    <DocumentFormSheet
      title={CREDIT_NOTE_TITLES[mode]}
      supplierName={supplier.name}
      subject={<SettlementName settlement={settlement} />}
      sending={sending}
      action="Enregistrer l'avoir"
      canSave={entry.isConfirmed}
      onSave={save}
      onCancel={onClose}
    >
      {invoice && <p>{`Avoir ciblé sur la facture #${documentNumber(invoice)} (${formatAriary(invoice.amount)}).`}</p>}
      <Note tone="warning" title="Avoir comptable uniquement — sans impact stock" text={words.warning} />
      <Field
        label="N° d'avoir"
        kind="code"
        required
        placeholder="AV123456"
        value={entry.number}
        onChange={(number) => change({ number })}
      />
      <Field label="Date" kind="date" required value={entry.date} onChange={(date) => change({ date })} />
      <AmountInput
        label={words.amount}
        ariaLabel="Montant de l'avoir"
        required
        autoFocus
        value={entry.amount}
        onChange={(amount) => change({ amount })}
      />
      <Field
        label="Référence (optionnel)"
        placeholder="N° facture liée, motif…"
        value={entry.reference}
        onChange={(reference) => change({ reference })}
      />
      <ToggleField
        label={<span className="entry-confirmation">{words.confirmation}</span>}
        value={entry.isConfirmed}
        onChange={(isConfirmed) => change({ isConfirmed })}
      />
    </DocumentFormSheet>
  );
}
