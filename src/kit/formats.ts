import { nombre } from './centimes';

/** How every page writes amounts, numbers and dates. The outputs hold no words, so no language changes them. */

type Nombre = number | null | undefined;
type TexteDate = string | null | undefined;

const ESPACE_FINE = '\u202f';

/** Whole Ariary: 1 235 Ar. */
export const formatAriary = (montant: Nombre): string => `${formatNombre(montant)} Ar`;

/** To the cent, ",00" left out: 1 234,50 Ar. */
export function formatAriaryCentimes(montant: Nombre): string {
  const valeur = nombre(montant);
  const [entiers = '', centimes] = Math.abs(valeur).toFixed(2).split('.');
  const decimales = centimes === '00' ? '' : `,${centimes}`;
  const signe = valeur < 0 && (decimales || entiers !== '0') ? '-' : '';
  return `${signe}${grouperMilliers(entiers, ESPACE_FINE)}${decimales} Ar`;
}

/** For narrow columns: 9 999 Ar, 15 K, 1.3 M. */
export function formatAriaryCompact(montant: Nombre): string {
  const arrondi = Math.round(nombre(montant));
  const signe = arrondi < 0 ? '-' : '';
  const taille = Math.abs(arrondi);
  if (taille >= 1_000_000) return `${signe}${(taille / 1_000_000).toFixed(1)} M`;
  if (taille >= 10_000) return `${signe}${Math.round(taille / 1_000)} K`;
  return formatAriary(arrondi);
}

/** A whole number without unit. */
export function formatNombre(valeur: Nombre): string {
  // Zero has no sign, even when it was rounded from below.
  return grouperMilliers(String(Math.round(nombre(valeur)) || 0), ESPACE_FINE);
}

/** Rounds so that 1.005 gives 1.01. For the plain rounding of sums, see `centimes`. */
export function roundTo(valeur: Nombre, decimales = 2): number {
  const echelle = 10 ** decimales;
  return Math.round((nombre(valeur) + Number.EPSILON) * echelle) / echelle || 0;
}

/** Keeps a reference such as BRD-12 on one line of a ticket. */
export const noBreakHyphens = (valeur: unknown): string => String(valeur ?? '').replace(/-(?!\u2060)/g, '-\u2060');

/** Puts `espace` between groups of three digits; a sign in front stays. The platform's own grouping varies with its age. */
export const grouperMilliers = (chiffres: string, espace: string): string =>
  chiffres.replace(/\B(?=(\d{3})+$)/g, espace);

export interface PartiesDate {
  year: number;
  month: number;
  day: number;
  /** The time is null when the text holds a day only. */
  hours: number | null;
  minutes: number | null;
  seconds: number | null;
}

/** A bare day is that very day; a time is given in the phone's time zone. */
export function parseDateParts(texte: TexteDate): PartiesDate | null {
  if (!texte) return null;
  const jour = /^(\d{4})-(\d{2})-(\d{2})$/.exec(String(texte).trim());
  if (jour) {
    const [year, month, day] = jour.slice(1).map(Number) as [number, number, number];
    const possible = month >= 1 && month <= 12 && day >= 1 && day <= 31;
    return possible ? { year, month, day, hours: null, minutes: null, seconds: null } : null;
  }
  const date = new Date(texte);
  if (Number.isNaN(date.getTime())) return null;
  return {
    year: date.getFullYear(),
    month: date.getMonth() + 1,
    day: date.getDate(),
    hours: date.getHours(),
    minutes: date.getMinutes(),
    seconds: date.getSeconds(),
  };
}

/** 04/01/2027; "—" without a date, an unreadable text as it stands. */
export const formatDate = (texte: TexteDate): string => ecrireDate(texte, (p) => `${jourMois(p)}/${p.year}`);

/** 04/01/27 */
export const formatDateCourte = (texte: TexteDate): string => ecrireDate(texte, dateCourte);

/** 14:05; nothing for a day without time. */
export function formatHeure(texte: TexteDate): string {
  const parties = parseDateParts(texte);
  return parties ? heure(parties) : '';
}

/** 04/01/27 14:05, or the day alone when it has no time. */
export const formatDateHeure = (texte: TexteDate): string =>
  ecrireDate(texte, (p) => `${dateCourte(p)} ${heure(p)}`.trimEnd());

function ecrireDate(texte: TexteDate, ecrire: (parties: PartiesDate) => string): string {
  if (!texte) return '—';
  const parties = parseDateParts(texte);
  return parties ? ecrire(parties) : texte;
}

const deuxChiffres = (nombre: number) => String(nombre).padStart(2, '0');
const jourMois = ({ day, month }: PartiesDate) => `${deuxChiffres(day)}/${deuxChiffres(month)}`;
const dateCourte = (parties: PartiesDate) => `${jourMois(parties)}/${String(parties.year).slice(2)}`;
const heure = ({ hours, minutes }: PartiesDate) =>
  hours === null || minutes === null ? '' : `${deuxChiffres(hours)}:${deuxChiffres(minutes)}`;
