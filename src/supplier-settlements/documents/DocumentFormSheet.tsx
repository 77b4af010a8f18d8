import type { ReactNode } from 'react';
import { DocumentNews } from '../../journal/BandeauEnvoiPrecedent';
import type { DocumentSending } from '../../journal/useDocumentSend';
import { Button } from '../../kit/Button';
import { Name } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import type { SupplierSettlement } from '../../purchasing/supplierRecord';
import { numberOrIdRef } from '../settlementRecord';

interface DocumentFormSheetProps {
  title: string;
  supplierName: string;
  /** Under his name. */
  subject: ReactNode;
  sending: Omit<DocumentSending, 'send' | 'showAlert'>;
  action: string;
  canSave?: boolean;
  onSave: () => void;
  onCancel: () => unknown;
  children: ReactNode;
}

/** What the sheets that enter a document have around their fields. Once there is an outcome to read, it only closes. */
export function DocumentFormSheet({
  title,
  supplierName,
  subject,
  sending,
  action,
  canSave = true,
  onSave,
  onCancel,
  children,
}: DocumentFormSheetProps) {
  const { busy, alert, isBlocked, message, end, close } = sending;
  return (
    <BottomSheet
      open
      onClose={close}
      title={title}
      initialHeightPct={92}
      alerte={alert}
      alerteEntiere
      footer={
        message ? (
          <Button look="main" onClick={end}>
            Fermer
          </Button>
        ) : (
          <div className="buttons entry-buttons">
            <Button disabled={busy} onClick={onCancel}>
              Annuler
            </Button>
            <Button look="main" busy={busy} disabled={isBlocked || !canSave} onClick={onSave}>
              {busy ? 'Enregistrement…' : action}
            </Button>
          </div>
        )
      }
    >
      <DocumentNews sending={sending} ou="le bordereau fournisseur" />
      <div className="subject">
        <p className="subject__name">
          <Name>{supplierName}</Name>
        </p>
        <p className="subject__line">{subject}</p>
      </div>
      {children}
    </BottomSheet>
  );
}

export const SettlementName = ({ settlement }: { settlement: SupplierSettlement }) => (
  <>
    {'Bordereau '}
    <Name>{numberOrIdRef(settlement)}</Name>
  </>
);
