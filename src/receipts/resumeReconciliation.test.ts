import { expect, test } from 'vitest';
import { attempt } from '../../tests/support/receipts';
import { invoice, payment } from '../../tests/support/slipDocuments';
import type { SlipDocument } from '../slips/slipRecord';
import type { ReconciliationAttempt } from './offlinePayment';
import { bordereauAChange, minutesAvantAbandon, partsEnvoyeesApres } from './resumeReconciliation';

/** A slip that owes 30 for goods and 20 for packaging, and an attempt that pays just that. */
const OWED = invoice({ goods: 30, deposit: 20 });
const BEFORE = payment(5, 'product', { id: 'P1' });
const OTHER = payment(1, 'packaging', { id: 'P2' });

test.each<[string, Partial<ReconciliationAttempt>, SlipDocument[], 'change' | 'ok']>([
  ['is as it was', {}, [], 'ok'],
  ['owes less', {}, [BEFORE], 'change'],
  ['owes a cent less', { nuAmount: 30.01 }, [], 'ok'],
  ['owes two cents less', { nuAmount: 30.02 }, [], 'change'],
  ['holds a part of the attempt', {}, [payment(30, 'product', { id: 'A-1_product' })], 'ok'],
  ['was to be paid with a gain', { nuAmount: 70, isRounding: true, roundNu: -40 }, [], 'ok'],
  ['held another payment before', { nuAmount: 25, repere: ['P1'] }, [BEFORE], 'ok'],
  ['has been paid since, and still owes enough', { embAmount: 10, repere: ['P1'] }, [OTHER], 'change'],
  ['was paid nobody knows when', { embAmount: 10 }, [OTHER], 'ok'],
  ['was rounded since', { embAmount: 10, repere: [] }, [{ ...OTHER, isRounding: 1 }], 'ok'],
])('the slip %s', (_, fields, documents, expected) => {
  const slip = { id: 'S1', status: 'validated', documents: [OWED, ...documents] } as never;
  expect(bordereauAChange(attempt('A-1', fields), ['product', 'packaging'], slip, null)).toBe(expected);
});

const NOW = Date.UTC(2027, 0, 4, 12);
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString();

test.each<[string, ReconciliationAttempt['envois'], number]>([
  ['nothing has left', {}, 0],
  ['ten minutes ago', { product: ago(10) }, 0],
  ['nine minutes ago', { product: ago(9) }, 1],
  ['a moment ago, the other part earlier', { product: ago(8), packaging: ago(0.1) }, 10],
  ['before the clock was set back', { product: ago(-60) }, 10],
  ['another part than the missing ones', { round: ago(1) }, 0],
])('an attempt that was last sent so: %s', (_, envois, minutes) => {
  const sent = attempt('A-1', { envois });
  expect(minutesAvantAbandon(sent, ['product', 'packaging'], NOW)).toBe(minutes);
  expect(partsEnvoyeesApres(sent, ['product'], NOW)).toEqual(
    Date.parse(envois?.product ?? '') > NOW ? ['product'] : [],
  );
});
