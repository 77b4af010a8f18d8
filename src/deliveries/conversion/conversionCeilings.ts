import { type ClientCeilings, countEntries, exceedsCeiling } from '../../customers/ceilings';
import { toNumber } from '../../kit/cents';
import { formatAriary, roundTo } from '../../kit/formats';
import { isTrue } from '../../kit/reads/recordValues';
import type { ConversionAmounts } from './conversionAmounts';

/** The server computer's answer, which may lack anything. */
export interface ConversionCeilings extends ClientCeilings {
  /** What is exceeded, in words: the goods, then the packaging, then the slips. */
  errors?: readonly unknown[];
  /** Judged anew for the present amounts. */
  recalcule?: true;
}

export type CeilingsRead = { ok: true; info: ConversionCeilings } | { ok: false; cause: string };

type UnreadableCeilings = { etat: 'illisible'; cause: 'reponse' | 'lecture' | 'encours' | 'plafond'; detail?: string };

export type CeilingsState =
  | { etat: 'enCours' }
  | UnreadableCeilings
  | { etat: 'lu'; info: ConversionCeilings; depasse: boolean; lignesErreur: string[] };

export function analyserPlafonds(read: CeilingsRead | undefined): CeilingsState {
  if (!read) return { etat: 'illisible', cause: 'reponse' };
  if (!read.ok) return { etat: 'illisible', cause: 'lecture', ...(read.cause && { detail: read.cause }) };
  const { info } = read;
  if (!isObject(info)) return { etat: 'illisible', cause: 'reponse' };
  if (!hasOutstanding(info)) return { etat: 'illisible', cause: 'encours' };
  if (![info.merchandiseCeiling, info.packagingCeiling].every((ceiling) => ceiling == null || isNumber(ceiling))) {
    return { etat: 'illisible', cause: 'plafond' };
  }
  const flags = [info.merchandiseExceeded, info.packagingExceeded, info.bordereauLimitExceeded];
  return { etat: 'lu', info, depasse: flags.some(isTrue), lignesErreur: errorsOf(info).map(String) };
}

/** Judges the goods and the packaging again: the customer was read with other amounts. The slips stay as they are. */
export function recalculerPlafonds(info: ConversionCeilings, { nu, emballage }: ConversionAmounts): ConversionCeilings {
  if (!isObject(info) || !hasOutstanding(info)) return info;
  const { merchandiseExceeded, packagingExceeded, recalcule } = info;
  const judgedBefore = recalcule ? 0 : [merchandiseExceeded, packagingExceeded].filter(isTrue).length;
  return {
    ...info,
    merchandiseExceeded: isOver(info.merchandiseOutstanding, nu, info.merchandiseCeiling),
    packagingExceeded: isOver(info.packagingOutstanding, emballage, info.packagingCeiling),
    errors: errorsOf(info).slice(judgedBefore),
    recalcule: true,
  };
}

/** The customer as the refusal of a send describes him: {`nu`, `emballage`}, each with its `encours` and `plafond`. */
export function fusionnerPlafondsServeur(read: CeilingsRead | undefined, figures: unknown): CeilingsRead | undefined {
  if (!read?.ok || !isObject(figures)) return read;
  const info = { ...read.info };
  const { nu, emballage } = figures as Partial<Record<'nu' | 'emballage', { encours?: unknown; plafond?: unknown }>>;
  if (isNumber(nu?.encours)) {
    info.merchandiseOutstanding = nu.encours;
    if (nu.plafond === null || isNumber(nu.plafond)) info.merchandiseCeiling = nu.plafond;
  }
  if (isNumber(emballage?.encours)) {
    info.packagingOutstanding = emballage.encours;
    if (emballage.plafond === null || isNumber(emballage.plafond)) info.packagingCeiling = emballage.plafond;
  }
  info.totalOutstanding = toNumber(info.merchandiseOutstanding) + toNumber(info.packagingOutstanding);
  return { ok: true, info };
}

export function causePlafonds({ cause, detail }: UnreadableCeilings): string {
  switch (cause) {
    case 'lecture':
      return detail ?? '?';
    case 'encours':
      return 'encours du client illisible';
    case 'plafond':
      return 'plafond de la fiche du client illisible';
    case 'reponse':
      return 'réponse vide ou illisible';
  }
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);
const hasOutstanding = ({ merchandiseOutstanding, packagingOutstanding }: ConversionCeilings) =>
  isNumber(merchandiseOutstanding) && isNumber(packagingOutstanding);
const errorsOf = ({ errors }: ConversionCeilings) => (Array.isArray(errors) ? errors : []);
const isOver = (owed: number, added: number, ceiling: unknown) =>
  isNumber(ceiling) && exceedsCeiling(owed, added, ceiling);

// ---------- The card ----------

export interface CeilingRow {
  cle: 'nu' | 'emballage' | 'bordereau';
  encours: number;
  /** What this delivery adds. */
  commande: number;
  total: number;
  plafond: number;
  depasse: boolean;
  /** What has to be paid first. */
  ainjecter: number;
}

export interface CeilingsCard {
  /** One for each ceiling that the customer has. */
  rangees: CeilingRow[];
  depasse: boolean;
  totalEncours: number;
  /** The documents that make up what he owes. */
  nbDetail: number;
}

export function cartePlafonds(info: ConversionCeilings, { nu, emballage }: ConversionAmounts): CeilingsCard {
  const row = (cle: CeilingRow['cle'], owed: unknown, added: number, ceiling: unknown, flag: unknown): CeilingRow[] => {
    if (ceiling == null) return [];
    const [encours, commande, plafond] = [toNumber(owed), toNumber(added), toNumber(ceiling)];
    // The crumbs of the addition are no debt.
    const total = roundTo(encours + commande);
    const ainjecter = Math.max(0, roundTo(total - plafond));
    return [{ cle, encours, commande, total, plafond, depasse: isTrue(flag), ainjecter }];
  };
  const rangees = [
    ...row('nu', info.merchandiseOutstanding, nu, info.merchandiseCeiling, info.merchandiseExceeded),
    ...row('emballage', info.packagingOutstanding, emballage, info.packagingCeiling, info.packagingExceeded),
    // The new note will be one more slip in progress.
    ...row('bordereau', info.activeBordereauCount, 1, info.activeBordereauLimit, info.bordereauLimitExceeded),
  ];
  return {
    rangees,
    depasse: rangees.some(({ depasse }) => depasse),
    totalEncours: toNumber(info.totalOutstanding),
    nbDetail: info.breakdown ? countEntries(info.breakdown) : 0,
  };
}

/** What the customer has to settle before he can be delivered. */
export function ceilingsAdvice({ rangees }: CeilingsCard): string {
  const excessOf = (cle: CeilingRow['cle']) => rangees.find((row) => row.cle === cle)?.ainjecter ?? 0;
  const [goods, packaging] = [excessOf('nu'), excessOf('emballage')];
  const nu = formatAriary(goods);
  const emb = formatAriary(packaging);
  const slips = excessOf('bordereau');
  const isOverSlips = rangees.some(({ cle, depasse }) => cle === 'bordereau' && depasse);
  if (isOverSlips) {
    if (goods > 0 && packaging > 0) {
      return `💡 À régulariser avant validation: NU ${nu} + EMB ${emb} + ${slips} bordereau(x) à régler`;
    }
    if (goods > 0) return `💡 À régulariser avant validation: NU ${nu} + ${slips} bordereau(x) à régler`;
    if (packaging > 0) return `💡 À régulariser avant validation: EMB ${emb} + ${slips} bordereau(x) à régler`;
    return `💡 Le client doit régler au moins ${slips} bordereau(x) avant de recevoir un nouveau BL.`;
  }
  if (goods > 0 && packaging > 0) return `💡 À régulariser avant validation: NU ${nu} + EMB ${emb}`;
  return goods > 0 ? `💡 À régulariser avant validation: NU ${nu}` : `💡 À régulariser avant validation: EMB ${emb}`;
}
