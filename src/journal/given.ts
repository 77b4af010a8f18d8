import { nouvelUuid } from '../link/keys';
import { platform } from '../link/platform';
import { erreurPeutEtreEnregistree, pressOn } from './delivery';
import { hasLeft, lireEcriture, type MarqueEcriture, majEcriture, newMarker, ONE, owesAnswer } from './marker';
import { checkEarlier, NothingSent, recordOnce } from './record';
import { recordSteps } from './recordSteps';
import type { ResultatVerification } from './verifierEnregistrement';

/*
 * The names by which sheets send by hand, on the same journal. A new sheet needs none of it: `recordDocument`,
 * `recordCashEntry` and `recordSteps` do all that it does, in the right order.
 */

// ---------- Writes that a page sends by hand ----------

/** After this time a plain write is sent again under a new key; its record ids stay. */
export const AGE_MAX_ENVOI_SIMPLE = 1_800_000;

/** To call before the write leaves. `ageMax`: a marker sent longer ago gets a new key and date. */
export function marquerEnvoyee(type: string, id: string, empreinte?: string, ageMax?: number): MarqueEcriture {
  const marker = lireEcriture(type, id) ?? newMarker();
  const now = platform.now();
  const isPlain = !marker.plan && !marker.extra?.requetes;
  const isOld = isPlain && ageMax !== undefined && now - (Date.parse(marker.date) || 0) > ageMax;
  const cle = marker.envoye && isOld ? nouvelUuid() : marker.cle;
  return majEcriture(type, id, {
    ...(!marker.envoye || isOld ? { cle, date: new Date(now).toISOString() } : {}),
    ...(isPlain ? { requests: { [ONE]: { state: 'unanswered', key: cle } } } : {}),
    ...(empreinte === undefined ? {} : { extra: { ...marker.extra, empreinte } }),
    ...{ creeLe: now, turn: marker.turn + 1 },
  });
}

/** Nothing was recorded, and the user knows: the next send has a new key, and the same record ids. */
export function reinitialiserEcriture(type: string, id: string): void {
  const marker = lireEcriture(type, id);
  if (!marker || marker.etapes.length > 0) return;
  majEcriture(type, id, {
    ...{ cle: nouvelUuid(), extra: undefined, turn: marker.turn + 1 },
    requests: hasLeft(marker) ? { [ONE]: { state: 'absent' } } : {},
  });
}

// ---------- One request, once ----------

export const MSG_DEJA_ENREGISTREE =
  'Cette saisie était déjà enregistrée (l’envoi précédent avait abouti, seule la réponse s’était perdue) : rien n’a été renvoyé.';

export type SuiteVerification<C> =
  | { suite: 'envoyer'; precedenteEcrite?: undefined }
  /** The earlier entry was recorded and the current one is another: it waits for a press of its own. */
  | { suite: 'envoyer'; precedenteEcrite: true; contenu?: C; envoyeLe: string }
  | { suite: 'impossible'; message: string }
  | { suite: 'deja-ecrite'; message: string; contenu?: C; envoyeLe: string };

/** Whether a new document may leave, given what became of an earlier one. */
export async function verifierEnvoiPrecedentSigne<C extends { signature?: string }>(
  type: string,
  id: string,
  { courant, verifier }: { courant: C; verifier: (marker: MarqueEcriture) => Promise<ResultatVerification> },
): Promise<SuiteVerification<C>> {
  try {
    const same = (earlier: C, entry: C) => earlier.signature === entry.signature;
    const write = { entry: courant, same, find: (_: C, marker: MarqueEcriture) => verifier(marker) };
    const { outcome } = await checkEarlier(pressOn(type, id), write);
    if (!outcome) return { suite: 'envoyer' };
    const { earlier: contenu, sentAt: envoyeLe } = { sentAt: '', earlier: undefined, ...outcome };
    if (outcome.outcome === 'other') return { suite: 'envoyer', precedenteEcrite: true, contenu, envoyeLe };
    return { suite: 'deja-ecrite', message: MSG_DEJA_ENREGISTREE, contenu, envoyeLe };
  } catch (error) {
    return { suite: 'impossible', message: (error as Error).message };
  }
}

export type IssueEnvoi<C> =
  | { issue: 'envoye' }
  | { issue: 'impossible'; message: string }
  | { issue: 'deja-ecrite'; message: string; contenu?: C; envoyeLe: string }
  /** Nothing was sent; the next press sends the current entry. */
  | { issue: 'precedente-ecrite'; contenu?: C; envoyeLe: string };

interface SendOptions<C> {
  contenu: C;
  identique?: (earlier: C, current: C) => boolean;
  verifier: (content: C, marker: MarqueEcriture) => Promise<ResultatVerification>;
  repere?: () => Promise<object | null>;
  envoyer: (key: string) => Promise<unknown>;
}

/** Its failure is that of `envoyer`; nobody has asked then what became of the write. */
export async function envoyerUneFois<C extends object>(
  type: string,
  id: string,
  { contenu, identique, verifier, repere, envoyer }: SendOptions<C>,
): Promise<IssueEnvoi<C>> {
  const doubt = leaveInDoubt();
  try {
    const done = await recordOnce<C>(type, id, {
      ...{ entry: { ...contenu }, same: identique, count: repere },
      send: (key) => doubt.watch(envoyer(key)),
      find: (entry, marker) => doubt.unlessFailed(() => verifier(entry, marker)),
    });
    if (done.outcome === 'recorded' || done.outcome === 'sameId') return { issue: 'envoye' };
    const facts = { contenu: done.earlier, envoyeLe: done.sentAt };
    if (done.outcome === 'other') return { issue: 'precedente-ecrite', ...facts };
    return { issue: 'deja-ecrite', message: MSG_DEJA_ENREGISTREE, ...facts };
  } catch (error) {
    if (error instanceof NothingSent) return { issue: 'impossible', message: error.message };
    throw error;
  }
}

/** The caller finds out himself what became of a failed send. */
function leaveInDoubt() {
  let hasFailed = false;
  return {
    watch: (sending: Promise<unknown>) =>
      sending.catch((error) => {
        hasFailed = true;
        throw error;
      }),
    unlessFailed: async <T>(find: () => Promise<T>) => (hasFailed ? null : find()),
  };
}

// ---------- Several requests ----------

export interface EtapeEcriture {
  /** Unique within the write. */
  nom: string;
  executer: (key: string) => Promise<unknown>;
  /** Asks whether the step was recorded. Without it, an uncertain step is sent again under the same key. */
  verifier?: () => Promise<ResultatVerification>;
}

/** Sends the steps in order and resumes after an interruption; fails with `ErreurEtapes`. */
export async function envoyerEtapes(
  type: string,
  id: string,
  steps: EtapeEcriture[],
): Promise<{ dejaEcrites: string[]; envoyees: string[] }> {
  const doubt = leaveInDoubt();
  const { found, sent } = await recordSteps(type, id, {
    entry: undefined,
    find: ({ requests }) =>
      doubt.unlessFailed(async () => {
        const held: string[] = [];
        for (const { nom, verifier } of steps) {
          const { state = 'planned' } = requests[nom] ?? {};
          if (!verifier || state === 'planned' || state === 'recorded') continue;
          const answer = await verifier();
          if (answer === null) return null;
          if (answer) held.push(nom);
        }
        return held;
      }),
    steps: () =>
      steps.map(({ nom, executer, verifier }) => ({
        ...{ name: nom, unchecked: !verifier },
        send: (key) => doubt.watch(executer(key)),
      })),
  });
  return { dejaEcrites: found, envoyees: sent };
}

/** After a failed write: the next one starts anew, unless something was or may have been recorded. */
export function apresEchecEtapes(type: string, id: string, error: unknown): void {
  // A failure before the first step says nothing about the step that an earlier press left in doubt.
  const marker = lireEcriture(type, id);
  if (!marker?.incertaine && !erreurPeutEtreEnregistree(error)) reinitialiserEcriture(type, id);
}

/** The marker of a write of several steps that waits to be resumed. */
export function repriseEnAttente(type: string, id: string): MarqueEcriture | null {
  const marker = lireEcriture(type, id);
  return marker && (marker.etapes.length > 0 || owesAnswer(marker)) ? marker : null;
}

/** Closes a sheet, as after a success when a check found the earlier send. Gives false while the sheet has to stay. */
export function fermerApresVerification({
  busy,
  trouve,
  onSuccess,
  onClose,
}: {
  busy: boolean;
  trouve: boolean;
  onSuccess: () => void;
  onClose: () => void;
}): boolean {
  if (busy) return false;
  if (trouve) onSuccess();
  else onClose();
  return true;
}
