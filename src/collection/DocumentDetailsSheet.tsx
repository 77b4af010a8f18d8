import { useEffect, useState } from 'react';
import { erreurPeutEtreEnregistree, messageErreurEcriture } from '../journal/delivery';
import { useGuardedSend } from '../journal/useGuardedSend';
import { Button } from '../kit/Button';
import { Field } from '../kit/fields/Field';
import { formatAriary, formatDateCourte } from '../kit/formats';
import { felt } from '../kit/gestures';
import { Note } from '../kit/Note';
import { Name, Num } from '../kit/Num';
import { readHealth } from '../kit/reads/reads';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { useConfirm } from '../kit/sheets/ConfirmProvider';
import { PickerField, PickerSheet } from '../kit/sheets/PickerSheet';
import { apiRequest } from '../link/apiRequest';
import { isMissing } from '../link/errors';
import { currentUser } from '../link/session';
import { usePermissions } from '../shell/rights';
import { arrondisLiesAuPaiement, arrondisRetiresDe, serveurSoldeEcart } from '../slips/restesArrondi';
import { PAYMENT_METHODS, type PaymentMethod, type SlipDocument } from '../slips/slipRecord';
import { DocumentLinesView } from './DocumentLinesView';
import { type DocumentKind, documentKind } from './documentKind';
import {
  canRemove,
  isMotifComplete,
  isSealed,
  MOTIF_LABELS,
  MOTIFS_RETRAIT,
  sayPaymentRemoval,
  sayRoundingsRemoved,
  stockRefusal,
} from './documentRemoval';
import type { SlipChangeSheetProps } from './slipChange';
import { printSlipDocument } from './slipPrints';
import './DocumentDetailsSheet.css';

interface DocumentDetailsSheetProps extends SlipChangeSheetProps {
  doc: SlipDocument;
}

/** One document of a slip, with its receipt. A payment or a credit note can be taken off the slip again. */
export function DocumentDetailsSheet({ open, ...sheet }: DocumentDetailsSheetProps) {
  return open ? <DocumentDetails key={sheet.doc.id} {...sheet} /> : null;
}

const WORDS: Readonly<Record<DocumentKind, { title: string; word: string }>> = {
  invoice: { title: 'Détails facture', word: 'facture' },
  cancellation: { title: "Détails avoir d'annulation", word: "avoir d'annulation" },
  packagingReturn: { title: 'Détails avoir consigne', word: 'avoir consigne' },
  goodsReturn: { title: 'Détails avoir marchandise', word: 'avoir marchandise' },
  gain: { title: 'Détails Arrondi (gain)', word: 'Arrondi (gain)' },
  loss: { title: 'Détails Arrondi (perte)', word: 'Arrondi (perte)' },
  refund: { title: 'Détails remboursement', word: 'remboursement' },
  payment: { title: 'Détails paiement', word: 'paiement' },
};

function DocumentDetails({ slip, doc, onSuccess, onClose }: Omit<DocumentDetailsSheetProps, 'open'>) {
  const { busy, alert, send, close } = useGuardedSend(true, onClose);
  const confirm = useConfirm();
  const remover = { ...usePermissions(), role: currentUser()?.role };
  const { type, number, id, amount, date, method } = doc;
  const { title, word } = WORDS[documentKind(doc)];

  const remove = async ({ question, operation, body, follow }: Removal) => {
    if (!(await confirm({ ...question, danger: true, confirmLabel: 'Supprimer' }))) return;
    send(
      async (press) => {
        const request = apiRequest(`/_operations/${operation}`, { method: 'POST', body: { slipId: slip.id, ...body } });
        const answer = await felt(request).catch((error) => {
          // The slip tells whether it is gone: the sheet then goes too.
          if (erreurPeutEtreEnregistree(error) || isMissing(error)) onSuccess();
          throw error;
        });
        // The write has ended: what follows may wait for the user as long as he likes.
        void (async () => {
          await follow?.(answer);
          onSuccess();
          press.close();
        })();
      },
      { failureText: (error) => messageErreurEcriture(error, "Erreur lors de l'opération") },
    );
  };

  return (
    <BottomSheet
      open
      onClose={close}
      title={title}
      initialHeightPct={75}
      alerte={alert}
      footer={
        <div className="buttons">
          <Button disabled={busy} onClick={() => printSlipDocument(doc, slip, '58mm')}>
            Imprimer 58 mm
          </Button>
          <Button disabled={busy} onClick={() => printSlipDocument(doc, slip, '88mm')}>
            Imprimer 88 mm
          </Button>
        </div>
      }
    >
      <div className="subject document__head">
        <div className="document__what">
          <p className="subject__name">
            <span className="document__kind">{word}</span> <Name>{number || id}</Name>
          </p>
          <p className="subject__line">
            <Num>{formatDateCourte(date)}</Num>
            {method && (
              <>
                {' · '}
                {PAYMENT_METHODS[method as PaymentMethod]?.full ?? <Name>{method}</Name>}
              </>
            )}
          </p>
        </div>
        <b className="document__amount">
          <Num>{formatAriary(amount)}</Num>
        </b>
      </div>
      <DocumentLinesView doc={doc} />
      {isSealed(slip) && (
        <Note
          text={
            <>
              Ce bordereau est <strong>{slip.status === 'merged' ? 'fusionné' : 'annulé'}</strong>, ses documents ne
              peuvent plus être modifiés.
            </>
          }
        />
      )}
      {type === 'invoice' ? (
        <Note
          icon="lock"
          title="Lecture seule."
          text={
            <>
              Pour annuler, utilisez le poste ZUVI. Vous pouvez enregistrer un <strong>retour marchandise</strong> ou un{' '}
              <strong>remboursement</strong> à la place.
            </>
          }
        />
      ) : canRemove(doc, slip, remover) ? (
        type === 'creditNote' ? (
          <CreditNoteRemoval creditNote={doc} busy={busy} remove={remove} />
        ) : (
          <PaymentRemoval payment={doc} documents={slip.documents} busy={busy} remove={remove} />
        )
      ) : (
        !isSealed(slip) && (
          <Note
            icon="lock"
            text={
              type === 'creditNote'
                ? 'Permission insuffisante pour supprimer cet avoir.'
                : 'Permission insuffisante pour supprimer ce paiement.'
            }
          />
        )
      )}
    </BottomSheet>
  );
}

interface Removal {
  question: { title: string; message: string };
  operation: 'settlement-remove-payment' | 'settlement-remove-credit-note';
  body: object;
  /** Told before the sheet closes. */
  follow?: (answer: unknown) => Promise<unknown>;
}

interface RemovalProps {
  busy: boolean;
  remove: (removal: Removal) => Promise<void>;
}

function CreditNoteRemoval({ creditNote, busy, remove }: RemovalProps & { creditNote: SlipDocument }) {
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
    await remove({
      question: {
        title: 'Supprimer cet avoir ?',
        message: `L'avoir de ${formatAriary(creditNote.amount)} sera retiré du bordereau et le stock concerné sera décrémenté en conséquence. Action irréversible.`,
      },
      operation: 'settlement-remove-credit-note',
      body: { creditNoteId: creditNote.id },
    });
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

function PaymentRemoval({ payment, documents, busy, remove }: PaymentRemovalProps) {
  const confirm = useConfirm();
  const [motifCode, setMotifCode] = useState('');
  const [motif, setMotif] = useState('');
  const [isChoosing, setChoosing] = useState(false);
  const roundings = arrondisLiesAuPaiement(documents, payment);
  const takesRoundings = useTakesRoundings(roundings.length > 0);
  const kind = documentKind(payment);
  const press = () =>
    remove({
      question: sayPaymentRemoval(payment, kind, roundings, takesRoundings),
      operation: 'settlement-remove-payment',
      body: { paymentId: payment.id, motifCode, motif: motif.trim() },
      async follow(answer) {
        const removed = arrondisRetiresDe(roundings, answer);
        if (removed.length === 0) return;
        const message = sayRoundingsRemoved(payment, removed);
        await confirm({ title: 'Paiement supprimé', message, confirmLabel: 'OK', hideCancel: true });
      },
    });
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
          {REMOVE[kind] ?? 'Supprimer ce paiement'}
        </Button>
        <p className="field__help">
          Refusé si la caisse a été clôturée ou si un transfert sortant a été effectué depuis.
        </p>
      </div>
      <PickerSheet
        open={isChoosing}
        onClose={() => setChoosing(false)}
        title="Motif du retrait (obligatoire)"
        options={MOTIFS_RETRAIT.paiement.map((value) => ({ value, label: MOTIF_LABELS[value], translate: 'label' }))}
        value={motifCode}
        onChange={setMotifCode}
        allowEmpty
        emptyLabel="Choisissez un motif…"
      />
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
