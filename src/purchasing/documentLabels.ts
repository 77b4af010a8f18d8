import type { Tone } from '../kit/colors';
import { formatAriary } from '../kit/formats';
import type { IconName } from '../kit/icons';
import type { SupplierDocument } from './supplierRecord';

/* What the documents of suppliers are called. Maps, since their keys are texts from outside. */

interface DocumentKind {
  label: string;
  tone: Tone;
  icon: IconName;
}

const INVOICE: DocumentKind = { label: 'Facture', tone: 'info', icon: 'invoice' };
const CREDIT_NOTE: DocumentKind = { label: 'Avoir', tone: 'warning', icon: 'credit-note' };

const KINDS: ReadonlyMap<unknown, DocumentKind> = new Map([
  ['invoice', INVOICE],
  ['creditNote', CREDIT_NOTE],
  // Of old ones.
  ['credit_note', CREDIT_NOTE],
  ['payment', { label: 'Paiement', tone: 'success', icon: 'cash' }],
]);

/** An unknown type is called an invoice. */
export const documentKind = ({ type }: Pick<SupplierDocument, 'type'>): DocumentKind => KINDS.get(type) ?? INVOICE;

/** Only an invoice adds to the debt; whatever is none of the three takes from it. */
export function signedAmount({ type, amount }: Pick<SupplierDocument, 'type' | 'amount'>): {
  text: string;
  tone?: Tone;
} {
  if (type === 'invoice') return { text: `+${formatAriary(amount)}` };
  return { text: `−${formatAriary(amount)}`, tone: type === 'creditNote' ? 'warning' : 'success' };
}

export const METHOD_LABELS: ReadonlyMap<unknown, string> = new Map([
  ['cash', 'Espèces'],
  ['check', 'Chèque'],
  ['transfer', 'Virement'],
  ['mobile_money', 'Mobile money'],
]);

export const CREDIT_NOTE_LABELS: ReadonlyMap<unknown, string> = new Map([
  ['cancellation', 'Annulation'],
  ['product', 'Produit'],
  ['packaging', 'Emballage'],
]);

export const paymentTypeLabel = (paymentType: SupplierDocument['paymentType']): string =>
  paymentType === 'product' ? 'NU' : 'Emballage';
