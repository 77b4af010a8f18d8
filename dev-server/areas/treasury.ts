import { randomUUID } from 'node:crypto';
import { roundToCent } from '../../src/kit/cents';
import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkRight, holdsRight } from '../rights';
import { fillTreasuries } from '../samples/fill';
import { cashBook, type Entry, type Movement, type Receipt, receiptLine, type Treasury } from './cashBook';
import { payrollRight } from './payroll';
import { isUsed } from './references';
import { transferDesk } from './transfers';

const HIGHEST_OPENING = 999_000_000;

/** Treasuries are opened, closed and used for money that belongs to no customer's slip. */
export function treasury(office: Office) {
  const { collection, call, stamp } = office;
  const treasuries = collection<Treasury>('treasuries');
  const movements = collection<Movement>('treasury_movements');
  const receipts = collection<Receipt>('treasury_receipts');
  const book = cashBook(office);
  const desk = transferDesk(office);

  fillTreasuries(office);

  call('POST /treasuries', ({ body, user }) => {
    checkRight(user, 'treasury:create');
    return treasuries.insert(body as unknown as Treasury);
  });

  call('PATCH /treasuries/:id', ({ id, body, user }) => {
    checkRight(user, 'treasury:edit');
    return treasuries.update(id, body);
  });

  call('DELETE /treasuries/:id', ({ id, user }) => {
    checkRight(user, 'treasury:delete');
    const { isOpen, balance } = book.find(id);
    if (isOpen || balance !== 0) refuse(409, 'Cette caisse est ouverte ou son solde n’est pas à zéro.');
    if (isUsed(office, 'treasury', id))
      refuse(409, 'Cette caisse est utilisée par des mouvements, des transferts ou des fiches de recette.');
    treasuries.remove(id);
    return { ok: true };
  });

  call<{ treasuryId: string; initialBalance: number }>(
    'POST /_operations/treasury-open',
    ({ body: { treasuryId, initialBalance }, user }) => {
      checkRight(user, 'treasury:open');
      const { isOpen, balance } = book.find(treasuryId);
      if (isOpen) refuse(409, 'Cette caisse est déjà ouverte.');
      if (!(initialBalance >= 0 && initialBalance <= HIGHEST_OPENING)) refuse(400, 'Solde d’ouverture impossible.');
      const added = roundToCent(initialBalance - balance);
      if (added < 0)
        refuse(409, 'Le solde de la caisse a changé : rien n’a été enregistré. Rafraîchissez puis réessayez.');

      const openedAt = stamp();
      if (added > 0) {
        const description = 'Ouverture de caisse';
        const documentType = 'opening';
        book.record({ treasuryId, type: 'in', amount: added, description, documentType, createdAt: openedAt });
      }
      const opened = { isOpen: true, openedAt, openedByUserId: user.id, openedByUserName: user.fullName };
      return { ok: true, treasury: treasuries.update(treasuryId, { ...opened, initialBalance }) };
    },
  );

  call<Entry>('POST /_operations/treasury-movement', ({ body, user }) => {
    const { treasuryId, type, amount, description, reference, date, documentId, documentType, documentNumber } = body;
    const ownRight = payrollRight(documentId);
    if (!ownRight || !holdsRight(user, ownRight)) checkRight(user, 'treasury:movement');
    if (!book.find(treasuryId).isOpen) refuse(409, 'La caisse est fermée : ouvrez-la d’abord.');
    if (type !== 'in' && type !== 'out') refuse(400, 'Sens du mouvement inconnu.');
    if (!description) refuse(400, 'Motif obligatoire.');
    const entry = { treasuryId, type, amount, description, reference, date };
    return { ok: true, movement: book.record({ ...entry, documentId, documentType, documentNumber }) };
  });

  call<{
    treasuryId: string;
    actualBalance: number;
    denominations?: Record<string, number>;
    denominationTotal?: number;
    destTreasuryId?: string;
  }>('POST /_operations/treasury-close', ({ body, user }) => {
    checkRight(user, 'treasury:close');
    const { treasuryId, actualBalance, denominations, denominationTotal, destTreasuryId } = body;
    const source = book.find(treasuryId);
    if (!source.isOpen) refuse(409, 'Cette caisse est déjà fermée.');
    if (!(actualBalance >= 0)) refuse(400, 'Solde réel impossible.');
    if (actualBalance > 0 && !destTreasuryId) refuse(409, 'Choisissez la caisse qui reçoit le solde.');

    const session = movements.query({ where: { treasuryId, createdAt: { $gte: source.openedAt } } });
    const difference = roundToCent(actualBalance - source.balance);
    const closedAt = stamp();
    const receipt = receipts.insert({
      id: randomUUID(),
      treasuryId,
      closedAt,
      closedByUserName: user.fullName,
      initialBalance: source.initialBalance ?? 0,
      expectedBalance: source.balance,
      actualBalance,
      difference,
      totalIn: total(session, 'in'),
      totalOut: total(session, 'out'),
      movements: session.map(receiptLine),
      denominations,
      denominationTotal,
    });

    if (difference !== 0) {
      const gap = { type: difference > 0 ? 'in' : 'out', amount: Math.abs(difference) } as const;
      book.record({ treasuryId, ...gap, description: 'Écart de clôture', documentType: 'closing' });
    }
    if (actualBalance > 0) {
      const parts = { fromTreasuryId: treasuryId, toTreasuryId: destTreasuryId! };
      desk.send({ ...parts, amount: actualBalance, transferType: 'closure', receiptId: receipt.id }, user);
    }
    const closed = { isOpen: false, closedAt, finalBalance: actualBalance };
    return { ok: true, treasury: treasuries.update(treasuryId, closed), receipt };
  });
}

/** What came in or went out between the opening and the closing. */
function total(session: readonly Movement[], type: Movement['type']): number {
  const counted = session.filter(
    (movement) => movement.type === type && movement.documentType !== 'opening' && movement.documentType !== 'closing',
  );
  return roundToCent(counted.reduce((sum, { amount }) => sum + amount, 0));
}
