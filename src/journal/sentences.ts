import { localDayKey } from '../kit/days';
import { platform } from '../link/platform';

/* What a sheet says about an earlier entry. */

/** "aujourd’hui à 09 h 05" or "le 03/03 à 14 h 30", in the phone's time; empty when the time cannot be read. */
export function libelleEnvoyeLe(iso: string, reference: string | number | Date = platform.now()): string {
  const instant = new Date(iso);
  if (Number.isNaN(instant.getTime())) return '';
  const day = localDayKey(instant);
  const [, month, dayOfMonth] = day.split('-');
  const [hours, minutes] = [instant.getHours(), instant.getMinutes()].map((n) => String(n).padStart(2, '0'));
  return day === localDayKey(new Date(reference))
    ? `aujourd’hui à ${hours} h ${minutes}`
    : `le ${dayOfMonth}/${month} à ${hours} h ${minutes}`;
}

/** An optional addition to a title. */
export const inParentheses = (text: string) => (text ? ` (${text})` : '');

export function texteSaisieDejaEnregistree(label: string, envoyeLe: string): string {
  const when = libelleEnvoyeLe(envoyeLe);
  return `Cette saisie était déjà enregistrée : « ${label} »${when && `, envoyée ${when}`}. L’envoi avait abouti, seule la réponse s’était perdue : rien n’a été renvoyé. S’il s’agit d’une nouvelle opération identique, saisissez-la de nouveau.`;
}

export function texteSaisieDifferente(previousLabel: string, envoyeLe: string, label: string): string {
  const when = libelleEnvoyeLe(envoyeLe);
  const previous = previousLabel && ` « ${previousLabel} »${when && ` (envoyée ${when})`}`;
  return `La saisie précédente${previous} est déjà enregistrée : l’envoi avait abouti, seule la réponse s’était perdue. Ce que vous venez de saisir (« ${label} ») est une AUTRE opération : elle n’a PAS été envoyée. Pour l’enregistrer AUSSI, appuyez de nouveau sur le bouton ; sinon fermez la fenêtre : rien d’autre ne sera écrit.`;
}

// ---------- Documents ----------

/** The earlier document was recorded, and the new one is another. `subject`: such as "La facture précédente". */
export function texteAutreSaisie(subject: string, label: string, envoyeLe: string, suffix = ''): string {
  const when = libelleEnvoyeLe(envoyeLe);
  const detail = label ? `« ${label} »${when && `, envoyé ${when}`}` : when && `envoyé ${when}`;
  return `${subject}${inParentheses(detail)} était déjà enregistré${suffix}. Ce que vous venez de saisir est différent : il n’a PAS été envoyé, pour ne rien écrire à votre insu. Fermez, regardez le résultat, puis ressaisissez-le s’il manque encore.`;
}

/** The answer for an earlier entry has come after another one was pressed, which did not leave because of it. */
export const texteReponseTardive = (label = ''): string => texteAutreSaisie('L’envoi précédent', label, '');

/** `subject`: such as "Une facture" or "Un avoir". */
export const texteMemeIdentifiant = (subject: string, number?: string): string =>
  `${subject} portant le même identifiant était déjà enregistré${number ? ` (n° ${number})` : ''} : rien n’a été ajouté. S’il s’agit d’un autre document, fermez, regardez le résultat, puis ressaisissez-le.`;
