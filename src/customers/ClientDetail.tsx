import { type ReactNode, useState } from 'react';
import { useParams } from 'react-router';
import { type Client, initialsOf } from '../client-records/clientRecord';
import { IconButton } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { useGo } from '../kit/go';
import { Code, Name } from '../kit/Num';
import { PageHeader } from '../kit/PageHeader';
import { QuickActionTile } from '../kit/QuickActionTile';
import { ReadView } from '../kit/reads/ReadView';
import { recordOf, recordPath } from '../kit/reads/reads';
import { useRead } from '../kit/reads/useRead';
import { useConfirm } from '../kit/sheets/ConfirmProvider';
import { apiRequest } from '../link/apiRequest';
import { lireEncoursClient } from '../orders/outstanding';
import { IndicateurChargement } from '../shell/IndicateurChargement';
import { usePermissions } from '../shell/rights';
import { ClientFacts } from './ClientFacts';
import { ClientFormSheet } from './ClientFormSheet';
import { NO_CHOICES, readClientChoices } from './clientReads';
import { CLIENT_SHEETS, type ClientSheetName } from './clientSheets';
import { EncoursCard } from './EncoursCard';
import { useClientCommands } from './useClientCommands';
import './ClientDetail.css';

/** One customer: what he owes, how to reach him, and what was agreed with him. */
export function ClientDetail() {
  const { id = '' } = useParams();
  return <ClientPage key={id} id={id} />;
}

function ClientPage({ id }: { id: string }) {
  const read = useRead({ of: id, read: () => readClient(id) });
  const outstanding = useRead({ of: id, read: () => lireEncoursClient(id) });
  const { data: choices = NO_CHOICES } = useRead({ of: 'choices', read: readClientChoices });
  const refresh = () => {
    void outstanding.refresh();
    return read.refresh();
  };

  const [sheet, setSheet] = useState<'form' | ClientSheetName>();
  const close = () => setSheet(undefined);
  const confirm = useConfirm();
  const go = useGo();
  const { busyId, switchStatus, remove } = useClientCommands({
    asksForStatus: true,
    onStatus: (_, status) => read.change((client) => ({ ...client, status })),
    onDeleted: () => go('/clients', { replace: true }),
    onDoubt: read.refresh,
  });
  const { can } = usePermissions();
  const client = read.data;
  const isBusy = busyId !== undefined;

  return (
    <main className="page">
      <PageHeader
        title="Client"
        showBack
        variant="primary"
        rightAction={
          client && (
            <>
              <IconButton icon="reports" label="Voir les encours" onClick={() => setSheet('outstanding')} />
              {can('clients:edit') && <IconButton icon="edit" label="Modifier" onClick={() => setSheet('form')} />}
              {can('clients:toggle_status') && (
                <IconButton
                  icon="power"
                  label={client.status === 'active' ? 'Désactiver' : 'Activer'}
                  disabled={isBusy}
                  onClick={() => switchStatus(client)}
                />
              )}
              {can('clients:delete') && (
                <IconButton icon="delete" label="Supprimer" disabled={isBusy} onClick={() => remove(client)} />
              )}
            </>
          )
        }
      />
      <ReadView read={{ ...read, refresh }} missing="Client introuvable" waiting={<IndicateurChargement />}>
        {(shown) => (
          <div className="scroll stack">
            <Identity client={shown} />
            <EncoursCard read={outstanding} onDetail={() => setSheet('outstanding')} />
            <Contacts client={shown} />
            <Business client={shown} onSheet={setSheet} />
            <ClientFacts client={shown} choices={choices} />
          </div>
        )}
      </ReadView>

      {client && sheet === 'form' && (
        <ClientFormSheet
          client={client}
          onSaved={(saved) => read.change(() => saved)}
          onClose={close}
          onDoubt={read.refresh}
        />
      )}
      {client &&
        sheet &&
        sheet !== 'form' &&
        CLIENT_SHEETS[sheet]({ client, close, confirm, onOutstanding: () => void outstanding.refresh() })}
    </main>
  );
}

const readClient = async (id: string) => recordOf<Client>(await apiRequest(recordPath('clients', id)));

const STATUS_CHIPS: Record<string, ReactNode> = {
  active: <Chip tone="success">Actif</Chip>,
  inactive: <Chip>Inactif</Chip>,
};

const Identity = ({ client: { id, name, status } }: { client: Client }) => (
  <section className="card card--row">
    <span className={status === 'inactive' ? 'tile client__initials' : 'tile tile--brand client__initials'}>
      <Name>{initialsOf(name)}</Name>
    </span>
    <div className="client__identity">
      <h2 className="hero__name">
        <Name>{name}</Name>
      </h2>
      <p className="client__id">
        {STATUS_CHIPS[status ?? '']}
        <Code>#{id}</Code>
      </p>
    </div>
  </section>
);

/** Each opens another application of the phone. */
function Contacts({ client }: { client: Client }) {
  const text = (field: 'phone' | 'email' | 'address') => String(client[field] ?? '').trim();
  const phone = text('phone').replace(/\s/g, '');
  const [email, address] = [text('email'), text('address')] as const;
  return (
    <div className="quick-actions">
      <QuickActionTile icon="call" label="Appeler" tone="success" disabled={!phone} href={`tel:${phone}`} />
      <QuickActionTile icon="write" label="Email" tone="info" disabled={!email} href={`mailto:${email}`} />
      <QuickActionTile
        icon="address"
        label="Itinéraire"
        tone="warning"
        disabled={!address}
        href={`geo:0,0?q=${encodeURIComponent(address)}`}
      />
    </div>
  );
}

function Business({ client, onSheet }: { client: Client; onSheet: (name: ClientSheetName) => void }) {
  const { can } = usePermissions();
  const go = useGo();
  const offersOrder = can('deliveries:create_order');
  const offersReceipt = can('settlements:payment');
  if (!can('nav:settlements') && !offersOrder && !offersReceipt) return null;
  return (
    <div className="quick-actions">
      {can('nav:settlements') && (
        <QuickActionTile
          icon="slips"
          label="Ses bordereaux"
          onClick={() => go(`/bordereaux?recherche=${encodeURIComponent(client.name)}`)}
        />
      )}
      {offersOrder && (
        <QuickActionTile
          icon="order"
          label="Nouveau BC"
          tone="brand"
          disabled={client.status === 'inactive'}
          onClick={() => onSheet('order')}
        />
      )}
      {offersReceipt && (
        <QuickActionTile icon="receipts" label="Encaisser" tone="success" onClick={() => onSheet('receipt')} />
      )}
    </div>
  );
}
