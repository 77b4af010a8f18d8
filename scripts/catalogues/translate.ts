/**
 * `npm run translate` writes the texts that the catalogues lack into translations.json. Fill in the translations and run
 * it again: it takes them into the catalogues, and leaves in the file what is still missing.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { breachesOf, lacks, shownTexts } from './check';

type Texts = Record<string, string>;

const TABLE = 'translations.json';
const read = (file: string) => JSON.parse(readFileSync(file, 'utf8'));
const write = (file: string, content: object) => writeFileSync(file, `${JSON.stringify(content, null, 2)}\n`);

const filledIn: Record<string, Texts> = existsSync(TABLE) ? read(TABLE) : {};
const missing: Record<string, Texts> = {};
const shown = shownTexts();
for (const language of ['en', 'de', 'ar', 'zh', 'hi']) {
  const file = `src/translation/catalogues/${language}.json`;
  const taken = Object.entries(filledIn).flatMap(([text, { [language]: translation }]) =>
    translation ? [[text, translation]] : [],
  );
  const catalogue: Texts = { ...read(file), ...Object.fromEntries(taken) };
  // The same order in all languages: of two patterns that fit equally well, the first one is used.
  write(file, Object.fromEntries(Object.entries(catalogue).sort(([a], [b]) => (a < b ? -1 : 1))));
  for (const text of shown) if (lacks(catalogue, text)) missing[text] = { ...missing[text], [language]: '' };
  for (const { rule, key, value } of breachesOf(language, catalogue)) {
    console.log(`${language}, ${rule}: ${JSON.stringify(key)} → ${JSON.stringify(value)}`);
  }
}
const count = Object.keys(missing).length;
if (count > 0) write(TABLE, missing);
else rmSync(TABLE, { force: true });
console.log(count > 0 ? `${count} texts to translate in ${TABLE}` : 'Every text is translated.');
