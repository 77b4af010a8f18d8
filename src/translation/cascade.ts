import {
  cacheTraductions,
  compilerMotif,
  couperSource,
  EMPLACEMENT,
  type IndexCatalogue,
  indexDe,
  type MotifTraduction,
  motifsParDebut,
  motifsParFin,
} from './catalogue';

/**
 * The translation of one French text. A catalogue cannot hold every text that a page shows: dates vary, values stand
 * inside sentences, lines and segments are joined. So a text that it does not hold whole is taken apart, by a fixed
 * series of steps, until the pieces are known.
 */

const PROFONDEUR_MAX = 4;
const CACHE_MAX = 4000;
const SORTIES_MAX = 16_000;

/** Between the segments of a line. Split by it, a text has its segments at the even places. */
const SEPARATEUR = /( [·—–] )/;
/** The same, but a dash after a colon stands for an empty value and belongs to its label. */
const SEPARATEUR_SAUF_VALEUR_VIDE = /( · |(?<!:) [—–] )/;
const VALEUR_VIDE = /: [—–](?: |$)/;

/** The translation of a text shown to the user, or the text itself where there is none. */
export function traduireAvecCache(texte: string, langue: string): string {
  const index = indexDe(langue);
  if (!texte || !index || !contientLettre(texte)) return texte;
  const cle = `${langue}\u0000${texte}`;
  const connu = cacheTraductions.get(cle);
  if (connu !== undefined) return connu;
  if (index.sorties.has(texte) && !index.exacts.has(texte)) return texte;

  const resultat = traduireRecursif(texte, langue, 0) ?? texte;
  if (cacheTraductions.size >= CACHE_MAX) {
    const [plusAncien] = cacheTraductions.keys();
    cacheTraductions.delete(plusAncien!);
  }
  cacheTraductions.set(cle, resultat);
  if (resultat !== texte) {
    if (index.sorties.size >= SORTIES_MAX) index.sorties.clear();
    index.sorties.add(resultat);
  }
  return resultat;
}

export function traduireRecursif(texte: string, langue: string, profondeur: number): string | undefined {
  const index = indexDe(langue);
  if (!index || profondeur > PROFONDEUR_MAX) return undefined;
  const surLignes = texte.includes('\n');
  const entier =
    index.exacts.get(texte) ??
    traduireDateFr(texte, langue) ??
    traduireMotif(index, texte, langue, profondeur, surLignes);
  if (entier !== undefined) return entier;

  if (surLignes) {
    const lignes = traduireParties(texte.split('\n'), langue, profondeur);
    return lignes?.join('\n') ?? traduireMotif(index, texte, langue, profondeur, false);
  }
  const coeur = traduireCoeur([isolerBlancs, isolerSymboles, isolerDeuxPoints], texte, langue, profondeur);
  if (coeur !== undefined) return coeur;
  if (SEPARATEUR.test(texte)) return traduireSegments(texte, langue, profondeur);
  return traduireCoeur([isolerNombre], texte, langue, profondeur);
}

/** Each part translated by itself; nothing when no part is known. */
function traduireParties(parties: string[], langue: string, profondeur: number): string[] | undefined {
  let traduite = false;
  const resultat = parties.map((partie) => {
    const traduction = estJamaisTraduit(partie.trim()) ? undefined : traduireRecursif(partie, langue, profondeur);
    traduite ||= traduction !== undefined;
    return traduction ?? partie;
  });
  return traduite ? resultat : undefined;
}

function traduireSegments(texte: string, langue: string, profondeur: number): string | undefined {
  if (VALEUR_VIDE.test(texte)) {
    const segments = texte.split(SEPARATEUR_SAUF_VALEUR_VIDE);
    const traduits = segments.length > 1 ? traduireParties(segments, langue, profondeur + 1) : undefined;
    if (traduits) return traduits.join('');
  }
  return traduireParties(texte.split(SEPARATEUR), langue, profondeur + 1)?.join('');
}

/** Cuts what surrounds a text off: what stands before it, the text that the catalogue may know, what stands after. */
type Isoler = (texte: string) => [avant: string, coeur: string, apres: string] | undefined;

function traduireCoeur(facons: Isoler[], texte: string, langue: string, profondeur: number): string | undefined {
  for (const isoler of facons) {
    const parties = isoler(texte);
    if (!parties) continue;
    const [avant, coeur, apres] = parties;
    const traduction = traduireRecursif(coeur, langue, profondeur + 1);
    if (traduction !== undefined) return avant + traduction + apres;
  }
  return undefined;
}

const isolerBlancs: Isoler = (texte) => {
  const coeur = texte.trim();
  if (!coeur || coeur === texte) return undefined;
  const debut = texte.length - texte.trimStart().length;
  return [texte.slice(0, debut), coeur, texte.slice(debut + coeur.length)];
};

/** "✓ Enregistré", "→ Voir le bordereau". */
const isolerSymboles: Isoler = (texte) => {
  const symboles = /^[^\p{L}\p{N}«"“([{]+(?=[\p{L}«"“(])/u.exec(texte)?.[0];
  return symboles?.trim() ? [symboles, texte.slice(symboles.length), ''] : undefined;
};

/** "Solde :". The space before a colon is French only, so it is dropped. */
const isolerDeuxPoints: Isoler = (texte) => {
  const jusquAuSigne = texte.trimEnd();
  if (!/[:：]$/.test(jusquAuSigne)) return undefined;
  const coeur = jusquAuSigne.slice(0, -1).trimEnd();
  return contientLettre(coeur) ? ['', coeur, texte.slice(jusquAuSigne.length - 1)] : undefined;
};

/** "Ligne 3", "Étape 2/5". */
const isolerNombre: Isoler = (texte) => {
  const nombre = texte.split(/\s/).pop() ?? '';
  const coeur = texte.slice(0, texte.length - nombre.length).trimEnd();
  if (!/^\d+(?:\/\d+)?$/.test(nombre) || !/\p{L}[.)»]?$/u.test(coeur)) return undefined;
  return coeur.length + nombre.length < texte.length ? ['', coeur, texte.slice(coeur.length)] : undefined;
};

/** Tries the entries with placeholders; the values of the first one that matches are translated in turn. */
export function traduireMotif(
  index: IndexCatalogue,
  texte: string,
  langue: string,
  profondeur: number,
  avecLignesSeulement: boolean,
): string | undefined {
  let finConnue: boolean | undefined;
  const essayer = (motifs: MotifTraduction[]) => {
    for (const motif of motifs) {
      if (avecLignesSeulement && !motif.source.includes('\n')) continue;
      const valeurs = compilerMotif(motif)(texte);
      if (!valeurs) continue;
      if (avaleDesSegments(motif, valeurs)) {
        finConnue ??= dernierSegmentConnu(index, texte);
        if (finConnue) continue;
      }
      return remplirCible(motif, valeurs, langue, profondeur);
    }
    return undefined;
  };
  return (
    essayer(motifsParDebut(index, texte)) ??
    essayer(motifsParFin(index, texte)) ??
    essayer(
      index.parMilieu.filter(
        ({ milieu, source }) => texte.includes(milieu) && (!texte.includes('\n') || source.includes('\n')),
      ),
    )
  );
}

function remplirCible(motif: MotifTraduction, valeurs: string[], langue: string, profondeur: number): string {
  return motif.cible.replace(EMPLACEMENT, (ecrit: string, numero: string, position: number) => {
    const place = motif.ordre.lastIndexOf(Number(numero));
    const valeur = valeurs[place];
    if (valeur === undefined) return ecrit;
    if (motif.suffixe[place] && /^(?:s|x|e|es|ent)$/.test(valeur)) {
      return plurielAnglais(langue, valeur, motif.cible.slice(0, position));
    }
    return estJamaisTraduit(valeur) ? valeur : (traduireRecursif(valeur, langue, profondeur + 1) ?? valeur);
  });
}

/** "{0} dispo" must not take "Bière · 12 dispo" whole: its first value would reach over a separator. */
function avaleDesSegments({ source }: MotifTraduction, valeurs: string[]): boolean {
  const { morceaux } = couperSource(source);
  if (morceaux[0] || SEPARATEUR.test(source)) return false;
  let tete = '';
  for (const [k, valeur] of valeurs.entries()) {
    tete += valeur;
    const suivant = morceaux[k + 1]!;
    if (suivant.trim()) break;
    tete += suivant;
  }
  return SEPARATEUR.test(tete);
}

/** Whether the last segment of a text is known by itself, so that the text is better translated segment by segment. */
function dernierSegmentConnu(index: IndexCatalogue, texte: string): boolean {
  const dernier = texte.split(SEPARATEUR).pop()!;
  if (index.exacts.has(dernier)) return true;
  if (motifsParDebut(index, dernier).some((motif) => compilerMotif(motif)(dernier))) return true;
  return (
    estListeDeComptes(texte) &&
    motifsParFin(index, dernier).some((motif) => /^\d[\d\s]*$/.test(compilerMotif(motif)(dernier)?.[0] ?? ''))
  );
}

/** "3 bordereaux · 12 factures". */
function estListeDeComptes(texte: string): boolean {
  const segments = texte.split(' · ');
  return (
    segments.length > 1 &&
    !/\s$/.test(texte) &&
    segments.every((segment) => /^\d[\d\s]*\s\p{L}[^·—–:;!?\n]{0,60}$/u.test(segment))
  );
}

const JOURS = ['dimanche', 'lundi', 'mardi', 'mercredi', 'jeudi', 'vendredi', 'samedi'];
const JOURS_ABREGES = ['dim.', 'lun.', 'mar.', 'mer.', 'jeu.', 'ven.', 'sam.'];
const MOIS = 'janvier février mars avril mai juin juillet août septembre octobre novembre décembre'.split(' ');
const MOIS_ABREGES = 'janv. févr. mars avr. mai juin juil. août sept. oct. nov. déc.'.split(' ');
const DATE_FR = new RegExp(
  `^(?:(${auChoix(JOURS, JOURS_ABREGES)}) )?(?:(\\d{1,2}) )?(${auChoix(MOIS, MOIS_ABREGES)}) (\\d{4})$`,
  'i',
);
const LOCALES_DATE: Record<string, string> = {
  en: 'en-GB',
  de: 'de-DE',
  zh: 'zh-CN',
  hi: 'hi-IN',
  ar: 'ar-u-ca-gregory-nu-latn',
};
const formateurs = new Map<string, Intl.DateTimeFormat>();

/** "vendredi 3 juillet 2026" or "juillet 2026" in the form of the language; nothing for a date that does not exist. */
export function traduireDateFr(texte: string, langue: string): string | undefined {
  if (texte.length > 40) return undefined;
  const lu = DATE_FR.exec(texte);
  if (!lu) return undefined;
  const [, jourSemaine = '', jour = '', nomMois = '', annee = ''] = lu.map((partie) => partie?.toLowerCase());
  const moisEntier = MOIS.includes(nomMois);
  if (!jour && (jourSemaine || !moisEntier)) return undefined;

  const mois = (moisEntier ? MOIS : MOIS_ABREGES).indexOf(nomMois);
  const date = new Date(0);
  date.setUTCFullYear(Number(annee), mois, Number(jour || 1));
  if (date.getUTCMonth() !== mois) return undefined;
  const jourAbrege = jourSemaine.endsWith('.');
  if (jourSemaine && (jourAbrege ? JOURS_ABREGES : JOURS)[date.getUTCDay()] !== jourSemaine) return undefined;

  const traduite = formaterDate(date, langue, {
    weekday: jourSemaine ? (jourAbrege ? 'short' : 'long') : undefined,
    day: jour ? (jour.length === 2 ? '2-digit' : 'numeric') : undefined,
    month: jourAbrege || !moisEntier ? 'short' : 'long',
    year: 'numeric',
  });
  return traduite && /^\p{Lu}/u.test(texte) ? traduite.charAt(0).toUpperCase() + traduite.slice(1) : traduite;
}

function formaterDate(date: Date, langue: string, options: Intl.DateTimeFormatOptions): string | undefined {
  const cle = langue + JSON.stringify(options);
  try {
    let formateur = formateurs.get(cle);
    if (!formateur) {
      formateur = new Intl.DateTimeFormat(LOCALES_DATE[langue], { ...options, timeZone: 'UTC' });
      formateurs.set(cle, formateur);
    }
    return formateur.format(date);
  } catch {
    return undefined;
  }
}

function auChoix(...listes: string[][]): string {
  return listes.flat().join('|').replace(/\./g, '\\.');
}

/** A value, line or segment that stays as it is: without letters, an amount, a code. */
export function estJamaisTraduit(texte: string): boolean {
  return !contientLettre(texte) || estMontant(texte) || estCode(texte);
}

export function contientLettre(texte: string): boolean {
  return /\p{L}/u.test(texte);
}

/** "12 500 Ar", "-4,5 %", "3 kg". */
export function estMontant(texte: string): boolean {
  return /^(?=\D*\d)[\s\d.,:%+\-−–/()]+(?:Ar|Ariary|g|kg|L|l|cl|CL|ml|mL)?$/.test(texte);
}

function estCode(texte: string): boolean {
  return (
    /^(?=\D*\d)[\p{L}\d_\-./#:]+$/u.test(texte) || // "BRD-2026/014", "v2.1", "12h30"
    /^[A-Z0-9_\-./#]{2,}$/.test(texte) || // "EMB"
    /^[a-z][A-Za-z0-9]*[_:.-][A-Za-z0-9_:.-]*$/.test(texte) // "tresorerie.caisse_voir"
  );
}

const NOMS_ANGLAIS =
  /(?:^|[^A-Za-z])(?:item|account|order|line|invoice|note|slip|product|transfer|record|document|register|crate|bottle|client|customer|supplier|payment|employee|sheet|file|row|field|choice|benefit)$/i;

/** What stands for a French ending: an English plural after the nouns that take one, else nothing. */
export function plurielAnglais(langue: string, terminaison: string, avant: string): string {
  return langue === 'en' && terminaison === 's' && NOMS_ANGLAIS.test(avant) ? 's' : '';
}
