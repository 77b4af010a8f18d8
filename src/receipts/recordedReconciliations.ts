/* What of the reconciliation of an offline receipt has reached the server computer. */

import { findOut, paiementPresent, post, type StoredRecord, textOf } from '../journal/verifierEnregistrement';
import { roundToCent, toNumber } from '../kit/cents';
import { documentsDansBordereau } from '../slips/documentsOnSlip';

/** What an attempt to settle a part of an offline receipt on a slip should have recorded. */
interface ReconciliationAttempt {
  sessionId: string;
  slipId: string;
  nuAmount: number;
  embAmount: number;
  isRounding?: boolean;
  roundNu?: number;
  roundEmb?: number;
}

export interface ConstatRapprochement {
  verdict: 'enregistree' | 'absente' | 'partielle' | 'inconnue';
  nuEnregistre: boolean;
  embEnregistre: boolean;
  arrondiEnregistre: boolean;
  /** The check of an expected part gave no answer. */
  incertain: boolean;
}

export async function verdictRapprochement(attempt: ReconciliationAttempt): Promise<ConstatRapprochement> {
  const { sessionId, slipId, nuAmount, embAmount, isRounding, roundNu, roundEmb } = attempt;
  const expected = [nuAmount > 0, embAmount > 0, Boolean(isRounding && (roundNu || roundEmb))] as const;
  const [nu, emb, rounding] = await Promise.all([
    expected[0] && paiementPresent(`${sessionId}_product`),
    expected[1] && paiementPresent(`${sessionId}_packaging`),
    expected[2] && documentsDansBordereau(slipId, `${sessionId}_round`),
  ]);
  const findings = [nu, emb, rounding];
  const found = findings.filter(Boolean).length;
  const incertain = findings.includes(null);
  let verdict: ConstatRapprochement['verdict'] = 'partielle';
  if (incertain) verdict = 'inconnue';
  else if (found === 0) verdict = 'absente';
  else if (found === expected.filter(Boolean).length) verdict = 'enregistree';
  return {
    verdict,
    nuEnregistre: nu === true,
    embEnregistre: emb === true,
    arrondiEnregistre: rounding === true,
    incertain,
  };
}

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
