import { describe, expect, test } from 'vitest';
import { roundToCent, toNumber } from './cents';
import { ajouterArrondi, formatMontant, parseMontant, saisieMontant } from './fields/amount';
import {
  dateCourteFr,
  formatAriary,
  formatAriaryCentimes,
  formatAriaryCompact,
  formatDate,
  formatDateCourte,
  formatDateHeure,
  formatHeure,
  formatNombre,
  noBreakHyphens,
  parseDateParts,
  roundTo,
} from './formats';

/** Shows the narrow no-break space as "_". */
const visible = (text: string) => text.replace(/\u202f/g, '_').replace(/\u00a0/g, ' ');

describe('amounts on a page', () => {
  test.each([
    [1234.5, '1_235 Ar', '1_234,50 Ar', '1_235 Ar'],
    [-2.5, '-2 Ar', '-2,50 Ar', '-2 Ar'],
    [-0.001, '0 Ar', '0 Ar', '0 Ar'],
    [-0.5, '0 Ar', '-0,50 Ar', '0 Ar'],
    [1.005, '1 Ar', '1 Ar', '1 Ar'],
    [9_999, '9_999 Ar', '9_999 Ar', '9_999 Ar'],
    [15_400, '15_400 Ar', '15_400 Ar', '15 K'],
    [999_600, '999_600 Ar', '999_600 Ar', '1000 K'],
    [1_250_000, '1_250_000 Ar', '1_250_000 Ar', '1.3 M'],
    [-2_500_000.75, '-2_500_001 Ar', '-2_500_000,75 Ar', '-2.5 M'],
    [undefined, '0 Ar', '0 Ar', '0 Ar'],
    [Number.NaN, '0 Ar', '0 Ar', '0 Ar'],
    [Number.POSITIVE_INFINITY, '0 Ar', '0 Ar', '0 Ar'],
  ])('%s', (amount, whole, toCent, compact) => {
    expect([formatAriary(amount), formatAriaryCentimes(amount), formatAriaryCompact(amount)].map(visible)).toEqual([
      whole,
      toCent,
      compact,
    ]);
  });
});

test.each([
  [1234.567, 0, '1_235'],
  [1234.567, 2, '1_234,57'],
  [-1_234_567.5, 3, '-1_234_567,5'],
  [12, 2, '12'],
  [-0.001, 2, '0'],
  [Number.NaN, 2, '0'],
])('%s with at most %s decimals is %s', (value, decimals, text) =>
  expect(visible(formatNombre(value, decimals))).toBe(text),
);

test('the two roundings differ where a half cent is stored just below', () => {
  expect([roundTo(1.005), roundToCent(1.005)]).toEqual([1.01, 1]);
  expect([roundTo(2.675), roundTo(12.34, 1), roundTo(Number.POSITIVE_INFINITY), roundTo(-0.001)]).toEqual([
    2.68, 12.3, 0, 0,
  ]);
  expect([toNumber('12.5'), toNumber(''), toNumber('douze'), toNumber(null), toNumber([5])]).toEqual([
    12.5, 0, 0, 0, 0,
  ]);
});

test('a reference stays on one line, however often it is guarded', () => {
  expect(noBreakHyphens(noBreakHyphens('BRD-2027-1'))).toBe('BRD-\u20602027-\u20601');
  expect(noBreakHyphens(null)).toBe('');
});

describe('dates', () => {
  test.each([
    ['2025-02-30', '30/02/2025', '30/02/25', '', '30/02/25'],
    [' 2025-07-04 ', '04/07/2025', '04/07/25', '', '04/07/25'],
    ['2025-07-04T09:05:00', '04/07/2025', '04/07/25', '09:05', '04/07/25 09:05'],
    ['2025-13-01', '2025-13-01', '2025-13-01', '', '2025-13-01'],
    ['bientôt', 'bientôt', 'bientôt', '', 'bientôt'],
    ['', '—', '—', '', '—'],
    [undefined, '—', '—', '', '—'],
  ])('%s', (text, long, short, time, dateTime) => {
    expect([formatDate(text), formatDateCourte(text), formatHeure(text), formatDateHeure(text)]).toEqual([
      long,
      short,
      time,
      dateTime,
    ]);
  });

  test('that cannot be read leave nothing where a sentence does without them', () => {
    expect(['2025-07-04T09:05:00', 'bientôt', null].map(dateCourteFr)).toEqual(['04/07/2025', '', '']);
  });

  test('a time in UTC is given in the phone’s time zone', () => {
    const instant = new Date(2025, 0, 1, 0, 30, 15);
    expect(parseDateParts(instant.toISOString())).toEqual({
      year: 2025,
      month: 1,
      day: 1,
      hours: 0,
      minutes: 30,
      seconds: 15,
    });
  });
});

describe('amounts in a field', () => {
  test.each([
    [1234.5, '1 234,50'],
    [1_000_000, '1 000 000'],
    [-123_456, '-123 456'],
    [-0.001, '0'],
    [Number.NaN, '0'],
  ])('%s is shown as "%s"', (amount, text) => expect(formatMontant(amount)).toBe(text));

  test.each([
    ['1\u202f234\u00a0567,899', 1_234_567.9],
    ['12,5 Ar', 12.5],
    ['-5', 0],
    ['Infinity', 0],
    ['abc', 0],
    ['', 0],
  ])('"%s" is read as %s', (text, amount) => expect(parseMontant(text)).toBe(amount));

  test.each([
    ['1234567', '1 234 567'],
    ['1 2345', '12 345'],
    ['12.', '12,'],
    ['1.234.567,891', '1 234 567,89'],
    ['1,234.5', '1 234,5'],
    ['a', ''],
  ])('typing "%s" gives "%s"', (typed, text) => expect(saisieMontant(typed)).toBe(text));

  test.each([
    [10, 0.6, 11],
    [10.25, 3, 13.25],
    [0, -0.4, 0],
    [0.004, 2.6, 3],
    [-8, 3, 0],
    [Number.NaN, 7, 7],
  ])('%s adjusted by %s is %s', (amount, adjustment, result) =>
    expect(ajouterArrondi(amount, adjustment)).toBe(result),
  );
});
