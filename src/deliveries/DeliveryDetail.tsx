import { useCallback, useState } from 'react';
import { useParams } from 'react-router';
import { Button } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { toNumber } from '../kit/cents';
import { DetailSection, InfoRow } from '../kit/DetailSection';
import { EmptyState } from '../kit/EmptyState';
import { formatAriary, formatDate, formatDateHeure } from '../kit/formats';
import { useGo } from '../kit/go';
import { Icon } from '../kit/icons';
import { Name, Num } from '../kit/Num';
import { useOnline } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { classerErreurLecture } from '../kit/reads/erreurLecture';
import { recordOf, recordPath } from '../kit/reads/reads';
import { useRead } from '../kit/reads/useRead';
import { nomEntrepot, useWarehouse } from '../kit/warehouses';
import { apiRequest } from '../link/apiRequest';
import { ErreurApi } from '../link/errors';
import type { Order } from '../orders/orderRecord';
import { IndicateurChargement } from '../shell/IndicateurChargement';
import { usePermissions } from '../shell/rights';
import { LIBELLE_TRANSFORMER_BL, regleTransformerBl } from './conversion/conversionRule';
import { TransformerBlSheet } from './conversion/TransformerBlSheet';
import { DeliveryLinks } from './DeliveryLinks';
import { DocumentLines } from './DocumentLines';
import { type DeliveryDocument, type DeliveryNote, documentTotal, statusOf } from './deliveryRecord';
import './deliveries.css';

/** What the page is about: both come from one route. */
type Shown = { kind: 'order'; document: Order } | { kind: 'note'; document: DeliveryNote };

/** One customer's order, or one delivery note. */
export function DeliveryDetail() {
  const { id = '' } = useParams();
  return <DocumentPage key={id} routeId={id} />;
}

function DocumentPage({ routeId }: { routeId: string }) {
  const kind = routeId.startsWith('order-') ? 'order' : 'note';
  const id = routeId.replace(/^(?:order|note)-/, '');
  const { data, reading, cause, refresh } = useRead({ of: routeId, read: () => readDocument(kind, id) });
  return (
    <main className="page">
      <PageHeader title={kind === 'order' ? 'Bon de commande' : 'Bon de livraison'} showBack variant="primary" />
      {data ? (
        <>
          <Sections {...data} />
          {data.kind === 'order' && (
            <Conversion order={{ ...data.document, id: data.document.id || id }} onChanged={refresh} />
          )}
        </>
      ) : reading ? (
        <IndicateurChargement />
      ) : (
        <ReadFailure cause={cause} onRetry={refresh} />
      )}
    </main>
  );
}

async function readDocument(kind: Shown['kind'], id: string): Promise<Shown> {
  const collection = kind === 'order' ? 'orders' : 'delivery_notes';
  const answer = id ? await apiRequest(recordPath(collection, id)) : undefined;
  if (answer === null) throw new Error('Document illisible');
  const document = answer === undefined ? undefined : recordOf<DeliveryDocument>(answer);
  if (!document || document.deletedAt) throw new ErreurApi(404, 'Document introuvable');
  return { kind, document } as Shown;
}

function ReadFailure({ cause, onRetry }: { cause: unknown; onRetry: () => void }) {
  const { titre, message, reessayer } = classerErreurLecture(cause, {
    titreIntrouvable: 'Document introuvable',
    messageIntrouvable: 'Ce document n’existe plus : il a peut-être été supprimé.',
  });
  return (
    <EmptyState
      variant="error"
      title={titre}
      message={message}
      action={reessayer ? { label: 'Réessayer', onClick: onRetry } : undefined}
    />
  );
}

function Sections({ kind, document }: Shown) {
  const { clientName, clientId, notes, createdAt, updatedAt, warehouseId, id } = document;
  const totalLabel = kind === 'order' ? 'Total net' : 'Total TTC';
  // Reads their names, where no page before has.
  useWarehouse();
  return (
    <div className="scroll stack">
      <Head document={document} icon={kind === 'order' ? 'order' : 'deliveries'} totalLabel={totalLabel} />
      <DetailSection title="Client">
        <InfoRow label="Nom" value={clientName ? <Name>{clientName}</Name> : '—'} />
        {clientId && <InfoRow label="ID Client" value={clientId} mono />}
      </DetailSection>
      <DocumentLines document={document} />
      <Totals document={document} totalLabel={totalLabel} />
      {kind === 'note' && (
        <>
          <Logistics note={document} />
          <DeliveryLinks note={document} />
        </>
      )}
      {notes?.trim() && (
        <DetailSection title="Notes">
          <p className="delivery-lines delivery-notes">
            <Name>{notes}</Name>
          </p>
        </DetailSection>
      )}
      <DetailSection title="Historique">
        {createdAt && <InfoRow label="Créé le" value={<Num>{formatDateHeure(createdAt)}</Num>} />}
        {updatedAt && updatedAt !== createdAt && (
          <InfoRow label="Modifié le" value={<Num>{formatDateHeure(updatedAt)}</Num>} />
        )}
        {warehouseId && <InfoRow label="Entrepôt" value={<Name>{nomEntrepot(warehouseId)}</Name>} />}
        <InfoRow label="ID" value={id} mono />
      </DetailSection>
    </div>
  );
}

interface HeadProps {
  document: DeliveryDocument;
  icon: 'order' | 'deliveries';
  totalLabel: string;
}

function Head({ document, icon, totalLabel }: HeadProps) {
  const { label, tone, icon: statusIcon } = statusOf(document);
  return (
    <section className="card hero">
      <div className="hero__top">
        <span className={`tile tile--${tone}`}>
          <Icon name={icon} />
        </span>
        <span className="action__text">
          <h2 className="hero__name">
            <Num>{document.number || '—'}</Num>
          </h2>
          <Num className="is-soft">{formatDate(document.date)}</Num>
        </span>
        <Chip tone={tone} icon={statusIcon}>
          {label}
        </Chip>
      </div>
      <p className="hero__balance">
        <span className="caps">{totalLabel}</span>
        <Num className="hero__amount">{formatAriary(documentTotal(document))}</Num>
      </p>
    </section>
  );
}

function Totals({ document, totalLabel }: Omit<HeadProps, 'icon'>) {
  const { subtotal, vatAmount, discount, deliveryFee, packagingDeposit, returnsTotal } = document;
  const row = (label: string, amount: unknown, sign = '') =>
    toNumber(amount) > 0 && <InfoRow label={label} value={<Num>{`${sign}${formatAriary(toNumber(amount))}`}</Num>} />;
  return (
    <DetailSection title="Totaux">
      {subtotal != null && <InfoRow label="Sous-total HT" value={<Num>{formatAriary(toNumber(subtotal))}</Num>} />}
      {row('TVA', vatAmount)}
      {row('Remise', discount, '− ')}
      {row('Frais livraison', deliveryFee)}
      {row('Consigne emballage', packagingDeposit)}
      {row('Total retours', returnsTotal, '− ')}
      <InfoRow
        label={<b>{totalLabel}</b>}
        value={
          <b>
            <Num>{formatAriary(documentTotal(document))}</Num>
          </b>
        }
      />
    </DetailSection>
  );
}

const Logistics = ({ note: { deliveryDate, driverName, vehiclePlate } }: { note: DeliveryNote }) => (
  <DetailSection title="Logistique">
    {deliveryDate && <InfoRow label="Date livraison" value={<Num>{formatDate(deliveryDate)}</Num>} />}
    {driverName && <InfoRow label="Chauffeur" value={<Name>{driverName}</Name>} />}
    {vehiclePlate && <InfoRow label="Véhicule" value={vehiclePlate} mono />}
  </DetailSection>
);

/** Its sheet outlives the button: the order may turn out to wait no more. */
function Conversion({ order, onChanged }: { order: Order; onChanged: () => unknown }) {
  const { can } = usePermissions();
  const { online } = useOnline();
  const { visible, actif, raison } = regleTransformerBl(order, { peut: can, enLigne: online });
  const [converted, setConverted] = useState<Order>();
  const close = useCallback(() => setConverted(undefined), []);
  const go = useGo();
  return (
    <>
      {visible && (
        <footer className="delivery-foot">
          {raison && <p className="is-soft">{raison}</p>}
          <Button look="main" icon="deliveries" disabled={!actif} onClick={() => setConverted(order)}>
            {LIBELLE_TRANSFORMER_BL}
          </Button>
        </footer>
      )}
      {converted && (
        <TransformerBlSheet
          bc={converted}
          onClose={close}
          onFait={(avisBl) => {
            close();
            go('/livraisons', { replace: true, state: { avisBl } });
          }}
          onHorsAttente={onChanged}
        />
      )}
    </>
  );
}
