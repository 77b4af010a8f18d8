import { useRef, useState } from 'react';
import { messageErreurEcriture } from '../../journal/sendRequest';
import { useGuardedSend } from '../../journal/useGuardedSend';
import { Button, SmallButton } from '../../kit/Button';
import { formatAriary } from '../../kit/formats';
import { felt } from '../../kit/gestures';
import { Name } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { type ConfirmOptions, useConfirm } from '../../kit/sheets/ConfirmProvider';
import { isOpenOrder } from '../orderState';
import { orderDisplayNumber, type PurchaseOrder } from '../purchaseOrder';
import type { Supplier } from '../supplierRecord';
import { invoiceOrder } from './invoiceOrder';
import { PrintChooserSheet } from './PrintChooserSheet';
import { PurchaseOrderView } from './PurchaseOrderView';
import { PurchaseReceptionSheet } from './PurchaseReceptionSheet';
import { printPurchaseOrder } from './printPurchaseOrder';
import type { OrderPaper, OrderPrintKind } from './purchaseOrderPage';
import { receptionNotice } from './reception';

interface PurchaseOrderDetailSheetProps {
  order: PurchaseOrder;
  /** Of its supplier, as the page shows them. */
  paymentTerms?: Supplier['paymentTerms'];
  onClose: () => unknown;
  /**
   * The order is in the stock: the page reads again and shows the notice, for this sheet closes by itself. It may come long
   * after that, while another order is open.
   */
  onReceived: (notice: ConfirmOptions) => unknown;
  /** The order is invoiced: the page leads on to its settlement. */
  onSettlementCreated: (settlementId: string) => unknown;
  /** A press did not end well: the page may show a state that is past. */
  onDoubt: () => unknown;
  onEdit?: () => unknown;
  onDelete?: () => unknown;
  /** The rights of the user. */
  canEdit?: boolean;
  canReceive?: boolean;
  canCreateSettlement?: boolean;
  canDelete?: boolean;
}

/** One purchase order, and what can be done with it. */
export function PurchaseOrderDetailSheet({ order, onClose, ...page }: PurchaseOrderDetailSheetProps) {
  const isInDoubt = useRef(false);
  const { busy, alert, send, close } = useGuardedSend(() => {
    if (isInDoubt.current) page.onDoubt();
    return onClose();
  });
  /** What holds the sheet while it is busy. */
  const [running, setRunning] = useState<'print' | 'invoice'>();
  const [opened, open] = useState<'print' | 'reception'>();
  const closeInner = () => open(undefined);
  const confirm = useConfirm();

  const print = (kind: OrderPrintKind, paper: OrderPaper) => {
    closeInner();
    setRunning('print');
    send(() => printPurchaseOrder(order, kind, paper), {
      timeoutMs: null,
      failureText: (error) => messageErreurEcriture(error, "Erreur d'impression"),
    });
  };

  const invoice = async () => {
    const question = `Bon ${orderDisplayNumber(order)} · ${formatAriary(order.total)}\nUn bordereau fournisseur en attente de paiement sera créé, avec l’échéance du fournisseur. Aucun stock ne bouge.`;
    if (!(await confirm({ title: 'Facturer ce bon ?', message: question, confirmLabel: 'Facturer' }))) return;
    setRunning('invoice');
    send(
      async (press) => {
        isInDoubt.current = true;
        const { settlement, notice } = await felt(invoiceOrder(press, order, page.paymentTerms));
        isInDoubt.current = false;
        if (notice) await confirm(notice);
        page.onSettlementCreated(settlement.id);
      },
      { timeoutMs: null, failureText: (error) => messageErreurEcriture(error, 'Erreur lors de la facturation') },
    );
  };

  const isOpen = isOpenOrder(order);
  const isReceived = order.status === 'received';
  const isPrinting = busy && running === 'print';
  const isInvoicing = busy && running === 'invoice';
  return (
    <BottomSheet
      onClose={close}
      title={<Name>{orderDisplayNumber(order) || '—'}</Name>}
      initialHeightPct={92}
      alerte={alert}
      alerteEntiere
      footer={
        <>
          <div className="chips">
            <SmallButton busy={isPrinting} disabled={busy} onClick={() => open('print')}>
              {isPrinting ? '…' : 'Imprimer'}
            </SmallButton>
            {page.canEdit && isOpen && !order.settlementId && page.onEdit && (
              <SmallButton disabled={busy} onClick={page.onEdit}>
                Modifier
              </SmallButton>
            )}
            {page.canDelete && isOpen && page.onDelete && (
              <SmallButton tone="danger" disabled={busy} onClick={page.onDelete}>
                Supprimer
              </SmallButton>
            )}
          </div>
          <div className="buttons">
            <Button disabled={busy} onClick={close}>
              Fermer
            </Button>
            {page.canReceive && isOpen && (
              <Button look="accent" disabled={busy} onClick={() => open('reception')}>
                Réceptionner
              </Button>
            )}
            {page.canCreateSettlement && isReceived && !order.settlementId && (
              <Button look="accent" busy={isInvoicing} disabled={busy} onClick={invoice}>
                {isInvoicing ? 'Facturation…' : 'Facturer'}
              </Button>
            )}
          </div>
        </>
      }
    >
      <PurchaseOrderView order={order} />
      {opened === 'print' && <PrintChooserSheet isReceived={isReceived} onPrint={print} onClose={closeInner} />}
      {opened === 'reception' && (
        <PurchaseReceptionSheet
          order={order}
          onSuccess={(answer) => page.onReceived(receptionNotice(order, answer))}
          onClose={(isDone) => (isDone ? onClose() : closeInner())}
          onDoubt={page.onDoubt}
        />
      )}
    </BottomSheet>
  );
}
