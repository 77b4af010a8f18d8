import { describe, expect, test } from 'vitest';
import type { ServerHealth } from '../../kit/reads/reads';
import { roundingTerms, TERMS_TO_READ } from '../../slips/roundingTerms';
import type { Parts } from '../../slips/slipParts';
import type { PaymentFormState } from './paymentFigures';
import { keptAmount, paymentForm } from './paymentForm';

const parts = (product: number, packaging: number): Parts<number> => ({ product, packaging });
const company = { roundingEnabled: 1, roundAutoBelow: 100 };
const LEVEL_3: ServerHealth = { soldeArrondi: 3, arrondiParPart: 1 };

/** 10,000 for goods and 5,000 for packaging, collected in Ariary under an up-to-date server computer. */
const state = (typed: Parts<number>, changes: Partial<PaymentFormState> = {}): PaymentFormState => ({
  isRefund: false,
  slipNumber: 'BR-1',
  balances: parts(10_000, 5_000),
  typed,
  recorded: {},
  inDoubt: false,
  treasury: { balance: 50_000, currency: 'MGA' },
  terms: roundingTerms(company, LEVEL_3),
  busy: false,
  settled: false,
  ...changes,
});

/** What the user sees beside the fields, with ordinary spaces. */
function sheet(given: PaymentFormState) {
  const { button, summary, planLines, reason = '' } = paymentForm(given);
  const read = (text: string) => text.replace(/[\u202f\u00a0]/g, ' ');
  return {
    button: `${read(button.label)}${button.enabled ? '' : ' (off)'}`,
    summary: summary.map(read),
    plan: planLines.map(read),
    reason: read(reason),
  };
}

const overpaid = { balances: parts(-200, 5_000) };
const inEuros = { treasury: { balance: 50_000, currency: 'EUR' } };
const terms = (health: ServerHealth | null, settings: typeof company | null = company) => {
  return { terms: roundingTerms(settings, health) };
};
const UNREADABLE = 'n’a pas pu être lu';

describe('a payment and its small gap', () => {
  test.each<[string, PaymentFormState, string, string[], string]>([
    ['nothing entered', state(parts(0, 0)), 'Encaisser 0 Ar (off)', [], ''],
    ['all that is due', state(parts(10_000, 5_000)), 'Encaisser 15 000 Ar', [], ''],
    [
      'a loss',
      state(parts(9_960, 5_000)),
      'Encaisser et solder 14 960 Ar',
      ['Le bordereau sera soldé, dont perte d’arrondi : 40 Ar'],
      '',
    ],
    [
      'a gain',
      state(parts(10_050, 5_000)),
      'Encaisser et solder 15 050 Ar',
      ['Le bordereau sera soldé, dont gain d’arrondi : 50 Ar'],
      '',
    ],
    [
      'one part too high, the other too low',
      state(parts(10_020, 4_900)),
      'Encaisser et solder 14 920 Ar',
      ['Le bordereau sera soldé, dont perte d’arrondi : 80 Ar', 'Réparti : NU 10 000 Ar, Emballage 4 920 Ar'],
      '',
    ],
    [
      'one part alone',
      state(parts(9_960, 0)),
      'Encaisser 9 960 Ar et solder l’écart',
      ['Écart de 40 Ar soldé, encore dû 5 000 Ar'],
      '',
    ],
    ['too much for a gain: cut to the due', state(parts(10_200, 5_000)), 'Encaisser 15 000 Ar', [], ''],
    ['a treasury with cents', state(parts(9_960, 5_000), inEuros), 'Encaisser 14 960 Ar', [], ''],
    ['a treasury with cents, too much', state(parts(10_050, 5_000), inEuros), 'Encaisser 15 000 Ar', [], ''],
    ['no treasury yet', state(parts(10_000, 5_000), { treasury: undefined }), 'Encaisser 15 000 Ar (off)', [], ''],
    [
      'one part alone, on a server before that',
      state(parts(9_960, 0), terms({ soldeArrondi: 2 })),
      'Encaisser 9 960 Ar',
      ['Écart de 40 Ar non soldé : il restera dû'],
      'Écart de 40 Ar sur une part payée : le poste serveur est d’une version d’avant la 2.0.36',
    ],
    [
      'an old server',
      state(parts(9_960, 5_000), terms({ ok: true })),
      'Encaisser 14 960 Ar',
      ['Écart de 40 Ar non soldé : il restera dû'],
      'Écart de 40 Ar : le poste serveur est d’une version d’avant la 2.0.34',
    ],
    [
      'a server that does not say, and too much',
      state(parts(10_050, 5_000), terms(null)),
      'Encaisser 15 000 Ar',
      ['Montant ramené au dû : l’écart n’est pas soldé tout seul'],
      'Le montant dépasse le dû de 50 Ar : la version du poste serveur n’a pas pu être lue',
    ],
    [
      'settings that could not be read',
      state(parts(9_960, 5_000), terms(LEVEL_3, null)),
      'Encaisser 14 960 Ar',
      ['Écart de 40 Ar non soldé : il restera dû'],
      `Le réglage « Arrondi des règlements » ${UNREADABLE} : l’écart de 40 Ar`,
    ],
    [
      'rounding switched off',
      state(parts(9_960, 5_000), terms(LEVEL_3, { ...company, roundingEnabled: 0 })),
      'Encaisser 14 960 Ar',
      [],
      '',
    ],
    [
      'the other part overpaid',
      state(parts(0, 4_960), overpaid),
      'Encaisser 4 960 Ar',
      ['Écart de 40 Ar non soldé : il restera dû'],
      'Ce bordereau porte un trop-perçu sur une part',
    ],
    [
      'the terms still to be read',
      state(parts(9_960, 5_000), { terms: TERMS_TO_READ }),
      'Lecture du réglage d’arrondi… (off)',
      [],
      '',
    ],
    [
      'the terms still to be read, no gap',
      state(parts(10_000, 5_000), { terms: TERMS_TO_READ }),
      'Encaisser 15 000 Ar',
      [],
      '',
    ],
    ['a slip paid by somebody else', state(parts(0, 50), { balances: parts(0, 0) }), 'Encaisser 50 Ar (off)', [], ''],
    ['a send in doubt', state(parts(9_960, 5_000), { inDoubt: true }), 'Encaisser 14 960 Ar (off)', [], ''],
    [
      'one part recorded before',
      state(parts(9_960, 4_960), { recorded: { product: 9_000 } }),
      'Reprendre — encaisser 4 960 Ar',
      [],
      '',
    ],
    ['settled', state(parts(0, 0), { settled: true }), 'Fermer', [], ''],
  ])('%s', (_, given, button, summary, reason) => {
    const seen = sheet(given);
    expect([seen.button, seen.summary]).toEqual([button, summary]);
    expect(seen.reason.startsWith(reason) && Boolean(seen.reason) === Boolean(reason)).toBe(true);
  });

  test('says how it is settled', () => {
    expect(sheet(state(parts(10_020, 4_900))).plan).toEqual([
      'Écart de moins de 100 Ar : soldé tout seul',
      'Solde dû 15 000 Ar → encaissé 14 920 Ar. Le bordereau BR-1 sera soldé (NU et Emballage à 0) : la caisse reçoit 14 920 Ar, l’écart de 80 Ar est une perte d’arrondi, tracée, sans mouvement de caisse.',
      'Encaissement réparti : 10 000 Ar sur le NU, 4 920 Ar sur l’Emballage.',
    ]);
    expect(sheet(state(parts(9_960, 4_000))).plan.slice(1)).toEqual([
      'NU : écart de 40 Ar soldé en perte d’arrondi (9 960 Ar encaissés pour 10 000 Ar dus), sans mouvement de caisse pour l’écart.',
      'Emballage : encore dû 1 000 Ar.',
    ]);
  });

  test('shows the maximum in a field that was filled above it, and sends no more', () => {
    const { fields, amounts } = paymentForm(state(parts(10_200, 5_000)));
    expect(fields.map(({ part, isCut }) => [part, isCut])).toEqual([
      ['product', true],
      ['packaging', false],
    ]);
    expect(amounts).toEqual({ product: 10_000, packaging: 5_000 });
  });

  test('forgets what was typed for a part that somebody else has paid meanwhile', () => {
    const { fields, amounts, button } = paymentForm(state(parts(4_000, 5_000), { balances: parts(10_000, 0) }));
    expect([fields.map(({ part }) => part), amounts, button.enabled]).toEqual([['product'], { product: 4_000 }, true]);
  });
});

describe('a refund', () => {
  const refund = (typed: Parts<number>, balances: Parts<number>, balance: number) =>
    paymentForm(state(typed, { isRefund: true, balances, treasury: { balance, currency: 'MGA' } }));

  test('pays back no more than the part allows and the treasury holds', () => {
    const [field] = refund(parts(0, 0), parts(1_500.4, 0), 900.75).fields;
    expect(field).toMatchObject({ part: 'product', max: 900 });
    expect([keptAmount(1_000, 900, true), keptAmount(1_000, 900, false), keptAmount('', 900, true)]).toEqual([
      900,
      1_000,
      '',
    ]);
  });

  test('of both parts together too', () => {
    const form = refund(parts(800, 700), parts(800, 700), 1_000);
    expect(form.shortage?.replace(/[\u202f\u00a0]/g, ' ')).toBe(
      '⚠ Solde de caisse insuffisant (1 000 Ar disponible pour 1 500 Ar demandé)',
    );
    expect(form.button.enabled).toBe(false);
  });
});
