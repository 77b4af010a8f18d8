// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { appliquerLangue } from '../link/language';
import { indexerCatalogue } from './catalogue';
import {
  attacherTraductionPage,
  reinitialiserTraductionDom,
  traduire,
  traduireDocumentHtml,
  translateRun,
} from './page';

(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true;

const EN = {
  Bonjour: 'Hello',
  Solde: 'Balance',
  'Chercher un client': 'Search for a customer',
  'Rien n’a été enregistré. Réessayez.': 'Nothing was saved. Try again.',
  '{0} bordereau trouvé': '{0} slip found',
  '{0} bordereaux trouvés': '{0} slips found',
};

beforeEach(() => {
  indexerCatalogue('en', EN);
  indexerCatalogue('ar', { Solde: 'الرصيد' });
  document.body.innerHTML = '';
});
afterEach(async () => {
  reinitialiserTraductionDom();
  await appliquerLangue('fr');
});

/** The observer reports after the page's own changes. */
const observe = () => new Promise((done) => setTimeout(done));

describe('one text', () => {
  test.each([
    ['Solde', 'Balance'],
    ['12 500 Ar', '12 500 Ar'],
    ['\n      Rien n’a été enregistré.\n      Réessayez.', ' Nothing was saved. Try again.'],
    ['Chercher\u00a0un client', 'Search for a customer'],
    ['Rakoto\n  et fils', 'Rakoto\n  et fils'],
  ])('%j → %j', (french, english) => expect(traduire(french, 'en')).toBe(english));

  test('pieces side by side are one sentence where the catalogue knows it', () => {
    expect(translateRun(['', '3', ' bordereaux trouvés'], 'en')).toEqual(['', '3 slips found', '']);
    expect(translateRun(['Solde', 'Rakoto'], 'en')).toEqual(['Balance', 'Rakoto']);
    expect(translateRun(['3', ' bordereaux trouvés'], 'fr')).toEqual(['3', ' bordereaux trouvés']);
  });
});

test('a page drawn by React follows its values and languages, and comes back to French exactly', async () => {
  const page = ({ n, name }: { n: number; name?: string }) => (
    <main title="Solde" className="Solde">
      <p>
        {n} {n > 1 ? 'bordereaux' : 'bordereau'} trouvé{n > 1 && 's'}
      </p>
      <p>
        Bonjour <b>{name ?? 'Solde'}</b> Solde
      </p>
      {name && <input placeholder={n > 1 ? 'Chercher un client' : 'Solde'} />}
      <i data-zuvi-brut="">
        Solde <u title="Solde">Solde</u>
      </i>
    </main>
  );
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  const draw = async (page: React.ReactNode) => {
    await act(async () => root.render(page));
    await observe();
    return element.innerHTML;
  };
  const raw = '<i data-zuvi-brut="">Solde <u title="Solde">Solde</u></i></main>';
  const start = '<main title="Balance" class="Solde">';
  attacherTraductionPage();

  const french = await draw(page({ n: 1 }));
  await appliquerLangue('en');
  expect(element.innerHTML).toBe(`${start}<p>1 slip found</p><p>Hello <b>Balance</b> Balance</p>${raw}`);
  expect(await draw(page({ n: 3, name: 'Rakoto' }))).toBe(
    `${start}<p>3 slips found</p><p>Hello <b>Rakoto</b> Balance</p><input placeholder="Search for a customer">${raw}`,
  );
  expect(await draw(page({ n: 1, name: 'Rabe' }))).toBe(
    `${start}<p>1 slip found</p><p>Hello <b>Rabe</b> Balance</p><input placeholder="Balance">${raw}`,
  );
  await draw(page({ n: 1 }));
  await appliquerLangue('fr');
  expect(element.innerHTML).toBe(french);

  expect(await draw(page({ n: 2 }))).toContain('<p>2 bordereaux trouvés</p>');
  await act(async () => root.unmount());
});

test('texts wait in French for a late catalogue', async () => {
  document.body.innerHTML = '<p>Solde</p>';
  attacherTraductionPage();
  await appliquerLangue('en');
  await appliquerLangue('hi');
  expect(document.body.textContent).toBe('Solde');
  indexerCatalogue('hi', { Solde: 'शेष' });
  expect(document.body.textContent).toBe('शेष');
});

test('what is typed in a box of several lines stays, its hint and its name are translated', async () => {
  document.body.innerHTML = '<textarea placeholder="Solde" aria-label="Bonjour">Solde</textarea>';
  attacherTraductionPage();
  await appliquerLangue('en');
  expect(document.body.innerHTML).toBe('<textarea placeholder="Balance" aria-label="Hello">Solde</textarea>');
});

test('code, typed text and options that are their own value stay as they are', async () => {
  const inside = ['pre', 'code', 'textarea', 'style', 'template', 'option'].map((name) => `<${name}>Solde</${name}>`);
  const html = `${inside.join('')}<p contenteditable="">Solde</p><p contenteditable="true"><b>Solde</b></p>`;
  document.body.innerHTML = `${html}<p contenteditable="false">Solde</p><option value="1">Solde</option>`;
  attacherTraductionPage();
  await appliquerLangue('en');
  expect(document.body.innerHTML).toBe(
    `${html}<p contenteditable="false">Balance</p><option value="1">Balance</option>`,
  );
});

describe('print documents', () => {
  const html = (title: string, root = '') =>
    `<html${root}><head><title>${title}</title><style>.Solde{}</style></head><body><script>Solde</script><td>${title}</td></body></html>`;

  test('keep their doctype, styles and scripts, and say their language', () => {
    const document = `\n <!doctype html SYSTEM "about:legacy-compat">\n${html('Solde')}`;
    const translated = traduireDocumentHtml(document, 'ar');
    expect(translated).toContain('<!doctype html SYSTEM "about:legacy-compat">\n<html lang="ar" dir="rtl">');
    expect(translated).toContain('<title>الرصيد</title><style>.Solde{}</style>');
    expect(translated).toContain('<script>Solde</script>');
    expect(traduireDocumentHtml('<p>Solde</p>', 'en')).toBe(
      '<!DOCTYPE html>\n<html lang="en" dir="ltr"><head></head><body><p>Balance</p></body></html>',
    );
  });

  test('stay as they are in French', () => {
    expect(traduireDocumentHtml(html('Solde'))).toBe(html('Solde'));
  });
});
