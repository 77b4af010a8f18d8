/**
 * How a failed read is worded: the failure's own sentence, then what the user can do. They stand in elements of their
 * own, because the translation knows each of them, but not the two together.
 */
import type { ReactNode } from 'react';
import { isMissing, messageOf } from '../../link/errors';

export interface ErreurLectureClassee {
  /** The record does not exist: trying again makes no sense. */
  introuvable: boolean;
  titre: string;
  message: ReactNode;
  reessayer: boolean;
}

export const UNREADABLE_ANSWER = 'Réponse du serveur illisible';

/** With `titreIntrouvable`, a record that the server does not know is told apart from a failed read. */
export function classerErreurLecture(
  error: unknown,
  options: { titreIntrouvable?: string; messageIntrouvable?: string } = {},
): ErreurLectureClassee {
  if (options.titreIntrouvable && isMissing(error)) {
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
    message: messageErreurAvecConseil(
      messageOf(error) || UNREADABLE_ANSWER,
      'Vérifiez le réseau, puis appuyez sur « Réessayer ».',
    ),
    reessayer: true,
  };
}

export const messageErreurLecture = (
  prefix: string,
  error: unknown,
  advice = 'Vérifiez la connexion, puis recommencez.',
): ReactNode => (
  <>
    <span>{prefix}</span> : {messageErreurAvecConseil(messageOf(error), advice)}
  </>
);

export function messageErreurAvecConseil(message: unknown, advice: string): ReactNode {
  const clause = nettoyerMessage(message) || UNREADABLE_ANSWER;
  const sentence = String(message).trim();
  // A sentence keeps its own stop: without it the translation would not know it.
  const isSentence = sentence === `${clause}.`;
  return (
    <>
      <span>{isSentence ? sentence : clause}</span>
      {isSentence ? ' ' : '. '}
      <span>{advice}</span>
    </>
  );
}

/** The failure's message as a clause, without its final stop: for a sentence with a hole. */
export const texteErreurLecture = (error: unknown): string =>
  messageOf(error).replace(/[.\s]+$/, '') || UNREADABLE_ANSWER;

/** A message ready to be followed by a full stop. */
export const nettoyerMessage = (message: unknown): string =>
  String(message ?? '')
    .trim()
    .replace(/[.…\s]+$/, '');
