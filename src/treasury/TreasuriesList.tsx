import { useState } from 'react';
import { RoundButton } from '../kit/Button';
import { roundToCent, toNumber } from '../kit/cents';
import { EmptyState } from '../kit/EmptyState';
import { formatAriary } from '../kit/formats';
import { useGo } from '../kit/go';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { LongList } from '../kit/lists/LongList';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { TabBar } from '../kit/lists/TabBar';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { recordPath } from '../kit/reads/reads';
import { isTrue } from '../kit/reads/recordValues';
import { currentUser } from '../link/session';
import { usePermissions } from '../shell/rights';
import { useTreasuryDeletion } from './deleteTreasury';
import { TreasuryFormSheet } from './TreasuryFormSheet';
import { TreasuryActionsSheet } from './TreasuryMenus';
import { PendingTransfersBanner, TreasuryCard } from './TreasuryRows';
import { transfersToDecide } from './transferDecision';
import type { Treasury } from './treasuryRecord';
import { resetTreasuriesCache, usePendingTransfers, useTreasuries } from './useTreasuries';

type Filter = 'all' | 'open' | 'closed';

const NOTHING: Record<Filter, { title: string; message: string }> = {
  all: { title: 'Aucune caisse', message: 'Aucune caisse ne vous est assignée.' },
  open: { title: 'Aucune caisse ouverte', message: 'Changez de filtre pour voir les autres caisses.' },
  closed: { title: 'Aucune caisse fermée', message: 'Changez de filtre pour voir les autres caisses.' },
};

const CARD_PX = 144;

/** The cash boxes and accounts that the user may use. */
export function TreasuriesList() {
  const { accessible, open, myTreasuries, loading, error, relecture, refresh } = useTreasuries();
  const pending = usePendingTransfers();
  const reload = () => Promise.all([refresh(), pending.refresh()]);
  useReloadOnReconnect(error !== null && !relecture, reload);

  const [filter, setFilter] = useState<Filter>('all');
  const [sheet, setSheet] = useState<{ name: 'actions'; treasury: Treasury } | { name: 'form'; treasury?: Treasury }>();
  const close = () => setSheet(undefined);
  const { deleting, remove } = useTreasuryDeletion(refresh);
  const { can } = usePermissions();
  const mayChange = can('treasury:edit') || can('treasury:delete');
  const go = useGo();
  const openPage = (id: string) => go(recordPath('tresorerie', id));

  const closed = accessible.filter(({ isOpen }) => !isTrue(isOpen));
  const shown = { all: accessible, open, closed }[filter];
  const countOf = (treasuries: readonly Treasury[]) => (loading || error !== null ? undefined : treasuries.length);
  const [firstIncoming, ...otherIncoming] = transfersToDecide(
    pending.transfers,
    myTreasuries.map(({ id }) => id),
    currentUser()?.id,
  );

  return (
    <main className="page">
      <PageHeader title="Caisses" subtitle={loading ? 'Chargement…' : error === null && summaryOf(accessible, open)} />
      <TabBar
        label="Caisses"
        options={[
          { value: 'all', label: 'Toutes', badge: countOf(accessible) },
          { value: 'open', label: 'Ouvertes', badge: countOf(open), tone: 'success' },
          { value: 'closed', label: 'Fermées', badge: countOf(closed) },
        ]}
        value={filter}
        onChange={setFilter}
      />
      <PullToRefresh onRefresh={reload} className="list scroll--action">
        {firstIncoming && (
          <PendingTransfersBanner
            count={otherIncoming.length + 1}
            onOpen={() => openPage(firstIncoming.toTreasuryId)}
          />
        )}
        {loading ? (
          <ListSkeleton rows={4} />
        ) : error !== null ? (
          <EmptyState
            variant="error"
            title="Impossible de charger les caisses"
            message={error}
            action={{ label: 'Réessayer', onClick: reload, enCours: relecture }}
          />
        ) : shown.length === 0 ? (
          <EmptyState icon="treasury" {...NOTHING[filter]} />
        ) : (
          <LongList items={shown} of={filter} heightPx={CARD_PX}>
            {(treasury, index) => (
              <TreasuryCard
                key={treasury.id}
                treasury={treasury}
                index={index}
                onOpen={() => openPage(treasury.id)}
                onActions={mayChange ? () => setSheet({ name: 'actions', treasury }) : undefined}
              />
            )}
          </LongList>
        )}
      </PullToRefresh>
      {can('treasury:create') && !loading && error === null && (
        <RoundButton label="Nouvelle caisse" onClick={() => setSheet({ name: 'form' })} />
      )}

      {sheet?.name === 'actions' && (
        <TreasuryActionsSheet
          treasury={sheet.treasury}
          isDeleting={deleting === sheet.treasury.id}
          onEdit={() => setSheet({ name: 'form', treasury: sheet.treasury })}
          onDelete={() => {
            close();
            void remove(sheet.treasury);
          }}
          onClose={close}
        />
      )}
      {sheet?.name === 'form' && (
        <TreasuryFormSheet
          treasury={sheet.treasury}
          onSaved={() => {
            resetTreasuriesCache();
            void refresh();
          }}
          onClose={close}
        />
      )}
    </main>
  );
}

function summaryOf(accessible: readonly Treasury[], open: readonly Treasury[]): string {
  const total = formatAriary(roundToCent(open.reduce((sum, { balance }) => sum + toNumber(balance), 0)));
  const count = accessible.length > 1 ? `${accessible.length} accessibles` : `${accessible.length} accessible`;
  return open.length > 1 ? `${count} · ${total} ouverts` : `${count} · ${total} ouvert`;
}
