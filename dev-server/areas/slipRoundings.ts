import { randomUUID } from 'node:crypto';
import { roundToCent, toNumber } from '../../src/kit/cents';
import type { CompanySettings } from '../../src/kit/reads/reads';
import {
  deviseSansDecimales,
  ecartArrondissable,
  lireReglageArrondi,
  type PartAmounts,
  reglageArrondiEffectif,
} from '../../src/slips/restesArrondi';
import { montantPaiementSigne, type SlipDocument } from '../../src/slips/slipRecord';
import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkRight } from '../rights';
import { cashBook } from './cashBook';
import { type Slip, slipBook } from './slipBook';
import { type PaymentRequest, till } from './slipPayments';

const NOT_HERE = 'L’arrondi n’est pas possible ici.';

type Adjustment =
  | { slipId: string; soldeReste: true; total: number }
  | { slipId: string; soldeReste?: false; adjId: string; roundNu: number; roundEmb: number; date?: string };

/** Small gaps that are written off on a slip: a loss above 0, a gain below. No treasury moves by them. */
export function slipRoundings(office: Office) {
  const { collection, call, stamp, ability } = office;
  const settings = collection<CompanySettings & { id: string }>('settings');
  const book = slipBook(office);
  const cash = cashBook(office);
  const take = till(office);

  /** The amount below which a gap is small, or the refusal where nothing is rounded. */
  const threshold = (): number | undefined => {
    const health = { soldeArrondi: ability('soldeArrondi') };
    const { enabled, seuil } = reglageArrondiEffectif(lireReglageArrondi(settings.get('company')), health);
    return enabled ? seuil : refuse(409, NOT_HERE);
  };

  /** The phone worked the same gap out from the balances that it knows. */
  const checkGap = (due: PartAmounts, gap: PartAmounts, expected: number) => {
    const total = roundToCent(gap.nu + gap.emb);
    if (!(roundToCent(Math.abs(total - expected)) <= 0.01))
      refuse(409, 'Le solde du bordereau a changé : rien n’a été enregistré.');
    if (due.nu < 0 || due.emb < 0 || !ecartArrondissable(total, threshold())) refuse(409, NOT_HERE);
  };

  call<{ slipId: string; treasuryId: string; payments: PaymentRequest[]; ecart: number; parPart?: boolean }>(
    'POST /_operations/settlement-pay-rounded',
    ({ body: { slipId, treasuryId, payments, ecart, parPart }, user }) => {
      checkRight(user, 'settlements:payment');
      const documents = payments.map((request) => take(slipId, treasuryId, request));
      const slip = book.findOpen(slipId);
      if (!deviseSansDecimales(cash.find(treasuryId).currency)) refuse(409, NOT_HERE);

      const due = book.balances(slip);
      const paid = byPart(documents);
      const rest = { nu: roundToCent(due.nu - paid.nu), emb: roundToCent(due.emb - paid.emb) };
      const small = (part: keyof PartAmounts) =>
        paid[part] > 0 && rest[part] > 0 && ecartArrondissable(rest[part], threshold());
      const gap = parPart ? { nu: small('nu') ? rest.nu : 0, emb: small('emb') ? rest.emb : 0 } : rest;
      checkGap(due, gap, ecart);

      const name = documents[0]!.id.replace(/_(product|packaging)$/, '_round');
      const roundings = roundingDocuments(slip, name, gap, stamp());
      const { number, totalAmount } = book.write(slip, [...slip.documents, ...documents, ...roundings]);
      const arrondi = { nu: gap.nu, emballage: gap.emb };
      return { ok: true, bordereau: number, arrondi, totalAmount, idempotent: false };
    },
  );

  call<Adjustment>('POST /_operations/settlement-rounding-adjust', ({ body, user }) => {
    checkRight(user, 'settlements:payment');
    const known = book.find(body.slipId);
    // Before any refusal: settling may have closed the slip.
    if (isRepeat(known, body)) return { ok: true, idempotent: true };

    const slip = book.findOpen(body.slipId);
    if (body.soldeReste) {
      const due = book.balances(slip);
      checkGap(due, due, body.total);
      const roundings = roundingDocuments(slip, `RESTE_${randomUUID()}`, due, stamp());
      book.write(slip, [...slip.documents, ...roundings], { settledRemainder: body.total });
    } else {
      threshold();
      const amounts = { nu: toNumber(body.roundNu), emb: toNumber(body.roundEmb) };
      const roundings = roundingDocuments(slip, body.adjId, amounts, body.date ?? stamp());
      book.write(slip, [...slip.documents, ...roundings]);
    }
    return { ok: true, idempotent: false };
  });
}

function isRepeat(slip: Slip, body: Adjustment): boolean {
  if (!body.soldeReste) return slip.documents.some(({ id }) => id === `${body.adjId}_nu` || id === `${body.adjId}_emb`);
  return slip.settledRemainder === body.total && slip.totalAmount === 0;
}

const byPart = (payments: readonly SlipDocument[]): PartAmounts => {
  const sum = (packaging: boolean) =>
    payments
      .filter(({ paymentType }) => (paymentType === 'packaging') === packaging)
      .reduce((total, payment) => total + montantPaiementSigne(payment), 0);
  return { nu: sum(false), emb: sum(true) };
};

/** The documents `<name>_nu` and `<name>_emb`, one for each part that is rounded. */
function roundingDocuments(slip: Slip, name: string, amounts: PartAmounts, date: string): SlipDocument[] {
  const { id: settlementSlipId, clientId, clientName } = slip;
  return (['nu', 'emb'] as const)
    .filter((part) => amounts[part] !== 0)
    .map((part) => ({
      id: `${name}_${part}`,
      type: 'payment',
      number: 'ARR',
      date,
      clientId,
      clientName,
      amount: Math.abs(amounts[part]),
      paymentType: part === 'nu' ? 'product' : 'packaging',
      isRounding: true,
      ...(amounts[part] < 0 && { isRefund: true }),
      isUsedInSettlementSlip: 1,
      settlementSlipId,
    }));
}
