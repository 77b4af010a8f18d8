import { MSG_NOT_SENT } from '../../collection/confirmDue';
import { watchEarlierSend } from '../../journal/earlierSend';
import { lireEcriture, type MarqueEcriture, majEcriture, noterExtra, oublierEcriture } from '../../journal/marker';
import { entryOf } from '../../journal/record';
import { texteReponseTardive } from '../../journal/sentences';
import type { DocumentMessage } from '../../journal/useDocumentSend';
import type { EnvoiPrecedent } from '../../journal/useEnvoiPrecedent';
import type { Press } from '../../journal/useGuardedSend';
import { createScreenState } from '../../kit/screenState';
import type { Stop } from '../../link/platform';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import { addPaymentToSettlement } from '../../purchasing/supplierWrites';
import { eachPart, SLIP_PARTS, type SlipPart } from '../../slips/slipParts';
import { type PaymentEntry, partsOf, paymentFields, paymentWords } from './paymentEntry';
import { sayPaid, sayUnpaid } from './paymentOutcomes';
import { PAYMENT, payParts } from './paymentWrite';
import {
  type HeldPayments,
  isAnswered,
  PART_LETTERS,
  readHeldPayments,
  verifierPaiementFournisseur,
} from './recordedPayments';

/** What one opening of the payment sheet knows of the payments that it, or an earlier one, has sent. */
export interface PaymentState {
  /** An earlier send of which nobody has told the user yet what became of it. */
  precedent: EnvoiPrecedent | null;
  /** The outcome of a press or of the earlier send: nothing more is sent in this opening. */
  message: DocumentMessage | undefined;
}

export function openSupplierPayment(settlement: SupplierSettlement) {
  const { id } = settlement;
  const { read: state, change, subscribe } = createScreenState<PaymentState>({ precedent: null, message: undefined });
  /** The sheet has told its user which part is recorded. */
  let isTold = false;
  /** It closes: a press that was still reading would pay the same again. */
  let isPaid = false;

  let held: HeldPayments = eachPart(() => ({ etat: 'inconnu' }));
  const find = async (marker: MarqueEcriture) => {
    held = await readHeldPayments(marker.id);
    // What the office has deleted since has arrived too: entered again, it is another payment.
    return isAnswered(held) ? SLIP_PARTS.filter((part) => held[part].doc) : null;
  };
  const earlierSend = watchEarlierSend(PAYMENT, id, find, (earlier) => {
    if (!earlier) return change({ precedent: null });
    const { marker } = earlier;
    const sent = { libelle: entryOf<{ libelle: string }>(marker)?.libelle ?? '', envoyeLe: marker.date };
    if (earlier.state === 'checking') return change({ precedent: { etat: 'verification', ...sent } });
    if (earlier.state === 'unknown') return change({ precedent: { etat: 'inconnu', ...sent } });
    const found = verifierPaiementFournisseur(held, sentParts(marker));
    if (!found) return change({ precedent: { etat: 'absent', ...sent } });
    isTold = true;
    change({ precedent: null, message: { text: found.message, attention: found.supprime } });
    return true;
  });

  return {
    state,
    subscribe,

    /** The sheet shows, until the result is called. A payment under way then goes on. */
    start(): Stop {
      tellAgain(id);
      return earlierSend.open();
    },
    /** Asks the server computer about a send in doubt. */
    check: earlierSend.check,
    hide: earlierSend.hide,
    /** The user closes what he has read: his next payment must not be taken for the rest of this one. */
    markRead(): void {
      if (isTold && partlySettled(id)) oublierEcriture(PAYMENT, id);
      earlierSend.hide();
    },
    startAnew: earlierSend.startAnew,

    /**
     * Tells whether every part was paid now; what else there is to say becomes the message. Fails with the sentence to show.
     * `confirm` fails when the settlement is not as the user has seen it. `onPaid`: a part that he need not type again.
     */
    async pay(
      press: Press,
      entry: PaymentEntry,
      onPaid: (part: SlipPart, payment?: SupplierDocument) => void,
      confirm?: () => Promise<void>,
    ): Promise<boolean> {
      // That an earlier payment never arrived must not be read of this one.
      change({ precedent: null });
      await confirm?.();
      // The sheet has gone meanwhile, another user has signed in, or an earlier payment was recorded: nothing leaves in his name.
      if (!press.isOpen() || isPaid || state().message) throw new Error(MSG_NOT_SENT);
      const parts = partsOf(entry.amounts);
      const left: Partial<Record<SlipPart, SupplierDocument>> = {};
      const result = await payParts(
        press,
        id,
        parts.map((part) => ({
          part,
          amount: entry.amounts[part] ?? 0,
          treasuryId: entry.treasury?.id ?? '',
          send(idempotencyKey, marker) {
            noterExtra(PAYMENT, id, 'contenu', { libelle: paymentWords(entry.amounts) });
            noterExtra(PAYMENT, id, 'cibles', parts.map((sent) => PART_LETTERS[sent]).join(''));
            const payment = paymentFields(entry, part, settlement, marker);
            left[part] = payment;
            return addPaymentToSettlement(id, payment, { id: payment.id, idempotencyKey });
          },
        })),
      );
      if (result.error) {
        for (const part of result.recorded) onPaid(part, left[part]);
        // Nobody reads the failure of a press that another one has followed.
        isTold ||= result.recorded.length > 0 && press.isLatest();
        throw new Error(sayUnpaid(result, parts));
      }
      const said = sayPaid(result, parts);
      const late = { text: texteReponseTardive(paymentWords(entry.amounts)), attention: true };
      // "Paiement NU enregistré" would be read of what was pressed since.
      const news = press.isAwaited() || said?.attention ? said : late;
      // What he reads already stays: a late answer knows nothing of it.
      change({ message: state().message ?? news });
      isPaid = state().message === undefined;
      return isPaid;
    },
  };
}

/** The sheet has gone before its user could close what it told him: he is told once more which part is recorded. */
function tellAgain(id: string): void {
  const marker = partlySettled(id);
  if (!marker) return;
  const { requests } = marker;
  const [part = ''] = marker.etapes;
  majEcriture(PAYMENT, id, { requests: { ...requests, [part]: { ...requests[part], state: 'unanswered' } } });
}

const sentParts = ({ extra }: MarqueEcriture): SlipPart[] =>
  SLIP_PARTS.filter((part) => String(extra?.cibles ?? '').includes(PART_LETTERS[part]));

/** The last payment, where a part of it is recorded and the other cannot arrive any more. */
function partlySettled(id: string): MarqueEcriture | undefined {
  const marker = lireEcriture(PAYMENT, id);
  const isSettled = Object.values(marker?.requests ?? {}).every(({ state }) => /recorded|planned/.test(state));
  return marker?.etapes.length && isSettled ? marker : undefined;
}
