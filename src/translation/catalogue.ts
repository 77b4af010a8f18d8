import { langueValide, notifierLangue } from '../link/langue';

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
  expr?: Appariement;
  /** The placeholder numbers in the order of the source. */
  ordre: number[];
  /** Per position: the placeholder is glued to the end of a word, so it may hold a French ending ("s", "ent"). */
  suffixe: boolean[];
}

/** The values that a text holds at the placeholders of an entry, or nothing when it does not match. */
export type Appariement = (texte: string) => string[] | undefined;

export const EMPLACEMENT = /\{(\d+)\}/g;

const LONGUEUR_CLE = 6;

const CATALOGUES: Record<string, () => Promise<{ default: unknown }>> = {
  en: () => import('./catalogues/en.json'),
  de: () => import('./catalogues/de.json'),
  zh: () => import('./catalogues/zh.json'),
  hi: () => import('./catalogues/hi.json'),
  ar: () => import('./catalogues/ar.json'),
};

const indexParLangue = new Map<string, IndexCatalogue>();
const chargements = new Map<string, Promise<boolean>>();

/** What the cascade found so far, in all languages. It stands here because each new catalogue makes it void. */
export const cacheTraductions = new Map<string, string>();

export function indexDe(langue: string): IndexCatalogue | undefined {
  return indexParLangue.get(langue);
}

/** Whether the language can be shown. Fetches its catalogue on first use, and again after a failure. */
export function chargerCatalogue(langue: string): Promise<boolean> {
  if (langue === 'fr' || indexParLangue.has(langue)) return Promise.resolve(true);
  let chargement = chargements.get(langue);
  if (!chargement) {
    chargement = lireCatalogue(langue).finally(() => chargements.delete(langue));
    chargements.set(langue, chargement);
  }
  return chargement;
}

async function lireCatalogue(langue: string): Promise<boolean> {
  const importer = CATALOGUES[langue];
  if (!importer) return false;
  try {
    indexerCatalogue(langue, (await importer()).default);
    return true;
  } catch {
    return false;
  }
}

export function indexerCatalogue(langue: string, catalogue: unknown): void {
  if (langue === 'fr' || !langueValide(langue)) return;
  const index: IndexCatalogue = {
    exacts: new Map(),
    parDebut: new Map(),
    parFin: new Map(),
    parMilieu: [],
    sorties: new Set(),
  };
  const entrees = typeof catalogue === 'object' && catalogue ? Object.entries(catalogue) : [];
  for (const [source, cible] of entrees) {
    if (!source || !cible || typeof cible !== 'string') continue;
    if (cible !== source) index.sorties.add(cible);
    const morceaux = source.includes('{') ? couperSource(source).morceaux : [source];
    if (morceaux.length === 1) index.exacts.set(source, cible);
    else classerMotif(index, source, cible, morceaux);
  }
  for (const motifs of [...index.parDebut.values(), ...index.parFin.values(), index.parMilieu]) {
    motifs.sort((a, b) => b.poids - a.poids);
  }
  indexParLangue.set(langue, index);
  cacheTraductions.clear();
  notifierLangue();
}

function classerMotif(index: IndexCatalogue, source: string, cible: string, morceaux: string[]): void {
  const motif: MotifTraduction = { source, cible, poids: morceaux.join('').length, milieu: '', ordre: [], suffixe: [] };
  const debut = morceaux[0]!;
  const fin = morceaux[morceaux.length - 1]!;
  if (debut) ranger(index.parDebut, debut.slice(0, LONGUEUR_CLE), motif);
  else if (fin) ranger(index.parFin, fin.slice(-LONGUEUR_CLE), motif);
  else {
    motif.milieu = morceaux.reduce((long, morceau) => (morceau.length > long.length ? morceau : long));
    // " · " or "/" between two values would match nearly every text.
    if (/\p{L}{2}/u.test(motif.milieu)) index.parMilieu.push(motif);
  }
}

function ranger(casiers: Map<string, MotifTraduction[]>, cle: string, motif: MotifTraduction): void {
  const casier = casiers.get(cle);
  if (casier) casier.push(motif);
  else casiers.set(cle, [motif]);
}

/** The entries that may match the text by its beginning, those filed under the longest beginning first. */
export function motifsParDebut(index: IndexCatalogue, texte: string): MotifTraduction[] {
  return reunir(index.parDebut, texte, (longueur) => texte.slice(0, longueur));
}

/** The same by the end of the text. */
export function motifsParFin(index: IndexCatalogue, texte: string): MotifTraduction[] {
  return reunir(index.parFin, texte, (longueur) => texte.slice(-longueur));
}

function reunir(casiers: Map<string, MotifTraduction[]>, texte: string, cle: (longueur: number) => string) {
  const motifs: MotifTraduction[] = [];
  for (let longueur = Math.min(LONGUEUR_CLE, texte.length); longueur > 0; longueur--) {
    const casier = casiers.get(cle(longueur));
    if (casier) motifs.push(...casier);
  }
  return motifs;
}

export function compilerMotif(motif: MotifTraduction): Appariement {
  if (!motif.expr) {
    const { morceaux, numeros } = couperSource(motif.source);
    motif.ordre = numeros;
    motif.suffixe = numeros.map((_, k) => /\p{L}$/u.test(morceaux[k]!) && !/^\p{L}/u.test(morceaux[k + 1]!));
    motif.expr = apparier(morceaux);
  }
  return motif.expr;
}

/** "{0} et {1}" → pieces "", " et ", "" and numbers 0, 1. */
export function couperSource(source: string): { morceaux: string[]; numeros: number[] } {
  const parties = source.split(EMPLACEMENT);
  return {
    morceaux: parties.filter((_, i) => i % 2 === 0),
    numeros: parties.filter((_, i) => i % 2 === 1).map(Number),
  };
}

/**
 * Each value as short as possible, the whole text used up. Placing every piece as far left as it goes, and the last one
 * at the end, finds the same values as a regular expression would, without its slow cases.
 */
function apparier(morceaux: string[]): Appariement {
  const debut = morceaux[0]!;
  const fin = morceaux[morceaux.length - 1]!;
  const milieux = morceaux.slice(1, -1);
  return (texte) => {
    const limite = texte.length - fin.length;
    if (!texte.startsWith(debut) || !texte.endsWith(fin)) return undefined;
    const valeurs: string[] = [];
    let position = debut.length;
    for (const morceau of milieux) {
      const place = texte.indexOf(morceau, position);
      if (place < 0) return undefined;
      valeurs.push(texte.slice(position, place));
      position = place + morceau.length;
    }
    if (position > limite) return undefined;
    valeurs.push(texte.slice(position, limite));
    return valeurs;
  };
}
