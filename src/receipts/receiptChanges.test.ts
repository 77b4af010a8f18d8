import { beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { attempt, receipt } from '../../tests/support/receipts';
import { installPlatform } from '../link/platform';
import { isOfflinePaymentIntact, type OfflinePayment, resteARapprocher, tropPercuEncaissement } from './offlinePayment';
import {
  addOfflinePayment,
  deleteOfflinePayment,
  getOfflinePayment,
  offlinePaymentsOfUser,
  purgeOfflinePayments,
  updateOfflinePayment,
} from './receiptChanges';
import { encaissementsIllisibles, readOfflinePayments, writeOfflinePayments } from './receiptList';

const LIST = 'zuvi.mobile.offlinePayments';
const DAY = 24 * 3_600_000;

let phone: TestPhone;
beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
});

test('an unreadable list is kept once, takes no receipt, and an absent one is empty', () => {
  for (const text of ['', undefined]) {
    if (text !== undefined) phone.local.set(LIST, text);
    expect([readOfflinePayments(), encaissementsIllisibles()]).toEqual([[], false]);
  }
  const quarantined = () => [...phone.local].filter(([key]) => key.startsWith(`${LIST}.illisible.`));
  for (const text of ['{}', 'null', '0', '[{"id":']) {
    phone.local.set(LIST, text);
    expect(encaissementsIllisibles()).toBe(true);
    expect(readOfflinePayments()).toEqual([]);
    expect(addOfflinePayment(receipt('A'))).toEqual({ ok: false, raison: 'illisible' });
    expect(phone.local.get(LIST)).toBe(text);
    expect(quarantined().filter(([, kept]) => kept === text)).toHaveLength(1);
    phone.jump(1);
  }
  expect(quarantined()[0]![0]).toBe(`${LIST}.illisible.20270104T080000000Z`);
});

test.each<[string, Partial<OfflinePayment>, Partial<OfflinePayment>, object]>([
  ['the same entry', {}, { note: 'acompte' }, { ok: true }],
  ['the same to the cent', { amount: 10.004 }, { amount: 10 }, { ok: true }],
  ['another amount', {}, { amount: 10 }, { ok: false, raison: 'doublon' }],
  ['another customer', {}, { clientId: 'C2' }, { ok: false, raison: 'doublon' }],
  ['the next user’s', {}, { collectedByUserId: 'hery' }, { ok: false, raison: 'doublon' }],
  ['one of this morning', { collectedAt: '2027-01-04T07:50:00.000Z' }, {}, { ok: false, raison: 'doublon' }],
  ['one settled since', { status: 'reconciled', reconciledAmount: 50_000 }, {}, { ok: false, raison: 'doublon' }],
])('a receipt under an id that is there: %s', (_, stored, added, outcome) => {
  writeOfflinePayments([receipt('A', stored)]);
  expect(addOfflinePayment(receipt('A', added))).toEqual(outcome);
  expect(readOfflinePayments()).toEqual([receipt('A', stored)]);
});

test('a phone that refuses to read or write its list loses none of it', () => {
  writeOfflinePayments([receipt('A'), receipt('B')]);
  const before = phone.local.get(LIST);
  const refuse = () => {
    throw new Error('Refused');
  };
  for (const refusal of [{ read: refuse }, { write: refuse }]) {
    installPlatform({ ...phone.platform, local: { ...phone.platform.local, ...refusal } });
    expect(addOfflinePayment(receipt('C'))).toEqual({ ok: false, raison: 'plein' });
    expect(updateOfflinePayment('A', { amount: 1 })).toBe('stockage');
    expect(deleteOfflinePayment('A')).toBe(false);
    expect(phone.local.get(LIST)).toBe(before);
  }
});

test.each<[string, Partial<OfflinePayment>, boolean]>([
  ['nothing reconciled', {}, true],
  ['an abandoned attempt', { reconciliations: [attempt('A-1', { status: 'aborted' })] }, true],
  ['an attempt under way', { reconciliations: [attempt('A-1')] }, false],
  ['one cent reconciled', { reconciledAmount: 0.01 }, false],
])('a receipt may be corrected and deleted while it is intact: %s', (_, fields, isIntact) => {
  const stored = receipt('A', { note: 'acompte', ...fields });
  writeOfflinePayments([stored]);
  expect(isOfflinePaymentIntact(stored)).toBe(isIntact);
  expect(updateOfflinePayment('A', { amount: 70, note: undefined })).toBe(isIntact ? 'ok' : 'plusIntact');
  const { note, ...rest } = stored;
  expect(getOfflinePayment('A')).toEqual(isIntact ? { ...rest, amount: 70 } : stored);
  expect(deleteOfflinePayment('A')).toBe(isIntact);
  expect(updateOfflinePayment('A', {})).toBe(isIntact ? 'introuvable' : 'plusIntact');
});

test('settled receipts leave after 90 days', () => {
  const now = phone.now();
  const ago = (ms: number) => new Date(now - ms).toISOString();
  const settled = (id: string, reconciledAt: string, fields: Partial<OfflinePayment> = {}) =>
    receipt(id, {
      status: 'reconciled',
      reconciliations: [attempt(`${id}-1`, { status: 'done', reconciledAt })],
      collectedAt: ago(200 * DAY),
      ...fields,
    });
  writeOfflinePayments([
    settled('today 90 days', ago(90 * DAY)),
    settled('longer', ago(90 * DAY + 1)),
    settled('without a date', 'hier', { collectedAt: '?' }),
    settled('by its entry', 'hier'),
    settled('under way', '', { reconciliations: [attempt('X-1')] }),
    receipt('pending', { collectedAt: ago(300 * DAY) }),
  ]);
  expect(purgeOfflinePayments()).toBe(2);
  expect(readOfflinePayments().map(({ id }) => id)).toEqual([
    'today 90 days',
    'without a date',
    'under way',
    'pending',
  ]);
  expect(purgeOfflinePayments()).toBe(0);
});

test('a user sees his own receipts, the newest first', () => {
  const at = (id: string, hour: string, collectedByUserId = 'awa') =>
    receipt(id, { collectedAt: `2027-01-04T${hour}:00:00.000Z`, collectedByUserId });
  writeOfflinePayments([at('A', '08'), at('B', '10'), at('C', '09'), at('D', '11', 'hery')]);
  expect(offlinePaymentsOfUser('awa').map(({ id }) => id)).toEqual(['B', 'C', 'A']);
  expect(offlinePaymentsOfUser('soa')).toEqual([]);
});

test('what is left of a receipt is never negative', () => {
  const over = receipt('A', { amount: 100, reconciledAmount: 110.1 });
  expect([resteARapprocher(over), tropPercuEncaissement(over)]).toEqual([0, 10.1]);
  expect(resteARapprocher(receipt('A', { amount: 0.3, reconciledAmount: 0.1 }))).toBe(0.2);
});
