import { beforeEach, expect, test } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { attempt, receipt } from '../../tests/support/receipts';
import { installPlatform } from '../link/platform';
import type { OfflinePayment } from './offlinePayment';
import { receiptTicket } from './receiptTicket';

beforeEach(() => installPlatform(createPhone().platform));

/** The ticket line by line, as it is read. */
const lines = (fields: Partial<OfflinePayment>) =>
  receiptTicket(receipt('OFP_1', { amount: 42_000.5, ...fields }), '58mm')
    .replace(/^.*<body>|<script.*$/gs, '')
    .replace(/<\/(div|button)>/g, '\n')
    .replace(/<[^>]*>/g, ' ')
    .replace(/\u202f/g, ' ')
    .split('\n')
    .map((line) => line.replace(/\s+/g, ' ').trim())
    .filter(Boolean);

const done = (slipNumber: string) => attempt(slipNumber, { status: 'done', slipNumber });

test.each<[string, Partial<OfflinePayment>, string[]]>([
  ['nothing settled', { reconciliations: [attempt('A', { status: 'aborted' })] }, ['À rapprocher du bordereau']],
  [
    'settled in part',
    { reconciledAmount: 30_000, reconciliations: [done('BRD-1')] },
    ['À rapprocher du bordereau', 'Déjà rapproché : 30 000 Ar (bordereau BRD-1)', 'Reste à rapprocher : 12 000,50 Ar'],
  ],
  [
    'settled on two slips',
    { status: 'reconciled', reconciledAmount: 42_000.5, reconciliations: [done('BRD-1'), done('BRD-2')] },
    ['Rapproché au bordereau N° BRD-1, BRD-2'],
  ],
  ['settled without a slip', { status: 'reconciled' }, ['Rapproché au bordereau N° —']],
])('the ticket says what has become of the money: %s', (_, fields, expected) => {
  const all = lines(fields);
  expect(all.slice(all.indexOf('42 000,50 Ar') + 1, -2)).toEqual(expected);
  expect(all.at(-2)).toMatch(/^Réf\. OFP_1 Imprimé le .* Application mobile ZUVI$/);
});

test('what was typed is printed as it stands', () => {
  const all = lines({ clientName: 'Soa & <b>Fils</b>', note: 'acompte', reference: 'R-7' });
  expect(all).toContain('Soa &amp; &lt;b&gt;Fils&lt;/b&gt;');
  expect(all).toContain('Note : acompte');
  expect(all).toContain('Référence R-7');
  expect(all).toContain('Mode Espèces');
});
