import { beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';

let phone: TestPhone;
let langue: typeof import('./langue');
beforeEach(async () => {
  vi.resetModules();
  phone = createPhone();
  (await import('./plateforme')).installerPlateforme(phone.plateforme);
  langue = await import('./langue');
});

test.each([
  [undefined, [' DE-at', 'en'], 'de'],
  [undefined, ['pt_BR', 'es', 'AR_MA'], 'ar'],
  [undefined, ['pt-BR'], 'fr'],
  ['hi', ['de'], 'hi'],
  ['DE', ['en'], 'en'],
])('chosen %s on a phone in %j: %s', async (chosen, langues, expected) => {
  if (chosen) phone.local.set('zuviMobile_langue', chosen);
  (await import('./plateforme')).installerPlateforme({ ...phone.plateforme, langues });
  expect(langue.langueInitiale()).toBe(expected);
});

test('a new language shows at once, whatever becomes of its catalogue or of one listener', async () => {
  const seen: string[] = [];
  langue.onLanguageChange(() => {
    throw new Error('cannot redraw');
  });
  const stop = langue.onLanguageChange(() => seen.push(langue.currentLanguage()));
  langue.brancherCatalogues(async (code) => code !== 'ar');

  const loaded = langue.setLanguage('ar');
  expect(seen).toEqual(['ar']);
  expect(phone.root).toEqual({ lang: 'ar', dir: 'rtl' });
  expect(await loaded).toBe(false);
  expect(await langue.setLanguage('ar')).toBe(false);
  expect(seen).toEqual(['ar']);

  expect(await langue.setLanguage('fr')).toBe(true);
  expect(phone.root).toEqual({ lang: 'fr', dir: 'ltr' });
  expect(phone.local.get('zuviMobile_langue')).toBe('fr');
  stop();
  await langue.setLanguage('en');
  expect(seen).toEqual(['ar', 'fr']);
});

test('a page that was always French keeps its attributes, and an unknown code changes nothing', async () => {
  expect(await langue.setLanguage('pt')).toBe(false);
  expect(phone.local.size).toBe(0);
  expect(await langue.setLanguage('fr')).toBe(true);
  expect(phone.root).toBeUndefined();
  await langue.appliquerLangue('de');
  await langue.appliquerLangue('pt');
  expect(phone.root).toEqual({ lang: 'fr', dir: 'ltr' });
});
