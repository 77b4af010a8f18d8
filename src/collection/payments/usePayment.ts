/* What one opening of the payment sheet keeps. */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { useLatest } from '../../kit/useLatest';
import { noteRecorded } from '../../slips/recordedSinceRead';
import { type RoundingTerms, readRoundingTerms, TERMS_TO_READ } from '../../slips/roundingTerms';
import type { Parts, SlipPart } from '../../slips/slipParts';
import type { SettlementSlip } from '../../slips/slipRecord';
import type { PaymentKind } from './paymentMarker';
import { sayCollected, sayPaidBack } from './paymentOutcomes';
import { openPayment } from './paymentSession';

export function usePaymentSession(slip: SettlementSlip, kind: PaymentKind, onSuccess: () => void) {
  const succeed = useLatest(onSuccess);
  const [session] = useState(() =>
    openPayment(slip, kind, (recorded) => {
      const say = kind === 'remboursement' ? sayPaidBack : sayCollected;
      noteRecorded(slip.id, recorded === undefined ? undefined : say(slip.number || slip.id, recorded));
      succeed.current();
    }),
  );
  const state = useSyncExternalStore(session.subscribe, session.state);
  useEffect(() => session.start(), [session]);
  return { session, state };
}

/** The empty text of an empty field. */
export type TypedAmount = number | '';

const NOTHING: Parts<TypedAmount> = { product: '', packaging: '' };

/** The amounts typed, until the entry that they belong to is dealt with. */
export function useAmounts(entry: number) {
  const [typed, setTyped] = useState({ entry, amounts: NOTHING });
  const amounts = typed.entry === entry ? typed.amounts : NOTHING;
  const enter = (part: SlipPart, amount: TypedAmount) => setTyped({ entry, amounts: { ...amounts, [part]: amount } });
  return { amounts, enter };
}

/** Whether and how a small gap is settled with a payment: read anew each time the sheet opens. */
export function useRoundingTerms(isPayment: boolean): RoundingTerms {
  const [terms, setTerms] = useState(TERMS_TO_READ);
  useEffect(() => {
    if (!isPayment) return;
    let isOpen = true;
    void readRoundingTerms().then((read) => isOpen && setTerms(read));
    return () => {
      isOpen = false;
    };
  }, [isPayment]);
  return terms;
}
