/* All that the sheet shows and allows while a receipt is settled on a slip, as one function of what was entered and read. */
import { exceeds, roundToCent, toNumber } from '../../kit/cents';
import { formatNombre, formatAriaryCentimes as money } from '../../kit/formats';
import { MSG_LECTURE_REGLAGE, msgSeuilArrondi } from '../../slips/restesArrondi';
import type { Parts } from '../../slips/slipParts';
import type { ReconciliationAttempt } from '../offlinePayment';
import {
  type Figures,
  type ReconciliationFormState,
  type Split,
  splitRemainder,
  workOut,
} from './reconciliationFigures';

export interface ReconciliationForm {
  /** What the receipt still holds. */
  remainder: number;
  due: Parts<number>;
  max: Parts<number>;
  /** What is entered for each part. */
  paid: Parts<number>;
  total: number;
  /** Left on the receipt afterwards. */
  rest: number;
  /** Slip and receipt are settled at once. The fields for the parts then go. */
  settlement: Settlement | null;
  /** The terms of the rounding are still to be read, and matter here. */
  waiting: boolean;
  /** Why these amounts cannot leave. */
  refusal?: string;
  /** What becomes of the rest. */
  restNote?: string;
  /** Why a small gap is not settled. */
  warning?: string;
  button: { label: string; enabled: boolean };
}

export interface Settlement extends Split {
  title: string;
  /** Beside the amount that the cash box receives. */
  rounding: { label: string; value: string };
  explanation: string;
  /** Where an excess could pay another slip instead. */
  hint?: string;
}

export function reconciliationForm(state: ReconciliationFormState): ReconciliationForm {
  const figures = workOut(state);
  const { remainder, due, max, paid, total, rest, settles, waiting, refusal } = figures;
  const { treasury, online, busy } = state;
  const withinLimits =
    !exceeds(paid.product, max.product) && !exceeds(paid.packaging, max.packaging) && !exceeds(total, remainder);
  const sendable = settles || (total > 0 && withinLimits && !refusal && !waiting);
  return {
    remainder,
    due,
    max,
    paid,
    total,
    rest,
    waiting,
    refusal,
    settlement: settles ? settlementOf(state, figures) : null,
    restNote:
      rest > 0 && !settles && !refusal && !waiting
        ? 'Le reliquat restera « en attente » — rapprochable plus tard sur un autre bordereau du même client.'
        : undefined,
    warning: whyUnsettled(state, figures),
    button: { label: buttonLabel(state, figures), enabled: sendable && treasury !== undefined && online && !busy },
  };
}

// ---------- What the sheet says ----------

function settlementOf({ slip, hasOtherSlip }: ReconciliationFormState, figures: Figures): Settlement {
  const { due, totalDue, remainder, gap } = figures;
  const size = money(Math.abs(gap));
  const number = slip.number || slip.id;
  const split = splitRemainder(remainder, due);
  const title = msgSeuilArrondi();
  if (gap > 0) {
    return {
      ...split,
      title,
      rounding: { label: "Perte d'arrondi", value: `-${size}` },
      explanation: `Solde dû ${money(totalDue)} → encaissé ${money(remainder)}. Le bordereau ${number} et l’encaissement seront soldés (NU et Emballage à 0) : la caisse reçoit le cash encaissé, l’écart de ${size} est une perte d’arrondi, tracée, sans mouvement de caisse.`,
    };
  }
  return {
    ...split,
    title,
    rounding: { label: "Gain d'arrondi", value: `+${size}` },
    explanation: `Solde dû ${money(totalDue)} → encaissé ${money(remainder)}. Le bordereau ${number} et l’encaissement seront soldés (NU et Emballage à 0) : la caisse reçoit le cash encaissé, l’écart de ${size} est un gain d’arrondi, tracé, sans mouvement de caisse.`,
    hint: hasOtherSlip
      ? `Ce client a un autre bordereau en cours : pour que l’excédent de ${size} serve à le payer au lieu d’être un gain d’arrondi, touchez « Changer de bordereau » et rapprochez d’abord cet autre bordereau.`
      : undefined,
  };
}

function whyUnsettled({ treasury, terms }: ReconciliationFormState, figures: Figures): string | undefined {
  const { gap, isRoundable, isPaidRounded, settles, wholeCurrency, overpaid } = figures;
  const isSmallGap = isRoundable || (isPaidRounded && treasury !== undefined);
  if (!isSmallGap || settles || terms.reading === 'attente') return undefined;
  const size = money(Math.abs(gap));
  if (terms.reading === 'illisible') {
    return `Le réglage « Arrondi des règlements » n’a pas pu être lu : l’écart de ${size} n’est pas soldé tout seul. Rapprochement normal possible, ou fermez puis rouvrez la feuille avec une connexion stable.`;
  }
  if (!terms.setting.enabled || !treasury) return undefined;
  if (!wholeCurrency) {
    const currency = treasury.currency || '?';
    return `Caisse en ${currency}, une devise à centimes : aucun arrondi, le paiement se rapproche au centime près (l’écart de ${withCents(gap, currency)} n’est pas soldé tout seul).`;
  }
  if (overpaid) {
    return overpaid.part === 'product'
      ? `Ce bordereau porte un trop-perçu de ${money(overpaid.amount)} sur le NU : l’écart n’est pas soldé tout seul (rapprochement normal).`
      : `Ce bordereau porte un trop-perçu de ${money(overpaid.amount)} sur l’Emballage : l’écart n’est pas soldé tout seul (rapprochement normal).`;
  }
  return terms.accepts === false
    ? `Écart de ${size} : le poste serveur est d’une version d’avant la 2.0.33, qui refuse un tel arrondi. Mettez d’abord le poste serveur à jour ; en attendant, rapprochement normal (l’écart reste à solder).`
    : `Écart de ${size} : la version du poste serveur n’a pas pu être lue, l’écart n’est pas soldé tout seul. Rapprochement normal possible, ou fermez puis rouvrez la feuille avec une connexion stable.`;
}

/** 1 234,50 EUR; a currency that is not known is left out. */
function withCents(gap: number, currency: string): string {
  const [whole, cents] = Math.abs(gap).toFixed(2).split('.');
  const value = `${formatNombre(Number(whole))},${cents}`;
  return currency === '?' ? value : `${value} ${currency}`;
}

function buttonLabel({ busy }: ReconciliationFormState, { settles, waiting, remainder, total }: Figures): string {
  if (busy) return 'Envoi…';
  if (settles) return `Arrondir et solder ${money(remainder)}`;
  return waiting ? MSG_LECTURE_REGLAGE : `Rapprocher ${money(total)}`;
}

// ---------- An attempt that was interrupted ----------

/** What is known of it, and what resuming it does. */
export function resumeTexts({ nuAmount, embAmount, slipNumber, isRounding, roundNu, roundEmb }: ReconciliationAttempt) {
  const text = `Un rapprochement de ${money(nuAmount + embAmount)} vers le bordereau ${slipNumber} a été lancé mais jamais confirmé (NU ${money(nuAmount)} · Emb ${money(embAmount)}). La reprise vérifie d’abord au serveur : ce qui y est déjà est compté sans rien renvoyer ; seule une part manquante est envoyée, avec une caisse.`;
  const rounding = isRounding ? roundToCent(toNumber(roundNu) + toNumber(roundEmb)) : 0;
  if (rounding === 0) return [text];
  return [
    text,
    rounding < 0
      ? `Écart soldé tout seul par cette reprise : gain d’arrondi de ${money(-rounding)} (tracé sur le bordereau, sans mouvement de caisse).`
      : `Écart soldé tout seul par cette reprise : perte d’arrondi de ${money(rounding)} (tracée sur le bordereau, sans mouvement de caisse).`,
  ];
}
