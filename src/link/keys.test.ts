import { expect, test } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { cleDepuisTexte, cleEtape, empreinteTexte, isValidIdempotencyKey, nouvelIdPrefixe, nouvelUuid } from './keys';
import { installPlatform } from './platform';

const UUID = '[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}';

test('a phone without a generator or a random source still makes valid ids', () => {
  const { platform } = createPhone();
  const refuse = () => {
    throw new Error('no random source');
  };
  installPlatform({ ...platform, uuid: undefined });
  expect(nouvelUuid()).toMatch(new RegExp(`^${UUID}$`));
  installPlatform({ ...platform, uuid: undefined, randomBytes: refuse });
  expect(nouvelUuid()).toMatch(new RegExp(`^${UUID}$`));
  expect(nouvelUuid()).not.toBe(nouvelUuid());
});

test('a new id is a prefix, the time and random digits', () => {
  expect(nouvelIdPrefixe('PP')).toMatch(/^PP\d{13}\d{4}$/);
  expect(nouvelIdPrefixe('C', 3)).toMatch(/^C\d{13}\d{3}$/);
});

test('the fingerprint of a text is the one that other versions stored', () => {
  expect(empreinteTexte('')).toBe('45h');
  expect(empreinteTexte('abc')).toBe('375fut');
});

test.each([
  ['abc', `abc-${UUID}`],
  ['a//b', `a-b-${UUID}`],
  [undefined, `-${UUID}`],
  ['--BRD 12 / facture 2027--', 'BRD-12-facture-2027'],
  ['x'.repeat(100), 'x{64}'],
])('the key made from %j is one that the server computer accepts', (text, form) => {
  expect(cleDepuisTexte(text)).toMatch(new RegExp(`^${form}$`));
  expect(isValidIdempotencyKey(cleDepuisTexte(text))).toBe(true);
});

test('the keys of two steps differ even when the base fills a whole key', () => {
  const base = 'x'.repeat(64);
  expect(cleEtape(base, '2f1')).toBe(`${'x'.repeat(60)}-2f1`);
  expect(cleEtape('cle', '/')).toBe('cle-0');
  expect(cleEtape(base, 'abcdefghijklmnop')).toBe(`${'x'.repeat(51)}-abcdefghijkl`);
});
