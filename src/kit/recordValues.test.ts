import { expect, test } from 'vitest';
import { localDay, shiftDay, utcDay } from './days';
import { escapeHtml } from './escapeHtml';
import { isTrue, parseList } from './recordValues';
import { correspondRecherche, normaliserRecherche } from './search';

test('lists and flags are read in each form in which they arrive', () => {
  const forms = [[1], '[1]', '[null,1]', '{"a":1}', '[1', '', null];
  expect(forms.map((value) => parseList(value))).toEqual([[1], [1], [1], [], [], [], []]);
  expect([true, 1, '1', 'true'].every(isTrue)).toBe(true);
  expect([false, 0, 2, '0', 'false', '', null, undefined, {}].some(isTrue)).toBe(false);
});

test('day keys follow the phone’s calendar or UTC, and move over month and year ends', () => {
  expect(localDay(new Date(2027, 0, 1, 0, 5))).toBe('2027-01-01');
  expect(localDay(new Date(2027, 0, 1, 23, 55))).toBe('2027-01-01');
  expect(utcDay(new Date('2027-01-01T01:30:00+03:00'))).toBe('2026-12-31');
  expect([shiftDay('2026-12-31', 1), shiftDay('2028-03-01', -1)]).toEqual(['2027-01-01', '2028-02-29']);
});

test('a search ignores accents and case once its query is normalised', () => {
  expect(correspondRecherche('La Société', normaliserRecherche('SOCIÉTÉ'))).toBe(true);
  expect(correspondRecherche('La Société', 'Société')).toBe(false);
  expect(correspondRecherche(undefined, '')).toBe(true);
});

test('a name cannot write markup into a printed page', () => {
  expect(escapeHtml(`<b title="x">L'eau &amp; co</b>`)).toBe(
    '&lt;b title=&quot;x&quot;&gt;L&#39;eau &amp;amp; co&lt;/b&gt;',
  );
  expect([escapeHtml(null), escapeHtml(5)]).toEqual(['', '5']);
});
