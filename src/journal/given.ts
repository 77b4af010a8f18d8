/*
 * Older names by which a sheet sends by hand, on the same journal. A new sheet needs none of them: the calls listed in
 * `record.ts` do all that they do, in the right order.
 */

import { nouvelUuid } from '../link/keys';
import { platform } from '../link/platform';
import { erreurPeutEtreEnregistree, pressOn } from './delivery';
import { lireEcriture, type MarqueEcriture, majEcriture, newMarker, ONE } from './marker';
import {
  type CashWrite,
  checkEarlier,
  MSG_DEJA_ENREGISTREE,
  NothingSent,
  type RecordOutcome,
  recordOnce,
} from './record';
import { recordSteps } from './recordSteps';
import type { ResultatVerification } from './verifierEnregistrement';

// ---------- Marking by hand ----------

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
    creeLe: now,
    turn: marker.turn + 1,
  });
}

/** Refused, and the user knows: the next send has a new key and the same record ids, which otherwise go with the form. */
export function reinitialiserEcriture(type: string, id: string): void {
  const marker = lireEcriture(type, id);
  if (!marker || marker.etapes.length > 0) return;
  const absent = Object.entries(marker.requests).filter(([, { state }]) => state === 'absent');
  majEcriture(type, id, {
    cle: nouvelUuid(),
    extra: undefined,
    turn: marker.turn + 1,
    requests: Object.fromEntries(absent),
  });
}

// ---------- One request ----------

/** What is known of the earlier entry. */
interface Earlier<C> {
  contenu?: C;
  envoyeLe: string;
}

export type SuiteVerification<C> =
  | { suite: 'envoyer'; precedenteEcrite?: undefined }
  /** The earlier entry was recorded and the current one is another: it waits for a press of its own. */
  | ({ suite: 'envoyer'; precedenteEcrite: true } & Earlier<C>)
  | ({ suite: 'deja-ecrite'; message: string } & Earlier<C>)
  | { suite: 'impossible'; message: string };

export type IssueEnvoi<C> =
  | { issue: 'envoye' }
  /** Nothing was sent; the next press sends the current entry. */
  | ({ issue: 'precedente-ecrite' } & Earlier<C>)
  | ({ issue: 'deja-ecrite'; message: string } & Earlier<C>)
  | { issue: 'impossible'; message: string };

const factsOf = <C>({ earlier, sentAt = '' }: RecordOutcome<C>): Earlier<C> => ({ contenu: earlier, envoyeLe: sentAt });

interface Check<C> {
  courant: C;
  identique?: (earlier: C, current: C) => boolean;
  verifier: (content: C, marker: MarqueEcriture) => Promise<ResultatVerification>;
}

/** Whether a new entry may leave, given what became of an earlier one. */
export async function verifierEnvoiPrecedent<C>(
  type: string,
  id: string,
  { courant: entry, identique: same, verifier: find }: Check<C>,
): Promise<SuiteVerification<C>> {
  try {
    const { outcome } = await checkEarlier(pressOn(type, id), { entry, same, find });
    if (!outcome) return { suite: 'envoyer' };
    if (outcome.outcome === 'other') return { suite: 'envoyer', precedenteEcrite: true, ...factsOf(outcome) };
    return { suite: 'deja-ecrite', message: MSG_DEJA_ENREGISTREE, ...factsOf(outcome) };
  } catch (error) {
    return { suite: 'impossible', message: (error as Error).message };
  }
}

/** The same for documents, which are compared by their signature. */
export const verifierEnvoiPrecedentSigne = <C extends { signature?: string }>(
  type: string,
  id: string,
  { courant, verifier }: { courant: C; verifier: (marker: MarqueEcriture) => Promise<ResultatVerification> },
) =>
  verifierEnvoiPrecedent<C>(type, id, {
    courant,
    identique: (earlier, current) => earlier.signature === current.signature,
    verifier: (_, marker) => verifier(marker),
  });

interface SendOptions<C> extends Omit<Check<C>, 'courant'> {
  contenu: C;
  repere?: CashWrite<C>['count'];
  envoyer: (key: string) => Promise<unknown>;
}

export async function envoyerUneFois<C extends object>(
  type: string,
  id: string,
  { contenu, identique, verifier, repere, envoyer }: SendOptions<C>,
): Promise<IssueEnvoi<C>> {
  try {
    const write = { entry: contenu, same: identique, find: verifier, count: repere, send: envoyer };
    const done = await recordOnce<C>(type, id, write);
    if (done.outcome === 'recorded') return { issue: 'envoye' };
    if (done.outcome === 'other') return { issue: 'precedente-ecrite', ...factsOf(done) };
    return { issue: 'deja-ecrite', message: MSG_DEJA_ENREGISTREE, ...factsOf(done) };
  } catch (error) {
    if (error instanceof NothingSent) return { issue: 'impossible', message: error.message };
    throw error;
  }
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
  const { found, sent } = await recordSteps(type, id, {
    entry: undefined,
    async find({ requests }) {
      const hasLeft = ({ nom }: EtapeEcriture) => !/planned|recorded/.test(requests[nom]?.state ?? 'planned');
      const asked = steps.filter((step) => step.verifier && hasLeft(step));
      const answers = await Promise.all(asked.map(({ verifier }) => verifier!()));
      return answers.includes(null) ? null : asked.filter((_, index) => answers[index]).map(({ nom }) => nom);
    },
    steps: () => steps.map(({ nom, executer, verifier }) => ({ name: nom, send: executer, unchecked: !verifier })),
  });
  return { dejaEcrites: found, envoyees: sent };
}

/** After a failed write: the next one starts anew, unless something was or may have been recorded. */
export function apresEchecEtapes(type: string, id: string, error: unknown): void {
  // A failure before the first step says nothing about the step that an earlier press left in doubt.
  const marker = lireEcriture(type, id);
  if (!marker?.incertaine && !erreurPeutEtreEnregistree(error)) reinitialiserEcriture(type, id);
}
