import { useEffect, useState } from 'react';
import { type Press, useGuardedSend } from '../../journal/useGuardedSend';
import { Button } from '../../kit/Button';
import { formatAriaryCentimes as money } from '../../kit/formats';
import { vibrate } from '../../kit/gestures';
import { Note } from '../../kit/Note';
import { Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { TotalLine } from '../../kit/TotalLine';
import { currentUser } from '../../link/session';
import { sayOldSlip } from '../../slips/readWholeSlip';
import { useRecordedSinceRead } from '../../slips/recordedSinceRead';
import { SlipSubject } from '../../slips/SlipSubject';
import { eachPart, type Parts, sumOf } from '../../slips/slipParts';
import type { PaymentMethod, SettlementSlip } from '../../slips/slipRecord';
import type { SlipReading } from '../../slips/useSlip';
import { TreasuryField } from '../../treasury/TreasuryField';
import { caissesUtilisables, choisirCaisseParDefaut } from '../../treasury/usableTreasuries';
import { useTreasuries } from '../../treasury/useTreasuries';
import { confirmDue } from '../confirmDue';
import { EarlierPayment } from './EarlierPayment';
import { PaymentAmounts } from './PaymentAmounts';
import { MethodChoice, ReferenceField } from './PaymentMethodFields';
import { type PaymentForm, paymentForm } from './paymentForm';
import { dueAfterSend } from './paymentMarker';
import type { PaymentState } from './paymentSession';
import { useAmounts, usePaymentSession, useRoundingTerms } from './usePayment';
import './SlipPaymentSheet.css';

export interface SlipPaymentSheetProps {
  slip: SettlementSlip;
  /** What the part owes, below 0 when it is overpaid. Of a refund: what may be paid back, or 0. */
  productBalance: number;
  packagingBalance: number;
  isRefund?: boolean;
  /** A warning about the balances. */
  notice?: string;
  /** Each press reads the slip again. */
  reading: SlipReading;
  /** The two balances of a slip that was read meanwhile. */
  balancesOf: (slip: SettlementSlip) => Parts<number>;
  /** Something was recorded, or may have been: the slip has to be read again. The sheet closes by itself. */
  onSuccess: () => void;
  onClose: () => void;
}

const MSG_TIMEOUT = 'Délai dépassé — le paiement a peut-être été enregistré. Vérifiez avant de recommencer.';

/** Records money received on a slip, or pays an overpaid part back. */
export function SlipPaymentSheet({
  slip,
  productBalance,
  packagingBalance,
  isRefund = false,
  notice,
  reading,
  balancesOf,
  onSuccess,
  onClose,
}: SlipPaymentSheetProps) {
  const kind = isRefund ? 'remboursement' : 'paiement';
  const { session, state } = usePaymentSession(slip, kind, onSuccess);
  const { doubt, settled } = state;
  const guard = useGuardedSend(onClose, onSuccess);
  const { showAlert } = guard;
  useEffect(() => {
    // The alert of a second press says nothing of the next entry.
    if (state.entry > 0) showAlert();
  }, [state.entry, showAlert]);
  const terms = useRoundingTerms(!isRefund);
  const { amounts, enter } = useAmounts(state.entry);
  const [method, setMethod] = useState<PaymentMethod>('cash');
  const [reference, setReference] = useState('');
  const [chosenId, setChosenId] = useState('');
  const { accessible, ...treasuries } = useTreasuries();
  const usable = caissesUtilisables(accessible, method, currentUser()?.id);
  const treasuryId = choisirCaisseParDefaut(usable, chosenId, method);
  // What was chosen by itself stays too: a fresh list must not send the money elsewhere under the user's thumb.
  if (treasuryId !== chosenId) setChosenId(treasuryId);
  const treasury = usable.find(({ id }) => id === treasuryId);

  const balances = dueAfterSend(slip, kind, { product: productBalance, packaging: packagingBalance });
  const slipNumber = slip.number || slip.id;
  const form = paymentForm({
    isRefund,
    slipNumber,
    balances,
    treasury,
    terms,
    recorded: state.recorded,
    typed: eachPart((part) => amounts[part] || 0),
    inDoubt: doubt !== null,
    busy: guard.busy,
    settled: settled !== null,
  });

  const readDue = async () => {
    const fresh = await reading.read();
    return fresh && dueAfterSend(fresh, kind, balancesOf(fresh));
  };
  const record = async (press: Press) => {
    const { plan, amounts, remainder } = form;
    const order = { method, treasuryId, reference: method === 'cash' ? '' : reference, plan, amounts, remainder };
    try {
      const isDone = await session.pay(press, order, () => confirmDue(slip.id, balances, readDue));
      vibrate(50);
      if (isDone) press.close();
    } catch (error) {
      vibrate(80);
      throw error;
    }
  };

  const pay = () => guard.send(record, { choice: [form.amounts, method, treasuryId], timeoutText: MSG_TIMEOUT });

  const check = () => {
    showAlert();
    void session.verifierEnvoiPaiementPrecedent();
  };
  const treasuryField = (
    <TreasuryField method={method} usable={usable} read={treasuries} chosen={treasury} onChoose={setChosenId} />
  );
  const hasNoTreasury = usable.length === 0 && !treasuries.loading && !treasuries.relecture;
  const isOld = useRecordedSinceRead(slip.id).length > 0 && reading.failure !== undefined && !settled;

  return (
    <BottomSheet
      onClose={guard.close}
      title={isRefund ? 'Enregistrer un remboursement' : 'Enregistrer un paiement'}
      initialHeightPct={settled ? 55 : 88}
      alerte={doubt ? undefined : (guard.alert ?? (isOld && sayOldSlip(reading.failure?.message)))}
      footer={
        // Why nothing can leave stands above the button, which does what helps.
        doubt ? (
          <Button look="main" busy={doubt.checking} onClick={check}>
            {doubt.checking ? 'Vérification…' : 'Vérifier à nouveau'}
          </Button>
        ) : (
          <>
            {hasNoTreasury && !settled && treasuryField}
            <PaymentSummary form={form} isRefund={isRefund} />
            <Button
              look="main"
              tone={isRefund ? 'warning' : undefined}
              busy={guard.busy}
              disabled={!form.button.enabled}
              onClick={() => (settled ? guard.close() : pay())}
            >
              {form.button.label}
            </Button>
          </>
        )
      }
    >
      {notice && <Note tone="warning" text={notice} />}
      <SlipSubject slip={slip}>
        <Rest total={sumOf(balances)} settled={settled} />
      </SlipSubject>
      <EarlierPayment state={state} busy={guard.busy} onStartAnew={session.startAnew} />
      {!settled && (
        <>
          <PaymentAmounts
            form={form}
            isRefund={isRefund}
            typed={amounts}
            disabled={doubt !== null}
            onEnter={(part, amount) => {
              showAlert();
              enter(part, amount);
            }}
          />
          <MethodChoice method={method} onChoose={setMethod} />
          {!hasNoTreasury && (
            <div>
              {treasuryField}
              {treasury && (
                <p className="field__help">{isRefund ? `→ sort de ${treasury.name}` : `→ alimente ${treasury.name}`}</p>
              )}
            </div>
          )}
          {method !== 'cash' && <ReferenceField method={method} value={reference} onChange={setReference} />}
        </>
      )}
    </BottomSheet>
  );
}

/** What the button will do, where its own label does not say it all. */
function PaymentSummary({ form, isRefund }: { form: PaymentForm; isRefund: boolean }) {
  return (
    <>
      {form.summary.map((line) => (
        <p key={line} className="payment-sheet__summary">
          {line}
        </p>
      ))}
      {form.combined && form.total > 0 && (
        <TotalLine label={isRefund ? 'Total à rembourser' : 'Total à encaisser'}>
          <Num>{money(form.total)}</Num>
        </TotalLine>
      )}
    </>
  );
}

/** What the slip still owes; after a rounding, as the server computer has told. */
function Rest({ total, settled }: { total: number; settled: PaymentState['settled'] }) {
  if (settled && !settled.onePart) return ' · Soldé';
  const rest = settled ? settled.remaining : total;
  return (
    rest !== null && (
      <>
        {' · Reste : '}
        <Num>{money(rest)}</Num>
      </>
    )
  );
}
