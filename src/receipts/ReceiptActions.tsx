import { dateCourteFr, formatAriaryCentimes as money } from '../kit/formats';
import { Note } from '../kit/Note';
import { Name, Num } from '../kit/Num';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import {
  hasSendingReconciliation,
  isOfflinePaymentIntact,
  type OfflinePayment,
  tropPercuEncaissement,
} from './offlinePayment';
import { sayOverpaid } from './reconciliationReports';

interface ReceiptActionsProps {
  receipt: OfflinePayment;
  mayCollect: boolean;
  online: boolean;
  onClose: () => void;
  onReconcile: () => void;
  onPrint: () => void;
  onEdit: () => void;
  onDelete: () => void;
}

/** What can be done with a receipt now. */
export function ReceiptActions({ receipt, mayCollect, online, ...on }: ReceiptActionsProps) {
  const { clientName, resteClasse, status } = receipt;
  const excess = tropPercuEncaissement(receipt);
  const isOpen = mayCollect && status !== 'reconciled';
  const isIntact = mayCollect && isOfflinePaymentIntact(receipt);
  return (
    <BottomSheet
      onClose={on.onClose}
      initialHeightPct={45}
      title={
        <>
          {clientName ? <Name>{clientName}</Name> : 'Sans client'} · <Num>{money(receipt.amount)}</Num>
        </>
      }
    >
      {excess > 0 && <Note tone="error" text={sayOverpaid(excess)} />}
      <div>
        {mayCollect && resteClasse && (
          <ActionSheetItem
            icon="attach"
            label="Rapprocher d'un bordereau"
            sub={sayClassified(dateCourteFr(resteClasse.cloture))}
            disabled
            onClick={on.onReconcile}
          />
        )}
        {isOpen && (
          <ActionSheetItem
            {...(hasSendingReconciliation(receipt)
              ? ({ icon: 'resume', label: 'Reprendre la synchronisation', ton: 'warning' } as const)
              : ({ icon: 'attach', label: "Rapprocher d'un bordereau", ton: 'success' } as const))}
            sub={online ? undefined : 'Connexion requise — utilisez « Réessayer » dans le bandeau'}
            disabled={!online}
            onClick={on.onReconcile}
          />
        )}
        <ActionSheetItem icon="print" label="Imprimer le reçu" ton="info" onClick={on.onPrint} />
        {isIntact && <ActionSheetItem icon="edit" label="Modifier" onClick={on.onEdit} />}
        {isIntact && <ActionSheetItem icon="delete" label="Supprimer" danger onClick={on.onDelete} />}
      </div>
    </BottomSheet>
  );
}

const sayClassified = (closed: string): string =>
  closed
    ? `Reste compté à la clôture du ${closed} : classé, plus rien à rapprocher.`
    : 'Reste compté à une clôture de caisse : classé, plus rien à rapprocher.';
