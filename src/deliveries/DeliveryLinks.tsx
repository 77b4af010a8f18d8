import { type ReactNode, useState } from 'react';
import { DetailSection, InfoRow } from '../kit/DetailSection';
import { onTap } from '../kit/gestures';
import { useGo } from '../kit/go';
import { Icon } from '../kit/icons';
import { Note } from '../kit/Note';
import { Code, Num } from '../kit/Num';
import { recordPath } from '../kit/reads/reads';
import { useRead } from '../kit/reads/useRead';
import { apiRequest } from '../link/apiRequest';
import type { Order } from '../orders/orderRecord';
import type { SlipDocument } from '../slips/slipRecord';
import { slipAfterMerges } from './conversion/mergedSlip';
import type { DeliveryNote } from './deliveryRecord';

/** The order that a note was made of, its invoice, and the slip on which that stands. */
export function DeliveryLinks({ note }: { note: DeliveryNote }) {
  const { id, orderId, invoiceId, status } = note;
  const { data = {} } = useRead({ of: `${id} ${orderId} ${invoiceId}`, read: () => readLabels(note) });
  const { commande, facture, bordereauId } = data;
  const [isSearching, setSearching] = useState(false);
  const go = useGo();
  const openSlip = async () => {
    if (isSearching || !bordereauId) return;
    setSearching(true);
    const slipId = await slipAfterMerges(bordereauId);
    setSearching(false);
    go(recordPath('bordereaux', slipId));
  };
  return (
    <DetailSection title="Liens">
      {orderId && (
        <LinkedRow label="Bon de commande" onClick={() => go(recordPath('livraisons', `order-${orderId}`))}>
          {commande ? <Num>{commande}</Num> : <Code>{orderId}</Code>}
        </LinkedRow>
      )}
      {invoiceId && <InfoRow label="Facture" value={facture ? <Num>{facture}</Num> : <Code>{invoiceId}</Code>} />}
      {bordereauId && (
        <LinkedRow label="Bordereau" onClick={openSlip}>
          {isSearching ? 'Recherche du bordereau…' : 'Ouvrir le bordereau'}
        </LinkedRow>
      )}
      {status === 'pending' && invoiceId && (
        <Note
          tone="warning"
          className="delivery-notes"
          text="Facture annulée (facture de retour) : ce BL est déjà facturé et ne se facture plus — un BL ne se facture qu’une fois."
        />
      )}
    </DetailSection>
  );
}

interface Labels {
  commande?: string;
  facture?: string;
  bordereauId?: string | null;
}

/** What cannot be read is missing: the rows then show the ids. */
async function readLabels({ orderId, invoiceId }: DeliveryNote): Promise<Labels> {
  const read = <T,>(collection: string, id: string | null | undefined) =>
    id ? apiRequest<T | null>(recordPath(collection, id)).catch(() => null) : null;
  const [order, invoice] = await Promise.all([
    read<Order>('orders', orderId),
    read<SlipDocument>('invoices', invoiceId),
  ]);
  return { commande: order?.number, facture: invoice?.number, bordereauId: invoice?.settlementSlipId };
}

interface LinkedRowProps {
  label: string;
  onClick: () => unknown;
  children: ReactNode;
}

const LinkedRow = ({ label, onClick, children }: LinkedRowProps) => (
  <button type="button" className="delivery-link tap" onClick={onTap(onClick, 6)}>
    <span className="is-soft">{label}</span>
    <span className="delivery-link__value is-brand">{children}</span>
    <Icon name="next" />
  </button>
);
