import { expect, test } from 'vitest';
import { escapeHtml } from './escapeHtml';
import { decalerJour, jourLocal, jourUtc } from './jours';
import { correspondRecherche, normaliserRecherche } from './recherche';
import { drapeau, listeOuTexte } from './valeurs';

test('lists and flags are read in each form in which they arrive', () => {
  expect([[1], '[1]', '{"a":1}', '[1', '', null].map((valeur) => listeOuTexte(valeur))).toEqual([
    [1],
    [1],
    [],
    [],
    [],
    [],
  ]);
  expect([true, 1, '1', 'true'].every(drapeau)).toBe(true);
  expect([false, 0, 2, '0', 'false', '', null, undefined, {}].some(drapeau)).toBe(false);
});

test('day keys follow the phone’s calendar or UTC, and move over month and year ends', () => {
  expect(jourLocal(new Date(2027, 0, 1, 0, 5))).toBe('2027-01-01');
  expect(jourLocal(new Date(2027, 0, 1, 23, 55))).toBe('2027-01-01');
  expect(jourUtc(new Date('2027-01-01T01:30:00+03:00'))).toBe('2026-12-31');
  expect([decalerJour('2026-12-31', 1), decalerJour('2028-03-01', -1)]).toEqual(['2027-01-01', '2028-02-29']);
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
