import { isTrue } from '../../kit/reads/recordValues';
import { estPaiementArrondi } from '../../slips/restesArrondi';
import type { SlipDocument } from '../../slips/slipRecord';

/** What a document of a slip is to its user. */
export type DocumentKind =
  'invoice' | 'cancellation' | 'packagingReturn' | 'goodsReturn' | 'gain' | 'loss' | 'refund' | 'payment';

export function documentKind(document: SlipDocument): DocumentKind {
  const { type, creditNoteType } = document;
  if (type === 'invoice') return 'invoice';
  if (type === 'creditNote') {
    if (creditNoteType === 'cancellation') return 'cancellation';
    return creditNoteType === 'packaging' ? 'packagingReturn' : 'goodsReturn';
  }
  const isRefund = isTrue(document.isRefund);
  if (estPaiementArrondi(document)) return isRefund ? 'gain' : 'loss';
  return isRefund ? 'refund' : 'payment';
}
