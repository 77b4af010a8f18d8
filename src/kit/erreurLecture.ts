/** How a failed read is worded: the failure's own sentence, joined to what the user can do. */

export interface ErreurLectureClassee {
  /** The record does not exist: trying again makes no sense. */
  introuvable: boolean;
  titre: string;
  message: string;
  reessayer: boolean;
}

export const UNREADABLE_ANSWER = 'Réponse du serveur illisible';

/** With `titreIntrouvable`, a record that the server does not know is told apart from a failed read. */
export function classerErreurLecture(
  error: unknown,
  options: { titreIntrouvable?: string; messageIntrouvable?: string } = {},
): ErreurLectureClassee {
  if (options.titreIntrouvable && field(error, 'status') === 404) {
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
    message: `${texteErreurLecture(error)}. Vérifiez le réseau, puis appuyez sur « Réessayer ».`,
    reessayer: true,
  };
}

/** The failure's message as a clause, without its final stop. */
export const texteErreurLecture = (error: unknown): string =>
  messageOf(error).replace(/[.\s]+$/, '') || UNREADABLE_ANSWER;

export function messageErreurLecture(
  prefix: string,
  error: unknown,
  advice = 'Vérifiez la connexion, puis recommencez.',
): string {
  return `${prefix} : ${nettoyerMessage(messageOf(error)) || UNREADABLE_ANSWER}. ${advice}`;
}

export const messageErreurAvecConseil = (message: unknown, advice: string): string =>
  `${nettoyerMessage(message)}. ${advice}`;

/** A message ready to be followed by a full stop. */
export const nettoyerMessage = (message: unknown): string =>
  String(message ?? '')
    .trim()
    .replace(/[.…\s]+$/, '');

function messageOf(error: unknown): string {
  const message = field(error, 'message');
  return typeof message === 'string' ? message.trim() : '';
}

const field = (error: unknown, name: 'status' | 'message'): unknown =>
  (error as Partial<Record<typeof name, unknown>> | null | undefined)?.[name];
