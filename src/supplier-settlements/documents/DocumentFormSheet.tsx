import type { ReactNode } from 'react';
import { DocumentSheet } from '../../journal/DocumentSheet';
import type { DocumentSending } from '../../journal/useDocumentSend';
import { Button } from '../../kit/Button';
import { Name } from '../../kit/Num';
import { SheetButtons } from '../../kit/sheets/SheetButtons';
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

/** What the sheets that enter a document have around their fields. */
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
  const { busy, isBlocked } = sending;
  return (
    <DocumentSheet
      title={title}
      sending={sending}
      ou="le bordereau fournisseur"
      alerteEntiere
      footer={
        <SheetButtons busy={busy} onCancel={onCancel} isWide>
          <Button look="main" busy={busy} disabled={isBlocked || !canSave} onClick={onSave}>
            {busy ? 'Enregistrement…' : action}
          </Button>
        </SheetButtons>
      }
    >
      <div className="subject">
        <p className="subject__name">
          <Name>{supplierName}</Name>
        </p>
        <p className="subject__line">{subject}</p>
      </div>
      {children}
    </DocumentSheet>
  );
}

export const SettlementName = ({ settlement }: { settlement: SupplierSettlement }) => (
  <>
    {'Bordereau '}
    <Name>{numberOrIdRef(settlement)}</Name>
  </>
);
