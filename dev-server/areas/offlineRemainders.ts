import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkRight } from '../rights';
import { cashBook, type Receipt } from './cashBook';

/** What a receipt taken offline left over, a few Ariary, after its money was reconciled. */
interface Remainder {
  id: string;
  treasuryId?: string;
  amount: number;
  encaissementId: string;
  clientId?: string;
  clientName?: string;
  collectedAt: string;
  /** When and into which treasury the receipt was reconciled. */
  rapprochement: { le?: string; caisseId?: string };
}

/** Small remainders enter their treasury as a gain, unless a closing has counted them with all that lay there. */
export function offlineRemainders(office: Office) {
  const { collection, call, stamp } = office;
  const receipts = collection<Receipt>('treasury_receipts');
  const journal = collection('journal');
  const book = cashBook(office);

  const countedBy = ({ treasuryId, rapprochement }: Pick<Remainder, 'treasuryId' | 'rapprochement'>) => {
    const { le, caisseId = treasuryId } = rapprochement;
    if (!le || !caisseId) return {};
    const where = { treasuryId: caisseId, closedAt: { $gte: le } };
    const [receipt] = receipts.query({ where, orderBy: 'closedAt', limit: 1 });
    return receipt ? { cloture: receipt.closedAt, caisse: book.find(caisseId).name } : {};
  };

  call<{ restes: Remainder[] }>('POST /_operations/offline-rounding-remainder-check', ({ body }) => ({
    restes: body.restes.map((remainder) => {
      const closing = countedBy(remainder);
      return { id: remainder.id, etat: closing.cloture ? 'compte' : 'libre', ...closing };
    }),
  }));

  call<Remainder & { treasuryId: string }>('POST /_operations/offline-rounding-remainder', ({ body, user }) => {
    checkRight(user, 'settlements:payment');
    const { id, treasuryId, amount, encaissementId, clientName } = body;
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
