import { roundToCent, toNumber } from '../kit/cents';
import { lignesDocument, type SlipDocument, valeurLigneTtc } from '../slips/slipRecord';

/**
 * What a document is worth on its slip, with tax. Credit notes that phones write carry their `amount` without it, so
 * their lines count; a deleted invoice is owed no more.
 */
export function totalOnSlip(document: SlipDocument): number {
  if (document.type === 'invoice' && document.deletedAt) return 0;
  const lines = document.type === 'creditNote' ? lignesDocument(document) : [];
  if (lines.length === 0) return toNumber(document.amount);
  return roundToCent(lines.reduce((sum, line) => sum + valeurLigneTtc(line), 0));
}
