import fc from 'fast-check';
import { beforeEach, describe, expect, test } from 'vitest';
import { receipt } from '../../../tests/support/receipts';
import type { ServerHealth } from '../../kit/reads/reads';
import { fixerSeuilPetitsRestes } from '../../slips/restesArrondi';
import { roundingTerms, TERMS_TO_READ } from '../../slips/roundingTerms';
import {
  type CandidateSlip,
  candidateSlips,
  enterPart,
  firstAmounts,
  type ReconciliationFormState,
  splitRemainder,
  type TypedAmounts,
} from './reconciliationFigures';
import { reconciliationForm } from './reconciliationForm';

beforeEach(() => void fixerSeuilPetitsRestes(null));

const owing = (nuBalance: number, embBalance = 0): CandidateSlip => ({
  id: 'S1',
  number: 'BRD-1',
  date: '2027-01-02',
  nuBalance,
  embBalance,
});
const LEVEL_3: ServerHealth = { soldeArrondi: 3 };
const BEFORE_ROUNDING: ServerHealth = { status: 'ok' };
const terms = (health: ServerHealth | null = LEVEL_3, company: object | null = { roundingEnabled: 1 }) => ({
  terms: roundingTerms(company, health),
});
const EUROS = { treasury: { currency: 'EUR' } };

/** A receipt of so much on a slip, with the amounts that choosing the slip fills in. */
function state(amount: number, slip: CandidateSlip, changes: Partial<ReconciliationFormState> = {}) {
  const of = receipt('A', { amount });
  return {
    receipt: of,
    slip,
    hasOtherSlip: false,
    typed: firstAmounts(of, slip),
    treasury: { currency: 'MGA' },
    ...terms(),
    online: true,
    busy: false,
    ...changes,
  };
}

const read = (text = '') => text.replace(/[\u202f\u00a0]/g, ' ');
const button = (given: ReconciliationFormState) => {
  const { label, enabled } = reconciliationForm(given).button;
  return read(label) + (enabled ? '' : ' (off)');
};

describe('a small gap between slip and receipt', () => {
  test.each<[string, ReconciliationFormState, string, string]>([
    ['a loss of 40', state(10_000, owing(6_000, 4_040)), 'Arrondir et solder 10 000 Ar', ''],
    ['a gain of 40', state(10_040, owing(6_000, 4_000)), 'Arrondir et solder 10 040 Ar', ''],
    ['half an Ariary', state(10_000, owing(10_000.5)), 'Arrondir et solder 10 000 Ar', ''],
    ['less than that', state(10_000, owing(10_000.49)), 'Rapprocher 10 000 Ar', ''],
    ['the threshold', state(10_000, owing(10_100)), 'Rapprocher 10 000 Ar', ''],
    [
      'a cash box in euros',
      state(10_000, owing(10_040), EUROS),
      'Rapprocher 10 000 Ar',
      'Caisse en EUR, une devise à centimes',
    ],
    ['no cash box yet', state(10_000, owing(10_040), { treasury: undefined }), 'Rapprocher 10 000 Ar (off)', ''],
    ['offline', state(10_000, owing(10_040), { online: false }), 'Arrondir et solder 10 000 Ar (off)', ''],
    [
      'an old server, within the company’s rounding',
      state(10_000, owing(10_040), terms(BEFORE_ROUNDING)),
      'Arrondir et solder 10 000 Ar',
      '',
    ],
    [
      'an old server, beyond it',
      state(10_000, owing(10_060), terms(BEFORE_ROUNDING)),
      'Rapprocher 10 000 Ar',
      'd’une version d’avant la 2.0.33',
    ],
    [
      'a server that does not tell',
      state(10_000, owing(10_060), terms(null)),
      'Rapprocher 10 000 Ar',
      'la version du poste serveur n’a pas pu être lue',
    ],
    ['an overpaid part', state(10_000, owing(-20, 10_040)), 'Rapprocher 10 000 Ar', 'un trop-perçu de 20 Ar sur le NU'],
    ['a company that does not round', state(10_000, owing(10_040), terms(LEVEL_3, {})), 'Rapprocher 10 000 Ar', ''],
    [
      'an unreadable setting',
      state(10_000, owing(10_040), terms(LEVEL_3, null)),
      'Rapprocher 10 000 Ar',
      'l’écart de 40 Ar n’est pas soldé tout seul',
    ],
    [
      'a setting to be read',
      state(10_000, owing(10_040), { terms: TERMS_TO_READ }),
      'Lecture du réglage d’arrondi… (off)',
      '',
    ],
    ['the same in euros', state(10_000, owing(10_040), { ...EUROS, terms: TERMS_TO_READ }), 'Rapprocher 10 000 Ar', ''],
    [
      'a sum paid as the company rounds it, in euros',
      state(10_200, owing(10_060.25), EUROS),
      'Rapprocher 10 060,25 Ar',
      '',
    ],
    [
      'the same below the hundred',
      state(10_100, owing(10_060.25), EUROS),
      'Rapprocher 10 060,25 Ar',
      '(l’écart de 39,75 EUR n’est pas soldé tout seul)',
    ],
  ])('%s', (_, given, label, warning) => {
    expect(button(given)).toBe(label);
    const shown = read(reconciliationForm(given).warning);
    if (warning) expect(shown).toContain(warning);
    else expect(shown).toBe('');
  });

  test('is explained, and an excess can go to another slip', () => {
    const { settlement } = reconciliationForm(state(10_040, owing(6_000, 4_000), { hasOtherSlip: true }));
    expect(settlement).toMatchObject({ nuAmount: 6_040, embAmount: 4_000, roundNu: -40, roundEmb: 0 });
    expect(settlement?.rounding).toEqual({ label: "Gain d'arrondi", value: '+40\u00a0Ar' });
    expect(read(settlement?.explanation)).toContain('Solde dû 10 000 Ar → encaissé 10 040 Ar. Le bordereau BRD-1');
    expect(read(settlement?.hint)).toContain('l’excédent de 40 Ar');
  });

  test('whole receipt, whole slip: what is paid and rounded is what each part owes', () => {
    const cents = (max: number) => fc.integer({ min: 0, max }).map((value) => value / 100);
    fc.assert(
      fc.property(cents(1e9), cents(1e9), cents(1e9), (remainder, nu, emb) => {
        const split = splitRemainder(remainder, { product: nu, packaging: emb });
        const { nuAmount, embAmount, roundNu, roundEmb } = split;
        const sums = [nuAmount + embAmount, nuAmount + roundNu, embAmount + roundEmb];
        expect(sums.map((sum) => Math.round(sum * 100))).toEqual([remainder, nu, emb].map((x) => Math.round(x * 100)));
        expect(Math.min(nuAmount, embAmount)).toBeGreaterThanOrEqual(0);
      }),
    );
  });
});

describe('a part of the receipt', () => {
  test.each<[string, number, CandidateSlip, TypedAmounts, string]>([
    ['nothing', 1_000, owing(500, 500), { product: 0, packaging: 0 }, 'Rapprocher 0 Ar (off)'],
    ['leaves 30 on the receipt', 1_000, owing(5_000), { product: 970, packaging: 0 }, 'Rapprocher 970 Ar (off)'],
    ['leaves 20 on the slip', 1_000, owing(870), { product: 850, packaging: 0 }, 'Rapprocher 850 Ar (off)'],
    ['leaves 150 on both', 1_000, owing(1_000), { product: 850, packaging: 0 }, 'Rapprocher 850 Ar'],
    ['within half a cent', 1_000, owing(500, 5_000), { product: 500.004, packaging: 0 }, 'Rapprocher 500 Ar'],
    ['beyond it', 1_000, owing(500, 5_000), { product: 500.006, packaging: 0 }, 'Rapprocher 500,01 Ar (off)'],
  ])('%s', (_, amount, slip, typed, label) => {
    expect(button(state(amount, slip, { typed }))).toBe(label);
  });

  test('is split over the parts: the other field takes what is left', () => {
    const of = (amount: number, slip: CandidateSlip) => firstAmounts(receipt('A', { amount }), slip);
    expect(of(10_000, owing(7_000, 5_000))).toEqual({ product: 7_000, packaging: 3_000 });
    expect(of(10_000, owing(12_000, 5_000))).toEqual({ product: 10_000, packaging: '' });

    const form = reconciliationForm(state(10_000, owing(7_000, 5_000)));
    expect(enterPart('product', 6_000, form)).toEqual({ product: 6_000, packaging: 4_000 });
    expect(enterPart('product', 8_000, form)).toEqual({ product: 7_000, packaging: 3_000 });
    expect(enterPart('packaging', '', form)).toEqual({ product: 7_000, packaging: '' });
    expect(enterPart('packaging', 4_999.5, form)).toEqual({ product: 5_000.5, packaging: 4_999.5 });
    expect(enterPart('packaging', 0, form)).toEqual({ product: 7_000, packaging: 0 });
  });
});

test('the customer’s open slips are offered, the oldest first', () => {
  const slip = (id: string, date: string, fields = {}) => ({
    ...owing(0, 10),
    id,
    date,
    clientId: 'C1',
    status: 'validated',
    ...fields,
  });
  const slips = [
    slip('new', '2027-01-03'),
    slip('old', '2026-12-01'),
    slip('paid', '2026-12-01', { embBalance: 0, nuBalance: -5 }),
    slip('archived', '2026-12-01', { status: 'archived' }),
    slip('of another', '2026-12-01', { clientId: 'C2' }),
  ];
  expect(candidateSlips(slips, 'C1').map(({ id }) => id)).toEqual(['old', 'new']);
});
