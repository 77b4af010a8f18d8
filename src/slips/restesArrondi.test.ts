import fc from 'fast-check';
import { describe, expect, test } from 'vitest';
import { payment } from '../../tests/support/slipDocuments';
import { roundToCent } from '../kit/cents';
import type { CompanySettings, ServerHealth } from '../kit/reads/reads';
import {
  arrondisLiesAuPaiement,
  arrondisRetiresDe,
  deviseSansDecimales,
  ecartArrondissable,
  fixerSeuilPetitsRestes,
  lireReglageArrondi,
  msgSeuilArrondi,
  planArrondi,
  reglageArrondiEffectif,
  serveurAccepteArrondi,
  serveurArrondiParPart,
  serveurSoldeEcart,
} from './restesArrondi';

const amounts = (nu: number, emb: number) => ({ nu, emb });
const plan = (payNu: number, payEmb: number, roundNu: number, roundEmb: number, ecart: number) => ({
  payNu,
  payEmb,
  roundNu,
  roundEmb,
  ecart,
});

describe('the plan of a payment', () => {
  const due = amounts(10_000, 5_000);
  const parPart = { parPart: true } as const;

  test.each([
    ['goods paid a little short', amounts(9_960, 5_000), plan(9_960, 5_000, 40, 0, 40)],
    ['goods paid a little over', amounts(10_050, 5_000), plan(10_050, 5_000, -50, 0, -50)],
    ['both paid over', amounts(10_030, 5_030), plan(10_030, 5_030, -30, -30, -60)],
    ['one over, the other shorter', amounts(10_020, 4_900), plan(10_000, 4_920, 0, 80, 80)],
    ['one over, the other less short', amounts(10_020, 4_990), plan(10_010, 5_000, -10, 0, -10)],
    ['half an Ariary short', amounts(9_999.5, 5_000), plan(9_999.5, 5_000, 0.5, 0, 0.5)],
    ['less than that', amounts(10_000, 4_999.7), null],
    ['as much as the threshold', amounts(9_900, 5_000), null],
    ['nothing paid', amounts(0, 0), null],
    ['an amount that is none', amounts(Number.NaN, 5_000), null],
  ])('%s: with and without parts of their own', (_, paid, expected) => {
    expect([planArrondi(due, paid, 100), planArrondi(due, paid, undefined, parPart)]).toEqual([expected, expected]);
  });

  test.each([
    ['the other part not paid', amounts(9_960, 0), plan(9_960, 0, 40, 0, 40)],
    ['the other part paid in part', amounts(9_960, 4_000), plan(9_960, 4_000, 40, 0, 40)],
    ['two gaps above the threshold together', amounts(9_940, 4_950), null],
    ['the other part paid over', amounts(9_000, 5_050), null],
  ])('%s: one part alone', (_, paid, expected) => {
    expect(planArrondi(due, paid, 100, parPart)).toEqual(expected && { ...expected, ...parPart });
    expect(planArrondi(due, paid, 100)).toBeNull();
  });

  test('never touches a slip with an overpaid part', () => {
    expect(planArrondi(amounts(-200, 5_000), amounts(0, 4_960), 100, parPart)).toBeNull();
  });

  test('never invents or loses money', () => {
    const cents = (max: number) => fc.integer({ min: 0, max }).map((n) => n / 100);
    const gap = fc.integer({ min: -30_000, max: 30_000 }).map((n) => n / 100);
    const part = fc.record({ due: cents(5_000_000), gap, skipped: fc.boolean() }).map(({ due, gap, skipped }) => ({
      due,
      paid: skipped ? 0 : Math.max(0, roundToCent(due - gap)),
    }));
    fc.assert(
      fc.property(part, part, fc.integer({ min: 1, max: 1_000 }), (nu, emb, threshold) => {
        const made = planArrondi(amounts(nu.due, emb.due), amounts(nu.paid, emb.paid), threshold, parPart);
        fc.pre(made !== null);
        const { payNu, payEmb, roundNu, roundEmb, ecart } = made;
        expect(Math.min(payNu, payEmb)).toBeGreaterThanOrEqual(0);
        expect(roundToCent(payNu + payEmb)).toBe(roundToCent(nu.paid + emb.paid));
        expect(roundToCent(roundNu + roundEmb)).toBe(ecart);
        expect(ecartArrondissable(ecart, threshold)).toBe(true);
        expect(roundNu * roundEmb).toBeGreaterThanOrEqual(0);
        const left = [roundToCent(nu.due - payNu - roundNu), roundToCent(emb.due - payEmb - roundEmb)];
        if (made.parPart) {
          expect([payNu, payEmb]).toEqual([nu.paid, emb.paid]);
          expect(Math.min(...left, roundNu, roundEmb)).toBeGreaterThanOrEqual(0);
        } else expect(left).toEqual([0, 0]);
      }),
    );
  });
});

test.each<[CompanySettings, ServerHealth | null, enabled: boolean, threshold: number]>([
  [{ roundingEnabled: 1, roundAutoBelow: 250 }, { soldeArrondi: 3 }, true, 250],
  [{ roundingEnabled: '1', roundAutoBelow: 250 }, { soldeArrondi: '2' }, true, 100],
  [{ roundingEnabled: true, roundAutoBelow: 250 }, null, true, 100],
  [{ roundingEnabled: 'true', roundAutoBelow: ' 50,0 ' }, { soldeArrondi: 4 }, false, 50],
  [{ roundingEnabled: 2, roundAutoBelow: '50,5' }, { soldeArrondi: 3 }, false, 100],
  [{ roundAutoBelow: true }, { soldeArrondi: 3 }, false, 100],
  [{ roundAutoBelow: 1_001 }, { soldeArrondi: 3 }, false, 100],
  [{}, { soldeArrondi: 3 }, false, 100],
])('setting %o on a server computer that says %o', (company, health, enabled, seuil) => {
  const setting = reglageArrondiEffectif(lireReglageArrondi(company), health);
  expect(setting).toEqual({ enabled, downBelow: 50, upFrom: 51, seuil });
});

test('the company’s rounding to the hundred keeps its defaults where nothing usable was entered', () => {
  expect(lireReglageArrondi({ roundDownBelow: '40', roundUpFrom: 0 })).toEqual({
    enabled: false,
    downBelow: 40,
    upFrom: 51,
  });
  expect(lireReglageArrondi(null)).toEqual({ enabled: false, downBelow: 50, upFrom: 51 });
});

test.each<[ServerHealth | null, accepts: boolean | null, settles: boolean | null, byPart: boolean | null]>([
  [null, null, null, null],
  [{ ok: false }, null, null, null],
  [{ ok: true }, false, false, false],
  [{ status: 'ok', soldeArrondi: 'x' }, false, false, false],
  [{ soldeArrondi: 1 }, true, false, false],
  [{ soldeArrondi: 2, arrondiParPart: 1 }, true, true, false],
  [{ soldeArrondi: 3 }, true, true, false],
  [{ soldeArrondi: 3, arrondiParPart: 1 }, true, true, true],
])('a server computer that says %o', (health, ...expected) => {
  expect([serveurAccepteArrondi(health), serveurSoldeEcart(health), serveurArrondiParPart(health)]).toEqual(expected);
});

test('only a currency without decimals is rounded', () => {
  expect(['MGA', ' mga ', 'EUR', 'XYZ', 'Ar', '', undefined].map(deviseSansDecimales)).toEqual([
    ...[true, true],
    ...Array(5).fill(false),
  ]);
});

test('the text of the threshold follows the setting read last', () => {
  expect(msgSeuilArrondi()).toBe('Écart de moins de 100\u00a0Ar : soldé tout seul');
  expect(fixerSeuilPetitsRestes({ enabled: true, downBelow: 50, upFrom: 51, seuil: 250 })).toBe(250);
  expect([msgSeuilArrondi(), msgSeuilArrondi(0.5)]).toEqual([
    'Écart de moins de 250\u00a0Ar : soldé tout seul',
    'Écart de moins de 0,50\u00a0Ar : soldé tout seul',
  ]);
});

test('the roundings of a payment are found by its id, and those that went with it by the server’s answer', () => {
  const paid = payment(9_960, 'product', { id: 'PAY_1_product' });
  const roundNu = payment(40, 'product', { id: 'PAY_1_round_nu', isRounding: 1 });
  const roundEmb = payment(20, 'packaging', { id: 'PAY_1_round_emb', number: 'ARR' });
  const documents = [paid, roundNu, roundEmb, payment(9, 'product', { id: 'PAY_2_round_nu', isRounding: 1 })];

  expect(arrondisLiesAuPaiement(documents, paid)).toEqual([roundNu, roundEmb]);
  const without = [{ ...paid, isRefund: true }, roundNu, { ...paid, id: '_product' }, { ...paid, id: 'PAY_1' }, null];
  expect(without.flatMap((other) => arrondisLiesAuPaiement(documents, other))).toEqual([]);
  expect(arrondisLiesAuPaiement([payment(40, 'product', { id: 'PAY_1_round_nu' })], paid)).toEqual([]);

  expect(arrondisRetiresDe(documents, { arrondisRetires: ['PAY_1_round_emb', 'PAY_9'] })).toEqual([roundEmb]);
  expect(arrondisRetiresDe(documents, {})).toEqual([]);
});
