import { lignesDocument, type SlipDocument } from '../../src/slips/slipRecord';
import type { Office, User } from '../area';
import { refuse } from '../refusal';
import { checkRight, isAdmin } from '../rights';
import type { Row } from '../table';
import { slipBook } from './slipBook';
import { stockBook } from './stock';

/** Goods and empties that customers bring back: a credit note on the slip, and the items into the stock. */
export function slipReturns(office: Office) {
  const { collection, call, stamp } = office;
  const creditNotes = collection<SlipDocument & Row>('credit_notes');
  const book = slipBook(office);
  const moveStock = stockBook(office);

  call<{ slipId: string; creditNote: SlipDocument; warehouseId?: string }>(
    'POST /_operations/settlement-add-credit-note',
    ({ body: { slipId, creditNote, warehouseId }, user }) => {
      const right = creditNote.creditNoteType === 'packaging' ? 'packaging_return' : 'product_return';
      checkRight(user, `settlements:${right}`);
      const held = book.find(slipId).documents.find(({ id }) => id === creditNote.id);
      if (held) return { ok: true, alreadyPresent: true, number: held.number };

      const slip = book.findOpen(slipId);
      const warehouse = warehouseId ?? creditNote.warehouseId ?? slip.warehouseId ?? '';
      const document = { ...creditNote, type: 'creditNote', warehouseId: warehouse, settlementSlipId: slipId } as const;
      creditNotes.insert(document);
      moveStock(lignesDocument(document), warehouse, 1, { type: 'return', ...origin(document, user) });
      return { ok: true, alreadyPresent: false, slip: book.write(slip, [...slip.documents, document]) };
    },
  );

  call<{ slipId: string; creditNoteId: string }>(
    'POST /_operations/settlement-remove-credit-note',
    ({ body: { slipId, creditNoteId }, user }) => {
      checkRight(user, 'settlements:remove_credit_note');
      const slip = book.findOpen(slipId, { archivedToo: isAdmin(user) });
      const note = slip.documents.find(({ id, type }) => id === creditNoteId && type === 'creditNote');
      if (!note) refuse(404, 'Avoir introuvable.');
      moveStock(lignesDocument(note), note.warehouseId ?? slip.warehouseId ?? '', -1, origin(note, user));
      if (creditNotes.get(creditNoteId)) creditNotes.update(creditNoteId, { deletedAt: stamp() });
      const documents = slip.documents.filter((document) => document !== note);
      return { ok: true, slip: book.write(slip, documents) };
    },
  );
}

/** What the history of the stock tells about a credit note. */
const origin = ({ id, number, creditNoteType }: SlipDocument, { fullName }: User) => ({
  documentType: creditNoteType === 'packaging' ? 'packaging_return' : 'product_return',
  documentId: number ?? id,
  userName: fullName,
});
