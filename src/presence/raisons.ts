import { ErreurApi } from '../link/erreurs';
import { diagnosticWifi } from '../link/infoReseau';
import { telephoneSurWifi } from '../link/pontLan';

const msgPlusTard = 'Les codes n’ont pas pu être lus pour le moment. Nouvel essai dans un instant.';
const msgNonAutorise =
  'Ce téléphone n’est pas autorisé à afficher les codes de ce compte. Autorisez-le à l’ordinateur serveur (Paramètres › Connecter Claude).';

/** Why the phone has no presence codes to show: how long until it asks again, and what the page says meanwhile. */
const RAISONS = {
  reseau: { attenteMs: 15_000, texte: msgPlusTard },
  wifi: {
    attenteMs: 60_000,
    texte:
      'Les codes ne s’affichent que par le Wi-Fi du dépôt, jamais par Internet : connectez le téléphone au Wi-Fi du dépôt.',
  },
  internet: {
    attenteMs: 60_000,
    texte:
      'Les codes ne s’affichent que par le Wi-Fi du dépôt, jamais par Internet. Le code reste lisible à l’ordinateur.',
  },
  poste: { attenteMs: 60_000, texte: msgNonAutorise },
  non_approuve: { attenteMs: 60_000, texte: msgNonAutorise },
  distant: { attenteMs: 60_000, texte: msgPlusTard },
  session: {
    attenteMs: 300_000,
    texte:
      'La session de ce téléphone n’est pas celle qui a été autorisée. Autorisez de nouveau le téléphone à l’ordinateur serveur, après avoir ouvert la session ici.',
  },
  expire: {
    attenteMs: 300_000,
    texte:
      'L’autorisation de ce téléphone est échue. Autorisez-le de nouveau à l’ordinateur serveur (Paramètres › Connecter Claude).',
  },
  droit: { attenteMs: 300_000, texte: 'Seul un administrateur peut lire les codes sur ce téléphone.' },
  code_inconnu: { attenteMs: 30_000, texte: 'Ce code n’est plus en attente.' },
  mot_de_passe: {
    attenteMs: 30_000,
    texte: 'Tapez d’abord votre mot de passe à l’ordinateur : le code apparaîtra ensuite.',
  },
  ressaisie: {
    attenteMs: 30_000,
    texte: 'Ressaisissez d’abord les totaux à l’ordinateur : le code apparaîtra ensuite.',
  },
  /** The native part cannot protect the screen: the page says so itself. */
  pont: { attenteMs: 30_000, texte: msgPlusTard },
  inconnue: { attenteMs: 30_000, texte: msgPlusTard },
} as const;

export type RaisonPresence = keyof typeof RAISONS;

export const delaiApresEchecPresence = (raison: RaisonPresence): number => RAISONS[raison].attenteMs;

export const raisonPresence = (raison: RaisonPresence): string => RAISONS[raison].texte;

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
export function classerEchecPresence(echec: unknown): RaisonPresence {
  if (!(echec instanceof ErreurApi) || [0, 429, 502, 504].includes(echec.status)) return raisonSansReponse();
  const refus = echec.brut.trim().toLowerCase();
  switch (echec.status) {
    case 403:
      if (refus.startsWith('insufficient permissions')) return 'droit';
      return RAISONS_REFUS_PRESENCE.find((raison) => raison === refus) ?? 'inconnue';
    case 404:
      return refus === 'inconnu' ? 'code_inconnu' : 'inconnue';
    case 409:
      return refus === 'mot_de_passe' || refus === 'ressaisie' ? refus : 'inconnue';
    default:
      return 'inconnue';
  }
}

/** Presence requests travel by the Wi-Fi alone: what is wrong with it tells more than the failure. */
function raisonSansReponse(): RaisonPresence {
  if (telephoneSurWifi() === false) return 'wifi';
  const diagnostic = diagnosticWifi();
  if (!diagnostic) return 'reseau';
  return diagnostic.ailleurs ? 'wifi' : 'internet';
}
