import { useState } from 'react';
import { messageErreurEcriture } from '../../journal/sendRequest';
import { useDocumentSend } from '../../journal/useDocumentSend';
import type { Press } from '../../journal/useGuardedSend';
import { utcDay } from '../../kit/days';
import { AmountInput } from '../../kit/fields/AmountInput';
import { Field } from '../../kit/fields/Field';
import { formatAriary } from '../../kit/formats';
import { Note, NoteButton } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { listOf } from '../../kit/reads/reads';
import { useRead } from '../../kit/reads/useRead';
import { PickerField, PickerSheet } from '../../kit/sheets/PickerSheet';
import { apiRequest } from '../../link/apiRequest';
import { platform } from '../../link/platform';
import { readOrderToInvoice } from '../../purchasing/order/createSettlement';
import { type PurchaseOrder, readPurchaseOrder } from '../../purchasing/purchaseOrder';
import type { Supplier, SupplierSettlement } from '../../purchasing/supplierRecord';
import { supplierOperation } from '../../purchasing/supplierWrites';
import { DocumentFormSheet, SettlementName } from './DocumentFormSheet';
import {
  type InvoiceEntry,
  invoiceContent,
  invoiceDocument,
  isSameInvoice,
  ordersToInvoice,
  refusalOfInvoice,
  withOrder,
} from './documentEntry';
import { checkEarlierDocument, INVOICE, recordSupplierDocument } from './documentWrite';

const MSG_ORDER_CHANGED = 'Le bon a changé : rien n’a été enregistré. Vérifiez les montants, puis appuyez de nouveau.';

export interface DocumentSheetProps {
  settlement: SupplierSettlement;
  supplier: Supplier;
  /** The settlement has one document more, or may have: the page reads again. */
  onSaved: () => unknown;
  onClose: () => unknown;
}

const newInvoice = (): InvoiceEntry => ({
  number: '',
  date: utcDay(new Date(platform.now())),
  amount: '',
  vatAmount: '',
  transportFee: '',
  reference: '',
});

/** Enters what a supplier has invoiced: one of his orders, or an amount. */
export function SupplierInvoiceSheet({ settlement, supplier, onSaved, onClose }: DocumentSheetProps) {
  const { send, ...sending } = useDocumentSend({
    type: INVOICE.type,
    id: settlement.id,
    check: checkEarlierDocument(INVOICE),
    failure: "Erreur lors de l'enregistrement",
    onSuccess: onSaved,
    onClose,
  });
  const [entry, setEntry] = useState(newInvoice);
  const change = (changes: Partial<InvoiceEntry>) => {
    sending.showAlert();
    setEntry({ ...entry, ...changes });
  };
  const { order } = entry;
  const isOfOrder = order !== undefined;

  const save = () => {
    const refusal = refusalOfInvoice(entry);
    if (refusal) return sending.showAlert(refusal);
    const content = invoiceContent(entry);
    const write = (press: Press) =>
      recordSupplierDocument(press, INVOICE, settlement.id, content, async (idempotencyKey, marker) => {
        if (order) {
          const current = withOrder(entry, await readOrderToInvoice(order, settlement.id));
          if (!isSameInvoice(current, entry)) {
            setEntry(current);
            throw new Error(MSG_ORDER_CHANGED);
          }
        }
        const body = {
          settlementId: settlement.id,
          document: invoiceDocument(entry, { settlement, supplier }, marker),
          ...(order && {
            purchaseOrderId: order.id,
            purchaseOrderUpdate: { settlementId: settlement.id, updatedAt: marker.date },
          }),
        };
        return supplierOperation('supplier-add-invoice', body, { idempotencyKey });
      });
    send(entry, write, content.libelle);
  };

  return (
    <DocumentFormSheet
      title="Nouvelle facture"
      supplierName={supplier.name}
      subject={<SettlementName settlement={settlement} />}
      sending={sending}
      action="Enregistrer"
      onSave={save}
      onCancel={onClose}
    >
      <OrderChoice supplier={supplier} order={order} onChoose={(chosen) => change(withOrder(entry, chosen))} />
      <Field
        label="N° de facture"
        kind="code"
        required
        autoFocus
        disabled={isOfOrder}
        placeholder="FACT-2024-001"
        value={entry.number}
        onChange={(number) => change({ number })}
      />
      <Field
        label="Date"
        kind="date"
        required
        disabled={isOfOrder}
        value={entry.date}
        onChange={(date) => change({ date })}
      />
      <AmountInput
        label="Montant TTC"
        required
        disabled={isOfOrder}
        value={entry.amount}
        onChange={(amount) => change({ amount })}
      />
      <div className="entry-pair">
        <AmountInput
          label="TVA"
          disabled={isOfOrder}
          value={entry.vatAmount}
          onChange={(vatAmount) => change({ vatAmount })}
        />
        <AmountInput
          label="Frais transport"
          ariaLabel="Frais de transport"
          disabled={isOfOrder}
          value={entry.transportFee}
          onChange={(transportFee) => change({ transportFee })}
        />
      </div>
      <Field
        label="Référence (optionnel)"
        kind="code"
        placeholder="N° BL, commande…"
        value={entry.reference}
        onChange={(reference) => change({ reference })}
      />
      <Note
        title="Note :"
        text="Pour la saisie détaillée des lignes (produits, emballages), utilisez l'application Desktop. Cette facture sera créée comme une ligne unique en attendant que les détails soient ajustés."
      />
    </DocumentFormSheet>
  );
}

interface OrderChoiceProps {
  supplier: Supplier;
  order: PurchaseOrder | undefined;
  onChoose: (order: PurchaseOrder | undefined) => void;
}

const BY_HAND = 'Aucun (saisie manuelle)';

/** The orders whose goods have come, and that nobody has invoiced yet. */
function OrderChoice({ supplier, order, onChoose }: OrderChoiceProps) {
  const [isChoosing, setChoosing] = useState(false);
  const read = useRead({
    of: supplier.id,
    read: async () => ordersToInvoice(listOf(await apiRequest('/purchase_orders')).map(readPurchaseOrder), supplier),
  });
  const orders = (!read.error && read.data) || [];
  const count = orders.length;
  return (
    <>
      {read.error && (
        <Note
          tone="error"
          icon={read.reading ? 'waiting' : undefined}
          text={`Les bons à facturer n’ont pas pu être lus (${messageErreurEcriture(read.cause, 'lecture impossible')}).`}
          button={<NoteButton action={() => void read.refresh()}>Réessayer</NoteButton>}
        />
      )}
      {count > 0 && (
        <PickerField
          label="Bon de commande lié (optionnel)"
          leadingIcon="purchase-order"
          placeholder={count > 1 ? `${count} BC réceptionnés sans bordereau` : `${count} BC réceptionné sans bordereau`}
          displayValue={
            order && (
              <>
                <Name>{order.number}</Name>
                {' · '}
                <Num>{formatAriary(order.total)}</Num>
              </>
            )
          }
          onClick={() => setChoosing(true)}
        />
      )}
      {order && (
        <Note text="Facture d’un bon : numéro, date et montants sont ceux du bon. Pour un autre montant, retirez le bon." />
      )}
      {isChoosing && (
        <PickerSheet
          onClose={() => setChoosing(false)}
          title="Bon de commande source"
          options={[
            { value: '', label: BY_HAND, translate: 'label' },
            ...orders.map(({ id, number, total, lines }) => ({
              value: id,
              label: number || id,
              sublabel: countedLines(formatAriary(total), lines.length),
              translate: 'sublabel' as const,
            })),
          ]}
          value={order?.id ?? ''}
          onChange={(id) => onChoose(orders.find((other) => other.id === id))}
        />
      )}
    </>
  );
}

const countedLines = (total: string, lines: number): string => {
  if (lines === 0) return `${total} ·`;
  return lines > 1 ? `${total} · ${lines} lignes` : `${total} · ${lines} ligne`;
};
