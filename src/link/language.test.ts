import { beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';

let phone: TestPhone;
let language: typeof import('./language');
beforeEach(async () => {
  vi.resetModules();
  phone = createPhone();
  (await import('./platform')).installPlatform(phone.platform);
  language = await import('./language');
});

test.each([
  [undefined, [' DE-at', 'en'], 'de'],
  [undefined, ['pt_BR', 'es', 'AR_MA'], 'ar'],
  [undefined, ['pt-BR'], 'fr'],
  ['hi', ['de'], 'hi'],
  ['DE', ['en'], 'en'],
])('chosen %s on a phone in %j: %s', async (chosen, languages, expected) => {
  if (chosen) phone.local.set('zuviMobile_langue', chosen);
  (await import('./platform')).installPlatform({ ...phone.platform, languages });
  expect(language.langueInitiale()).toBe(expected);
});

test('a new language shows at once, whatever becomes of its catalogue or of one listener', async () => {
  const seen: string[] = [];
  language.onLanguageChange(() => {
    throw new Error('cannot redraw');
  });
  const stop = language.onLanguageChange(() => seen.push(language.currentLanguage()));
  language.setCatalogueLoader(async (code) => code !== 'ar');

  const loaded = language.setLanguage('ar');
  expect(seen).toEqual(['ar']);
  expect(phone.root).toEqual({ lang: 'ar', dir: 'rtl' });
  expect(await loaded).toBe(false);
  expect(await language.setLanguage('ar')).toBe(false);
  expect(seen).toEqual(['ar']);

  expect(await language.setLanguage('fr')).toBe(true);
  expect(phone.root).toEqual({ lang: 'fr', dir: 'ltr' });
  expect(phone.local.get('zuviMobile_langue')).toBe('fr');
  stop();
  await language.setLanguage('en');
  expect(seen).toEqual(['ar', 'fr']);
});

test('a page that was always French keeps its attributes, and an unknown code changes nothing', async () => {
  expect(await language.setLanguage('pt')).toBe(false);
  expect(phone.local.size).toBe(0);
  expect(await language.setLanguage('fr')).toBe(true);
  expect(phone.root).toBeUndefined();
  await language.appliquerLangue('de');
  await language.appliquerLangue('pt');
  expect(phone.root).toEqual({ lang: 'fr', dir: 'ltr' });
});
