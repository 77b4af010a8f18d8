/* Whether a slip holds a document whose answer was lost. The office may have merged the slip meanwhile. */

import {
  type ConstatVerification,
  findOut,
  type ResultatVerification,
  readStored,
  type StoredRecord,
  textOf,
} from '../journal/verifierEnregistrement';
import { parseList } from '../kit/reads/recordValues';

/** Where a document lies now. */
export interface DocumentPlace {
  /** Empty when the slip has no number. */
  numero: string;
  /** In another slip than the one asked about. */
  fusionne: boolean;
}

export function documentDansBordereau(slipId: string, documentId: string): Promise<DocumentPlace | false | null> {
  let isFound = false;
  const place: DocumentPlace = { numero: '', fusionne: false };
  const result = () => isFound && place;
  return findOut(async () => {
    // On to the last slip even after a find: that is where the user has to look.
    for await (const { id, slip } of followMerges(slipId)) {
      isFound ||= holds(slip, [documentId]);
      place.numero = textOf(slip.number);
      place.fusionne = id !== slipId;
    }
    return result();
  }, result);
}

/** `label`: the document as the subject of the sentence, such as "Ce retour". */
export async function verifierDansBordereau(
  slipId: string,
  documentId: string,
  label: string,
): Promise<ConstatVerification> {
  const place = await documentDansBordereau(slipId, documentId);
  return place && { message: texteDejaEnregistre(label, place) };
}

/** Where the user has to look, if not in the slip that he knows. */
export const inMergedSlip = ({ numero, fusionne }: DocumentPlace): string =>
  fusionne ? ` (il est dans le bordereau fusionné ${numero || 'du bureau'})` : '';

export function texteDejaEnregistre(label: string, place: DocumentPlace): string {
  return `${label} était déjà enregistré${inMergedSlip(place)} : l’envoi précédent avait abouti, seule la réponse s’était perdue. Rien n’a été ajouté.`;
}

/** A rounding on both parts of a slip is two documents, named after one base. */
export const documentsDansBordereau = (slipId: string, base: string): Promise<ResultatVerification> =>
  findOut(
    async () => {
      for await (const { slip } of followMerges(slipId)) {
        if (holds(slip, [base, `${base}_nu`, `${base}_emb`])) return true;
      }
      return false;
    },
    () => false,
  );

/** The slip's number, else its id; null when it cannot be read. */
export const numeroBordereau = (slipId: string): Promise<string | null> =>
  findOut(
    async () => {
      const slip = await readStored('settlement_slips', slipId);
      return slip && (textOf(slip.number) || slipId);
    },
    () => slipId,
  );

/** The slip, then those it was merged into, one after another. */
async function* followMerges(slipId: string) {
  let id = slipId;
  for (let reads = 0; reads < 5; reads++) {
    const slip = await readStored('settlement_slips', id);
    if (!slip) throw new Error('settlement_slips: no record');
    yield { id, slip };
    if (slip.status !== 'merged' || !slip.mergedIntoId) return;
    id = textOf(slip.mergedIntoId);
  }
}

const holds = (slip: StoredRecord, ids: string[]) =>
  parseList<StoredRecord | null>(slip.documents).some((document) => ids.includes(textOf(document?.id)));
