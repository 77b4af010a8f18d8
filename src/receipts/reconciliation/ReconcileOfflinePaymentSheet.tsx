import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useGuardedSend } from '../../journal/useGuardedSend';
import { Button } from '../../kit/Button';
import { formatDate, formatAriaryCentimes as money } from '../../kit/formats';
import { vibrate } from '../../kit/gestures';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { useOnline, useReloadOnReconnect } from '../../kit/online';
import { useRead } from '../../kit/reads/useRead';
import { useScreenState } from '../../kit/screenState';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { useLatest } from '../../kit/useLatest';
import { age, platform } from '../../link/platform';
import { currentUser } from '../../link/session';
import { type RoundingTerms, readRoundingTerms, TERMS_TO_READ } from '../../slips/roundingTerms';
import { TreasuryField } from '../../treasury/TreasuryField';
import { caissesUtilisables, choisirCaisseParDefaut } from '../../treasury/usableTreasuries';
import { useTreasuries } from '../../treasury/useTreasuries';
import { LATE_ARRIVAL_MS } from '../lateSends';
import {
  getSendingReconciliation,
  type OfflinePayment,
  partsDeTentative,
  type ReconciliationAttempt,
  resteARapprocher,
} from '../offlinePayment';
import { endOf } from '../reconciliationReports';
import { minutesAvantAbandon } from '../resumeReconciliation';
import { ReconciliationAmounts } from './ReconciliationAmounts';
import { ReconciliationResume } from './ReconciliationResume';
import { ReconciliationSlips } from './ReconciliationSlips';
import { reconciliationForm } from './reconciliationForm';
import {
  MSG_OFFLINE_ABANDON,
  MSG_OFFLINE_RESUME,
  openReconciliation,
  overpaidAlert,
  type Turn,
} from './reconciliationSession';

export interface ReconcileOfflinePaymentSheetProps {
  /** As it is stored now. */
  record: OfflinePayment;
  onClose: () => void;
  /** The receipts may have changed: they have to be read again. */
  onDone: () => void;
}

const LIMIT_MS = 90_000;

const LATE_SEND = {
  timeoutMs: LIMIT_MS,
  startsLimit: true,
  timeoutText: 'Délai dépassé — la tentative est conservée, utilisez « Reprendre la synchronisation »',
};
const LATE_RESUME = { timeoutMs: LIMIT_MS, timeoutText: 'Délai dépassé — réessayez « Reprendre la synchronisation »' };

/** Settles a receipt on one of the customer's slips, or finishes what was interrupted. */
export function ReconcileOfflinePaymentSheet({ record, onClose, onDone }: ReconcileOfflinePaymentSheetProps) {
  const done = useLatest(onDone);
  const [session] = useState(() => openReconciliation(record, () => done.current()));
  const state = useScreenState(session);
  const { choice } = state;
  const { online } = useOnline();
  const terms = useRoundingTerms();
  const guard = useGuardedSend(onClose);
  const { busy, alert, showAlert } = guard;
  const sending = getSendingReconciliation(record);

  const choosesSlip = !sending && !state.result;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a receipt that was read anew may have changed with its slips
  useEffect(() => {
    if (online && choosesSlip) void session.readSlips();
  }, [online, choosesSlip, record, session]);
  useEffect(() => {
    // A time limit frees the button too, while the write goes on.
    if (!busy) done.current();
  }, [busy, done]);
  useReloadOnReconnect(alert === MSG_OFFLINE_RESUME || alert === MSG_OFFLINE_ABANDON, showAlert);

  const method = record.method || 'cash';
  const [chosenId, setChosenId] = useState('');
  const { accessible, ...treasuries } = useTreasuries();
  const usable = caissesUtilisables(accessible, method, currentUser()?.id);
  const treasuryId = choisirCaisseParDefaut(usable, chosenId || (sending?.treasuryId ?? ''), method);
  // What was chosen by itself stays too: a fresh list must not send the money elsewhere under the user's thumb.
  if (!treasuries.loading && treasuryId !== chosenId) setChosenId(treasuryId);
  const treasury = usable.find(({ id }) => id === treasuryId);
  const treasuryField = (
    <TreasuryField method={method} usable={usable} read={treasuries} chosen={treasury} onChoose={setChosenId} />
  );

  const press = (run: (turn: Turn) => Promise<void>, options: Parameters<typeof guard.send>[1]) =>
    guard.send(async ({ isLatest, isOpen, startLimit }) => {
      const isCurrent = () => isLatest() && isOpen();
      try {
        await run({ isCurrent, startLimit });
        if (isCurrent()) vibrate(session.read().result?.isAbandoned ? 30 : 50);
      } catch (error) {
        if (isCurrent()) vibrate(80);
        throw error;
      }
    }, options);

  const body = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a slip from far down the list is shown from its top
  useLayoutEffect(() => void body.current?.scrollTo(0, 0), [choice?.slip.id]);
  const sheet = {
    title: "Rapprocher l'encaissement",
    initialHeightPct: 90,
    alerteEntiere: true,
    scrollRef: body,
    onClose: guard.close,
  };
  const subject = <Subject record={record} online={online} />;

  // Something else may have settled the attempt meanwhile.
  const watched = record.reconciliations.find(({ sessionId }) => sessionId === state.watched);
  const end = state.result ?? (busy ? null : endOf(watched));
  if (end) {
    return (
      <BottomSheet
        {...sheet}
        alerte={alert ?? (state.result ? undefined : overpaidAlert(record))}
        footer={<Button onClick={guard.close}>Fermer</Button>}
      >
        {subject}
        <Note tone="success" title={end.title} text={end.text} />
      </BottomSheet>
    );
  }

  if (sending) {
    return (
      <BottomSheet
        {...sheet}
        alerte={alert}
        footer={
          <Button
            look="main"
            tone="warning"
            icon="resume"
            busy={busy}
            onClick={() => {
              const choice = { chosenId: treasuryId, accessible, refresh: treasuries.refresh };
              press((turn) => session.resume(choice, turn), LATE_RESUME);
            }}
          >
            {busy ? 'Reprise…' : 'Reprendre la synchronisation'}
          </Button>
        }
      >
        {subject}
        <ReconciliationResume
          attempt={sending}
          mayAbandon={state.failedResumes > 0 || isLongOver(sending)}
          busy={busy}
          onAbandon={() => press(session.abandon, { timeoutMs: null })}
        >
          {(state.needsTreasury || usable.length > 0) && treasuryField}
        </ReconciliationResume>
      </BottomSheet>
    );
  }

  if (!choice) {
    return (
      <BottomSheet {...sheet} alerte={alert}>
        {subject}
        <ReconciliationSlips
          clientName={record.clientName}
          slips={state.slips}
          error={state.slipsError}
          onChoose={(slip) => {
            showAlert();
            session.choose(slip);
          }}
        />
      </BottomSheet>
    );
  }

  const hasOtherSlip = Boolean(state.slips?.some(({ id }) => id !== choice.slip.id));
  const form = reconciliationForm({ receipt: record, ...choice, hasOtherSlip, treasury, terms, online, busy });
  return (
    <BottomSheet
      {...sheet}
      alerte={alert}
      footer={
        <Button
          look="main"
          icon={form.waiting ? 'waiting' : undefined}
          busy={busy}
          disabled={!form.button.enabled}
          onClick={() => press((turn) => session.reconcile(form, treasuryId, turn), LATE_SEND)}
        >
          {form.button.label}
        </Button>
      }
    >
      {subject}
      <ReconciliationAmounts
        slip={choice.slip}
        form={form}
        typed={choice.typed}
        onEnter={(part, typed) => {
          showAlert();
          session.enter(part, typed, form);
        }}
        onChange={() => {
          showAlert();
          session.changeSlip();
        }}
      />
      <div>
        {treasuryField}
        {treasury && <p className="field__help">{`→ alimente ${treasury.name}`}</p>}
      </div>
    </BottomSheet>
  );
}

/** Nothing of it is on its way any more: it can be given up, also where a resume hangs instead of failing. */
const isLongOver = (attempt: ReconciliationAttempt): boolean =>
  age(Date.parse(attempt.reconciledAt)) > LATE_ARRIVAL_MS &&
  minutesAvantAbandon(attempt, partsDeTentative(attempt), platform.now()) === 0;

function Subject({ record, online }: { record: OfflinePayment; online: boolean }) {
  return (
    <>
      <div className="subject">
        <p className="subject__name clamp-2">{record.clientName ? <Name>{record.clientName}</Name> : 'Sans client'}</p>
        <p className="subject__line">
          {`Encaissé le ${formatDate(record.collectedAt)} · Reliquat :`} <Num>{money(resteARapprocher(record))}</Num>
        </p>
      </div>
      {!online && (
        <Note
          tone="warning"
          icon="offline"
          text="Connexion requise — le rapprochement sera possible au retour du réseau."
        />
      )}
    </>
  );
}

/** Whether and how a small gap is settled: read anew each time the sheet opens, and when the link is back. */
function useRoundingTerms(): RoundingTerms {
  const { data = TERMS_TO_READ, refresh } = useRead({ of: 'reglage', read: readRoundingTerms });
  useReloadOnReconnect(true, refresh);
  return data;
}
