import { toNumber } from '../../kit/cents';
import type { SupplierDocument } from '../../purchasing/supplierRecord';
import { partTotal } from '../settlementBalances';
import { estFactureAnnulee, isImportBalance } from '../settlementRecord';

/** One document on the account of a settlement, and the balances after it. Nothing is rounded. */
export interface StatementRow {
  id: string;
  date: string | null | undefined;
  number: string | null | undefined;
  type: 'invoice' | 'creditNote' | 'payment';
  label: string;
  /** What it adds to the debt for goods, and for packaging. */
  nuDebit: number;
  embDebit: number;
  /** What it takes off. */
  nuCredit: number;
  embCredit: number;
  tags: readonly StatementTag[];
  balanceNu: number;
  balanceEmb: number;
  balanceTotal: number;
  doc: SupplierDocument;
}

export type StatementTag =
  'NU' | 'Emballage' | 'Import' | 'Annulation' | 'Ristourne' | 'Espèces' | 'Chèque' | 'Mobile' | 'Virement';

/** The account of a settlement, oldest first. What was changed later stands where it was changed. */
export function lignesExtrait(documents: readonly SupplierDocument[]): StatementRow[] {
  const entries = TYPES.flatMap((type) =>
    documents.filter((doc) => doc.type === type).map((doc) => ({ type, doc, time: timeOf(doc) })),
  ).sort((a, b) => a.time - b.time);

  let balanceNu = 0;
  let balanceEmb = 0;
  return entries.map(({ type, doc }) => {
    const { label, read } = KINDS[type];
    const { nu, emb, tags } = read(doc, documents);
    const isDebit = type === 'invoice';
    balanceNu += isDebit ? nu : -nu;
    balanceEmb += isDebit ? emb : -emb;
    return {
      id: doc.id,
      date: doc.date,
      number: doc.number,
      type,
      label,
      nuDebit: isDebit ? nu : 0,
      embDebit: isDebit ? emb : 0,
      nuCredit: isDebit ? 0 : nu,
      embCredit: isDebit ? 0 : emb,
      tags,
      balanceNu,
      balanceEmb,
      balanceTotal: balanceNu + balanceEmb,
      doc,
    };
  });
}

/** The first that can be read. A document without any comes first. */
const timeOf = ({ updatedAt, createdAt, date }: SupplierDocument): number =>
  Date.parse(updatedAt ?? '') || Date.parse(createdAt ?? '') || Date.parse(date ?? '') || 0;

interface Entry {
  nu: number;
  emb: number;
  tags: StatementTag[];
}

interface Kind {
  label: string;
  read: (doc: SupplierDocument, documents: readonly SupplierDocument[]) => Entry;
}

/** Documents of the same time stand in this order. */
const KINDS: Record<StatementRow['type'], Kind> = {
  invoice: {
    label: 'Facture',
    read(doc, documents) {
      // The credit note that cancels an invoice copies its lines, not its transport.
      const fee = toNumber(doc.transportFee);
      const owedFee = fee !== 0 && estFactureAnnulee(doc.id, documents) ? 0 : fee;
      return {
        nu: partTotal(doc, 'product') + owedFee,
        emb: partTotal(doc, 'packaging'),
        tags: isImportBalance(doc) ? ['Import'] : [],
      };
    },
  },
  creditNote: {
    label: 'Avoir',
    read(doc) {
      const nu = partTotal(doc, 'product');
      const emb = partTotal(doc, 'packaging');
      const tags: StatementTag[] = [];
      if (doc.cancelledInvoiceId) tags.push('Annulation');
      else {
        if (nu > 0) tags.push('NU');
        if (emb > 0) tags.push('Emballage');
      }
      return { nu, emb, tags };
    },
  },
  payment: {
    label: 'Paiement',
    read(doc) {
      const { paymentType: part, amount } = doc;
      const kind = isRebate(doc) ? 'Ristourne' : (METHODS.get(doc.method) ?? 'Virement');
      return {
        nu: part === 'product' ? toNumber(amount) : 0,
        emb: part === 'packaging' ? toNumber(amount) : 0,
        tags: part ? [kind, part === 'product' ? 'NU' : 'Emballage'] : [kind],
      };
    },
  },
};

const TYPES = Object.keys(KINDS) as StatementRow['type'][];

const METHODS: ReadonlyMap<unknown, StatementTag> = new Map([
  ['cash', 'Espèces'],
  ['check', 'Chèque'],
  ['mobile_money', 'Mobile'],
]);

/** The supplier has let the business off this much: no money left a treasury. */
const isRebate = ({ id, number, treasuryId }: SupplierDocument): boolean =>
  !treasuryId && (String(id).startsWith('SRIST') || String(number).startsWith('RIST-'));
