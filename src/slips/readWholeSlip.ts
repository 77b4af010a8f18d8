import { toNumber } from '../kit/cents';
import { nettoyerMessage } from '../kit/reads/erreurLecture';
import { recordPath } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import { avecRelance } from '../link/avecRelance';
import { estErreurReseauOuServeur, isMissing } from '../link/errors';
import { beginSlipRead } from './recordedSinceRead';
import { lignesDocument, normalizeSlip, type ServerSlip, type SettlementSlip, type SlipDocument } from './slipRecord';

export interface WholeSlip {
  /** Missing when the server computer answers without a slip. */
  slip?: SettlementSlip;
  /** Why lines of an invoice are missing. The balances cannot be worked out then. */
  unreadableLines?: unknown;
}

/** What the user is told while he sees a slip that could not be read again. */
export const sayOldSlip = (failure: string | undefined): string =>
  `Actualisation impossible (${nettoyerMessage(failure)}) : la fiche affichée peut être en retard.`;

/** Reads one slip with the lines of all its invoices: some slips leave them to the invoice's own record. */
export async function readWholeSlip(id: string): Promise<WholeSlip> {
  const isRead = beginSlipRead(id);
  const answer = await read<ServerSlip>(recordPath('settlement_slips', id));
  if (!answer?.id) return {};
  const slip = normalizeSlip(answer);
  if (!Array.isArray(answer.documents) && typeof answer.documents !== 'string') {
    return { slip, unreadableLines: new Error('documents du bordereau illisibles') };
  }
  try {
    const documents = slip.documents.some(withoutLines)
      ? await Promise.all(slip.documents.map(complete))
      : slip.documents;
    isRead();
    return { slip: documents === slip.documents ? slip : { ...slip, documents } };
  } catch (unreadableLines) {
    return { slip, unreadableLines };
  }
}

/** Whether its balances can be worked out from it. */
export const hasAllLines = ({ documents }: SettlementSlip): boolean => !documents.some(withoutLines);

const withoutLines = (document: SlipDocument): boolean =>
  document.type === 'invoice' &&
  !document.deletedAt &&
  toNumber(document.amount) !== 0 &&
  lignesDocument(document).length === 0;

async function complete(document: SlipDocument): Promise<SlipDocument> {
  if (!withoutLines(document)) return document;
  const invoice = await read<SlipDocument>(recordPath('invoices', document.id)).catch((error) => {
    throw isMissing(error) ? noLines() : error;
  });
  // Nobody owes an invoice that was deleted.
  if (invoice?.deletedAt) return { ...document, deletedAt: invoice.deletedAt, lines: [], deliveryFee: 0 };
  const lines = lignesDocument(invoice ?? {});
  if (lines.length === 0) throw noLines();
  return { ...document, lines };
}

const noLines = () => new Error('lignes de facture introuvables');

const read = <T>(path: string): Promise<T | null> =>
  avecRelance(() => apiRequest<T | null>(path), {
    relanceApresMs: 8_000,
    relancesSurSilence: 1,
    essaisSurErreur: 1,
    relancerSurErreur: estErreurReseauOuServeur,
  });
