import { useState } from 'react';
import { useParams } from 'react-router';
import { IconButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { useGo } from '../kit/go';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { Name } from '../kit/Num';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { isTrue } from '../kit/reads/recordValues';
import { usePermissions } from '../shell/rights';
import { useTreasuryDeletion } from './deleteTreasury';
import { TreasuryContent } from './TreasuryContent';
import { type TreasurySheet, TreasurySheets } from './TreasurySheets';
import { treasuryType } from './treasuryRecord';
import { usePendingTransfers, useTreasuries, useTreasury, useTreasuryMovements } from './useTreasuries';

/** One cash box or account: its money, what can be done with it, and what happened to it. */
export function TreasuryDetail() {
  const { id = '' } = useParams();
  return <TreasuryPage key={id} id={id} />;
}

function TreasuryPage({ id }: { id: string }) {
  const { treasury, loading, error, refresh: refreshTreasury } = useTreasury(id);
  const movements = useTreasuryMovements(id);
  const pending = usePendingTransfers(id);
  const { all, accessible, refresh: refreshOthers } = useTreasuries();
  const refresh = () => Promise.all([refreshTreasury(), movements.refresh(), pending.refresh(), refreshOthers()]);
  useReloadOnReconnect(error !== null, refresh);

  const [sheet, setSheet] = useState<TreasurySheet>();
  const { can } = usePermissions();
  const go = useGo();
  const deletion = useTreasuryDeletion(() => go('/tresorerie', { replace: true }));

  if (loading) {
    return (
      <main className="page">
        <PageHeader title="Caisse" subtitle="Chargement…" showBack />
        <div className="scroll list">
          <ListSkeleton rows={6} />
        </div>
      </main>
    );
  }
  const isRead = treasury !== null && error === null;
  return (
    <main className="page">
      {isRead ? (
        <>
          <PageHeader
            title={
              <span className="clamp-2 header__name">
                <Name>{treasury.name}</Name>
              </span>
            }
            subtitle={`${treasuryType(treasury).label} · ${isTrue(treasury.isOpen) ? 'Ouverte' : 'Fermée'}`}
            showBack
            rightAction={
              <>
                <IconButton icon="print" label="Imprimer" onClick={() => setSheet({ name: 'print' })} />
                <IconButton icon="refresh" label="Rafraîchir" onClick={refresh} />
                {(can('treasury:edit') || can('treasury:delete')) && (
                  <IconButton
                    icon="other-actions"
                    label="Plus d'actions"
                    onClick={() => setSheet({ name: 'config' })}
                  />
                )}
              </>
            }
          />
          <PullToRefresh onRefresh={refresh} className="stack">
            <TreasuryContent
              treasury={treasury}
              treasuries={accessible}
              movements={movements}
              transfers={pending.transfers}
              isBusy={sheet !== undefined}
              onAct={(next) => {
                setSheet(next);
                // Cash may have come or gone since the page was read: both rest on the balance as it is now.
                if (next.name === 'close' || next.name === 'open') void refresh();
              }}
            />
          </PullToRefresh>
        </>
      ) : (
        <>
          <PageHeader title="Caisse introuvable" showBack />
          <div className="scroll scroll--centre">
            <EmptyState
              variant="error"
              title="Impossible de charger la caisse"
              message={error ?? 'Caisse inaccessible'}
              action={{ label: 'Réessayer', onClick: refresh }}
            />
          </div>
        </>
      )}
      {treasury && sheet && (
        // Also while the treasury cannot be read again: the sheet may have to say what became of an entry.
        <TreasurySheets
          sheet={sheet}
          treasury={treasury}
          treasuries={{ all, accessible }}
          deletion={deletion}
          refresh={refresh}
          relire={refreshTreasury}
          onChange={setSheet}
        />
      )}
    </main>
  );
}
