import { ErreurApi } from '../link/errors';
import { diagnosticWifi } from '../link/networkInfo';
import { telephoneSurWifi } from '../link/wifi/pontLan';

const msgLater = 'Les codes n’ont pas pu être lus pour le moment. Nouvel essai dans un instant.';
const msgNotAllowed =
  'Ce téléphone n’est pas autorisé à afficher les codes de ce compte. Autorisez-le à l’ordinateur serveur (Paramètres › Connecter Claude).';

/** Why the phone has no presence codes to show: how long until it asks again, and what the page says meanwhile. */
const REASONS = {
  reseau: { waitMs: 15_000, texte: msgLater },
  wifi: {
    waitMs: 60_000,
    texte:
      'Les codes ne s’affichent que par le Wi-Fi du dépôt, jamais par Internet : connectez le téléphone au Wi-Fi du dépôt.',
  },
  internet: {
    waitMs: 60_000,
    texte:
      'Les codes ne s’affichent que par le Wi-Fi du dépôt, jamais par Internet. Le code reste lisible à l’ordinateur.',
  },
  poste: { waitMs: 60_000, texte: msgNotAllowed },
  non_approuve: { waitMs: 60_000, texte: msgNotAllowed },
  distant: { waitMs: 60_000, texte: msgLater },
  session: {
    waitMs: 300_000,
    texte:
      'La session de ce téléphone n’est pas celle qui a été autorisée. Autorisez de nouveau le téléphone à l’ordinateur serveur, après avoir ouvert la session ici.',
  },
  expire: {
    waitMs: 300_000,
    texte:
      'L’autorisation de ce téléphone est échue. Autorisez-le de nouveau à l’ordinateur serveur (Paramètres › Connecter Claude).',
  },
  droit: { waitMs: 300_000, texte: 'Seul un administrateur peut lire les codes sur ce téléphone.' },
  code_inconnu: { waitMs: 30_000, texte: 'Ce code n’est plus en attente.' },
  mot_de_passe: {
    waitMs: 30_000,
    texte: 'Tapez d’abord votre mot de passe à l’ordinateur : le code apparaîtra ensuite.',
  },
  ressaisie: {
    waitMs: 30_000,
    texte: 'Ressaisissez d’abord les totaux à l’ordinateur : le code apparaîtra ensuite.',
  },
  /** The native part cannot protect the screen: the page says so itself. */
  pont: { waitMs: 30_000, texte: msgLater },
  inconnue: { waitMs: 30_000, texte: msgLater },
} as const;

export type PresenceReason = keyof typeof REASONS;

export const delaiApresEchecPresence = (reason: PresenceReason): number => REASONS[reason].waitMs;

export const raisonPresence = (reason: PresenceReason): string => REASONS[reason].texte;

/** Refusals that the server computer words as the reason itself. */
const RAISONS_REFUS_PRESENCE = [
  'wifi',
  'internet',
  'poste',
  'non_approuve',
  'expire',
  'session',
  'droit',
  'distant',
] as const;

/** The reason behind the failure of a presence request. */
export function classerEchecPresence(failure: unknown): PresenceReason {
  if (!(failure instanceof ErreurApi) || [0, 429, 502, 504].includes(failure.status)) return reasonWithoutAnswer();
  const refusal = failure.brut.trim().toLowerCase();
  switch (failure.status) {
    case 403:
      if (refusal.startsWith('insufficient permissions')) return 'droit';
      return RAISONS_REFUS_PRESENCE.find((reason) => reason === refusal) ?? 'inconnue';
    case 404:
      return refusal === 'inconnu' ? 'code_inconnu' : 'inconnue';
    case 409:
      return refusal === 'mot_de_passe' || refusal === 'ressaisie' ? refusal : 'inconnue';
    default:
      return 'inconnue';
  }
}

/** Presence requests travel by the Wi-Fi alone: what is wrong with it tells more than the failure. */
function reasonWithoutAnswer(): PresenceReason {
  if (telephoneSurWifi() === false) return 'wifi';
  const diagnostic = diagnosticWifi();
  if (!diagnostic) return 'reseau';
  return diagnostic.ailleurs ? 'wifi' : 'internet';
}
