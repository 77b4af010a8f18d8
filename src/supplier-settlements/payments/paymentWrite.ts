import { lireEcriture, type MarqueEcriture, oublierEcriture } from '../../journal/marker';
import { type ErreurEtapes, recordSteps } from '../../journal/recordSteps';
import type { Press } from '../../journal/useGuardedSend';
import { eachPart, SLIP_PARTS, type SlipPart } from '../../slips/slipParts';
import { type HeldPayments, isAnswered, PART_LETTERS, paiementCorrespond, readHeldPayments } from './recordedPayments';

/** Of the write marker; a settlement has one payment under way. */
export const PAYMENT = 'paiement-fournisseur';

export interface PartToPay {
  part: SlipPart;
  amount: number;
  treasuryId: string;
  send(key: string, marker: MarqueEcriture): Promise<unknown>;
}

interface Held {
  /** What the server computer was found to hold under the ids of the entry; "inconnu" while nobody had to ask. */
  held: HeldPayments;
}

export interface PaymentSettled extends Held {
  error?: undefined;
  sent: readonly SlipPart[];
  /** Under these ids stands something else than what is being paid. */
  taken: readonly SlipPart[];
}

export interface PaymentFailed extends Held {
  error: ErreurEtapes;
  /** Of the parts that are being paid. */
  recorded: readonly SlipPart[];
}

/** Pays the parts of an entry, each at the most once. */
export async function payParts(
  press: Press,
  settlementId: string,
  parts: readonly PartToPay[],
): Promise<PaymentSettled | PaymentFailed> {
  let held: HeldPayments = eachPart(() => ({ etat: 'inconnu' }));
  let strays: readonly SlipPart[] = [];
  let isJudged = false;
  const isOther = (wanted: PartToPay) => {
    const { doc, etat } = held[wanted.part];
    return doc !== undefined && (etat === 'supprime' || !paiementCorrespond(doc, { ...wanted, type: wanted.part }));
  };
  const taken = () => [...strays, ...parts.filter(isOther).map(({ part }) => part)];
  try {
    const { sent } = await recordSteps(press, PAYMENT, settlementId, {
      entry: null,
      async find(marker) {
        const read = await readHeldPayments(marker.id);
        if (!isAnswered(read)) return null;
        held = read;
        return SLIP_PARTS.filter((part) => held[part].etat === 'present');
      },
      steps(_, found) {
        isJudged = true;
        strays = SLIP_PARTS.filter((part) => found.includes(part) && !parts.some((wanted) => wanted.part === part));
        if (taken().length > 0) return [];
        return parts.map(({ part, send }) => ({ name: part, suffix: PART_LETTERS[part], send }));
      },
    });
    const others = taken();
    // The next entry has ids of its own.
    if (others.length > 0) oublierEcriture(PAYMENT, settlementId);
    // An earlier payment may have arrived in place of one that has just left.
    return { held, sent: SLIP_PARTS.filter((part) => sent.includes(part) && !others.includes(part)), taken: others };
  } catch (error) {
    const { etapes = [] } = lireEcriture(PAYMENT, settlementId) ?? {};
    // Before the steps were judged, a recorded part may belong to another entry.
    const recorded = parts.filter((wanted) => isJudged && etapes.includes(wanted.part) && !isOther(wanted));
    return { held, error: error as ErreurEtapes, recorded: recorded.map(({ part }) => part) };
  }
}
