import { roundToCent } from '../../src/kit/cents';
import { isTrue } from '../../src/kit/reads/recordValues';
import { lireDateIso, soldesBordereau } from '../../src/slips/slipBalances';
import { isLive, lignesDocument, type SettlementSlip, type SlipDocument } from '../../src/slips/slipRecord';
import type { Office } from '../area';
import { refuse } from '../refusal';
import type { Row } from '../table';

export type Slip = SettlementSlip &
  Row & {
    /** Payments taken out again, with who did it and why. */
    removedDocuments?: readonly (SlipDocument & { removedBy: string; removedAt: string; reason: string })[];
    /** The small remainder that was last written off without a payment. */
    settledRemainder?: number;
  };

/** The customers' settlement slips and their balances: nothing else changes their documents. */
export function slipBook({ collection, stamp }: Office) {
  const slips = collection<Slip>('settlement_slips');
  const invoices = collection<SlipDocument & Row>('invoices');
  const settings = collection('settings');

  /** With its lines as a list; an invoice that the slip holds without them has them in its own record. */
  const withLines = (document: SlipDocument): SlipDocument => {
    const invoice = document.type === 'invoice' && invoices.get(document.id);
    const lines = lignesDocument(document);
    return { ...document, lines: lines.length === 0 && invoice ? lignesDocument(invoice) : lines };
  };

  /** What is due on each part, by the rule that the slip follows. */
  const balances = (slip: Slip): { nu: number; emb: number } => {
    const since = lireDateIso(settings.get('settlementSplitRuleSince')?.value);
    return soldesBordereau({ ...slip, documents: slip.documents.map(withLines) }, since);
  };

  const find = (id: string): Slip => slips.find(id, 'Bordereau introuvable.');

  return {
    balances,
    find,

    /** The slip, when its documents may still change. What is wrong on an archived one an administrator may take out. */
    findOpen(id: string, { archivedToo = false } = {}): Slip {
      const slip = find(id);
      if (isLive(slip) || (archivedToo && slip.status === 'archived')) return slip;
      return refuse(409, 'Ce bordereau est archivé, fusionné ou annulé.');
    },

    /** Gives the slip these documents, and what follows from them. */
    write(slip: Slip, documents: readonly SlipDocument[], changes: Partial<Slip> = {}): Slip {
      const { nu, emb } = balances({ ...slip, documents });
      const lastPayment = documents.filter(({ treasuryId, isRefund }) => treasuryId && !isTrue(isRefund)).at(-1);
      return slips.update(slip.id, {
        ...changes,
        documents,
        nuBalance: nu,
        embBalance: emb,
        totalAmount: roundToCent(nu + emb),
        lastPaymentDate: lastPayment?.date ?? null,
        lastPaymentAmount: lastPayment?.amount ?? null,
        updatedAt: stamp(),
      });
    },
  };
}
