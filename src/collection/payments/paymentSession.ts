import { watchEarlierSend } from '../../journal/earlierSend';
import { ecritureAEnvoyer, lireEcriture, type MarqueEcriture, owesAnswer } from '../../journal/marker';
import type { Press } from '../../journal/useGuardedSend';
import { roundTo } from '../../kit/formats';
import { createScreenState } from '../../kit/screenState';
import { type PartSums, SLIP_PARTS } from '../../slips/slipParts';
import type { SettlementSlip } from '../../slips/slipRecord';
import { MSG_NOT_SENT } from '../confirmDue';
import {
  allInWords,
  libelleEtapesRestantes,
  montantsDejaEnregistres,
  type PaymentKind,
  paymentId,
  sentWith,
  verifierEtapesPaiement,
} from './paymentMarker';
import { sayAlreadyRecorded, sayNeverReceived } from './paymentOutcomes';
import { enregistrerPaiementBordereau, outcomeFound, type PaymentOrder, type RoundedRest } from './slipPaymentWrite';

/** What one opening of the payment sheet knows of the payments that it, or an earlier one, has sent. */
export interface PaymentState {
  /** Nothing leaves while nobody knows whether an earlier send was recorded. */
  doubt: { label: string; checking: boolean } | null;
  /** The parts that an interrupted send has recorded. */
  recorded: PartSums;
  /** What became of a payment. */
  news: { tone: 'info' | 'success'; text: readonly string[] } | null;
  /** A payment was recorded with its rounding: the sheet shows nothing else any more. */
  settled: RoundedRest | null;
  /** Counts the entries: another number means that the amounts typed are dealt with. */
  entry: number;
}

/** The payments of which pages have heard: several presses, and openings of the sheet, may learn of one. */
const told = new Set<string>();

/**
 * `onSuccess`: the server computer holds so much more than the page knows, which has to read the slip again. Nobody can tell
 * how much after a payment in doubt that its user has given up.
 */
export function openPayment(slip: SettlementSlip, kind: PaymentKind, onSuccess: (recorded?: number) => void) {
  const screen = createScreenState<PaymentState>({
    doubt: doubtNow(true),
    recorded: recordedNow(),
    news: null,
    settled: null,
    entry: 0,
  });
  const state = screen.read;

  function doubtNow(checking: boolean): PaymentState['doubt'] {
    const marker = lireEcriture(kind, slip.id);
    return marker && owesAnswer(marker) ? { label: libelleEtapesRestantes(marker), checking } : null;
  }
  function recordedNow(): PartSums {
    return montantsDejaEnregistres(slip.id, kind);
  }
  function change(changes: Partial<PaymentState>): void {
    screen.change({ recorded: recordedNow(), ...changes });
  }
  /** `collected`: the parts of the payment that are recorded. Tells whether one of them is news. */
  function tellPage(marker: MarqueEcriture, collected: PartSums): boolean {
    const news = SLIP_PARTS.filter((part) => collected[part] && !told.has(paymentId(marker, part)));
    for (const part of news) told.add(paymentId(marker, part));
    if (news.length > 0) onSuccess(roundTo(news.reduce((sum, part) => sum + collected[part]!, 0)));
    return news.length > 0;
  }

  let held: PartSums = {};
  const find = (marker: MarqueEcriture) => {
    held = montantsDejaEnregistres(slip.id, kind);
    return verifierEtapesPaiement(slip.id, kind, marker, held);
  };
  const earlierSend = watchEarlierSend(kind, slip.id, find, (earlier) => {
    if (!earlier) return state().doubt && change({ doubt: null });
    const label = libelleEtapesRestantes(earlier.marker);
    switch (earlier.state) {
      case 'checking':
      case 'unknown':
        return change({ doubt: { label, checking: earlier.state === 'checking' } });
      case 'partly':
        change({ doubt: null });
        tellPage(earlier.marker, state().recorded);
        return;
      case 'absent':
        return change({ doubt: null, news: { tone: 'info', text: sayNeverReceived(label) } });
      case 'recorded': {
        const { text, collected } = outcomeFound(slip, sentWith(earlier.marker).arrondi, held);
        change({ doubt: null, news: { tone: 'info', text }, entry: state().entry + 1 });
        tellPage(earlier.marker, collected);
      }
    }
  });

  return {
    state,
    subscribe: screen.subscribe,

    /** The sheet shows, until the result is called. A write under way then goes on. */
    start: earlierSend.open,
    /** Asks the server computer about a send in doubt. */
    verifierEnvoiPaiementPrecedent: earlierSend.check,

    /**
     * Tells whether the sheet has nothing left to say. Fails with the sentence to show. `confirm` fails when the slip is not
     * as the user has seen it.
     */
    async pay(
      press: Press,
      order: Omit<PaymentOrder, 'slip' | 'kind'>,
      confirm?: () => Promise<void>,
    ): Promise<boolean> {
      const { entry } = state();
      const isPast = () => state().entry !== entry;
      change({ news: null });
      await confirm?.();
      // The sheet has gone meanwhile, another user has signed in, or this one has gone on: nothing leaves in his name.
      if (!press.isOpen() || isPast() || !press.isAwaited()) throw new Error(MSG_NOT_SENT);
      const marker = ecritureAEnvoyer(kind, slip.id);
      const result = await enregistrerPaiementBordereau(press, { ...order, slip, kind });
      if (result.outcome === 'failed') {
        if (isPast()) return false;
        change({ doubt: doubtNow(false) });
        tellPage(marker, state().recorded);
        throw new Error(result.message);
      }
      const isNews = tellPage(marker, result.collected);
      if (isPast() && !isNews) return false;
      const next = { doubt: null, entry: entry + 1 };
      if (isPast() || !press.isAwaited()) {
        // The user has gone on to another payment: this outcome must not end that, and he has to know before he adds to it.
        const text = result.outcome === 'recorded' ? sayAlreadyRecorded(allInWords(order.amounts)) : result.text;
        change({ news: { tone: 'info', text }, ...(!isPast() && next) });
        return false;
      }
      switch (result.outcome) {
        case 'recorded':
          change({ doubt: null });
          return true;
        case 'found':
          change({ ...next, news: { tone: 'info', text: result.text } });
          return false;
        case 'rounded': {
          const { text, found, onePart, remaining } = result;
          change({ ...next, news: { tone: found ? 'info' : 'success', text }, settled: { onePart, remaining } });
          return false;
        }
      }
    },

    /** The user says that the next entry is another payment: it gets ids of its own. */
    startAnew(): void {
      earlierSend.startAnew();
      change({ news: null, entry: state().entry + 1 });
      onSuccess();
    },
  };
}
