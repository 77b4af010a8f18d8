import { expect, test } from 'vitest';
import { hasRight } from '../../shell/rights';
import type { SlipDocument } from '../../slips/slipRecord';
import { canRemove, isMotifComplete } from './documentRemoval';

const removableBy = (type: SlipDocument['type'], role: string, status: string, modules: string[] | null = null) =>
  canRemove(
    { type },
    { status },
    { can: (right) => hasRight({ role, modules }, right), isAdmin: role === 'admin', role },
  );

test.each<[string, string, string]>([
  // Stored roles may end in a blank.
  ['manager ', 'validated', 'payment, creditNote'],
  ['manager', 'archived', ''],
  ['admin', 'archived', 'payment, creditNote'],
  ['admin', 'merged', ''],
  ['admin', 'cancelled', ''],
])('a %s may remove from a %s slip: %s', (role, status, expected) => {
  const types = (['invoice', 'payment', 'creditNote'] as const).filter((type) => removableBy(type, role, status));
  expect(types.join(', ')).toBe(expected);
});

test('money is removed by managers only, and for a reason in words', () => {
  const rights = ['settlements:remove_payment', 'settlements:remove_credit_note'];
  expect(removableBy('payment', 'cashier', 'validated', rights)).toBe(false);
  expect(removableBy('creditNote', 'cashier', 'validated', rights)).toBe(true);
  expect([isMotifComplete('autre', ' ab '), isMotifComplete('', 'abc'), isMotifComplete('autre', 'abc')]).toEqual([
    false,
    false,
    true,
  ]);
});
