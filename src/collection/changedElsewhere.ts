import { lireEcriture } from '../journal/marker';
import type { SettlementSlip } from '../slips/slipRecord';
import type { PaymentKind } from './payments/paymentMarker';
import type { ReturnKind } from './returns/returnWrite';

/** Of the writes that give a slip documents. */
const KINDS: (PaymentKind | ReturnKind)[] = ['paiement', 'remboursement', 'retour-marchandise', 'retour-emballages'];

/**
 * Whether another station has changed the slip between two reads. What this phone recorded without getting the answer
 * does not count: the sheet that sent it knows how to go on.
 */
export function changedElsewhere(before: SettlementSlip, after: SettlementSlip): boolean {
  const sent = KINDS.map((kind) => lireEcriture(kind, before.id)?.id);
  // The ids of a write's documents are made from the id of its marker.
  const isOurs = (documentId: string) => sent.some((id) => id !== undefined && String(documentId).includes(id));
  const ofOthers = ({ status, rescheduledRecoveryDate, documents }: SettlementSlip) =>
    JSON.stringify([status, rescheduledRecoveryDate, documents.filter(({ id }) => !isOurs(id))]);
  return ofOthers(before) !== ofOthers(after);
}
