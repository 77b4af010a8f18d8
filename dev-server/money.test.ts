import fc from 'fast-check';
import { expect, test } from 'vitest';
import { roundToCent } from '../src/kit/cents';
import type { SupplierDocument } from '../src/purchasing/supplierRecord';
import { contradictions } from '../tests/support/books';
import { businessOf, signIn } from '../tests/support/business';
import { createPhone } from '../tests/support/phone';
import type { Slip } from './areas/slipBook';
import type { Business } from './core';

/** What a station may ask for next, given numbers to choose with and what the business holds by then. */
const STEPS: Record<string, (business: Business, step: Step) => object | undefined> = {
  'settlement-add-payment': (_, { slipId, treasuryId, id, amount, part, flag }) => ({
    slipId,
    treasuryId,
    movementDescription: 'Paiement',
    payment: { id: `PAY_${id}_${part}`, type: 'payment', amount, paymentType: part, isRefund: flag },
  }),
  'settlement-pay-rounded': (business, { slipId, treasuryId, id, amount, flag }) => {
    const { nuBalance = 0, embBalance = 0 } = slipOf(business, slipId);
    const gap = roundToCent(amount % 249);
    const payment = (part: string, paid: number) => {
      return { payment: { id: `PAY_${id}_${part}`, amount: paid, paymentType: part }, movementDescription: 'Paiement' };
    };
    const payments = [payment('product', roundToCent(nuBalance - gap))];
    if (!flag && embBalance > 0) payments.push(payment('packaging', embBalance));
    return { slipId, treasuryId, payments, ecart: gap, parPart: flag };
  },
  'settlement-rounding-adjust': (business, { slipId }) => {
    return { slipId, soldeReste: true, total: slipOf(business, slipId).totalAmount };
  },
  'settlement-remove-payment': (business, { slipId, id }) => {
    const payments = slipOf(business, slipId).documents.filter(({ type }) => type === 'payment');
    return { slipId, paymentId: payments[id % payments.length]?.id, motifCode: 'autre', motif: 'Erreur' };
  },
  'treasury-movement': (_, { treasuryId, amount, flag }) => {
    return { treasuryId, type: flag ? 'in' : 'out', amount, description: 'Divers' };
  },
  'treasury-open': (business, { treasuryId, amount }) => {
    const left = Number(business.collection('treasuries').get(treasuryId)?.balance);
    return { treasuryId, initialBalance: left + amount };
  },
  'treasury-close': (_, { treasuryId, amount }) => ({ treasuryId, actualBalance: amount, destTreasuryId: 'T5' }),
  'treasury-transfer-create': (_, { treasuryId, amount }) => {
    return { fromTreasuryId: treasuryId, toTreasuryId: 'T5', amount };
  },
  'treasury-transfer-validate': pendingTransfer,
  'treasury-transfer-reject': pendingTransfer,
  'supplier-add-payment': (_, { settlementId, treasuryId, id, amount, part }) => ({
    settlementId,
    payment: { id: `SPAY${id}`, type: 'payment', amount, paymentType: part, treasuryId },
  }),
  'supplier-delete-payment': (business, step) => {
    return { settlementId: step.settlementId, documentId: documentOf(business, step, 'payment')?.id, motif: 'Erreur' };
  },
  'supplier-cancel-invoice': (business, step) => {
    const { id: cancelledInvoiceId = '', amount } = documentOf(business, step, 'invoice') ?? {};
    const creditNote = { id: `SCN${step.id}`, type: 'creditNote', amount, cancelledInvoiceId };
    return { settlementId: step.settlementId, documentId: cancelledInvoiceId, creditNote, stockAdjustments: [] };
  },
  'supplier-move-invoice': (business, step) => ({
    sourceSettlementId: step.settlementId,
    documentId: documentOf(business, step, 'invoice')?.id,
    targetSettlementId: 'BF03',
    requestId: `DEP${step.id}`,
  }),
  'supplier-settlement-merge': (_, { settlementId, id }) => ({
    mergedSettlement: { id: `SSM${id}`, supplierId: 'SUP5', status: 'pending' },
    originalSettlementIds: [settlementId, 'BF03'],
  }),
};

interface Step {
  operation: string;
  slipId: string;
  settlementId: string;
  treasuryId: string;
  id: number;
  amount: number;
  part: 'product' | 'packaging';
  flag: boolean;
}

const anyStep: fc.Arbitrary<Step> = fc.record({
  operation: fc.constantFrom(...Object.keys(STEPS)),
  slipId: fc.constantFrom('S01', 'S07', 'S12', 'S22'),
  settlementId: fc.constantFrom('BF02', 'BF09'),
  treasuryId: fc.constantFrom('T1', 'T2', 'T4'),
  id: fc.nat(40),
  amount: fc.integer({ min: 1, max: 9_000_000 }).map((cents) => cents / 100),
  part: fc.constantFrom('product', 'packaging'),
  flag: fc.boolean(),
});

test('whatever is paid, refunded, rounded, removed and carried about, the money records agree', async () => {
  const recorded = new Set<string>();
  await fc.assert(
    fc.asyncProperty(fc.array(anyStep, { minLength: 5, maxLength: 40 }), async (steps) => {
      const business = businessOf(createPhone());
      const ask = await signIn(business);
      for (const step of steps) {
        const body = STEPS[step.operation]!(business, step);
        const { status } = await ask('POST', `/_operations/${step.operation}`, body);
        expect(status).toBeLessThan(500);
        if (status === 200) recorded.add(step.operation);
      }
      expect(contradictions(business)).toEqual([]);
    }),
    { numRuns: 150 },
  );
  // Refusals alone would agree too.
  expect([...recorded].sort()).toEqual(Object.keys(STEPS).sort());
});

const slipOf = (business: Business, id: string) => business.collection<Slip>('settlement_slips').get(id)!;

function pendingTransfer(business: Business, { id }: Step) {
  const pending = business.collection('treasury_transfers').query({ where: { status: 'pending' } });
  return { transferId: pending[id % pending.length]?.id };
}

const documentOf = (business: Business, { settlementId, id }: Step, type: string) => {
  const found = business.collection<SupplierDocument>('supplier_documents').query({ where: { settlementId, type } });
  return found[id % found.length];
};
