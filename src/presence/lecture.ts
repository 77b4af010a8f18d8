import { formatHeure } from '../kit/formats';
import { lireObjet } from '../link/pontLan';

/** Where a write was asked for. */
export interface Poste {
  /** The server computer itself. */
  serveur: boolean;
  nom: string;
}

/** A write at the server computer that waits for a code. The code itself is not in it. */
export interface PresenceCode {
  id: string;
  source: string;
  /** The write to confirm, in words. */
  objet: string;
  jeton: string;
  poste: Poste;
  emisAt: string;
  expiresAt: string;
  essaisRestants: number;
  montant?: number;
  /** The computer first waits for the user's password. */
  motDePasseAttendu?: true;
  /** The computer first waits for the totals to be typed again. */
  ressaisieAttendue?: true;
}

/** A while during which writes need no code. */
export interface PresenceSerie {
  id: string;
  jeton: string;
  poste: Poste;
  ouverteA: string;
  jusqua: string;
  max: string;
  jusquaHeure: string;
  maxHeure: string;
  n: number;
}

export interface LecturePresence {
  version: number;
  codes: PresenceCode[];
  series: PresenceSerie[];
}

/**
 * The server computer's answer, its times moved to the phone's clock: `instant` is the phone's time at which it came.
 * Null when it is no such answer; entries that cannot be used are left out.
 */
export function parsePresenceState(reponse: unknown, instant: number): LecturePresence | null {
  const lu = lireObjet(reponse);
  if (lu?.ok !== true) return null;
  const decalage = instant - Date.parse(texte(lu.maintenant));
  const entrees = (valeur: unknown) => (Array.isArray(valeur) ? valeur.map(lireObjet) : []);
  return {
    version: Number.isFinite(lu.version) ? (lu.version as number) : 0,
    codes: entrees(lu.codes).flatMap((entree) => lireCode(entree, decalage) ?? []),
    series: entrees(lu.series).flatMap((entree) => lireSerie(entree, decalage) ?? []),
  };
}

type Entree = Record<string, unknown> | null;

function lireCode(entree: Entree, decalage: number): PresenceCode | undefined {
  const { id, expiresAt, essaisRestants, montant } = entree ?? {};
  if (!entree || !estId(id) || typeof expiresAt !== 'string' || typeof essaisRestants !== 'number') return undefined;
  return {
    id,
    source: texte(entree.source),
    objet: texte(entree.objet),
    jeton: texte(entree.jeton),
    poste: lirePoste(entree.poste),
    emisAt: decalerHeure(texte(entree.emisAt), decalage),
    expiresAt: decalerHeure(expiresAt, decalage),
    essaisRestants: Math.max(0, Math.trunc(essaisRestants)),
    ...(typeof montant === 'number' && montant > 0 && { montant }),
    ...(entree.motDePasseAttendu === true && { motDePasseAttendu: true }),
    ...(entree.ressaisieAttendue === true && { ressaisieAttendue: true }),
  };
}

function lireSerie(entree: Entree, decalage: number): PresenceSerie | undefined {
  if (!entree || !estId(entree.id)) return undefined;
  const jusqua = decalerHeure(texte(entree.jusqua), decalage);
  const max = decalerHeure(texte(entree.max), decalage);
  return {
    id: entree.id,
    jeton: texte(entree.jeton),
    poste: lirePoste(entree.poste),
    ouverteA: decalerHeure(texte(entree.ouverteA), decalage),
    jusqua,
    max,
    jusquaHeure: formatHeure(jusqua) || texte(entree.jusquaHeure),
    maxHeure: formatHeure(max) || texte(entree.maxHeure),
    n: typeof entree.n === 'number' ? entree.n : 0,
  };
}

function lirePoste(valeur: unknown): Poste {
  const poste = lireObjet(valeur);
  return { serveur: poste?.serveur === true, nom: texte(poste?.nom) };
}

const estId = (valeur: unknown): valeur is string => typeof valeur === 'string' && valeur !== '';
const texte = (valeur: unknown): string => (typeof valeur === 'string' ? valeur : '');

/** A time that cannot be moved stays as it is. */
function decalerHeure(iso: string, decalage: number): string {
  const decalee = new Date(Date.parse(iso) + decalage);
  return Number.isNaN(decalee.getTime()) ? iso : decalee.toISOString();
}

export const codesNonExpires = (codes: PresenceCode[], instant: number): PresenceCode[] =>
  codes.filter(({ expiresAt }) => Date.parse(expiresAt) > instant);

/** The end of an id, kept from left to right inside a text of the other direction. */
export const masquerIdentifiant = (fin: string): string => `\u2066····${fin}\u2069`;
