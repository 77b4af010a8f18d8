// @vitest-environment happy-dom
import type { ReactNode } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { describe, expect, test } from 'vitest';
import { indexerCatalogue } from '../../translation/catalogue';
import { traduireArbre } from '../../translation/page';
import {
  classerErreurLecture,
  messageErreurAvecConseil,
  messageErreurLecture,
  nettoyerMessage,
  texteErreurLecture,
} from './erreurLecture';

function textOf(node: ReactNode, language = 'fr'): string | null {
  const element = document.createElement('p');
  element.innerHTML = renderToStaticMarkup(node);
  traduireArbre(element, language);
  return element.textContent;
}

describe('a failed read is worded', () => {
  test('as a missing record only where the page has a word for it', () => {
    const absent = { status: 404, message: 'Not found' };
    expect(classerErreurLecture(absent, { titreIntrouvable: 'Client introuvable' })).toEqual({
      introuvable: true,
      titre: 'Client introuvable',
      message: 'Elle n’existe plus : elle a peut-être été supprimée.',
      reessayer: false,
    });
    expect(classerErreurLecture(absent)).toMatchObject({ titre: 'Connexion impossible', reessayer: true });
    expect(textOf(classerErreurLecture(null, { titreIntrouvable: 'Client introuvable' }).message)).toBe(
      'Réponse du serveur illisible. Vérifiez le réseau, puis appuyez sur « Réessayer ».',
    );
  });

  test('with one stop, whatever its message ends with', () => {
    expect(texteErreurLecture(new Error(' Poste éteint... '))).toBe('Poste éteint');
    expect(texteErreurLecture(new Error('Recherche…'))).toBe('Recherche…');
    expect([nettoyerMessage('Patientez… '), nettoyerMessage(undefined)]).toEqual(['Patientez', '']);
    expect(textOf(messageErreurAvecConseil('Lien coupé.', 'Réessayez.'))).toBe('Lien coupé. Réessayez.');
    expect(textOf(messageErreurLecture('Suppression de l’employé impossible', new Error('Lien coupé…')))).toBe(
      'Suppression de l’employé impossible : Lien coupé. Vérifiez la connexion, puis recommencez.',
    );
    expect(textOf(messageErreurLecture('Lecture', new Error('...'), 'Plus tard.'))).toBe(
      'Lecture : Réponse du serveur illisible. Plus tard.',
    );
  });
});

test('a failed read is told in the language of the user, with its advice and inside another sentence', () => {
  indexerCatalogue('en', {
    'Service coupé : réessayez.': 'Service down: try again.',
    'Vérifiez la connexion.': 'Check the connection.',
    'Mise à jour impossible ({0})': 'Update failed ({0})',
  });
  const message = 'Service coupé : réessayez.';
  expect(textOf(messageErreurAvecConseil(message, 'Vérifiez la connexion.'), 'en')).toBe(
    'Service down: try again. Check the connection.',
  );
  expect(textOf(`Mise à jour impossible (${nettoyerMessage(message)})`, 'en')).toBe(
    'Update failed (Service down: try again)',
  );
});
