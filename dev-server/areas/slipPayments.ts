import { randomUUID } from 'node:crypto';
import { isTrue } from '../../src/kit/reads/recordValues';
import { arrondisLiesAuPaiement } from '../../src/slips/restesArrondi';
import type { SlipDocument } from '../../src/slips/slipRecord';
import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkRight, isAdmin } from '../rights';
import type { Row } from '../table';
import { cashBook, type Entry, type Movement } from './cashBook';
import { slipBook } from './slipBook';
import type { Transfer } from './transfers';

/** A payment or refund as the phone sends it. */
export interface PaymentRequest {
  payment: SlipDocument;
  movementDescription: string;
}

export type Payment = SlipDocument & Row;

/** Takes a customer's money, or hands it back: the payment's own record, and the movement of the treasury. */
export function till(office: Office) {
  const payments = office.collection<Payment>('payments');
  const cash = cashBook(office);

  return function take(slipId: string, treasuryId: string, request: PaymentRequest): SlipDocument {
    const document = payments.insert({
      ...request.payment,
      type: 'payment',
      settlementSlipId: slipId,
      treasuryId,
    });
    const { type, isOpen } = cash.find(treasuryId);
    // Money reaches a bank or a mobile-money account also while nobody looks after it.
    if (type === 'cash' && !isOpen) refuse(409, 'La caisse est fermée : rien n’a été enregistré.');
    cash.record(movementOf(document, request.movementDescription));
    return document;
  };
}

/** The movement of a payment, dated when the money reaches the treasury: a collector may hand it over days later. */
export const movementOf = ({ id, number, amount, isRefund, treasuryId }: SlipDocument, description: string): Entry => ({
  treasuryId: treasuryId!,
  type: isTrue(isRefund) ? 'out' : 'in',
  amount: amount!,
  description,
  documentType: 'payment',
  documentId: id,
  documentNumber: number,
});

/** Payments and refunds on settlement slips, and their removal. */
export function slipPayments(office: Office) {
  const { collection, call, stamp, ability } = office;
  const payments = collection<Payment>('payments');
  const movements = collection<Movement>('treasury_movements');
  const transfers = collection<Transfer>('treasury_transfers');
  const book = slipBook(office);
  const cash = cashBook(office);
  const take = till(office);

  call<PaymentRequest & { slipId: string; treasuryId: string }>(
    'POST /_operations/settlement-add-payment',
    ({ body: { slipId, treasuryId, ...request }, user }) => {
      checkRight(user, isTrue(request.payment.isRefund) ? 'settlements:refund' : 'settlements:payment');
      // First, so that a repeated payment is told as such also when it settled the slip.
      const payment = take(slipId, treasuryId, request);
      const slip = book.findOpen(slipId);
      return { ok: true, slip: book.write(slip, [...slip.documents, payment]) };
    },
  );

  const checkUntouchedSince = ({ treasuryId, createdAt }: Movement) => {
    const { closedAt } = cash.find(treasuryId);
    if (closedAt && closedAt > createdAt) refuse(409, 'La caisse a été clôturée depuis : retrait impossible.');
    const since = { fromTreasuryId: treasuryId, createdAt: { $gte: createdAt } };
    if (transfers.query({ where: since }).some(({ status }) => status === 'pending' || status === 'validated'))
      refuse(409, 'Un transfert sortant a été effectué depuis : retrait impossible.');
  };

  call<{ slipId: string; paymentId: string; motifCode: string; motif: string }>(
    'POST /_operations/settlement-remove-payment',
    ({ body: { slipId, paymentId, motifCode, motif }, user }) => {
      checkRight(user, 'settlements:remove_payment');
      const slip = book.findOpen(slipId, { archivedToo: isAdmin(user) });
      if (!motifCode || !motif?.trim()) refuse(400, 'Motif du retrait obligatoire.');
      const payment = slip.documents.find(({ id, type }) => id === paymentId && type === 'payment');
      if (!payment) refuse(404, 'Paiement introuvable.');

      // A rounding has neither a record of its own nor a movement.
      for (const movement of movements.query({ where: { documentType: 'payment', documentId: paymentId } })) {
        checkUntouchedSince(movement);
        cash.strike(movement);
      }
      const removedAt = stamp();
      if (payments.get(paymentId)) payments.update(paymentId, { deletedAt: removedAt });

      const roundings = ability('soldeArrondi') >= 2 ? arrondisLiesAuPaiement(slip.documents, payment) : [];
      const removed = [payment, ...roundings];
      const mark = { removedBy: user.fullName, removedAt, reason: `${motifCode} : ${motif}` };
      book.write(
        slip,
        slip.documents.filter((document) => !removed.includes(document)),
        {
          removedDocuments: [
            ...(slip.removedDocuments ?? []),
            ...removed.map((document) => ({ ...document, ...mark })),
          ],
        },
      );
      return { ok: true, arrondisRetires: roundings.map(({ id }) => id) };
    },
  );

  return {
    /** The office takes a customer's money while phones look at the slip. */
    payAtOffice(slipId: string, paymentType: 'product' | 'packaging', amount: number) {
      const slip = book.findOpen(slipId);
      const { clientId, clientName } = slip;
      const payment: SlipDocument = {
        id: `PAY_${randomUUID()}_${paymentType}`,
        type: 'payment',
        number: 'RG-BUREAU',
        date: stamp(),
        clientId,
        clientName,
        amount: Number(amount),
        paymentType,
        method: 'transfer',
      };
      const taken = take(slipId, 'T5', { payment, movementDescription: `Paiement client ${clientName}` });
      book.write(slip, [...slip.documents, taken]);
    },
  };
}
