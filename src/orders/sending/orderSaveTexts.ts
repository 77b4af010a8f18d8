/** What the user is told of a press on "Créer le BC". */
import { type ErreurApi, messageOf } from '../../link/errors';
import { COLIS_SUPPRIME } from '../../products/sale-packages/salePackageStates';
import type { OrderOutcome } from './sendOrderOnce';

export const MSG_REPONSE_PERDUE =
  'La réponse du serveur s’est perdue : le bon est peut-être déjà enregistré. Appuyez de nouveau sur « Créer le BC » sans rien changer : le même numéro sera utilisé et le bon ne sera pas créé deux fois. Pour changer le panier, vérifiez d’abord la liste des bons.';

export const SEND_TEXTS: Record<
  Exclude<OrderOutcome['etat'], 'enregistre' | 'deja-enregistre' | 'abandonne'>,
  string
> = {
  'verification-impossible':
    'Un envoi précédent est resté sans réponse et son état n’a pas pu être vérifié (réseau instable). Rien n’a été envoyé. Réessayez dans un instant : ce bon est contrôlé avant tout nouvel envoi.',
  'doublon-non-verifie':
    'Ce bon est sans doute déjà enregistré, mais la vérification n’a pas pu se faire (réseau instable). Appuyez de nouveau sur « Créer le BC » sans rien changer : le bon sera vérifié, jamais recréé.',
  'numero-pris':
    'Ce numéro de bon était déjà pris par un autre bon : rien n’a été enregistré. Appuyez de nouveau sur « Créer le BC » : un nouveau numéro sera utilisé.',
  supprime:
    'Le bon envoyé plus tôt a été supprimé au bureau : rien n’a été enregistré cette fois. Appuyez de nouveau sur « Créer le BC » : un nouveau numéro sera utilisé.',
};

interface Recorded {
  numero: string;
  /** May be empty. */
  clientName: string;
}

/** The order of an earlier entry was found when the sheet opened. */
export const sayFound = ({ numero, clientName }: Recorded): string =>
  clientName
    ? `Votre bon ${numero} de ${clientName}, envoyé plus tôt, est bien enregistré. Vous pouvez l’ouvrir, ou saisir un nouveau bon : il aura son propre numéro.`
    : `Votre bon ${numero}, envoyé plus tôt, est bien enregistré. Vous pouvez l’ouvrir, ou saisir un nouveau bon : il aura son propre numéro.`;

/** The order was found at a press. `isSame`: it holds what is in the cart now. */
export function texteDejaEnregistre({ numero, clientName }: Recorded, isSame: boolean): string {
  if (isSame) {
    return clientName
      ? `Votre bon ${numero} de ${clientName}, envoyé plus tôt, est bien enregistré : ce bon identique n’a PAS été recréé. Ouvrez ce bon, ou, si vous voulez vraiment un second bon identique, appuyez de nouveau sur « Créer le BC ».`
      : `Votre bon ${numero}, envoyé plus tôt, est bien enregistré : ce bon identique n’a PAS été recréé. Ouvrez ce bon, ou, si vous voulez vraiment un second bon identique, appuyez de nouveau sur « Créer le BC ».`;
  }
  return clientName
    ? `Le bon ${numero} de ${clientName} est déjà enregistré : votre envoi précédent est bien arrivé. Vos changements n’ont PAS été envoyés. Ouvrez ce bon, ou appuyez sur « Créer le BC » pour créer un nouveau bon avec le panier actuel.`
    : `Le bon ${numero} est déjà enregistré : votre envoi précédent est bien arrivé. Vos changements n’ont PAS été envoyés. Ouvrez ce bon, ou appuyez sur « Créer le BC » pour créer un nouveau bon avec le panier actuel.`;
}

/** Of a send that failed. Only after it has left can the order have been recorded. */
export function sayFailure(failure: Partial<ErreurApi>): string {
  const message = messageOf(failure);
  if (failure.code === COLIS_SUPPRIME && message) return message;
  const isLost = failure.status === 0 || failure.peutEtreEnregistre || /délai|relay|relai|connexion/i.test(message);
  return isLost ? MSG_REPONSE_PERDUE : message || 'Erreur lors de la création';
}
