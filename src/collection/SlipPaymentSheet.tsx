import { useEffect, useState, useSyncExternalStore } from 'react';
import { type Press, useGuardedSend } from '../journal/useGuardedSend';
import { BottomSheet } from '../kit/BottomSheet';
import { formatAriaryCentimes as amount, roundTo } from '../kit/formats';
import { tapFeedback, vibrate } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { Note } from '../kit/Note';
import { Name, Num } from '../kit/Num';
import { readCompany, readHealth } from '../kit/reads';
import { useLatest } from '../kit/useLatest';
import { currentUser } from '../link/session';
import { fixerSeuilPetitsRestes } from '../slips/restesArrondi';
import type { PaymentMethod, SettlementSlip } from '../slips/slipRecord';
import { TreasuryField } from '../treasury/TreasuryField';
import { caissesUtilisables, choisirCaisseParDefaut } from '../treasury/usableTreasuries';
import { useTreasuries } from '../treasury/useTreasuries';
import { EarlierPayment } from './EarlierPayment';
import { PaymentAmounts } from './PaymentAmounts';
import { MethodChoice, ReferenceField } from './PaymentMethodFields';
import {
  type EnteredAmount,
  type Parts,
  type PaymentPart,
  paymentForm,
  type RoundingTerms,
  roundingTerms,
  TERMS_TO_READ,
} from './paymentForm';
import type { PaymentKind } from './paymentMarker';
import { openPayment, type PaymentState } from './paymentSession';
import './SlipPaymentSheet.css';

export interface SlipPaymentSheetProps {
  open: boolean;
  slip: SettlementSlip;
  /** What the part owes, below 0 when it is overpaid. Of a refund: what may be paid back, or 0. */
  productBalance: number;
  packagingBalance: number;
  isRefund?: boolean;
  /** A warning about the balances. */
  notice?: string;
  /** Something was recorded: the slip has to be read again. The sheet closes by itself. */
  onSuccess: () => void;
  onClose: () => void;
}

/** Records money received on a slip, or pays an overpaid part back. */
export function SlipPaymentSheet({ open, ...payment }: SlipPaymentSheetProps) {
  // The amounts, the checks and the outcome belong to one opening, and to one slip.
  return open ? <Payment key={payment.slip.id} {...payment} /> : null;
}

const MSG_TIMEOUT = 'Délai dépassé — le paiement a peut-être été enregistré. Vérifiez avant de recommencer.';

function Payment({
  slip,
  productBalance,
  packagingBalance,
  isRefund = false,
  notice,
  onSuccess,
  onClose,
}: Omit<SlipPaymentSheetProps, 'open'>) {
  const { session, state } = usePaymentSession(slip, isRefund ? 'remboursement' : 'paiement', onSuccess);
  const { settled } = state;
  const guard = useGuardedSend(true, () => {
    session.close();
    onClose();
  });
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

  const balances = { product: productBalance, packaging: packagingBalance };
  const slipNumber = slip.number || slip.id;
  const form = paymentForm({
    ...{ isRefund, slipNumber, balances, treasury, terms, recorded: state.recorded },
    typed: { product: amounts.product.amount, packaging: amounts.packaging.amount },
    inDoubt: state.doubt !== null,
    busy: guard.busy,
    settled: settled !== null,
  });

  const record = async (press: Press) => {
    const { plan, amounts, remainder } = form;
    const shownReference = method === 'cash' ? '' : reference;
    try {
      const isDone = await session.pay({ method, treasuryId, reference: shownReference, plan, amounts, remainder });
      vibrate(50);
      if (isDone) press.close();
    } catch (error) {
      vibrate(80);
      throw error;
    }
  };

  return (
    <BottomSheet
      open
      onClose={guard.close}
      title={isRefund ? 'Enregistrer un remboursement' : 'Enregistrer un paiement'}
      initialHeightPct={settled ? 55 : 88}
      alerte={guard.alert}
      footer={
        <>
          {form.summary.map((line) => (
            <p key={line} className="payment-sheet__summary">
              {line}
            </p>
          ))}
          {form.combined && form.total > 0 && (
            <p className="total-line">
              <span>{isRefund ? 'Total à rembourser' : 'Total à encaisser'}</span>
              <b>
                <Num>{amount(form.total)}</Num>
              </b>
            </p>
          )}
          <button
            type="button"
            className={isRefund ? 'button button--main button--warning tap' : 'button button--main tap'}
            disabled={!form.button.enabled}
            onClick={(e) => {
              tapFeedback(e);
              if (settled) guard.close();
              else guard.send(record, { timeoutText: MSG_TIMEOUT });
            }}
          >
            {guard.busy && <Icon name="waiting" />}
            <span>{form.button.label}</span>
          </button>
        </>
      }
    >
      {notice && <Note tone="warning" text={notice} />}
      <div className="subject">
        <p className="subject__name clamp-2">{slip.clientName ? <Name>{slip.clientName}</Name> : 'Sans client'}</p>
        <p className="subject__line">
          <Num>{slipNumber}</Num>
          <Rest total={roundTo(productBalance + packagingBalance)} settled={settled} />
        </p>
      </div>
      <EarlierPayment
        state={state}
        busy={guard.busy}
        onCheck={() => {
          showAlert();
          void session.verifierEnvoiPaiementPrecedent();
        }}
        onStartAnew={session.startAnew}
      />
      {!settled && (
        <>
          <PaymentAmounts
            form={form}
            isRefund={isRefund}
            texts={{ product: amounts.product.text, packaging: amounts.packaging.text }}
            disabled={state.doubt !== null}
            onEnter={(part, entered) => {
              showAlert();
              enter(part, entered);
            }}
          />
          <MethodChoice method={method} onChoose={setMethod} />
          <div>
            <TreasuryField method={method} usable={usable} read={treasuries} chosen={treasury} onChoose={setChosenId} />
            {treasury && (
              <p className="field__help">{isRefund ? `→ sort de ${treasury.name}` : `→ alimente ${treasury.name}`}</p>
            )}
          </div>
          {method !== 'cash' && <ReferenceField method={method} value={reference} onChange={setReference} />}
        </>
      )}
    </BottomSheet>
  );
}

// ---------- State of one opening ----------

function usePaymentSession(slip: SettlementSlip, kind: PaymentKind, onSuccess: () => void) {
  const succeed = useLatest(onSuccess);
  const [session] = useState(() => openPayment(slip, kind, () => succeed.current()));
  const state = useSyncExternalStore(session.subscribe, session.state);
  useEffect(() => {
    const end = session.start();
    void session.verifierEnvoiPaiementPrecedent();
    return end;
  }, [session]);
  return { session, state };
}

const NOTHING: Parts<EnteredAmount> = { product: { text: '', amount: 0 }, packaging: { text: '', amount: 0 } };

/** The amounts typed, until the entry that they belong to is dealt with. */
function useAmounts(entry: number) {
  const [typed, setTyped] = useState({ entry, amounts: NOTHING });
  const amounts = typed.entry === entry ? typed.amounts : NOTHING;
  const enter = (part: PaymentPart, entered: EnteredAmount) =>
    setTyped({ entry, amounts: { ...amounts, [part]: entered } });
  return { amounts, enter };
}

/** Whether and how a small gap is settled with a payment: read anew each time the sheet opens. */
function useRoundingTerms(isPayment: boolean): RoundingTerms {
  const [terms, setTerms] = useState(TERMS_TO_READ);
  useEffect(() => {
    if (!isPayment) return;
    let isOpen = true;
    void Promise.all([readCompany(), readHealth()]).then(([company, health]) => {
      if (!isOpen) return;
      const read = roundingTerms(company, health);
      if (company) fixerSeuilPetitsRestes(read.setting);
      setTerms(read);
    });
    return () => {
      isOpen = false;
    };
  }, [isPayment]);
  return terms;
}

// ---------- Parts of the sheet ----------

/** What the slip still owes; after a rounding, as the server computer has told. */
function Rest({ total, settled }: { total: number; settled: PaymentState['settled'] }) {
  if (settled && !settled.onePart) return ' · Soldé';
  const rest = settled ? settled.remaining : total;
  return (
    rest !== null && (
      <>
        {' · Reste : '}
        <Num>{amount(rest)}</Num>
      </>
    )
  );
}
