/** Quantities as they are typed on phones set to any language and keyboard. */
import { platform } from '../link/platform';

const MINUS_SIGNS = /[\u00AD\u02D7\u2010-\u2015\u207B\u208B\u2212\u2796\uFE58\uFE63\uFF0D]/g;
/** White space, marks of direction, and thousands separators. */
const INVISIBLE = /[\s\u061C\u066C\u180E\u200B-\u200F\u2060\u202A-\u202E\u2066-\u2069\uFEFF]/g;
/** Right-to-left typing leaves the sign behind the number. */
const SIGN_BEHIND = /^([.,]?\d[\d.,]*)-$/;

/** For `DecimalInput`: every minus sign becomes "-", and stands in front of its number. */
export function normaliserNombreSaisi(typed: string): string {
  const text = typed.replace(MINUS_SIGNS, '-').replace(/\u066B/g, '.');
  const number = SIGN_BEHIND.exec(text.replace(INVISIBLE, ''))?.[1];
  return number ? `-${number}` : text;
}

/** A quantity below 0 takes back what was entered as broken. */
export const estCorrection = (quantity: unknown): boolean => isNonZeroNumber(quantity) && Number(quantity) < 0;

export const inverserSigne = (quantity: number | ''): number | '' => (Number(quantity) === 0 ? quantity : -quantity);

export const isNonZeroNumber = (value: unknown): boolean =>
  value !== null && value !== undefined && Number.isFinite(Number(value)) && Number(value) !== 0;

/** Names one typed value. Every send of this value carries it, so that the server computer records it once. */
export const nouvelleSaisieId = (): string =>
  `S${platform.now().toString(36)}${Math.random().toString(36).slice(2, 8)}`;

/** A number for the eye, with a real minus sign. */
export const writeSigned = (value: number): string => String(value).replace('-', '−');
