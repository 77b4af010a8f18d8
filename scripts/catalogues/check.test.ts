import { expect, test } from 'vitest';
import { breachesOf, lacks, shownTexts } from './check';

const shown = [...shownTexts()];

test.each(['en', 'de', 'ar', 'zh', 'hi'])('the catalogue %s lacks no text and breaks no rule', async (language) => {
  const { default: catalogue } = await import(`../../src/translation/catalogues/${language}.json`);
  expect(shown.filter((text) => lacks(catalogue, text))).toEqual([]);
  expect(breachesOf(language, catalogue)).toEqual([]);
});

test.each([
  ['en', 'Il reste {0} sur {1}', '{1}: {0} left', 'order of the values'],
  ['en', 'Solde :', 'Balance :', 'space before a sign'],
  ['en', '{0} reçus', 'Receipts', 'each value of the key once'],
  ['en', 'N° de chèque', 'Cheque no.', 'spelling (-ize, check, catalog, cancelled)'],
  ['de', 'Touchez « Non »', 'Tippen Sie auf "Nein"', 'quotation marks „ “'],
  ['de', 'Vérifiez votre code', 'Prüfe deinen Code', 'Sie, never du'],
  ['de', 'Bon · {0} — payé', 'Bon · {0}, bezahlt', 'number of segments'],
  ['ar', 'Reste {0} ; payez', 'بقي {0}; ادفع', 'Arabic comma, semicolon and question mark'],
  ['ar', 'Code A1', '\u200fالرمز A1', 'direction mark'],
  ['zh', 'Client {0}', '客户{0}', 'space between Chinese and Latin'],
  ['zh', 'Client : aucun', '客户: 无', 'full-width signs'],
  ['hi', 'Le client est créé.', 'ग्राहक बनाया गया.', 'danda at the end of a sentence'],
  ['hi', 'le bordereau{0} est archivé', 'निपटान पर्ची {0} संग्रहित है', 'ending not glued to its word'],
  ['hi', 'Choisissez un client', 'ग्राहक चुनिए', 'polite form in -ें, never -िए'],
])('%s: %s → %s breaks a rule', (language, key, value, rule) => {
  expect(breachesOf(language, { [key]: value }).map((breach) => breach.rule)).toContain(rule);
});
