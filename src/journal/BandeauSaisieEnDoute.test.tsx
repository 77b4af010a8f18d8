import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { BandeauSaisieEnDoute } from './BandeauSaisieEnDoute';
import { libelleEnvoyeLe, texteSaisieDejaEnregistree, texteSaisieDifferente } from './sentences';

const sent = new Date(2027, 2, 3, 14, 30).toISOString();

test('the send time is told in the phone’s time', () => {
  expect(libelleEnvoyeLe(new Date(2027, 2, 3, 9, 5).toISOString(), sent)).toBe('aujourd’hui à 09 h 05');
  expect(libelleEnvoyeLe(sent, new Date(2027, 2, 4))).toBe('le 03/03 à 14 h 30');
  expect(libelleEnvoyeLe('?')).toBe('');
});

test.each([
  ['verification', []],
  ['enregistree', ['Compris']],
  ['absente', ['Reprendre ces valeurs', 'Nouvelle saisie']],
  ['inconnue', ['Vérifier à nouveau', 'Nouvelle saisie']],
] as const)('an earlier cash entry, %s, offers %j', (etat, buttons) => {
  const nothing = () => {};
  const draw = (onReprendre?: () => void) =>
    renderToStaticMarkup(
      <BandeauSaisieEnDoute
        saisie={{ etat, contenu: {}, envoyeLe: sent }}
        libelle="Encaisser 500 Ar"
        onReprendre={onReprendre}
        onReverifier={nothing}
        onNouvelle={nothing}
        onFermer={nothing}
      />,
    );
  const labels = (html: string) => [...html.matchAll(/<button[^>]*>([^<]*)/g)].map(([, label]) => label);
  expect(draw()).toContain('<b>Saisie précédente : Encaisser 500 Ar (le 03/03 à 14 h 30)</b>');
  expect(labels(draw(nothing))).toEqual(buttons);
  expect(labels(draw())).toEqual(buttons.filter((label) => label !== 'Reprendre ces valeurs'));
});

test('sentences leave out what is not known', () => {
  expect(texteSaisieDejaEnregistree('Fond', sent)).toContain('« Fond », envoyée le 03/03 à 14 h 30. L’envoi');
  expect(texteSaisieDejaEnregistree('Fond', '')).toContain('« Fond ». L’envoi');
  expect(texteSaisieDifferente('Fond', sent, 'Prime')).toMatch(
    /^La saisie précédente « Fond » \(envoyée le 03\/03 à 14 h 30\) est déjà .* \(« Prime »\) est une AUTRE/,
  );
  expect(texteSaisieDifferente('', sent, 'Prime')).toMatch(/^La saisie précédente est déjà enregistrée/);
});
