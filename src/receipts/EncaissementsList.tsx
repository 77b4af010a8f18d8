import { useCallback, useEffect, useMemo, useReducer, useRef, useState } from 'react';
import { saveClientsDirectory } from '../client-records/clientsDirectory';
import { lireClientsAvecRelance } from '../client-records/readClients';
import { RoundButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { formatAriaryCentimes as money } from '../kit/formats';
import { FilterBar } from '../kit/lists/FilterBar';
import { LongList } from '../kit/lists/LongList';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { useOnline } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { useScreenState } from '../kit/screenState';
import { useConfirm } from '../kit/sheets/ConfirmProvider';
import { platform, type Stop } from '../link/platform';
import { etatLiaison } from '../link/wifi/etatWifi';
import { reconnecterMaintenant } from '../link/wifi/wifiProbes';
import { can } from '../shell/rights';
import { OfflinePaymentCard } from './OfflinePaymentCard';
import { OfflinePaymentFormSheet } from './OfflinePaymentFormSheet';
import { type OfflinePayment, resteARapprocher } from './offlinePayment';
import { ReceiptActions } from './ReceiptActions';
import { ReceiptNotices } from './ReceiptNotices';
import { deleteOfflinePayment } from './receiptChanges';
import { openReceiptsPage } from './receiptsPass';
import { printOfflineReceipt } from './receiptTicket';
import { ReconcileOfflinePaymentSheet } from './reconciliation/ReconcileOfflinePaymentSheet';
import { totalOf } from './smallRemainders';
import './EncaissementsList.css';

type Filter = 'pending' | 'reconciled' | 'all';

const FILTERS = {
  pending: { label: 'En attente', icon: 'clock', tone: 'warning', none: 'Aucun encaissement en attente' },
  reconciled: { label: 'Rapprochés', icon: 'success', tone: 'success', none: 'Aucun encaissement rapproché' },
  all: { label: 'Tous', icon: 'filter', tone: 'brand', none: 'Aucun encaissement' },
} as const;

type OpenSheet = { name: 'entry'; editing?: OfflinePayment } | { name: 'actions' | 'reconcile'; id: string } | null;

/** One sheet has slid away by then: the next does not meet it. */
const NEXT_SHEET_AFTER_MS = 200;

/** The cash that the user took on this phone, and what has become of it. */
export function EncaissementsList() {
  const [page] = useState(openReceiptsPage);
  const state = useScreenState(page);
  const { receipts } = state;
  const { online } = useOnline();
  const mayCollect = useMayCollect();
  const confirm = useConfirm();
  const [filter, setFilter] = useState<Filter>('pending');
  const [sheet, setSheet] = useState<OpenSheet>(null);
  const nextSheet = useRef<Stop>(undefined);

  useEffect(() => {
    const stop = page.start();
    return () => {
      stop();
      nextSheet.current?.();
    };
  }, [page]);
  useEffect(() => {
    if (!online) return;
    void readCustomers();
    void page.runPass();
  }, [online, page]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: these changes are the event
  useEffect(() => void page.loadContext(), [online, mayCollect, page]);

  const refresh = async () => {
    page.reread();
    if (!online) await reconnecterMaintenant().catch(() => {});
    if (etatLiaison().enLigne) {
      await readCustomers();
      await page.runPass();
    }
    await page.loadContext();
  };

  const byFilter = useMemo(() => {
    const having = (status: OfflinePayment['status']) => receipts.filter((receipt) => receipt.status === status);
    return { pending: having('pending'), reconciled: having('reconciled'), all: receipts };
  }, [receipts]);
  const { pending } = byFilter;
  const total = money(totalOf(pending.map((receipt) => ({ montant: resteARapprocher(receipt) }))));
  const shown = byFilter[filter];
  const openActions = useCallback((id: string) => setSheet({ name: 'actions', id }), []);
  const chosen = sheet && 'id' in sheet ? receipts.find(({ id }) => id === sheet.id) : undefined;
  const close = () => setSheet(null);

  const remove = async (receipt: OfflinePayment) => {
    close();
    const confirmed = await confirm({
      title: "Supprimer l'encaissement ?",
      message: `${money(receipt.amount)} — ${receipt.clientName}. Le reçu déjà imprimé ne sera plus retrouvable dans l'app.`,
      danger: true,
      confirmLabel: 'Supprimer',
    });
    if (!confirmed) return;
    const isDeleted = deleteOfflinePayment(receipt.id);
    page.reread();
    if (isDeleted) return;
    await confirm({
      title: 'Suppression impossible',
      message: 'Cet encaissement a déjà été (partiellement) rapproché ou une synchronisation est en cours.',
      confirmLabel: 'OK',
      hideCancel: true,
    });
  };
  const onSaved = async (receipt: OfflinePayment, isNew: boolean) => {
    page.reread();
    if (!isNew) return;
    const prints = await confirm({
      title: 'Encaissement enregistré',
      message: `${money(receipt.amount)} encaissé pour ${receipt.clientName}.`,
      confirmLabel: 'Imprimer le reçu',
      cancelLabel: 'Plus tard',
    });
    if (prints) printOfflineReceipt(receipt);
  };

  return (
    <main className="page">
      <PageHeader title="Encaissements" subtitle={subtitleOf(receipts.length, pending.length, total)} />
      <FilterBar
        label="État des encaissements"
        options={(Object.keys(FILTERS) as Filter[]).map((value) => ({
          value,
          count: byFilter[value].length,
          ...FILTERS[value],
        }))}
        value={filter}
        onChange={setFilter}
      />
      <PullToRefresh onRefresh={refresh} className={classOf(mayCollect, shown.length > 0)}>
        <ReceiptNotices
          state={state}
          pendingTotal={total}
          pendingCount={pending.length}
          online={online}
          mayCollect={mayCollect}
          onSettle={() => page.settleRemainders(confirm)}
          onClose={page.closeLines}
        />
        <LongList items={shown} heightPx={124}>
          {(receipt, idx) => <OfflinePaymentCard key={receipt.id} rec={receipt} idx={idx} onClick={openActions} />}
        </LongList>
        {shown.length === 0 && (
          <EmptyState
            icon="receipts"
            title={FILTERS[filter].none}
            message={
              mayCollect
                ? 'Encaissez un règlement client même sans réseau avec le bouton « + ».'
                : 'Vous n’avez pas le droit d’encaisser : prévenez le responsable.'
            }
          />
        )}
      </PullToRefresh>
      {mayCollect && <RoundButton label="Nouvel encaissement" onClick={() => setSheet({ name: 'entry' })} />}

      {sheet?.name === 'entry' && <OfflinePaymentFormSheet editing={sheet.editing} onClose={close} onSaved={onSaved} />}
      {chosen && sheet?.name === 'actions' && (
        <ReceiptActions
          receipt={chosen}
          mayCollect={mayCollect}
          online={online}
          onClose={close}
          onReconcile={() => {
            close();
            nextSheet.current = platform.after(NEXT_SHEET_AFTER_MS, () =>
              setSheet({ name: 'reconcile', id: chosen.id }),
            );
          }}
          onPrint={() => {
            close();
            printOfflineReceipt(chosen);
          }}
          onEdit={() => setSheet({ name: 'entry', editing: chosen })}
          onDelete={() => void remove(chosen)}
        />
      )}
      {chosen && sheet?.name === 'reconcile' && (
        <ReconcileOfflinePaymentSheet record={chosen} onClose={close} onDone={page.reread} />
      )}
    </main>
  );
}

const classOf = (hasButton: boolean, hasRows: boolean): string =>
  `list ${hasButton ? 'scroll--action' : ''} ${hasRows ? '' : 'receipts--none'}`;

function subtitleOf(count: number, pending: number, total: string): string {
  if (pending > 0) return `${pending} en attente · ${total}`;
  return count > 1 ? `${count} encaissements` : `${count} encaissement`;
}

/** A right that is withdrawn is gone at once. */
function useMayCollect(): boolean {
  const [, redraw] = useReducer((n: number) => n + 1, 0);
  useEffect(() => platform.on('zuvi.user.updated', redraw), []);
  return can('settlements:payment');
}

/** For entries without a link. */
const readCustomers = (): Promise<void> => lireClientsAvecRelance().then(saveClientsDirectory, () => {});
