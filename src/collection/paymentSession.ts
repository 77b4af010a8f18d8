import { watchEarlierSend } from '../journal/earlierSend';
import {
  type EcritureForm,
  holdEcriture,
  lireEcriture,
  type MarqueEcriture,
  openForm,
  oublierEcriture,
  owesAnswer,
} from '../journal/marker';
import type { SettlementSlip } from '../slips/slipRecord';
import type { PartSums } from './paymentForm';
import {
  allInWords,
  libelleEtapesRestantes,
  montantsDejaEnregistres,
  type PaymentKind,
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

export type PaymentSession = ReturnType<typeof openPayment>;

/** `onSuccess`: something was recorded, and the page has to read the slip again. */
export function openPayment(slip: SettlementSlip, kind: PaymentKind, onSuccess: () => void) {
  const form: EcritureForm = { type: kind, id: slip.id };
  let state: PaymentState = { doubt: doubtNow(true), recorded: recordedNow(), news: null, settled: null, entry: 0 };
  const listeners = new Set<() => void>();

  function doubtNow(checking: boolean): PaymentState['doubt'] {
    const marker = lireEcriture(kind, slip.id);
    return marker && owesAnswer(marker) ? { label: libelleEtapesRestantes(marker), checking } : null;
  }
  function recordedNow(): PartSums {
    return montantsDejaEnregistres(slip.id, kind);
  }
  function change(changes: Partial<PaymentState>): void {
    state = { ...state, recorded: recordedNow(), ...changes };
    for (const listener of [...listeners]) listener();
  }

  let held: PartSums = {};
  const find = (marker: MarqueEcriture) => {
    held = montantsDejaEnregistres(slip.id, kind);
    return verifierEtapesPaiement(slip.id, kind, marker, held);
  };
  const earlierSend = watchEarlierSend(kind, slip.id, find, (earlier) => {
    if (!earlier) return state.doubt && change({ doubt: null });
    const label = libelleEtapesRestantes(earlier.marker);
    switch (earlier.state) {
      case 'checking':
      case 'unknown':
        return change({ doubt: { label, checking: earlier.state === 'checking' } });
      case 'partly':
        return change({ doubt: null });
      case 'absent':
        return change({ doubt: null, news: { tone: 'info', text: sayNeverReceived(label) } });
      case 'recorded': {
        const { text } = outcomeFound(slip, sentWith(earlier.marker).arrondi, held);
        change({ doubt: null, news: { tone: 'info', text }, entry: state.entry + 1 });
        onSuccess();
      }
    }
  });

  return {
    state: () => state,
    subscribe(listener: () => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },

    /** The sheet shows, until the result is called. A write under way then goes on. */
    start(): () => void {
      const release = holdEcriture(form);
      return () => {
        earlierSend.drop();
        release();
      };
    },
    /** Asks the server computer about a send in doubt. */
    verifierEnvoiPaiementPrecedent: earlierSend.check,

    /** Tells whether the sheet has nothing left to say. Fails with the sentence to show. */
    async pay(order: Omit<PaymentOrder, 'slip' | 'kind'>): Promise<boolean> {
      const { entry } = state;
      change({ news: null });
      const result = await enregistrerPaiementBordereau({ ...order, slip, kind });
      if (state.entry !== entry) {
        // The user has gone on to another entry meanwhile, which this outcome must not end.
        if (result.outcome === 'unknown' || result.outcome === 'failed') return false;
        const text = result.outcome === 'recorded' ? sayAlreadyRecorded(allInWords(order.amounts)) : result.text;
        change({ news: { tone: 'info', text } });
        onSuccess();
        return false;
      }
      switch (result.outcome) {
        case 'unknown':
          change({ doubt: doubtNow(false) });
          throw new Error(result.message);
        case 'failed':
          change({ doubt: null });
          throw new Error(result.message);
        case 'recorded':
          change({ doubt: null });
          onSuccess();
          return true;
        case 'found':
          change({ doubt: null, news: { tone: 'info', text: result.text }, entry: entry + 1 });
          onSuccess();
          return false;
        case 'rounded': {
          const { text, found, onePart, remaining } = result;
          const news = { tone: found ? 'info' : 'success', text } as const;
          change({ doubt: null, news, settled: { onePart, remaining }, entry: entry + 1 });
          // The page reads the slip again once the outcome was seen, or at once when the sheet has gone.
          if (openForm(kind, slip.id) !== form) onSuccess();
          return false;
        }
      }
    },

    /** The user says that the next entry is another payment: it gets ids of its own. */
    startAnew(): void {
      earlierSend.drop();
      oublierEcriture(kind, slip.id);
      change({ doubt: null, news: null, entry: state.entry + 1 });
    },

    /** The user closes the sheet: the page learns what was recorded without an end of its own. */
    close(): void {
      if (state.settled || Object.keys(state.recorded).length > 0) onSuccess();
    },
  };
}
