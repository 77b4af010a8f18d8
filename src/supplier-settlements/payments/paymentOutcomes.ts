import { messageErreurEcriture, reasonAlone } from '../../journal/sendRequest';
import type { DocumentMessage } from '../../journal/useDocumentSend';
import type { ErreurApi } from '../../link/errors';
import { PART_LABELS, type SlipPart } from '../../slips/slipParts';
import type { PaymentFailed, PaymentSettled } from './paymentWrite';
import { paymentName, verifierPaiementFournisseur } from './recordedPayments';

/** What a payment sheet says of its press. `wanted`: the parts that it was to pay. */

/** After a lost answer that nobody could ask about, and when the press has taken too long. */
export const MSG_PAYMENT_IN_DOUBT =
  'La réponse s’est perdue en route : le paiement a peut-être été enregistré. Appuyez de nouveau sur « Payer » : c’est le MÊME paiement qui est renvoyé (même identifiant), il ne sera jamais enregistré deux fois.';

const MSG_NEVER_RECEIVED =
  'Le serveur n’a pas reçu ce paiement : rien n’est enregistré. Vous pouvez réessayer — il ne sera jamais enregistré deux fois.';

const names = (parts: readonly SlipPart[]) => parts.map((part) => PART_LABELS[part].short).join(' et ');

const sayUnsent = (names: string | undefined) =>
  names ? ` Le paiement ${names} de cette même saisie n’a pas été envoyé non plus.` : '';

/** Nothing when every part was paid by this press. */
export function sayPaid(settled: PaymentSettled, wanted: readonly SlipPart[]): DocumentMessage | undefined {
  const { sent, taken } = settled;
  if (taken.length > 0) return sayTaken(settled, wanted);
  const already = names(wanted.filter((part) => !sent.includes(part)));
  if (!already) return undefined;
  const text =
    sent.length > 0
      ? `Paiement ${names(sent)} enregistré maintenant. Paiement ${already} déjà enregistré par l’envoi précédent (montant vérifié au serveur) : il n’a pas été payé ni débité une 2e fois.`
      : `Paiement ${already} déjà enregistré : l’envoi précédent avait abouti, seule la réponse s’était perdue. Son montant et sa cible ont été vérifiés au serveur : ce sont ceux que vous avez saisis. Rien n’a été ajouté ni débité une 2e fois.`;
  return { text, attention: false };
}

/** Under the ids of the entry stands another one, whose answer was lost. */
function sayTaken({ sent, held, taken }: PaymentSettled, wanted: readonly SlipPart[]): DocumentMessage {
  const [part] = taken as [SlipPart];
  const earlier = !wanted.includes(part) && verifierPaiementFournisseur(held, wanted);
  if (earlier) return { text: earlier.message, attention: true };
  const { etat, doc = {} } = held[part];
  const isUnsent = (other: SlipPart) =>
    other !== part && !sent.includes(other) && (taken.includes(other) || held[other].etat !== 'present');
  const unsent = names(wanted.filter(isUnsent));
  const done = sent.length > 0 ? `Paiement ${names(sent)} enregistré. ` : '';
  const text =
    etat === 'supprime'
      ? `${done}Un paiement ${paymentName(doc)}, envoyé plus tôt sous le même numéro, a été supprimé au bureau : il n’est plus enregistré, et ce que vous venez de saisir (paiement ${names([part])}) n’a PAS été envoyé.${sayUnsent(unsent)} Fermez, regardez le bordereau, puis ressaisissez-le.`
      : `${done}Un autre paiement (${paymentName(doc)}) était déjà enregistré sous le même numéro : celui d’un envoi précédent dont la réponse s’était perdue. Ce que vous venez de saisir (paiement ${names([part])}) est DIFFÉRENT : il n’a PAS été envoyé, pour ne rien payer à votre insu.${sayUnsent(unsent)} Fermez, regardez le bordereau, puis ressaisissez-le s’il manque encore.`;
  return { text, attention: true };
}

export function sayUnpaid({ error, recorded }: PaymentFailed, wanted: readonly SlipPart[]): string {
  const { causeOriginale, isAbsent, peutEtreEnregistre } = error;
  const [failed = '', unsent] = wanted.filter((part) => !recorded.includes(part)).map((part) => names([part]));
  if (recorded.length > 0) {
    // Its own message ends in a button that this sheet does not have.
    const reason = reasonAlone(causeOriginale, 'erreur');
    return `Paiement ${names(recorded)} enregistré, mais le paiement ${failed} a échoué : ${reason}. Vérifiez le solde avant de ré-essayer (seule la cible échouée sera repayée).`;
  }
  if (isAbsent) return MSG_NEVER_RECEIVED;
  if ((causeOriginale as Partial<ErreurApi> | undefined)?.dejaEnregistre) {
    return `Le serveur refuse ce numéro de paiement (il est déjà pris), mais le paiement ${failed} n’a pas pu être relu pour vérifier son montant : rien n’a été ajouté.${sayUnsent(unsent)} Vérifiez le bordereau, puis réessayez quand la connexion est stable.`;
  }
  return peutEtreEnregistre ? MSG_PAYMENT_IN_DOUBT : messageErreurEcriture(causeOriginale, 'Erreur lors du paiement');
}
