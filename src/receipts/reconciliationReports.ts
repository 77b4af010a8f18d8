import { erreurPeutEtreEnregistree, messageErreurEcriture, reasonAlone } from '../journal/sendRequest';
import { roundToCent, toNumber } from '../kit/cents';
import { formatAriaryCentimes as money, noBreakHyphens } from '../kit/formats';
import type { ErreurApi } from '../link/errors';
import type { ReconciliationAttempt } from './offlinePayment';
import type { StartOutcome } from './reconciliations';
import type { LigneBilan } from './remainderReports';
import { estStockageNonSur, messageStockageNonSur } from './storageFailures';

/* What became of a reconciliation, in sentences. */

/** What the sheet shows once it has nothing left to do. */
export interface ReconciliationResult {
  title: string;
  text: string;
  /** The amount can be settled elsewhere. */
  isAbandoned?: true;
}

export const recorded = (text: string): ReconciliationResult => ({ title: 'Rapprochement enregistré', text });

export const MSG_TENTATIVE_ABANDONNEE =
  "Vérifié : rien n’est enregistré au serveur pour cette tentative. Elle est abandonnée — l'encaissement redevient rapprochable sur un autre bordereau.";

export const abandoned = (text: string): ReconciliationResult => ({
  title: 'Tentative abandonnée',
  text,
  isAbandoned: true,
});

// ---------- An attempt that was settled ----------

/** `rest`: what the receipt still holds. */
export function sayReconciled(attempt: Amounts, rest: number): string {
  const { total, number, rounding } = figuresOf(attempt);
  if (rounding === undefined) {
    return rest > 0
      ? `${money(total)} rapproché sur ${number}. Reliquat en attente : ${money(rest)}.`
      : `${money(total)} rapproché sur ${number}. Encaissement soldé.`;
  }
  if (rounding < 0) {
    return `${money(total)} rapproché sur ${number}. Bordereau et encaissement soldés. Gain d'arrondi : ${money(-rounding)}.`;
  }
  return rounding > 0
    ? `${money(total)} rapproché sur ${number}. Bordereau et encaissement soldés. Perte d'arrondi : ${money(rounding)}.`
    : `${money(total)} rapproché sur ${number}. Bordereau et encaissement soldés.`;
}

/** The same of an attempt that had been interrupted. */
export function sayResumed(attempt: Amounts): string {
  const { total, number, rounding } = figuresOf(attempt);
  if (rounding === undefined) return `Synchronisation reprise : ${money(total)} rapproché sur ${number}.`;
  if (rounding < 0) {
    return `Synchronisation reprise : ${money(total)} rapproché sur ${number}. Bordereau et encaissement soldés. Gain d'arrondi : ${money(-rounding)}.`;
  }
  return rounding > 0
    ? `Synchronisation reprise : ${money(total)} rapproché sur ${number}. Bordereau et encaissement soldés. Perte d'arrondi : ${money(rounding)}.`
    : `Synchronisation reprise : ${money(total)} rapproché sur ${number}. Bordereau et encaissement soldés.`;
}

/** Everything is at the server computer, and the phone could not note it. */
export const sayNotNoted = (attempt: Amounts): string =>
  `${money(figuresOf(attempt).total)} enregistré au serveur — la resynchronisation locale reste à reprendre (stockage local plein ?).`;

/** How an attempt has ended that something else than this sheet has settled; null while it is under way. */
export function endOf(attempt: ReconciliationAttempt | null | undefined): ReconciliationResult | null {
  if (!attempt || attempt.status === 'sending') return null;
  return attempt.status === 'done' ? recorded(sayResumed(attempt)) : abandoned(MSG_TENTATIVE_ABANDONNEE);
}

type Amounts = Pick<
  ReconciliationAttempt,
  'nuAmount' | 'embAmount' | 'slipNumber' | 'isRounding' | 'roundNu' | 'roundEmb'
>;

const figuresOf = ({ nuAmount, embAmount, slipNumber, isRounding, roundNu, roundEmb }: Amounts) => ({
  total: roundToCent(nuAmount + embAmount),
  number: noBreakHyphens(slipNumber),
  rounding: isRounding ? roundToCent(toNumber(roundNu) + toNumber(roundEmb)) : undefined,
});

// ---------- An attempt that did not come to its end ----------

/** Nothing was sent: the receipt is not as the sheet showed it. */
export function sayNotStarted({ raison, reliquat }: Extract<StartOutcome, { ok: false }>): string {
  if (raison === 'arrondiReste') {
    return 'Le petit reste de cet encaissement est en cours de solde (gain d’arrondi) : rien n’est envoyé ici. Ouvrez la page Encaissements en ligne : le solde y est vérifié au serveur ; s’il reste à reprendre, touchez « Solder les petits restes ».';
  }
  if (raison !== 'reliquat') {
    return "Impossible de démarrer : une synchronisation est déjà en cours sur cet encaissement (ou stockage local plein). Reprenez-la d'abord.";
  }
  return reliquat > 0
    ? `Cet encaissement vient d’être mis à jour : son reliquat est maintenant de ${money(reliquat)}. Rien n’a été envoyé, pour ne jamais payer deux fois. Vérifiez le reliquat puis recommencez.`
    : 'Cet encaissement vient d’être mis à jour : il est maintenant entièrement rapproché. Rien n’a été envoyé, pour ne jamais payer deux fois.';
}

/** What the sheet says of a send whose outcome is not known, or which was refused. `hasPart`: a part of it was recorded. */
export function sayFailedSend(error: unknown, hasPart: boolean): string {
  if (estStockageNonSur(error)) return messageStockageNonSur(error);
  if (erreurPeutEtreEnregistree(error)) {
    return 'La réponse du serveur s’est perdue en route. Rien n’est refait en double : appuyez sur « Reprendre la synchronisation » pour finir — ce qui est déjà enregistré ne sera pas renvoyé.';
  }
  const reason = (hasPart ? reasonAlone : messageErreurEcriture)(error, "Erreur lors de l'envoi");
  return `${reason} — la tentative est conservée, vous pourrez la reprendre.`;
}

/** The same of a resume. */
export function sayFailedResume(error: unknown): string {
  if (estStockageNonSur(error)) return messageStockageNonSur(error);
  if (erreurPeutEtreEnregistree(error)) {
    return 'La réponse du serveur s’est perdue en route. Reprendre est sans risque : ce qui est déjà enregistré n’est pas renvoyé — réessayez quand la connexion sera stable.';
  }
  const reason = reasonAlone(error, 'Erreur lors de la reprise');
  return ((error as Partial<ErreurApi>).status ?? 0) >= 400
    ? `${reason} — si le refus se répète, libérez ce montant avec « Abandonner cette tentative ».`
    : `${reason} — réessayez quand la connexion sera stable.`;
}

// ---------- Money that the server computer holds and the phone had not counted ----------

export interface FoundAttempt {
  sessionId: string;
  montant: number;
  numero: string;
  /** The phone did not know the attempt. Otherwise it had given it up. */
  perdue?: boolean;
}

/** What a search for such money has found. */
export interface FoundMoney {
  retrouvees: readonly FoundAttempt[];
  /** How much more than its amount is settled of the receipt now. */
  depasse: number;
}

/** "enTrop": more is settled now than was received. */
type ReceiptAfter = 'enTrop' | 'solde' | 'reliquat';

function sayFound({ montant, numero, perdue }: FoundAttempt, after: ReceiptAfter): string {
  if (perdue) {
    if (after === 'enTrop') {
      return `Un rapprochement de ${money(montant)} (bordereau ${numero}) était enregistré au serveur alors que ce téléphone l’avait perdu (application arrêtée pendant l’envoi ?) : il est maintenant compté sur cet encaissement.`;
    }
    return after === 'solde'
      ? `Un rapprochement de ${money(montant)} (bordereau ${numero}) était enregistré au serveur alors que ce téléphone l’avait perdu (application arrêtée pendant l’envoi ?) : il est maintenant compté, rien n’est payé deux fois. Encaissement soldé.`
      : `Un rapprochement de ${money(montant)} (bordereau ${numero}) était enregistré au serveur alors que ce téléphone l’avait perdu (application arrêtée pendant l’envoi ?) : il est maintenant compté, rien n’est payé deux fois. Vérifiez le reliquat puis recommencez.`;
  }
  if (after === 'enTrop') {
    return `Un rapprochement abandonné de ${money(montant)} (bordereau ${numero}) était en fait enregistré au serveur : il est maintenant compté sur cet encaissement.`;
  }
  return after === 'solde'
    ? `Un rapprochement abandonné de ${money(montant)} (bordereau ${numero}) était en fait enregistré au serveur : il est maintenant compté, rien n’est payé deux fois. Encaissement soldé.`
    : `Un rapprochement abandonné de ${money(montant)} (bordereau ${numero}) était en fait enregistré au serveur : il est maintenant compté, rien n’est payé deux fois. Vérifiez le reliquat puis recommencez.`;
}

export const sayOverpaid = (excess: number): string =>
  `Attention : ce montant avait déjà été rapproché ailleurs — ${money(excess)} de trop au serveur. Prévenez le responsable : rien n’est corrigé automatiquement.`;

/** For whoever wanted to send something, and has to look at the receipt again first. */
export const messagesRetrouvees = ({ retrouvees, depasse }: FoundMoney): string[] => [
  ...retrouvees.map((found) => sayFound(found, depasse > 0 ? 'enTrop' : 'reliquat')),
  ...(depasse > 0 ? [sayOverpaid(depasse)] : []),
];

// ---------- What the background verification tells ----------

/** A "sending" attempt that turned out to be recorded, or money that was found. */
export type ResultatReprise = { recordId: string } & (
  | { confirmee: ReconciliationAttempt }
  | { retrouvee: FoundAttempt; enTrop: boolean /** On the last one of its receipt. */; depasse?: number }
);

/** `isSettled`: nothing is left of the receipt now. */
export function linesOf(result: ResultatReprise, isSettled: boolean): LigneBilan[] {
  if ('confirmee' in result) {
    const { confirmee, recordId } = result;
    return [{ cle: `${recordId}|${confirmee.sessionId}`, texte: sayResumed(confirmee) }];
  }
  const { recordId, retrouvee, enTrop, depasse } = result;
  const cle = `${recordId}|${retrouvee.sessionId}`;
  const found = { ...retrouvee, numero: noBreakHyphens(retrouvee.numero) };
  const texte = sayFound(found, enTrop ? 'enTrop' : isSettled ? 'solde' : 'reliquat');
  return [
    { cle, texte, alerte: enTrop },
    ...(depasse ? [{ cle: `${cle}|depasse`, texte: sayOverpaid(depasse), alerte: true }] : []),
  ];
}
