import { nettoyerMessage, UNREADABLE_ANSWER } from '../../kit/reads/erreurLecture';
import { recordOf, recordPath } from '../../kit/reads/reads';
import { type ApiRequestOptions, apiRequest } from '../../link/apiRequest';
import { ErreurApi, isMissing, messageOf } from '../../link/errors';
import { platform } from '../../link/platform';

/** The user waits no longer than this. The request itself goes on. */
const LIMIT_MS = 120_000;

const MSG_NO_ANSWER = 'Le poste serveur n’a pas répondu à temps : réessayez dans un instant';
export const MSG_ANSWER_LOST = "La réponse s'est perdue en route";

/** One request of a conversion. `ecriture`: after the time limit it may have been recorded. */
export async function avecDelai<T = unknown>(
  path: string,
  options: ApiRequestOptions = {},
  ecriture = false,
): Promise<T> {
  let stop = () => {};
  const limit = new Promise<never>((_, fail) => {
    stop = platform.after(LIMIT_MS, () =>
      fail(new ErreurApi(0, ecriture ? MSG_ANSWER_LOST : MSG_NO_ANSWER, { peutEtreEnregistre: ecriture })),
    );
  });
  try {
    return await Promise.race([apiRequest<T>(path, options), limit]);
  } finally {
    stop();
  }
}

export type DocumentRead<T> = { status: 'found'; doc: T } | { status: 'notFound' } | { status: 'error'; error: string };

/** Never fails. */
export async function lireDocument<T extends { id: unknown }>(table: string, id: string): Promise<DocumentRead<T>> {
  try {
    const answer = await avecDelai(recordPath(table, id));
    return answer === null ? { status: 'notFound' } : { status: 'found', doc: recordOf<T>(answer) };
  } catch (failure) {
    return isMissing(failure) ? { status: 'notFound' } : { status: 'error', error: texteErreur(failure) };
  }
}

/** A failure as a clause, for a sentence with a hole. */
export const texteErreur = (failure: unknown): string => nettoyerMessage(messageOf(failure)) || UNREADABLE_ANSWER;
