import { expect, test } from 'vitest';
import { correspondRecherche, normaliserRecherche } from '../lists/search';
import { escapeHtml } from '../printing/escapeHtml';
import { isTrue, parseList, withTexts } from './recordValues';

test('lists and flags are read in each form in which they arrive', () => {
  const forms = [[1], '[1]', '[null,1]', '{"a":1}', '[1', '', null];
  expect(forms.map((value) => parseList(value))).toEqual([[1], [1], [1], [], [], [], []]);
  expect([true, 1, '1', 'true'].every(isTrue)).toBe(true);
  expect([false, 0, 2, '0', 'false', '', null, undefined, {}].some(isTrue)).toBe(false);
});

test('a record has texts where pages expect them, and keeps all else', () => {
  const row = { id: 7, name: 12, clientName: {}, dueDate: null, mayValidate: true, amount: 5, lines: [{ unit: 3 }] };
  const read = { ...row, name: '12', clientName: '', lines: [{ unit: '3' }] };
  expect(withTexts([row])).toEqual([read]);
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
