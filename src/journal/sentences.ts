import { jourLocal } from '../kit/jours';
import { plateforme } from '../link/plateforme';

/* What a sheet says about an earlier entry. */

/** "aujourd’hui à 09 h 05" or "le 03/03 à 14 h 30", in the phone's time; empty when the time cannot be read. */
export function libelleEnvoyeLe(iso: string, reference: string | number | Date = plateforme.maintenant()): string {
  const instant = new Date(iso);
  if (Number.isNaN(instant.getTime())) return '';
  const jour = jourLocal(instant);
  const [, mois, quantieme] = jour.split('-');
  const [heures, minutes] = [instant.getHours(), instant.getMinutes()].map((n) => String(n).padStart(2, '0'));
  return jour === jourLocal(new Date(reference))
    ? `aujourd’hui à ${heures} h ${minutes}`
    : `le ${quantieme}/${mois} à ${heures} h ${minutes}`;
}

/** An optional addition to a title. */
export const entreParentheses = (texte: string) => (texte ? ` (${texte})` : '');

export function texteSaisieDejaEnregistree(libelle: string, envoyeLe: string): string {
  const quand = libelleEnvoyeLe(envoyeLe);
  return `Cette saisie était déjà enregistrée : « ${libelle} »${quand && `, envoyée ${quand}`}. L’envoi avait abouti, seule la réponse s’était perdue : rien n’a été renvoyé. S’il s’agit d’une nouvelle opération identique, saisissez-la de nouveau.`;
}

export function texteSaisieDifferente(libellePrecedent: string, envoyeLe: string, libelle: string): string {
  const quand = libelleEnvoyeLe(envoyeLe);
  const precedente = libellePrecedent && ` « ${libellePrecedent} »${quand && ` (envoyée ${quand})`}`;
  return `La saisie précédente${precedente} est déjà enregistrée : l’envoi avait abouti, seule la réponse s’était perdue. Ce que vous venez de saisir (« ${libelle} ») est une AUTRE opération : elle n’a PAS été envoyée. Pour l’enregistrer AUSSI, appuyez de nouveau sur le bouton ; sinon fermez la fenêtre : rien d’autre ne sera écrit.`;
}

// ---------- Documents ----------

/** The earlier document was recorded, and the new one is another. `sujet`: such as "La facture précédente". */
export function texteAutreSaisie(sujet: string, libelle: string, envoyeLe: string, suffixe = ''): string {
  const quand = libelleEnvoyeLe(envoyeLe);
  const precision = libelle ? `« ${libelle} »${quand && `, envoyé ${quand}`}` : quand && `envoyé ${quand}`;
  return `${sujet}${entreParentheses(precision)} était déjà enregistré${suffixe}. Ce que vous venez de saisir est différent : il n’a PAS été envoyé, pour ne rien écrire à votre insu. Fermez, regardez le résultat, puis ressaisissez-le s’il manque encore.`;
}

/** `sujet`: such as "Une facture" or "Un avoir". */
export const texteMemeIdentifiant = (sujet: string, numero?: string): string =>
  `${sujet} portant le même identifiant était déjà enregistré${numero ? ` (n° ${numero})` : ''} : rien n’a été ajouté. S’il s’agit d’un autre document, fermez, regardez le résultat, puis ressaisissez-le.`;
