/** How a failed read is worded: the failure's own sentence, joined to what the user can do. */

export interface ErreurLectureClassee {
  /** The record does not exist: trying again makes no sense. */
  introuvable: boolean;
  titre: string;
  message: string;
  reessayer: boolean;
}

export const REPONSE_ILLISIBLE = 'Réponse du serveur illisible';

/** With `titreIntrouvable`, a record that the server does not know is told apart from a failed read. */
export function classerErreurLecture(
  erreur: unknown,
  options: { titreIntrouvable?: string; messageIntrouvable?: string } = {},
): ErreurLectureClassee {
  if (options.titreIntrouvable && champ(erreur, 'status') === 404) {
    return {
      introuvable: true,
      titre: options.titreIntrouvable,
      message: options.messageIntrouvable ?? 'Elle n’existe plus : elle a peut-être été supprimée.',
      reessayer: false,
    };
  }
  return {
    introuvable: false,
    titre: 'Connexion impossible',
    message: `${texteErreurLecture(erreur)}. Vérifiez le réseau, puis appuyez sur « Réessayer ».`,
    reessayer: true,
  };
}

/** The failure's message as a clause, without its final stop. */
export const texteErreurLecture = (erreur: unknown): string =>
  messageDe(erreur).replace(/[.\s]+$/, '') || REPONSE_ILLISIBLE;

export function messageErreurLecture(
  prefixe: string,
  erreur: unknown,
  conseil = 'Vérifiez la connexion, puis recommencez.',
): string {
  return `${prefixe} : ${nettoyerMessage(messageDe(erreur)) || REPONSE_ILLISIBLE}. ${conseil}`;
}

export const messageErreurAvecConseil = (message: unknown, conseil: string): string =>
  `${nettoyerMessage(message)}. ${conseil}`;

/** A message ready to be followed by a full stop. */
export const nettoyerMessage = (message: unknown): string =>
  String(message ?? '')
    .trim()
    .replace(/[.…\s]+$/, '');

function messageDe(erreur: unknown): string {
  const message = champ(erreur, 'message');
  return typeof message === 'string' ? message.trim() : '';
}

const champ = (erreur: unknown, nom: 'status' | 'message'): unknown =>
  (erreur as Partial<Record<typeof nom, unknown>> | null | undefined)?.[nom];
