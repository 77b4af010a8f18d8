import type { OfflinePayment, ReconciliationAttempt } from '../../src/receipts/offlinePayment';

/** 50 000 Ar that Awa has just collected. */
export const receipt = (id: string, fields: Partial<OfflinePayment> = {}): OfflinePayment => ({
  id,
  clientId: 'C1',
  clientName: 'Épicerie Soa',
  amount: 50_000,
  method: 'cash',
  collectedAt: '2027-01-04T08:00:00.000Z',
  collectedByUserId: 'awa',
  collectedByUserName: 'Awa',
  status: 'pending',
  reconciledAmount: 0,
  reconciliations: [],
  ...fields,
});

/** An attempt to put 30 on the goods and 20 on the packaging of a slip. */
export const attempt = (sessionId: string, fields: Partial<ReconciliationAttempt> = {}): ReconciliationAttempt => ({
  sessionId,
  slipId: 'S1',
  slipNumber: 'BRD-1',
  nuAmount: 30,
  embAmount: 20,
  reconciledAt: '2027-01-04T09:00:00.000Z',
  status: 'sending',
  ...fields,
});
