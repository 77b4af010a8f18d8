import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkRight } from '../rights';
import { cashBook, type Movement, type Receipt } from './cashBook';

/** What a receipt taken offline left over, a few Ariary, after its money was reconciled. */
interface Remainder {
  id: string;
  treasuryId?: string;
  amount: number;
  encaissementId: string;
  clientId?: string;
  clientName?: string;
  collectedAt: string;
  /** How the receipt was reconciled: by which payments, and when and into which treasury as the phone knows it. */
  rapprochement: { sessions?: string[]; le?: string; caisseId?: string };
}

/** Small remainders enter their treasury as a gain, unless a closing has counted them with all that lay there. */
export function offlineRemainders(office: Office) {
  const { collection, call, stamp } = office;
  const receipts = collection<Receipt>('treasury_receipts');
  const movements = collection<Movement>('treasury_movements');
  const journal = collection('journal');
  const book = cashBook(office);

  /** When the receipt's money reached which treasury. The phone's clock counts only where no payment tells. */
  const arrivalOf = ({ treasuryId, rapprochement }: Remainder) => {
    const { sessions = [], le, caisseId = treasuryId } = rapprochement;
    const payments = sessions.flatMap((session) => [`${session}_product`, `${session}_packaging`]);
    const last = movements.rows().findLast(({ documentId = '' }) => payments.includes(documentId));
    return last ?? { createdAt: le, treasuryId: caisseId };
  };

  const countedBy = (remainder: Remainder) => {
    const { createdAt, treasuryId } = arrivalOf(remainder);
    if (!createdAt || !treasuryId) return {};
    const where = { treasuryId, closedAt: { $gte: createdAt } };
    const [receipt] = receipts.query({ where, orderBy: 'closedAt', limit: 1 });
    return receipt ? { cloture: receipt.closedAt, caisse: book.find(treasuryId).name } : {};
  };

  call<{ restes: Remainder[] }>('POST /_operations/offline-rounding-remainder-check', ({ body }) => ({
    restes: body.restes.map((remainder) => {
      // One that is in its treasury was not counted beside it.
      const closing = movements.get(remainder.id) ? {} : countedBy(remainder);
      return { id: remainder.id, etat: closing.cloture ? 'compte' : 'libre', ...closing };
    }),
  }));

  call<Remainder & { treasuryId: string }>('POST /_operations/offline-rounding-remainder', ({ body, user }) => {
    checkRight(user, 'settlements:payment');
    const { id, treasuryId, amount, encaissementId, clientName } = body;
    if (movements.get(id)) refuse(409, 'UNIQUE constraint failed: treasury_movements.id');
    const { cloture } = countedBy(body);
    if (cloture)
      refuse(409, 'Ce reste a été compté à une clôture de caisse.', {
        code: 'RESTE_COMPTE_A_LA_CLOTURE',
        motif: cloture,
      });
    const description = `Gain d’arrondi client ${clientName ?? ''}`;
    book.record({ id, treasuryId, type: 'in', amount, description, documentId: encaissementId });
    return { ok: true, treasuryId };
  });

  call<Remainder>('POST /_operations/offline-rounding-remainder-classify', ({ body, user }) => {
    checkRight(user, 'settlements:payment');
    const journalId = `CLA-${body.id}`;
    if (!journal.get(journalId)) journal.insert({ ...body, id: journalId, userId: user.id, date: stamp() });
    return { ok: true, journalId, ...countedBy(body) };
  });
}
