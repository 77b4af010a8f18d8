import { nombre } from '../kit/centimes';
import { cheminDe } from '../kit/lectures';
import { apiRequest } from '../link/apiRequest';
import { avecRelance } from '../link/avecRelance';
import {
  lignesDocument,
  normaliserBordereau,
  type ServerSlip,
  type SettlementSlip,
  type SlipDocument,
} from '../slips/slipRecord';
import { estErreurReseauOuServeur } from '../slips/slipsStore';

export interface BordereauLu {
  /** Missing when the server computer answers without a slip. */
  slip?: SettlementSlip;
  /** Why lines of an invoice are missing. The balances cannot be worked out then. */
  lignesIllisibles?: unknown;
}

/** Reads one slip with the lines of all its invoices: some slips leave them to the invoice's own record. */
export async function lireBordereau(id: string): Promise<BordereauLu> {
  const answer = await lire<ServerSlip>(cheminDe('settlement_slips', id));
  if (!answer?.id) return {};
  const slip = normaliserBordereau(answer);
  if (!slip.documents.some(sansLignes)) return { slip };
  try {
    return { slip: { ...slip, documents: await Promise.all(slip.documents.map(completer)) } };
  } catch (lignesIllisibles) {
    return { slip, lignesIllisibles };
  }
}

const sansLignes = (document: SlipDocument): boolean =>
  document.type === 'invoice' && nombre(document.amount) !== 0 && lignesDocument(document).length === 0;

async function completer(document: SlipDocument): Promise<SlipDocument> {
  if (!sansLignes(document)) return document;
  try {
    const invoice = await lire<SlipDocument>(cheminDe('invoices', document.id));
    return { ...document, lines: lignesDocument(invoice ?? {}) };
  } catch (error) {
    // No record holds any lines: the slip counts as it stands.
    if ((error as { status?: unknown }).status === 404) return document;
    throw error;
  }
}

const lire = <T>(path: string): Promise<T | null> =>
  avecRelance(() => apiRequest<T | null>(path), {
    relanceApresMs: 8_000,
    relancesSurSilence: 1,
    essaisSurErreur: 1,
    relancerSurErreur: estErreurReseauOuServeur,
  });
