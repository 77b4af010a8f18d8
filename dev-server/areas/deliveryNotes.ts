import type { DeliveryNote as NoteRecord } from '../../src/deliveries/deliveryRecord';
import type { SlipDocument } from '../../src/slips/slipRecord';
import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkRight } from '../rights';
import { calendarOf } from '../samples/calendar';
import { manyInvoicedNotes, sampleDeliveryNotes } from '../samples/deliveryNotes';
import type { Row } from '../table';
import { slipBook } from './slipBook';

export type DeliveryNote = NoteRecord & Row;

/** What was delivered. Until its invoice stands on a settlement slip, a delivery note is pending. */
export function deliveryNotes(office: Office) {
  const { clock, collection, call, size, stamp } = office;
  const notes = collection<DeliveryNote>('delivery_notes');
  const invoices = collection<SlipDocument & Row>('invoices');
  const book = slipBook(office);

  const calendar = calendarOf(clock.now());
  for (const note of sampleDeliveryNotes(calendar)) notes.insert(note);
  if (size === 'large') for (const note of manyInvoicedNotes(calendar)) notes.insert(note);

  call<{ slipId: string; deliveryNoteId: string }>(
    'POST /_operations/settlement-add-bl',
    ({ body: { slipId, deliveryNoteId }, user }) => {
      checkRight(user, 'settlements:add_bl');
      const slip = book.findOpen(slipId);
      const note = notes.find(deliveryNoteId, 'Bon de livraison introuvable.');
      const clientId = slip.documents[0]?.clientId ?? slip.clientId;
      if (note.status !== 'pending' || note.invoiceId || note.clientId !== clientId)
        refuse(409, 'Ce BL est déjà facturé.');

      // Without the order: an invoice that names one was sold at the till.
      const { clientName, lines, deliveryFee, warehouseId } = note;
      const invoice = invoices.insert({
        id: `FAC_${note.id}`,
        type: 'invoice',
        number: note.number.replace('BL', 'FAC'),
        date: stamp(),
        amount: note.totalAmount,
        clientId,
        clientName,
        lines,
        deliveryFee,
        warehouseId,
        isUsedInSettlementSlip: 1,
        settlementSlipId: slipId,
      });
      notes.update(note.id, { status: 'invoiced', invoiceId: invoice.id });
      return { ok: true, slip: book.write(slip, [...slip.documents, invoice]) };
    },
  );
}
