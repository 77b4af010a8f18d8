import type { Office } from '../area';
import { refuse } from '../refusal';
import type { Row } from '../table';
import type { Customer } from './customers';
import { cashBook } from './treasury';

export interface SlipDocument {
  id: string;
  type: 'invoice' | 'creditNote' | 'payment';
  number: string;
  date: string;
  clientId: string;
  clientName: string;
  amount: number;
  paymentType?: 'product' | 'packaging';
  method?: string;
  treasuryId?: string;
}

export interface Slip extends Row {
  number: string;
  date: string;
  createdAt: string;
  updatedAt: string;
  status: 'validated' | 'archived' | 'cancelled' | 'merged';
  clientId: string;
  clientName: string;
  nuBalance: number;
  embBalance: number;
  documents: readonly SlipDocument[];
}

/** The customers' settlement slips, and the payments that lower them. */
export function slips(office: Office) {
  const { collection, call, time } = office;
  const slips = collection<Slip>('settlement_slips');
  const payments = collection<SlipDocument & Row>('payments');
  const move = cashBook(office);

  for (const { id, name } of collection<Customer>('clients').rows().slice(0, 6)) {
    const nuBalance = 60_000 * Number(id.slice(1));
    const party = { clientId: id, clientName: name };
    const invoice = { id: `F-${id}`, type: 'invoice', number: `FAC-${id}`, date: time(9), amount: nuBalance } as const;
    slips.insert({
      id: `BRD-${id}`,
      number: `BRD${id.slice(1)}`,
      date: time(9),
      createdAt: time(9),
      updatedAt: time(9),
      status: 'validated',
      nuBalance,
      embBalance: 0,
      documents: [{ ...invoice, ...party }],
      ...party,
    });
  }

  call('GET /settlementSlips/list', () => slips.rows());

  call<{ slipId: string; payment: SlipDocument; treasuryId: string; movementDescription: string }>(
    'POST /_operations/settlement-add-payment',
    ({ body: { slipId, payment, treasuryId, movementDescription } }) => {
      const slip = slips.find(slipId, 'Bordereau introuvable.');
      if (slip.status !== 'validated') refuse(409, 'Ce bordereau est archivé, fusionné ou annulé.');
      payments.insert(payment);
      move({
        treasuryId,
        type: 'in',
        amount: payment.amount,
        description: movementDescription,
        documentType: 'payment',
        documentId: payment.id,
        documentNumber: payment.number,
      });
      const part = payment.paymentType === 'packaging' ? 'embBalance' : 'nuBalance';
      return slips.update(slipId, {
        documents: [...slip.documents, payment],
        [part]: slip[part] - payment.amount,
        updatedAt: time(),
      });
    },
  );
}
