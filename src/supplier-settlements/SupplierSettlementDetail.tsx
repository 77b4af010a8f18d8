import { type ReactNode, useMemo, useState } from 'react';
import { useParams } from 'react-router';
import { IconButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { Name } from '../kit/Num';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { classerErreurLecture } from '../kit/reads/erreurLecture';
import type { Supplier, SupplierDocument, SupplierSettlement } from '../purchasing/supplierRecord';
import { useSuppliers } from '../purchasing/useSuppliers';
import { can } from '../shell/rights';
import type { OpenSheet } from './openSheet';
import { ROW_RIGHTS } from './rowActions';
import { settlementActions } from './SettlementActionsSheet';
import { SettlementContent } from './SettlementContent';
import { settlementTotals } from './settlementBalances';
import { numberOrIdRef, trimmed } from './settlementRecord';
import { SettlementSheet } from './settlementSheets';
import { type DocumentsReading, useSettlementDocuments, useSettlementFacts } from './useSettlement';
import { useSettlementCommands } from './useSettlementCommands';
import './settlement.css';

/** What the business owes a supplier on one settlement, how that came about, and everything that can be done about it. */
export function SupplierSettlementDetail() {
  const { settlementId = '' } = useParams();
  return <SettlementPage key={settlementId} settlementId={settlementId} />;
}

type Lists = ReturnType<typeof useSuppliers>;

function SettlementPage({ settlementId }: { settlementId: string }) {
  const lists = useSuppliers();
  const reading = useSettlementDocuments(settlementId, lists.refresh);
  const { documents } = reading;
  const settlement = lists.settlements.find(({ id }) => String(id) === settlementId);
  const isReading = reading.reading || lists.rafraichissement;
  const failure = reading.failure ?? (settlement || isReading ? undefined : lists.erreurLecture);
  const reread = () => Promise.all([reading.read(), lists.refresh()]);
  useReloadOnReconnect(Boolean(failure), reread);

  const panel = failure ? <ReadFailure failure={failure} onRetry={reread} /> : undefined;
  if (settlement && documents) {
    return (
      <OneSettlement
        settlement={settlement}
        documents={documents}
        supplier={lists.suppliers.find(({ id }) => String(id) === String(settlement.supplierId))}
        lists={lists}
        reading={reading}
        panel={panel}
      />
    );
  }
  return <main className="page">{panel ?? (isReading ? <Waiting /> : <NoSettlement />)}</main>;
}

/** Without its documents nobody can tell what a settlement owes. */
const Waiting = () => (
  <>
    <PageHeader title="Bordereau" subtitle="Chargement…" showBack />
    <div className="scroll">
      <ListSkeleton rows={5} />
    </div>
  </>
);

const NoSettlement = () => (
  <>
    <PageHeader title="Bordereau introuvable" showBack />
    <EmptyState
      variant="error"
      title="Bordereau introuvable"
      message="Ce bordereau n’existe plus ou n’est pas accessible."
    />
  </>
);

function ReadFailure({ failure, onRetry }: { failure: unknown; onRetry: () => unknown }) {
  const { titre, message } = classerErreurLecture(failure);
  return (
    <>
      <PageHeader title="Bordereau" showBack />
      <EmptyState
        variant="error"
        title={titre}
        message={message}
        action={{ label: 'Réessayer', onClick: () => void onRetry() }}
      />
    </>
  );
}

interface OneSettlementProps {
  settlement: SupplierSettlement;
  documents: readonly SupplierDocument[];
  /** None when he is archived. */
  supplier: Supplier | undefined;
  lists: Lists;
  reading: DocumentsReading;
  /** In place of the content; open sheets stay. */
  panel: ReactNode;
}

function OneSettlement({ settlement, documents, supplier, lists, reading, panel }: OneSettlementProps) {
  const hasSupplier = supplier !== undefined;
  const facts = useSettlementFacts(settlement, lists.settlements);
  const totals = useMemo(() => settlementTotals(documents), [documents]);
  const held = ROW_RIGHTS.filter(can).join();
  const rights = useMemo(() => held.split(','), [held]);
  const [open, setOpen] = useState<OpenSheet>();
  const reread = () => Promise.all([reading.read(), lists.refresh()]);
  const commands = useSettlementCommands({
    facts,
    documents,
    balance: totals.balance,
    reread,
    refreshLists: lists.refresh,
    onOpen: setOpen,
  });
  return (
    <main className="page">
      {panel ?? (
        <>
          <PageHeader
            title={settlement.number ? <Name>{settlement.number}</Name> : `Bordereau ${numberOrIdRef(settlement)}`}
            subtitle={<Name>{supplier?.name ?? trimmed(settlement.supplierName)}</Name>}
            showBack
            variant="primary"
            rightAction={
              settlementActions({ settlement, hasSupplier, balance: totals.balance }).length > 0 && (
                <IconButton
                  icon="other-actions"
                  label="Plus d'actions"
                  busy={commands.busyId === settlement.id}
                  onClick={() => setOpen({ name: 'actions' })}
                />
              )
            }
          />
          <PullToRefresh onRefresh={reread} className="stack">
            <SettlementContent
              facts={facts}
              documents={documents}
              hasSupplier={hasSupplier}
              rights={rights}
              totals={totals}
              busyId={commands.busyId}
              onAction={commands.onRow}
              onOpen={setOpen}
            />
          </PullToRefresh>
        </>
      )}
      {open && (
        <SettlementSheet
          key={open.name}
          open={open}
          onOpen={setOpen}
          facts={facts}
          supplier={supplier}
          documents={documents}
          totals={totals}
          reading={reading}
          commands={commands}
          onChange={commands.rereadChanged}
        />
      )}
    </main>
  );
}
