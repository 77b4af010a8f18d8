/*
 * What advances and payslips have in common: an entry is a record, the money that moves with it, and what follows. A part that
 * was begun is finished before anything else is written, however long that takes.
 */
import { lireEcriture, type MarqueEcriture, oublierEcriture, sameJson } from '../../journal/marker';
import { MSG_ETAT_SERVEUR_ILLISIBLE, NothingSent } from '../../journal/record';
import {
  ErreurEtapes,
  MSG_STEP_UNVERIFIABLE,
  recordSteps,
  repriseEnAttente,
  type Step,
  type StepsWrite,
  texteEtapesFaites,
} from '../../journal/recordSteps';
import type { Press } from '../../journal/useGuardedSend';
import { recordPath } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import { mouvementDeDocumentExiste } from '../../treasury/earlierEntries';
import { treasuryOperation } from '../../treasury/treasuryWrites';
import { readLive } from '../payroll/payrollReads';
import type { PayrollRecord } from '../payroll/payrollRecords';

/** Names an entry that does not say what it was. */
export const EARLIER_ENTRY = 'Saisie précédente';

export const MSG_GONE = 'Elle n’existe plus : elle a peut-être été supprimée.';

/** Another entry has stood under this id, and was finished in its place. */
export const MSG_EARLIER_FINISHED =
  'Cet enregistrement existait déjà (l’envoi précédent avait abouti, seule la réponse s’était perdue), avec les valeurs du premier envoi. Rien n’a été modifié : corrigez-le depuis la fiche de l’employé si besoin.';

export const MSG_PERHAPS_HALF_DONE =
  'Certaines étapes ont peut-être été faites : vérifiez les paiements, les avances et la caisse avant de recommencer.';

export const MSG_NEVER_RECEIVED =
  'Le serveur n’a pas reçu cette saisie : rien n’est enregistré. Vous pouvez réessayer — elle ne sera jamais enregistrée deux fois.';

/** What has to be known before a press on (type, id) could not be read: nothing leaves, which says nothing of an earlier one. */
export const unreadable = (type: string, id: string): Error =>
  repriseEnAttente(type, id) ? new Error(MSG_STEP_UNVERIFIABLE) : new NothingSent(MSG_ETAT_SERVEUR_ILLISIBLE);

/**
 * Records an entry, or finishes the one that was begun before it: gives false when that was another. Fails with the sentence to
 * show. `write.steps` is told all that is recorded of it.
 */
export async function writeEntry<E>(press: Press, type: string, id: string, write: StepsWrite<E>): Promise<boolean> {
  let finished = write.entry;
  try {
    await recordSteps<E>(press, type, id, {
      ...write,
      steps(begun, found) {
        if (isOlderPlan(begun)) giveUp(type, id, MSG_PERHAPS_HALF_DONE);
        finished = begun;
        return write.steps(begun, [...found, ...(lireEcriture(type, id)?.etapes ?? [])]);
      },
    });
  } catch (error) {
    if (!(error instanceof ErreurEtapes && error.isAbsent)) throw error;
    const { faites, total } = error;
    throw new Error(
      faites > 0
        ? `Le serveur n’a pas reçu la suite de cette saisie. ${texteEtapesFaites(faites, total)}.`
        : MSG_NEVER_RECEIVED,
    );
  }
  return sameJson(finished, write.entry);
}

/** What was begun can make no sense any more: the next press begins anew. */
export function giveUp(type: string, id: string, reason: string): never {
  oublierEcriture(type, id);
  throw new Error(reason);
}

/** Before its last update the application kept the requests of an entry, of which it cannot tell any more what they were for. */
export const isOlderPlan = (entry: unknown): boolean => Array.isArray(entry);

/** Whether a press that has read may write: its user may have closed the sheet since, or typed something else. */
export const isWanted = (press: Press): boolean => press.holdsButton() && press.isOpen();

export interface CashMove {
  treasuryId: string;
  type: 'in' | 'out';
  amount: number;
  description: string;
}

// ---------- The steps of an entry ----------

type IdOf = (marker: MarqueEcriture) => string;

/** One press that makes a record anew, by the step `name`, and pays for it. */
export function madeRecord<T extends PayrollRecord>(collection: string, name: string, idOf: IdOf) {
  let stored: T | null = null;
  return {
    /** As the question what became of earlier presses has found it. */
    stored: () => stored,
    async find(marker: MarqueEcriture): Promise<string[] | null> {
      const id = idOf(marker);
      const [record, isPaid] = await Promise.all([readLive<T>(collection, id), mouvementDeDocumentExiste(id)]);
      stored = record;
      return isPaid === null ? null : [...(record ? [name] : []), ...(isPaid ? [CASH] : [])];
    },
    sentAt: async (): Promise<unknown> => stored?.createdAt,
    make: (record: object): Step => ({
      name,
      send: (idempotencyKey, marker) =>
        apiRequest(`/${collection}`, {
          method: 'POST',
          idempotencyKey,
          body: { id: idOf(marker), ...record, createdAt: marker.date, updatedAt: marker.date },
        }),
    }),
  };
}

/** Changes a stored record. Nothing tells one change from another. */
export const changeRecord = (
  name: string,
  collection: string,
  id: string,
  fields: (marker: MarqueEcriture) => object,
): Step => ({
  name,
  unchecked: true,
  send: (idempotencyKey, marker) =>
    apiRequest(recordPath(collection, id), {
      method: 'PATCH',
      idempotencyKey,
      body: { ...fields(marker), updatedAt: marker.date },
    }),
});

export const CASH = 'mouvement';

/** Moves money for a document of payroll. */
export const moveCash = (move: CashMove, idOf: IdOf): Step => ({
  name: CASH,
  keepsKey: true,
  send(key, marker) {
    const documentId = idOf(marker);
    const document = { documentId, documentType: 'payment', documentNumber: documentId };
    return treasuryOperation('movement', { ...move, ...document }, key);
  },
});
