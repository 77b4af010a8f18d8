import { langueValide, notifyLanguage } from '../link/language';
import { shareRunning } from '../link/shareRunning';

/** The translations of one language, looked up by French text. French itself never has an index. */
export interface IndexCatalogue {
  exacts: Map<string, string>;
  /** Entries with placeholders, by the first characters of a source that begins with literal text. */
  parDebut: Map<string, MotifTraduction[]>;
  /** The same by the last characters, for a source that begins with a placeholder. */
  parFin: Map<string, MotifTraduction[]>;
  /** Entries that begin and end with a placeholder. */
  parMilieu: MotifTraduction[];
  /** Texts known to be translations already. */
  sorties: Set<string>;
}

/** A catalogue entry with placeholders: "{0} bordereaux" → "{0} settlement slips". */
export interface MotifTraduction {
  source: string;
  cible: string;
  /** Characters of literal text in the source: the heaviest entry is tried first. */
  poids: number;
  /** For entries of `parMilieu`: the longest literal piece. */
  milieu: string;
  /** The three fields below are filled by `compilerMotif`, when the entry is first tried. */
  expr?: Matcher;
  /** The placeholder numbers in the order of the source. */
  ordre: number[];
  /** Per position: the placeholder is glued to the end of a word, so it may hold a French ending ("s", "ent"). */
  suffixe: boolean[];
}

/** The values that a text holds at the placeholders of an entry, or nothing when it does not match. */
export type Matcher = (text: string) => string[] | undefined;

export const PLACEHOLDER = /\{(\d+)\}/g;

const KEY_LENGTH = 6;

const CATALOGUES: Record<string, () => Promise<{ default: unknown }>> = {
  en: () => import('./catalogues/en.json'),
  de: () => import('./catalogues/de.json'),
  zh: () => import('./catalogues/zh.json'),
  hi: () => import('./catalogues/hi.json'),
  ar: () => import('./catalogues/ar.json'),
};

const indexByLanguage = new Map<string, IndexCatalogue>();
const load = shareRunning<boolean>();

/** What the cascade found so far, in all languages. It stands here because each new catalogue makes it void. */
export const translationCache = new Map<string, string>();

export function indexOf(language: string): IndexCatalogue | undefined {
  return indexByLanguage.get(language);
}

/** Whether the language can be shown. Fetches its catalogue on first use, and again after a failure. */
export function chargerCatalogue(language: string): Promise<boolean> {
  if (language === 'fr' || indexByLanguage.has(language)) return Promise.resolve(true);
  return load(language, () => readCatalogue(language));
}

async function readCatalogue(language: string): Promise<boolean> {
  const importer = CATALOGUES[language];
  if (!importer) return false;
  try {
    indexerCatalogue(language, (await importer()).default);
    return true;
  } catch {
    return false;
  }
}

export function indexerCatalogue(language: string, catalogue: unknown): void {
  if (language === 'fr' || !langueValide(language)) return;
  const index: IndexCatalogue = {
    exacts: new Map(),
    parDebut: new Map(),
    parFin: new Map(),
    parMilieu: [],
    sorties: new Set(),
  };
  const entries = typeof catalogue === 'object' && catalogue ? Object.entries(catalogue) : [];
  for (const [source, target] of entries) {
    if (!source || !target || typeof target !== 'string') continue;
    if (target !== source) index.sorties.add(target);
    const pieces = source.includes('{') ? splitSource(source).pieces : [source];
    if (pieces.length === 1) index.exacts.set(source, target);
    else filePattern(index, source, target, pieces);
  }
  for (const patterns of [...index.parDebut.values(), ...index.parFin.values(), index.parMilieu]) {
    patterns.sort((a, b) => b.poids - a.poids);
  }
  indexByLanguage.set(language, index);
  translationCache.clear();
  notifyLanguage();
}

function filePattern(index: IndexCatalogue, source: string, cible: string, pieces: string[]): void {
  const pattern: MotifTraduction = { source, cible, poids: pieces.join('').length, milieu: '', ordre: [], suffixe: [] };
  const start = pieces[0]!;
  const end = pieces[pieces.length - 1]!;
  if (start) put(index.parDebut, start.slice(0, KEY_LENGTH), pattern);
  else if (end) put(index.parFin, end.slice(-KEY_LENGTH), pattern);
  else {
    pattern.milieu = pieces.reduce((long, piece) => (piece.length > long.length ? piece : long));
    // " · " or "/" between two values would match nearly every text.
    if (/\p{L}{2}/u.test(pattern.milieu)) index.parMilieu.push(pattern);
  }
}

function put(buckets: Map<string, MotifTraduction[]>, key: string, pattern: MotifTraduction): void {
  const bucket = buckets.get(key);
  if (bucket) bucket.push(pattern);
  else buckets.set(key, [pattern]);
}

/** The entries that may match the text by its beginning, those filed under the longest beginning first. */
export function patternsByStart(index: IndexCatalogue, text: string): MotifTraduction[] {
  return gather(index.parDebut, text, (length) => text.slice(0, length));
}

/** The same by the end of the text. */
export function patternsByEnd(index: IndexCatalogue, text: string): MotifTraduction[] {
  return gather(index.parFin, text, (length) => text.slice(-length));
}

function gather(buckets: Map<string, MotifTraduction[]>, text: string, key: (length: number) => string) {
  const patterns: MotifTraduction[] = [];
  for (let length = Math.min(KEY_LENGTH, text.length); length > 0; length--) {
    const bucket = buckets.get(key(length));
    if (bucket) patterns.push(...bucket);
  }
  return patterns;
}

export function compilerMotif(pattern: MotifTraduction): Matcher {
  if (!pattern.expr) {
    const { pieces, numbers } = splitSource(pattern.source);
    pattern.ordre = numbers;
    pattern.suffixe = numbers.map((_, k) => /\p{L}$/u.test(pieces[k]!) && !/^\p{L}/u.test(pieces[k + 1]!));
    pattern.expr = matcherOf(pieces);
  }
  return pattern.expr;
}

/** "{0} et {1}" → pieces "", " et ", "" and numbers 0, 1. */
export function splitSource(source: string): { pieces: string[]; numbers: number[] } {
  const parts = source.split(PLACEHOLDER);
  return {
    pieces: parts.filter((_, i) => i % 2 === 0),
    numbers: parts.filter((_, i) => i % 2 === 1).map(Number),
  };
}

/**
 * Each value as short as possible, the whole text used up. Placing every piece as far left as it goes, and the last one
 * at the end, finds the same values as a regular expression would, without its slow cases.
 */
function matcherOf(pieces: string[]): Matcher {
  const start = pieces[0]!;
  const end = pieces[pieces.length - 1]!;
  const middles = pieces.slice(1, -1);
  return (text) => {
    const limit = text.length - end.length;
    if (!text.startsWith(start) || !text.endsWith(end)) return undefined;
    const values: string[] = [];
    let position = start.length;
    for (const piece of middles) {
      const place = text.indexOf(piece, position);
      if (place < 0) return undefined;
      values.push(text.slice(position, place));
      position = place + piece.length;
    }
    if (position > limit) return undefined;
    values.push(text.slice(position, limit));
    return values;
  };
}
