import { useCallback, useLayoutEffect, useMemo, useReducer, useRef, useState } from 'react';
import { RescheduleSheet } from '../collection/changes/RescheduleSheet';
import { localDayKey } from '../kit/days';
import { EmptyState } from '../kit/EmptyState';
import { vibrate } from '../kit/gestures';
import { useGo } from '../kit/go';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { Note, NoteButton } from '../kit/Note';
import { messageErreurAvecConseil, nettoyerMessage } from '../kit/reads/erreurLecture';
import { recordPath } from '../kit/reads/reads';
import { platform } from '../link/platform';
import { currentUser } from '../link/session';
import { usePermissions } from '../shell/rights';
import { type AgendaProps, RefreshState } from '../slips/BordereauxPage';
import { RecordedNote } from '../slips/RecordedNote';
import { useRecordedTexts } from '../slips/recordedSinceRead';
import { normalizeSlip, type ServerSlip } from '../slips/slipRecord';
import { marquerBordereauxPerimes } from '../slips/slipsStore';
import { AgendaFilters, AgendaTabs, useAgendaFilter } from './AgendaFilters';
import { SlipActionsSheet, ZoneFilterSheet } from './AgendaSheets';
import type { AgendaCommands } from './AgendaSlipCard';
import { AgendaCalendar, DayChoice, LitigeList, OverdueList } from './AgendaViews';
import { type AgendaPlace, useAgendaPlace } from './agendaPlace';
import { AgendaPayment } from './BordereauxAgendaPayment';
import { MyRecoveryHeader } from './RecoveryHeader';
import { RecoveryReportSheet } from './RecoveryReportSheet';
import { computeRecoveryFigures, slipCountsByZone, zoneFilterLabel } from './recoveryAgenda';
import { buildRecoveryReportData, printRecoveryReport } from './recoveryReport';
import { useAgendaDay } from './useAgendaDay';
import { useAgendaSlips } from './useAgendaSlips';
import { useTodayCollections } from './useTodayCollections';
import { useZones } from './useZones';

type OpenSheet =
  { name: 'actions' | 'payment' | 'reschedule'; slip: ServerSlip } | { name: 'zones' } | { name: 'report' };

/** The collector's days: what falls due, what is late, what is disputed, and what he has collected today. */
export function BordereauxAgenda({ amountFilter, refreshing, refreshNow, children }: AgendaProps) {
  const { today, anchor, setAnchor } = useAgendaDay();
  const filter = useAgendaFilter();
  const { tab, zoneIds, search } = filter;
  const { store, dueOf, dueToday, ...slips } = useAgendaSlips({ zoneIds, search, amountFilter }, localDayKey(today));
  const { luA, erreur, clients } = store;
  const isRead = luA !== null;
  const zones = useZones();
  const collections = useTodayCollections(localDayKey(today));
  const figuresOf = (due?: number) => computeRecoveryFigures(isRead ? due : undefined, collections.collectedToday);
  // The collector signs the report: it leaves nothing out, and counts nothing as due that he has collected since.
  const ofDay = figuresOf(store.perimee ? undefined : slips.totalToday);

  const [sheet, setSheet] = useState<OpenSheet>();
  const close = () => setSheet(undefined);
  const go = useGo();
  const { can } = usePermissions();
  const mayPay = can('settlements:payment');
  const mayReschedule = can('settlements:reschedule');
  const chosen = `${tab} ${localDayKey(anchor)} ${amountFilter} ${zoneIds} ${search}`;
  const place = useAgendaPlace(chosen);
  const openSlip = useCallback(
    (path: string) => {
      place.leave();
      go(path);
    },
    [place, go],
  );
  const commands = useMemo((): AgendaCommands => {
    const opens = (name: 'payment' | 'reschedule') => (slip: ServerSlip) => {
      vibrate(15);
      setSheet({ name, slip });
    };
    return {
      open: (id) => openSlip(recordPath('bordereaux', id)),
      pay: mayPay ? opens('payment') : undefined,
      reschedule: mayReschedule ? opens('reschedule') : undefined,
      choose: (slip) => setSheet({ name: 'actions', slip }),
    };
  }, [openSlip, mayPay, mayReschedule]);

  const [begun, beginAnew] = useReducer((times: number) => times + 1, 0);
  const view = { filters: `${chosen} ${begun}`, place, commands };
  const list = useListStart(`${view.filters} ${isRead}`, search, place);
  /** Earlier days may be many screens long: one tap leads over them to the day's figures, and the next one back. */
  const jump = () => {
    const scroller = list.current!.closest('.scroll')!;
    if (scroller.scrollTop > 0) scroller.scrollTop = 0;
    else beginAnew();
  };
  const recorded = useRecordedTexts();
  // One customer after the other pays: the list keeps its room.
  const lastRecorded = recorded.texts.slice(-1);
  const print = (paper: '58mm' | '88mm') => {
    const { treasury } = collections;
    const now = new Date(platform.now());
    const data = buildRecoveryReportData({ user: currentUser(), treasury, collections, figures: ofDay, now });
    if (!data) return;
    vibrate(15);
    printRecoveryReport(data, paper);
  };
  // That the list is old stands above it: what lies before its start is out of sight.
  const state = isRead && (
    <RefreshState
      lastReadAt={luA}
      error={erreur}
      perimee={store.perimee}
      refreshing={refreshing}
      onRetry={refreshNow}
    />
  );
  // They scroll away with the day's figures, but not while they leave slips out: a list would seem to be complete.
  const isNarrowed = zoneIds.length > 0 || filter.isSearching;
  const filters = (
    <AgendaFilters
      filter={filter}
      zones={zoneFilterLabel(zoneIds, zones.data ?? [])}
      onChooseZones={() => setSheet({ name: 'zones' })}
    />
  );
  return (
    <>
      <AgendaTabs
        value={tab}
        counts={{ overdue: slips.overdue.length, litige: slips.disputed.length }}
        onChange={(next) => {
          setAnchor(today);
          filter.setTab(next);
        }}
        onAgain={jump}
      />
      {children}
      {tab === 'calendar' && <DayChoice anchor={anchor} today={today} onChange={setAnchor} />}
      {(erreur !== null && state) || lastRecorded.length > 0 ? (
        <div className="agenda-notes stack">
          <RecordedNote texts={lastRecorded} forget={recorded.forget} />
          {erreur !== null && state}
        </div>
      ) : null}
      {isNarrowed && filters}
      <PullToRefresh onRefresh={store.refresh} className="stack">
        {!isNarrowed && filters}
        <MyRecoveryHeader
          collections={collections}
          dueToday={isRead ? dueToday : undefined}
          figures={figuresOf(dueToday.total)}
          onOpenTreasury={() => go('/tresorerie')}
          onOpenReport={() => setSheet({ name: 'report' })}
        />
        {zones.error !== null && !zones.reading && (
          <Note
            tone="error"
            text={`Zones de livraison non chargées (${nettoyerMessage(zones.error)}) : le filtre par zone est vide.`}
            button={<NoteButton action={zones.refresh}>Réessayer</NoteButton>}
          />
        )}
        {erreur === null && state}
        <div ref={list} className="list agenda">
          {!isRead ? (
            erreur === null || refreshing ? (
              <ListSkeleton rows={6} />
            ) : (
              <EmptyState
                variant="error"
                title="Bordereaux non chargés"
                message={messageErreurAvecConseil(erreur, 'Vérifiez la connexion.')}
                action={{ label: 'Réessayer', onClick: refreshNow }}
              />
            )
          ) : tab === 'calendar' ? (
            <AgendaCalendar
              {...view}
              findSlips={slips.findOpen}
              today={today}
              anchor={anchor}
              opensAtAnchor={search === ''}
              dueOf={dueOf}
            />
          ) : tab === 'overdue' ? (
            <OverdueList {...view} slips={slips.overdue} dueOf={dueOf} />
          ) : (
            <LitigeList {...view} slips={slips.disputed} />
          )}
        </div>
      </PullToRefresh>

      {sheet?.name === 'zones' && (
        <ZoneFilterSheet
          zones={zones.data ?? []}
          slipCountsByZone={slipCountsByZone(store.slips, clients)}
          selected={zoneIds}
          onChange={filter.setZoneIds}
          onClose={close}
        />
      )}
      {sheet?.name === 'report' && (
        <RecoveryReportSheet
          collections={collections}
          figures={ofDay}
          slipsError={refreshing ? null : erreur}
          onRetrySlips={refreshNow}
          onPrint={can('settlements:print') ? print : undefined}
          onClose={close}
        />
      )}
      {sheet?.name === 'actions' && (
        <SlipActionsSheet
          slip={sheet.slip}
          phone={clients.find(({ id }) => String(id) === String(sheet.slip.clientId))?.phone}
          commands={commands}
          onLitige={
            can('settlements:litige')
              ? () => openSlip(`${recordPath('bordereaux', sheet.slip.id)}?action=litige`)
              : undefined
          }
          onClose={close}
        />
      )}
      {sheet?.name === 'payment' && (
        <AgendaPayment
          slip={sheet.slip}
          onSuccess={() => {
            marquerBordereauxPerimes();
            void collections.reload();
          }}
          onClose={close}
        />
      )}
      {sheet?.name === 'reschedule' && (
        <RescheduleSheet
          slip={normalizeSlip(sheet.slip)}
          onSuccess={() => marquerBordereauxPerimes()}
          onDoubt={() => marquerBordereauxPerimes()}
          onClose={close}
        />
      )}
    </>
  );
}

/** Each list begins at the top, with the day's figures a pull away. */
function useListStart(of: string, search: string, place: AgendaPlace) {
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each list
  useLayoutEffect(() => {
    const scroller = list.current!.closest('.scroll')!;
    // The calendar has gone to its day, or the list to where it was left.
    if (scroller.scrollTop > 0 && (search === '' || place.read() > 0)) return;
    scroller.scrollTop += list.current!.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
  }, [of]);
  return list;
}
