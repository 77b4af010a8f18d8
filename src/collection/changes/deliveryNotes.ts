import { sendVerified } from '../../journal/sendVerified';
import type { Press } from '../../journal/useGuardedSend';
import { findOut, readStored, textOf } from '../../journal/verifierEnregistrement';
import { recordsOf } from '../../kit/reads/recordValues';
import { apiRequest } from '../../link/apiRequest';
import { documentDansBordereau } from '../../slips/documentsOnSlip';
import type { SettlementSlip, SlipDocument } from '../../slips/slipRecord';

/** What was delivered to a customer and still waits to be invoiced. */
export interface PendingNote extends Pick<SlipDocument, 'lines'> {
  id: string;
  number?: string;
  date?: string | null;
  clientId?: string | null;
  status: string;
  invoiceId?: string | null;
  totalAmount?: number;
}

/** Those that can go on the slip, newest first. Fails with the sentence to show. */
export async function readPendingNotes({ documents, clientId: owner }: SettlementSlip): Promise<PendingNote[]> {
  const clientId = documents[0]?.clientId || owner;
  if (!clientId) throw new Error('Client introuvable sur le bordereau');
  const where = { clientId, status: 'pending' };
  const answer = await apiRequest('/delivery_notes/query', { method: 'POST', body: { where } });
  if (!Array.isArray(answer)) throw new Error('Erreur de chargement');
  return recordsOf<PendingNote>(answer)
    .filter((note) => String(note.clientId) === String(clientId) && note.status === 'pending' && !note.invoiceId)
    .sort((a, b) => (b.date ?? '').localeCompare(a.date ?? ''));
}

/** The marker's kind. There is one for each delivery note. */
export const ATTACH = 'ajout-bl';

export const attachNote = (press: Press, slipId: string, deliveryNoteId: string): Promise<void> =>
  sendVerified(press, ATTACH, deliveryNoteId, {
    content: { slipId },
    isDone: () =>
      findOut(
        async () => {
          const note = await readStored('delivery_notes', deliveryNoteId);
          if (note?.status !== 'invoiced') return false;
          // The office may have invoiced it elsewhere meanwhile.
          const place = await documentDansBordereau(slipId, textOf(note.invoiceId));
          return place && true;
        },
        () => false,
      ),
    send: (key) =>
      apiRequest('/_operations/settlement-add-bl', {
        method: 'POST',
        body: { slipId, deliveryNoteId },
        idempotencyKey: key,
      }),
    neverReceived:
      'Le serveur n’a pas reçu cet ajout : le BL n’est pas rattaché. Vous pouvez réessayer — il ne sera jamais rattaché deux fois.',
  });
