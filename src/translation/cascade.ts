/**
 * The translation of one French text. A catalogue cannot hold every text that a page shows: dates vary, values stand
 * inside sentences, lines and segments are joined. So a text that it does not hold whole is taken apart, by a fixed
 * series of steps, until the pieces are known.
 */
import { LANGUES } from '../link/language';
import {
  compilerMotif,
  type IndexCatalogue,
  indexOf,
  type MotifTraduction,
  PLACEHOLDER,
  patternsByEnd,
  patternsByStart,
  splitSource,
  translationCache,
} from './catalogue';
import { traduireDateFr } from './frenchDates';
import { contientLettre, estJamaisTraduit } from './neverTranslated';

const MAX_DEPTH = 4;
const CACHE_MAX = 4000;
const MAX_OUTPUTS = 16_000;

/** Between the segments of a line. Split by it, a text has its segments at the even places. */
const SEPARATOR = /( [·—–] )/;
/** The same, but a dash after a colon stands for an empty value and belongs to its label. */
const SEPARATOR_UNLESS_EMPTY_VALUE = /( · |(?<!:) [—–] )/;
const EMPTY_VALUE = /: [—–](?: |$)/;

/** The translation of a text shown to the user, or the text itself where there is none. */
export function traduireAvecCache(text: string, language: string): string {
  const index = indexOf(language);
  if (!text || !index || !contientLettre(text)) return text;
  const key = `${language}\u0000${text}`;
  const known = translationCache.get(key);
  if (known !== undefined) return known;
  if (index.sorties.has(text) && !index.exacts.has(text)) return text;

  const translation = traduireRecursif(text, language, 0) ?? labelBeforeName(index, text, language);
  const result = translation === undefined ? text : isolateNumbers(translation, language);
  if (translationCache.size >= CACHE_MAX) {
    const [oldest] = translationCache.keys();
    translationCache.delete(oldest!);
  }
  translationCache.set(key, result);
  if (result !== text) {
    if (index.sorties.size >= MAX_OUTPUTS) index.sorties.clear();
    index.sorties.add(result);
  }
  return result;
}

/** "12 500 Ar", "58 mm", "034 00 000 11", "2027-01", "15/06/26 21:35", "−2,5%". */
const NUMBERS = /[-−+]?\d[\d\s.,]*(?:Ar|mm)\b|(?<![\w/-])(?:\+?\d[\d/:]*(?:[ -]\d[\d/:]*)+|[-−+]\d+(?:[\s.,]\d+)*%?)/g;

/** A sentence in Arabic letters would show the parts of a number from right to left too. */
const isolateNumbers = (text: string, language: string): string =>
  isRightToLeft(language) && /\p{Script=Arabic}/u.test(text) ? text.replace(NUMBERS, isolated) : text;

const isRightToLeft = (language: string): boolean => LANGUES.some(({ code, rtl }) => rtl && code === language);
const isolated = (text: string): string => `\u2066${text}\u2069`;

/**
 * What stayed French among letters of the other direction: its numbers would change places with its words.
 * What joins it to its neighbours, such as " · ", stays between them.
 */
export const isolateUntranslated = (text: string, language: string): string =>
  /\d/.test(text) && contientLettre(text) && isRightToLeft(language)
    ? text.replace(/[^\s·:](.*[^\s·:])?/s, isolated)
    : text;

export function traduireRecursif(text: string, language: string, depth: number): string | undefined {
  const index = indexOf(language);
  if (!index || depth > MAX_DEPTH) return undefined;
  const multiline = text.includes('\n');
  const whole =
    index.exacts.get(text) ??
    traduireDateFr(text, language) ??
    nearlyExact(index, text) ??
    traduireMotif(index, text, language, depth, multiline);
  if (whole !== undefined) return whole;

  if (multiline) {
    const lines = translateParts(text.split('\n'), language, depth);
    return lines?.join('\n') ?? traduireMotif(index, text, language, depth, false);
  }
  const core = translateCore([isolateSpaces, isolateSymbols, isolateColon], text, language, depth);
  if (core !== undefined) return core;
  if (SEPARATOR.test(text)) return translateSegments(text, language, depth);
  return translateCore([isolateNumber], text, language, depth) ?? sentenceWithoutStop(index, text, language, depth);
}

const FINAL_STOP = /[.。।]$/;

/**
 * An entry but for a space before an amount ("Encaisser AUSSI "), or for the final stop, which pages cut when they put a
 * sentence into another one. Here, before "Encaisser {0}" takes it.
 */
function nearlyExact(index: IndexCatalogue, text: string): string | undefined {
  const core = text.trim();
  const known = index.exacts.get(core) ?? index.exacts.get(`${core}.`)?.replace(FINAL_STOP, '');
  return known && text.replace(core, () => known);
}

/** The same for an entry with values: "Stock insuffisant pour {0}. Rien n’a été créé." */
const sentenceWithoutStop = (index: IndexCatalogue, text: string, language: string, depth: number) =>
  /\p{L}$/u.test(text)
    ? traduireMotif(index, `${text}.`, language, depth + 1, false)?.replace(FINAL_STOP, '')
    : undefined;

/** Between texts that a page has joined: sentences, items of a list. How it is written, unless a language has its own way. */
const JOINTS: [french: RegExp, usual: string, own?: Record<string, string>][] = [
  [/(?<=\.) (?=[\p{Lu}«][^·]*$)/u, ' ', { zh: '' }],
  [/ ; /, '; ', { ar: '؛ ', zh: '；' }],
  [/ \+ /, ' + '],
  // A comma before a colon belongs to one sentence: "Produits, casiers illisibles : …".
  [/, (?!.* : )/, ', ', { ar: '، ', zh: '、' }],
];

/** "2 factures, 1 avoir", item by item. Only when each one is known: names and sentences have commas too. */
function translateJoined(text: string, language: string, depth: number): string | undefined {
  if (text.includes('\n')) return undefined;
  for (const [french, usual, own] of JOINTS) {
    const parts = text.split(french);
    const isKnown = (part: string, place: number) => {
      const translation = traduireRecursif(part, language, depth + 1);
      parts[place] = translation ?? part;
      return translation !== undefined;
    };
    if (parts.length > 1 && parts.every(isKnown)) return parts.join(own?.[language] ?? usual);
  }
  return undefined;
}

/** Each part translated by itself; nothing when no part is known. */
function translateParts(parts: string[], language: string, depth: number): string[] | undefined {
  let translated = false;
  const result = parts.map((part) => {
    const translation = translatePart(part, language, depth);
    translated ||= translation !== undefined;
    return translation ?? part;
  });
  return translated ? result : undefined;
}

/** A value, a line or a segment. "NU" looks like a code, but is a word of the catalogue. */
function translatePart(text: string, language: string, depth: number): string | undefined {
  const core = text.trim();
  const stays = estJamaisTraduit(core) && !indexOf(language)?.exacts.has(core);
  return stays ? undefined : traduireRecursif(text, language, depth);
}

function translateSegments(text: string, language: string, depth: number): string | undefined {
  if (EMPTY_VALUE.test(text)) {
    const segments = text.split(SEPARATOR_UNLESS_EMPTY_VALUE);
    const translated = segments.length > 1 ? translateParts(segments, language, depth + 1) : undefined;
    if (translated) return translated.join('');
  }
  return translateParts(text.split(SEPARATOR), language, depth + 1)?.join('');
}

/** Cuts what surrounds a text off: what stands before it, the text that the catalogue may know, what stands after. */
type Isolate = (text: string) => [before: string, core: string, after: string] | undefined;

function translateCore(ways: Isolate[], text: string, language: string, depth: number): string | undefined {
  for (const isolate of ways) {
    const parts = isolate(text);
    if (!parts) continue;
    const [before, core, after] = parts;
    const translation = traduireRecursif(core, language, depth + 1);
    if (translation !== undefined) return before + translation + after;
  }
  return undefined;
}

const isolateSpaces: Isolate = (text) => {
  const core = text.trim();
  if (!core || core === text) return undefined;
  const start = text.length - text.trimStart().length;
  return [text.slice(0, start), core, text.slice(start + core.length)];
};

/** "✓ Enregistré", "→ Voir le bordereau". */
const isolateSymbols: Isolate = (text) => {
  const symbols = /^[^\p{L}\p{N}«"“([{]+(?=[\p{L}«"“(])/u.exec(text)?.[0];
  return symbols?.trim() ? [symbols, text.slice(symbols.length), ''] : undefined;
};

/** "Solde :". The space before a colon is French only, so it is dropped. */
const isolateColon: Isolate = (text) => {
  const upToSign = text.trimEnd();
  if (!/[:：]$/.test(upToSign)) return undefined;
  const core = upToSign.slice(0, -1).trimEnd();
  return contientLettre(core) ? ['', core, text.slice(upToSign.length - 1)] : undefined;
};

/** "Ligne 3", "Étape 2/5", "Emballage 12 500 Ar". */
const isolateNumber: Isolate = (text) => {
  const number = /\s+\d[\d\s.,/]*(?:\sAr)?$/.exec(text)?.[0];
  const core = number && text.slice(0, -number.length);
  return core && /\p{L}[.)»]?$/u.test(core) ? ['', core, number] : undefined;
};

/** Tries the entries with placeholders; the values of the first one that matches are translated in turn. */
export function traduireMotif(
  index: IndexCatalogue,
  text: string,
  language: string,
  depth: number,
  multilineOnly: boolean,
): string | undefined {
  let endKnown: boolean | undefined;
  const tryAll = (patterns: MotifTraduction[]) => {
    for (const pattern of patterns) {
      if (multilineOnly && !pattern.source.includes('\n')) continue;
      const values = compilerMotif(pattern)(text);
      if (!values || isPartOfName(pattern, values, language)) continue;
      if (swallowsSegments(pattern, values)) {
        endKnown ??= isLastSegmentKnown(index, text);
        if (endKnown) continue;
      }
      return fillTarget(pattern, values, language, depth);
    }
    return undefined;
  };
  return (
    tryAll(patternsByStart(index, text)) ??
    // Before "{0} factures", which would take "2 avoirs, 3 factures" whole.
    translateJoined(text, language, depth) ??
    tryAll(patternsByEnd(index, text)) ??
    tryAll(
      index.parMilieu.filter(
        ({ milieu, source }) => text.includes(milieu) && (!text.includes('\n') || source.includes('\n')),
      ),
    )
  );
}

/** "Max Rakoto" is a person: "Max {0}" takes a date, or what begins with a number or a code. */
const isPartOfName = ({ source }: MotifTraduction, [value = '']: string[], language: string): boolean =>
  /^\p{L}+\.? \{0\}$/u.test(source) && !/^\S*\d/.test(value) && !traduireDateFr(value, language);

/** "Supprimer Rakoto": any value, where the text is no sentence and nothing else explains it. */
function labelBeforeName(index: IndexCatalogue, text: string, language: string): string | undefined {
  if (text.endsWith('.')) return undefined;
  for (const pattern of patternsByStart(index, text)) {
    const values = compilerMotif(pattern)(text);
    if (values) return fillTarget(pattern, values, language, 0);
  }
  return undefined;
}

function fillTarget(pattern: MotifTraduction, values: string[], language: string, depth: number): string {
  return pattern.cible.replace(PLACEHOLDER, (written: string, number: string, position: number) => {
    const place = pattern.ordre.lastIndexOf(Number(number));
    const value = values[place];
    if (value === undefined) return written;
    if (pattern.suffixe[place] && /^(?:s|x|e|es|ent)$/.test(value)) {
      return plurielAnglais(language, value, pattern.cible.slice(0, position));
    }
    return translatePart(value, language, depth + 1) ?? value;
  });
}

/** "{0} dispo" must not take "Bière · 12 dispo" whole: its first value would reach over a separator. */
function swallowsSegments({ source }: MotifTraduction, values: string[]): boolean {
  const { pieces } = splitSource(source);
  if (pieces[0] || SEPARATOR.test(source)) return false;
  let head = '';
  for (const [k, value] of values.entries()) {
    head += value;
    const next = pieces[k + 1]!;
    if (next.trim()) break;
    head += next;
  }
  return SEPARATOR.test(head);
}

/** Whether the last segment of a text is known by itself, so that the text is better translated segment by segment. */
function isLastSegmentKnown(index: IndexCatalogue, text: string): boolean {
  const last = text.split(SEPARATOR).pop()!;
  if (index.exacts.has(last)) return true;
  if (patternsByStart(index, last).some((pattern) => compilerMotif(pattern)(last))) return true;
  return (
    isListOfCounts(text) &&
    patternsByEnd(index, last).some((pattern) => /^\d[\d\s]*$/.test(compilerMotif(pattern)(last)?.[0] ?? ''))
  );
}

/** "3 bordereaux · 12 factures". */
function isListOfCounts(text: string): boolean {
  const segments = text.split(' · ');
  return (
    segments.length > 1 &&
    !/\s$/.test(text) &&
    segments.every((segment) => /^\d[\d\s]*\s\p{L}[^·—–:;!?\n]{0,60}$/u.test(segment))
  );
}

const ENGLISH_NOUNS =
  /(?:^|[^A-Za-z])(?:item|account|order|line|invoice|note|slip|product|transfer|record|document|register|crate|bottle|client|customer|supplier|payment|employee|sheet|file|row|field|choice|benefit)$/i;

/** What stands for a French ending: an English plural after the nouns that take one, else nothing. */
export function plurielAnglais(language: string, ending: string, before: string): string {
  return language === 'en' && ending === 's' && ENGLISH_NOUNS.test(before) ? 's' : '';
}
