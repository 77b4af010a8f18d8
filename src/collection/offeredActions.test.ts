import { expect, test } from 'vitest';
import { invoice, payment } from '../../tests/support/slipDocuments';
import { computeSlipBalancesRounded } from '../slips/slipBalances';
import type { SettlementSlip } from '../slips/slipRecord';
import { offeredActions, type SlipActionId } from './offeredActions';

const COMMANDS = Object.fromEntries(
  'payment refund product_return packaging_return reschedule set_litige resolve_litige add_bl petit_reste archive print_58'
    .split(' ')
    .map((id) => [id, () => {}]),
);

interface Situation extends Partial<SettlementSlip> {
  nu?: number;
  emb?: number;
  /** The final breakdown is still to come. */
  waiting?: boolean;
  without?: string;
  isAdmin?: boolean;
}

function offered({ nu = 0, emb = 0, waiting, without, isAdmin = true, ...fields }: Situation): string {
  const slip: SettlementSlip = { id: 'S', status: 'validated', documents: [], ...fields };
  const balance = {
    ...computeSlipBalancesRounded(slip),
    productBalance: nu,
    packagingBalance: emb,
    totalBalance: nu + emb,
  };
  return offeredActions({
    slip,
    balance: waiting ? undefined : balance,
    can: (right) => right !== `settlements:${without}`,
    isAdmin,
    commands: COMMANDS,
  })
    .filter(({ visible }) => visible)
    .map(({ id }) => id as SlipActionId)
    .join(' ');
}

const CHANGES = 'product_return packaging_return reschedule set_litige add_bl';
/** Sold at the till for 100. */
const tillSale = ({ returned, paid }: { returned: number; paid: number }) => [
  invoice({ goods: 100 }, { amount: 100, orderId: 'DO' }),
  { id: 'AV', type: 'creditNote' as const, amount: returned },
  payment(paid),
];

test.each<[string, Situation, string]>([
  ['owes', { nu: 5_000 }, `payment ${CHANGES} print_58`],
  ['owes packaging, with a credit on the goods', { nu: -8_000, emb: 5_000 }, `payment refund ${CHANGES} print_58`],
  ['owes, to somebody who may not collect', { nu: 5_000, without: 'payment' }, `${CHANGES} print_58`],
  ['is not worked out yet', { nu: 5_000, waiting: true }, CHANGES],
  ['owes 0.50', { nu: 0.5 }, `payment ${CHANGES} petit_reste print_58`],
  ['owes 999.99', { emb: 999.99 }, `payment ${CHANGES} petit_reste print_58`],
  ['owes 1,000', { emb: 1_000 }, `payment ${CHANGES} print_58`],
  ['owes 0.49', { nu: 0.49 }, `${CHANGES} archive print_58`],
  ['has a credit of 0.50', { nu: -0.5 }, `${CHANGES} archive print_58`],
  ['has a credit', { nu: -8_000 }, `refund ${CHANGES} archive print_58`],
  ['has a part overpaid by the other', { nu: 5_000, emb: -5_000 }, `payment ${CHANGES} print_58`],
  ['is in dispute', { nu: 5_000, status: 'litige' }, `payment ${CHANGES.replace('set', 'resolve')} print_58`],
  ['took over others', { nu: 5_000, mergedFrom: ['S2'] }, `payment ${CHANGES.replace(' add_bl', '')} print_58`],
  ['is archived', { nu: 5_000, status: 'archived' }, 'print_58'],
  ['is merged', { nu: -5_000, status: 'merged' }, 'print_58'],
  [
    'was never paid at the till, for a cashier',
    { nu: -30, documents: tillSale({ returned: 130, paid: 0 }), isAdmin: false },
    `${CHANGES} print_58`,
  ],
  [
    'was paid at the till, for a cashier',
    { nu: -30, documents: tillSale({ returned: 30, paid: 100 }), isAdmin: false },
    `refund ${CHANGES} print_58`,
  ],
  [
    'was never paid at the till',
    { nu: -30, documents: tillSale({ returned: 130, paid: 0 }) },
    `refund ${CHANGES} archive print_58`,
  ],
])('a slip that %s', (_, situation, actions) => {
  expect(offered(situation)).toBe(actions);
});
