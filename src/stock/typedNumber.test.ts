import { expect, test } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { installPlatform } from '../link/platform';
import { ligneCasseEnregistrable, titreFicheCasse, verrouLigneCasse } from './breakage/breakageTexts';
import type { LigneCasse } from './breakage/casseApi';
import { estCorrection, inverserSigne, normaliserNombreSaisi, nouvelleSaisieId } from './typedNumber';

test.each([
  ['a minus sign in front', '\u22123', '-3'],
  ['a hyphen that does not break', '\u20113', '-3'],
  ['the sign behind, as right-to-left typing leaves it', '12-', '-12'],
  ['the same with a mark of direction', '12\u200f-', '-12'],
  ['the same with thousands and a comma', '1\u066c200,5 \u2212', '-1200,5'],
  ['the Arabic decimal separator', '12\u066b5', '12.5'],
  ['a number without a sign', '1 200', '1 200'],
  ['a point alone', '.-', '.-'],
  ['letters', 'abc-', 'abc-'],
  ['a sign alone', '\u2212', '-'],
])('%s', (_, typed, text) => {
  expect(normaliserNombreSaisi(typed)).toBe(text);
});

test.each([
  ['', '', false],
  [0, 0, false],
  [2.5, -2.5, false],
  [-3, 3, true],
] as const)('%o turned round is %o', (quantity, turned, isCorrection) => {
  expect(inverserSigne(quantity)).toBe(turned);
  expect(estCorrection(quantity)).toBe(isCorrection);
});

test('each entry has an id of its own, within one millisecond too', () => {
  const phone = createPhone();
  installPlatform(phone.platform);
  const ids = Array.from({ length: 50 }, nouvelleSaisieId);
  expect(new Set(ids).size).toBe(50);
  const time = phone.now().toString(36);
  expect(ids.every((id) => id.startsWith(`S${time}`))).toBe(true);
});

test.each([
  [-2, 'E1', 'P1', true],
  [0, 'E1', 'P1', false],
  ['', 'E1', 'P1', false],
  [1, '', 'P1', false],
  [1, 'E1', '', false],
] as const)('a breakage of %o by "%s" of "%s" can be saved: %s', (quantity, employee, item, can) => {
  expect(ligneCasseEnregistrable(quantity, employee, item)).toBe(can);
});

test('a line that cannot be changed says why', () => {
  const line = { employeeName: 'Solofo' } as LigneCasse;
  const byPhone = (parNom?: string) => ({ ...line, saisie: { source: 'telephone', parNom } });
  expect(verrouLigneCasse(line, true)).toBe('Solofo');
  expect(verrouLigneCasse(line, false)).toBe('Saisie au bureau : lecture seule');
  expect(verrouLigneCasse(byPhone('Noro'), false)).toBe('Saisie par Noro : lecture seule');
  expect(verrouLigneCasse(byPhone(), false)).toBe('Saisie par un autre compte : lecture seule');
});

test('the day of a fiche is the one that its date begins with, at any hour', () => {
  const title = (date?: string) => titreFicheCasse({ id: '1', number: '1', scope: 'product', status: 'draft', date });
  expect(title('2026-03-07T23:30:00.000Z')).toBe('Casse du 07/03/2026');
  expect(title('mars 2026')).toBe('Casse du mars 2026');
  expect(title()).toBe('Casse du ');
});
