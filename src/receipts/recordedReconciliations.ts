/* What of the reconciliation of an offline receipt has reached the server computer. */

import { findOut, paiementPresent, post, type StoredRecord, textOf } from '../journal/verifierEnregistrement';
import { roundToCent, toNumber } from '../kit/cents';
import { documentsDansBordereau } from '../slips/documentsOnSlip';
import { type AttemptPart, partsDeTentative, type ReconciliationAttempt } from './offlinePayment';

/** What an attempt should have recorded. */
type ExpectedRecords = Pick<
  ReconciliationAttempt,
  'sessionId' | 'slipId' | 'nuAmount' | 'embAmount' | 'isRounding' | 'roundNu' | 'roundEmb'
>;

export interface ConstatRapprochement {
  verdict: 'enregistree' | 'absente' | 'partielle' | 'inconnue';
  nuEnregistre: boolean;
  embEnregistre: boolean;
  arrondiEnregistre: boolean;
  /** The check of an expected part gave no answer. */
  incertain: boolean;
}

export async function verdictRapprochement(attempt: ExpectedRecords): Promise<ConstatRapprochement> {
  const { sessionId, slipId } = attempt;
  const parts = partsDeTentative(attempt);
  const [nu, emb, rounding] = await Promise.all([
    parts.includes('product') && paiementPresent(`${sessionId}_product`),
    parts.includes('packaging') && paiementPresent(`${sessionId}_packaging`),
    parts.includes('round') && documentsDansBordereau(slipId, `${sessionId}_round`),
  ]);
  const findings = [nu, emb, rounding];
  const found = findings.filter(Boolean).length;
  const incertain = findings.includes(null);
  let verdict: ConstatRapprochement['verdict'] = 'partielle';
  if (incertain) verdict = 'inconnue';
  else if (found === 0) verdict = 'absente';
  else if (found === parts.length) verdict = 'enregistree';
  return {
    verdict,
    nuEnregistre: nu === true,
    embEnregistre: emb === true,
    arrondiEnregistre: rounding === true,
    incertain,
  };
}

export const partEnregistree = (found: ConstatRapprochement, part: AttemptPart): boolean =>
  ({ product: found.nuEnregistre, packaging: found.embEnregistre, round: found.arrondiEnregistre })[part];

/** A payment of a reconciliation, found at the server. */
export interface PaiementRetrouve {
  id: string;
  sessionId: string;
  part: 'product' | 'packaging';
  montant: number;
  /** Empty when the payment names no slip. */
  slipId: string;
  treasuryId?: string;
}

export const paiementsDeSession = (prefix: string): Promise<PaiementRetrouve[] | null> =>
  findOut(async () => {
    // "." is the character after "-": the range holds the ids that begin with the prefix and "-".
    const where = { id: { $gte: `${prefix}-`, $lt: `${prefix}.` } };
    const payments = await post('/payments/query', { where });
    return Array.isArray(payments) ? payments.flatMap((payment) => readPayment(payment, `${prefix}-`)) : null;
  });

function readPayment(payment: StoredRecord, start: string): PaiementRetrouve[] {
  const id = textOf(payment.id);
  const [, sessionId, part] = /^(.*)_(product|packaging)$/.exec(id) ?? [];
  const montant = roundToCent(toNumber(payment.amount));
  if (!sessionId || !id.startsWith(start) || payment.deletedAt || montant <= 0) return [];
  return [
    {
      id,
      sessionId,
      part: part as PaiementRetrouve['part'],
      montant,
      slipId: textOf(payment.settlementSlipId),
      ...(payment.treasuryId ? { treasuryId: textOf(payment.treasuryId) } : {}),
    },
  ];
}
