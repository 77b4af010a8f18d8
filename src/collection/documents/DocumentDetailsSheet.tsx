import { messageErreurEcriture } from '../../journal/sendRequest';
import { useGuardedSend } from '../../journal/useGuardedSend';
import { Button } from '../../kit/Button';
import { formatAriary, formatDateCourte } from '../../kit/formats';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { useConfirm } from '../../kit/sheets/ConfirmProvider';
import { currentUser } from '../../link/session';
import { usePermissions } from '../../shell/rights';
import { PAYMENT_METHODS, type PaymentMethod, type SlipDocument } from '../../slips/slipRecord';
import type { SlipChangeSheetProps } from '../changes/slipChange';
import { totalOnSlip } from '../totalOnSlip';
import { DocumentLinesView } from './DocumentLinesView';
import { type DocumentKind, documentKind } from './documentKind';
import { canRemove, isSealed, type Removal, removeDocument } from './documentRemoval';
import { CreditNoteRemoval, PaymentRemoval } from './RemovalButtons';
import { printSlipDocument } from './slipDocumentTicket';
import './DocumentDetailsSheet.css';

interface DocumentDetailsSheetProps extends SlipChangeSheetProps {
  doc: SlipDocument;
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

/** One document of a slip, with its receipt. A payment or a credit note can be taken off the slip again. */
export function DocumentDetailsSheet({ slip, doc, onSuccess, onClose }: DocumentDetailsSheetProps) {
  const { busy, alert, send, close } = useGuardedSend(onClose);
  const confirm = useConfirm();
  const remover = { ...usePermissions(), role: currentUser()?.role };
  const { type, number, id, date, method } = doc;
  const { title, word } = WORDS[documentKind(doc)];

  const remove = async (removal: Removal) => {
    if (!(await confirm({ ...removal.question, danger: true, confirmLabel: 'Supprimer' }))) return;
    send(
      async (press) => {
        const news = await removeDocument(slip, removal, onSuccess);
        // The write has ended: its news may wait for the user as long as he likes.
        void (async () => {
          if (news) await confirm({ title: 'Paiement supprimé', message: news, confirmLabel: 'OK', hideCancel: true });
          onSuccess();
          press.close();
        })();
      },
      { failureText: (error) => messageErreurEcriture(error, "Erreur lors de l'opération") },
    );
  };

  return (
    <BottomSheet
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
          <Num>{formatAriary(totalOnSlip(doc))}</Num>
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
