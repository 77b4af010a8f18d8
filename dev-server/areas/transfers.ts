import { randomUUID } from 'node:crypto';
import { parseList } from '../../src/kit/reads/recordValues';
import type { Office, User } from '../area';
import { refuse } from '../refusal';
import { checkRight, isAdmin } from '../rights';
import type { Row } from '../table';
import { cashBook, type Receipt } from './cashBook';

export interface Transfer extends Row {
  fromTreasuryId: string;
  toTreasuryId: string;
  amount: number;
  description?: string;
  status: 'pending' | 'validated' | 'rejected' | 'cancelled';
  /** Set on the transfer by which a closed treasury hands its money over. */
  transferType?: 'closure';
  receiptId?: string;
  createdByUserId: string;
  createdByUserName: string;
  createdAt: string;
  reason?: string;
  decidedAt?: string;
  decidedByUserId?: string;
}

type Draft = Pick<
  Transfer,
  'fromTreasuryId' | 'toTreasuryId' | 'amount' | 'description' | 'transferType' | 'receiptId'
>;

/** Money on its way from one treasury to another: it leaves at once, and arrives when somebody there confirms it. */
export function transferDesk(office: Office) {
  const transfers = office.collection<Transfer>('treasury_transfers');
  const book = cashBook(office);

  const checkDestination = (fromTreasuryId: string, toTreasuryId: string) => {
    const [source, destination] = [book.find(fromTreasuryId), book.find(toTreasuryId)];
    if (source.id === destination.id) refuse(409, 'La caisse destinataire est la caisse source.');
    if (!destination.isOpen) refuse(409, 'La caisse destinataire est fermée.');
    if (source.currency !== destination.currency) refuse(409, 'Les deux caisses n’ont pas la même devise.');
    return destination;
  };

  return {
    checkDestination,

    send(draft: Draft, user: User): Transfer {
      const { name } = checkDestination(draft.fromTreasuryId, draft.toTreasuryId);
      const id = randomUUID();
      const { createdAt } = book.record({
        treasuryId: draft.fromTreasuryId,
        type: 'out',
        amount: draft.amount,
        // Not the motive: the phone tells cash movements apart by their texts when it looks for one in doubt.
        description: `Transfert vers ${name}`,
        documentType: draft.transferType === 'closure' ? 'closing' : 'transfer',
        documentId: id,
      });
      const creator = { createdByUserId: user.id, createdByUserName: user.fullName };
      return transfers.insert({ ...draft, id, status: 'pending', ...creator, createdAt });
    },
  };
}

export function transfers(office: Office) {
  const { collection, call, stamp } = office;
  const transfers = collection<Transfer>('treasury_transfers');
  const receipts = collection<Receipt>('treasury_receipts');
  const book = cashBook(office);
  const desk = transferDesk(office);

  const findPending = (id: string) => {
    const transfer = transfers.find(id, 'Transfert introuvable.');
    return transfer.status === 'pending' ? transfer : refuse(409, 'Ce transfert a déjà été traité.');
  };

  call<Draft>('POST /_operations/treasury-transfer-create', ({ body, user }) => {
    checkRight(user, 'treasury:transfer');
    const { fromTreasuryId, toTreasuryId, amount, description } = body;
    if (!book.find(fromTreasuryId).isOpen) refuse(409, 'La caisse est fermée : ouvrez-la d’abord.');
    return { ok: true, transfer: desk.send({ fromTreasuryId, toTreasuryId, amount, description }, user) };
  });

  /** Ends the wait of a transfer: its money arrives, or goes back. */
  const decide = (transfer: Transfer, status: Transfer['status'], user: User, reason?: string) => {
    const arrives = status === 'validated';
    const { name } = book.find(arrives ? transfer.fromTreasuryId : transfer.toTreasuryId);
    book.record({
      treasuryId: arrives ? transfer.toTreasuryId : transfer.fromTreasuryId,
      type: 'in',
      amount: transfer.amount,
      description: arrives ? `Transfert reçu de ${name}` : `Retour du transfert vers ${name}`,
      documentType: 'transfer',
      documentId: transfer.id,
    });
    const decidedAt = stamp();
    if (!arrives && transfer.receiptId) receipts.update(transfer.receiptId, { cancelledAt: decidedAt });
    const decision = { status, reason, decidedAt, decidedByUserId: user.id };
    return { ok: true, transfer: transfers.update(transfer.id, decision) };
  };

  /** Only who uses the destination knows whether the money is there. */
  const checkReceiver = (user: User, { toTreasuryId }: Transfer) => {
    const receivers = parseList(book.find(toTreasuryId).assignedUserIds);
    if (!isAdmin(user) && !receivers.includes(user.id)) refuse(403, 'Insufficient permissions');
  };

  call<{ transferId: string }>('POST /_operations/treasury-transfer-validate', ({ body, user }) => {
    const transfer = findPending(body.transferId);
    checkReceiver(user, transfer);
    if (!book.find(transfer.toTreasuryId).isOpen) refuse(409, 'La caisse destinataire est fermée.');
    return decide(transfer, 'validated', user);
  });

  call<{ transferId: string; reason?: string }>('POST /_operations/treasury-transfer-reject', ({ body, user }) => {
    const transfer = findPending(body.transferId);
    checkReceiver(user, transfer);
    return decide(transfer, 'rejected', user, body.reason);
  });

  call<{ transferId: string; reason?: string }>('POST /_operations/treasury-transfer-cancel', ({ body, user }) => {
    const transfer = findPending(body.transferId);
    if (transfer.createdByUserId !== user.id) checkRight(user, 'treasury:transfer');
    return decide(transfer, 'cancelled', user, body.reason);
  });

  call<{ transferId: string; toTreasuryId: string }>(
    'POST /_operations/treasury-transfer-update-destination',
    ({ body: { transferId, toTreasuryId }, user }) => {
      if (!isAdmin(user)) refuse(403, 'Insufficient permissions');
      const transfer = findPending(transferId);
      desk.checkDestination(transfer.fromTreasuryId, toTreasuryId);
      return { ok: true, transfer: transfers.update(transferId, { toTreasuryId }) };
    },
  );
}
