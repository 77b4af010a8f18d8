import { formatHeure } from '../kit/formats';
import { parseObject } from '../link/wifi/pontLan';

/** Where a write was asked for. */
export interface Station {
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
  poste: Station;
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
  poste: Station;
  ouverteA: string;
  jusqua: string;
  max: string;
  jusquaHeure: string;
  maxHeure: string;
  n: number;
}

export interface PresenceReading {
  version: number;
  codes: PresenceCode[];
  series: PresenceSerie[];
}

/**
 * The server computer's answer, its times moved to the phone's clock: `instant` is the phone's time at which it came.
 * Null when it is no such answer; entries that cannot be used are left out.
 */
export function parsePresenceState(answer: unknown, instant: number): PresenceReading | null {
  const parsed = parseObject(answer);
  if (parsed?.ok !== true) return null;
  const offset = instant - Date.parse(text(parsed.maintenant));
  const entries = (value: unknown) => (Array.isArray(value) ? value.map(parseObject) : []);
  return {
    version: Number.isFinite(parsed.version) ? (parsed.version as number) : 0,
    codes: entries(parsed.codes).flatMap((entry) => readCode(entry, offset) ?? []),
    series: entries(parsed.series).flatMap((entry) => readSeries(entry, offset) ?? []),
  };
}

type Entry = Record<string, unknown> | null;

function readCode(entry: Entry, offset: number): PresenceCode | undefined {
  const { id, expiresAt, essaisRestants, montant } = entry ?? {};
  if (!entry || !isId(id) || typeof expiresAt !== 'string' || typeof essaisRestants !== 'number') return undefined;
  return {
    id,
    source: text(entry.source),
    objet: text(entry.objet),
    jeton: text(entry.jeton),
    poste: lirePoste(entry.poste),
    emisAt: decalerHeure(text(entry.emisAt), offset),
    expiresAt: decalerHeure(expiresAt, offset),
    essaisRestants: Math.max(0, Math.trunc(essaisRestants)),
    ...(typeof montant === 'number' && montant > 0 && { montant }),
    ...(entry.motDePasseAttendu === true && { motDePasseAttendu: true }),
    ...(entry.ressaisieAttendue === true && { ressaisieAttendue: true }),
  };
}

function readSeries(entry: Entry, offset: number): PresenceSerie | undefined {
  if (!entry || !isId(entry.id)) return undefined;
  const jusqua = decalerHeure(text(entry.jusqua), offset);
  const max = decalerHeure(text(entry.max), offset);
  return {
    id: entry.id,
    jeton: text(entry.jeton),
    poste: lirePoste(entry.poste),
    ouverteA: decalerHeure(text(entry.ouverteA), offset),
    jusqua,
    max,
    jusquaHeure: formatHeure(jusqua) || text(entry.jusquaHeure),
    maxHeure: formatHeure(max) || text(entry.maxHeure),
    n: typeof entry.n === 'number' ? entry.n : 0,
  };
}

function lirePoste(value: unknown): Station {
  const station = parseObject(value);
  return { serveur: station?.serveur === true, nom: text(station?.nom) };
}

const isId = (value: unknown): value is string => typeof value === 'string' && value !== '';
const text = (value: unknown): string => (typeof value === 'string' ? value : '');

/** A time that cannot be moved stays as it is. */
function decalerHeure(iso: string, offset: number): string {
  const shifted = new Date(Date.parse(iso) + offset);
  return Number.isNaN(shifted.getTime()) ? iso : shifted.toISOString();
}

export const codesNonExpires = (codes: PresenceCode[], instant: number): PresenceCode[] =>
  codes.filter(({ expiresAt }) => Date.parse(expiresAt) > instant);

/** The end of an id, kept from left to right inside a text of the other direction. */
export const masquerIdentifiant = (end: string): string => `\u2066····${end}\u2069`;
