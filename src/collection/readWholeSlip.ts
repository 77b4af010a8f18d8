import { toNumber } from '../kit/cents';
import { recordPath } from '../kit/reads';
import { apiRequest } from '../link/apiRequest';
import { avecRelance } from '../link/avecRelance';
import {
  lignesDocument,
  normalizeSlip,
  type ServerSlip,
  type SettlementSlip,
  type SlipDocument,
} from '../slips/slipRecord';
import { estErreurReseauOuServeur } from '../slips/slipsStore';

export interface WholeSlip {
  /** Missing when the server computer answers without a slip. */
  slip?: SettlementSlip;
  /** Why lines of an invoice are missing. The balances cannot be worked out then. */
  unreadableLines?: unknown;
}

/** Reads one slip with the lines of all its invoices: some slips leave them to the invoice's own record. */
export async function readWholeSlip(id: string): Promise<WholeSlip> {
  const answer = await read<ServerSlip>(recordPath('settlement_slips', id));
  if (!answer?.id) return {};
  const slip = normalizeSlip(answer);
  if (!slip.documents.some(withoutLines)) return { slip };
  try {
    return { slip: { ...slip, documents: await Promise.all(slip.documents.map(complete)) } };
  } catch (unreadableLines) {
    return { slip, unreadableLines };
  }
}

const withoutLines = (document: SlipDocument): boolean =>
  document.type === 'invoice' && toNumber(document.amount) !== 0 && lignesDocument(document).length === 0;

async function complete(document: SlipDocument): Promise<SlipDocument> {
  if (!withoutLines(document)) return document;
  try {
    const invoice = await read<SlipDocument>(recordPath('invoices', document.id));
    return { ...document, lines: lignesDocument(invoice ?? {}) };
  } catch (error) {
    // No record holds any lines: the slip counts as it stands.
    if ((error as { status?: unknown }).status === 404) return document;
    throw error;
  }
}

const read = <T>(path: string): Promise<T | null> =>
  avecRelance(() => apiRequest<T | null>(path), {
    relanceApresMs: 8_000,
    relancesSurSilence: 1,
    essaisSurErreur: 1,
    relancerSurErreur: estErreurReseauOuServeur,
  });
