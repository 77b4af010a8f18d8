/**
 * Rounding: whether a small gap between what is due and the cash received is settled at once instead of staying due.
 * It is a loss when less was received and a gain when more was; the slip shows it, and no treasury moves by it.
 */
import { roundToCent, toNumber } from '../kit/cents';
import { formatAriaryCentimes } from '../kit/formats';
import type { CompanySettings, ServerHealth } from '../kit/reads/reads';
import { isTrue, recordsOf } from '../kit/reads/recordValues';
import type { Parts } from './slipParts';
import { SEUIL_PETIT_SOLDE, type SlipDocument } from './slipRecord';

const DEFAULT_THRESHOLD = 100;

/** The server computer's report, or null when it could not be read. */
type Health = ServerHealth | null | undefined;

export interface RoundingSetting {
  enabled: boolean;
  /** The company's rounding to the hundred, for receipts taken offline. */
  downBelow: number;
  upFrom: number;
  /** Gaps below it, in Ariary, are settled as rounding: read it with `seuilArrondi`. */
  seuil?: number;
}

export const REGLAGE_ARRONDI_PAR_DEFAUT: RoundingSetting = { enabled: false, downBelow: 50, upFrom: 51 };

export function lireReglageArrondi(company: CompanySettings | null | undefined): RoundingSetting {
  if (!company) return REGLAGE_ARRONDI_PAR_DEFAUT;
  const { roundingEnabled, roundDownBelow, roundUpFrom, roundAutoBelow } = company;
  return {
    enabled: Number(roundingEnabled) === 1,
    downBelow: positive(roundDownBelow) ?? REGLAGE_ARRONDI_PAR_DEFAUT.downBelow,
    upFrom: positive(roundUpFrom) ?? REGLAGE_ARRONDI_PAR_DEFAUT.upFrom,
    ...(roundAutoBelow !== undefined && { seuil: readThreshold(roundAutoBelow) }),
  };
}

export const seuilArrondi = (setting: RoundingSetting | null | undefined): number => readThreshold(setting?.seuil);

/** The setting with the threshold in force: server computers below level 3 know none but 100. */
export const reglageArrondiEffectif = (setting: RoundingSetting, health: Health): RoundingSetting => ({
  ...setting,
  seuil: (niveauArrondiServeur(health) ?? 0) >= 3 ? seuilArrondi(setting) : DEFAULT_THRESHOLD,
});

/** The threshold where the setting is out of reach: offline, and in texts. The last page that read the setting wins. */
let shownThreshold = DEFAULT_THRESHOLD;

export const smallRemainderThreshold = (): number => shownThreshold;

export function fixerSeuilPetitsRestes(setting: RoundingSetting | null | undefined): number {
  shownThreshold = seuilArrondi(setting);
  return shownThreshold;
}

export const msgSeuilArrondi = (threshold: number = shownThreshold): string =>
  `Écart de moins de ${formatAriaryCentimes(threshold)} : soldé tout seul`;

export const MSG_LECTURE_REGLAGE = 'Lecture du réglage d’arrondi…';

/** What the server computer can do; null when its report does not tell. */
export const serveurAccepteArrondi = (health: Health) => atLeast(health, 1);

/** Settles the gap while a payment is collected. */
export const serveurSoldeEcart = (health: Health) => atLeast(health, 2);

/** Settles the gap of one paid part while the other stays due. */
export function serveurArrondiParPart(health: Health): boolean | null {
  const honoursThreshold = atLeast(health, 3);
  return honoursThreshold && toNumber(health?.arrondiParPart) >= 1;
}

/** Notes a remainder that was counted at the closing of a cash box as such. */
export function serveurClasseRestesComptes(health: Health): boolean | null {
  if (toNumber(health?.classeResteCompte) >= 1) return true;
  return niveauArrondiServeur(health) === null ? null : false;
}

/** Rounding happens only in such a currency; the others are paid to the cent. */
export function deviseSansDecimales(currency: unknown): boolean {
  const code = String(currency ?? '')
    .trim()
    .toUpperCase();
  if (!/^[A-Z]{3}$/.test(code)) return false;
  try {
    const format = new Intl.NumberFormat('fr', { style: 'currency', currency: code });
    return format.resolvedOptions().maximumFractionDigits === 0;
  } catch {
    return false;
  }
}

/** Whether a gap of this size, loss or gain, may be settled as rounding. */
export function ecartArrondissable(gap: number, threshold?: number): boolean {
  const size = Math.abs(roundToCent(toNumber(gap)));
  return size >= SEUIL_PETIT_SOLDE && size < thresholdInForce(threshold);
}

/** An amount for each part of a slip. */
export interface PartAmounts {
  nu: number;
  emb: number;
}

/** How one payment is booked. A rounding above 0 is a loss, below 0 a gain. */
export interface RoundingPlan {
  payNu: number;
  payEmb: number;
  roundNu: number;
  roundEmb: number;
  /** The whole gap that is settled. */
  ecart: number;
  /** Only the parts paid here are settled; without it, both parts end at 0. */
  parPart?: true;
}

/** The cash that a plan books on each part. */
export const cashOf = ({ payNu, payEmb }: RoundingPlan): Parts<number> => ({ product: payNu, packaging: payEmb });

/** The plan that settles the gap of a payment, or null when it has to be booked as it is. */
export function planArrondi(
  due: PartAmounts | null | undefined,
  paid: PartAmounts | null | undefined,
  seuil?: number,
  { parPart }: { parPart?: boolean | null } = {},
): RoundingPlan | null {
  if (!isReadable(due) || !isReadable(paid)) return null;
  const payment: Payment = { due: toCent(due), paid: toCent(paid), seuil };
  // A part that is overpaid already is never rounded.
  if (Math.min(payment.due.nu, payment.due.emb, payment.paid.nu, payment.paid.emb) < 0) return null;
  if (payment.paid.nu + payment.paid.emb === 0) return null;
  return wholePlan(payment) ?? (parPart === true ? planByPart(payment) : null);
}

const isReadable = (amounts: PartAmounts | null | undefined): amounts is PartAmounts =>
  Number.isFinite(amounts?.nu) && Number.isFinite(amounts?.emb);

const toCent = ({ nu, emb }: PartAmounts): PartAmounts => ({ nu: roundToCent(nu), emb: roundToCent(emb) });

interface Payment {
  due: PartAmounts;
  paid: PartAmounts;
  seuil: number | undefined;
}

function wholePlan({ due, paid, seuil }: Payment): RoundingPlan | null {
  const total = roundToCent(paid.nu + paid.emb);
  const ecart = roundToCent(due.nu + due.emb - total);
  if (!ecartArrondissable(ecart, seuil)) return null;

  let payNu = paid.nu;
  if ((due.nu - paid.nu) * (due.emb - paid.emb) < 0) {
    // One part was entered too high and the other too low: the cash goes to the goods first, an excess too.
    payNu = ecart < 0 ? roundToCent(due.nu - ecart) : Math.min(total, due.nu);
  }
  const payEmb = roundToCent(total - payNu);
  return { payNu, payEmb, roundNu: roundToCent(due.nu - payNu), roundEmb: roundToCent(due.emb - payEmb), ecart };
}

function planByPart({ due, paid, seuil }: Payment): RoundingPlan | null {
  const gapNu = paid.nu > 0 ? roundToCent(due.nu - paid.nu) : 0;
  const gapEmb = paid.emb > 0 ? roundToCent(due.emb - paid.emb) : 0;
  if (gapNu < 0 || gapEmb < 0) return null;
  const roundNu = ecartArrondissable(gapNu, seuil) ? gapNu : 0;
  const roundEmb = ecartArrondissable(gapEmb, seuil) ? gapEmb : 0;
  const ecart = roundToCent(roundNu + roundEmb);
  if (!ecartArrondissable(ecart, seuil)) return null;
  return { payNu: paid.nu, payEmb: paid.emb, roundNu, roundEmb, ecart, parPart: true };
}

export const estPaiementArrondi = (document: SlipDocument | null | undefined): boolean =>
  isTrue(document?.isRounding) || document?.number === 'ARR';

/** The roundings that were booked together with a payment. */
export function arrondisLiesAuPaiement(
  documents: readonly SlipDocument[],
  payment: SlipDocument | null | undefined,
): SlipDocument[] {
  if (!payment || isTrue(payment.isRefund) || estPaiementArrondi(payment)) return [];
  const [, base] = /^(.+)_(?:product|packaging)$/s.exec(String(payment.id)) ?? [];
  if (!base) return [];
  const ids = [`${base}_round_nu`, `${base}_round_emb`];
  return recordsOf<SlipDocument>(documents).filter(
    (document) => document.type === 'payment' && ids.includes(document.id) && estPaiementArrondi(document),
  );
}

/** The roundings that the server computer says it removed together with a payment. */
export function arrondisRetiresDe(documents: readonly SlipDocument[], answer: unknown): SlipDocument[] {
  const removed = (answer as { arrondisRetires?: unknown } | null | undefined)?.arrondisRetires;
  if (!Array.isArray(removed)) return [];
  const ids = new Set(removed.map(String));
  return recordsOf<SlipDocument>(documents).filter(({ id }) => ids.has(String(id)));
}

/** 0 for a server computer from before rounding, null when the report does not tell. */
function niveauArrondiServeur(health: Health): number | null {
  const level = toNumber(health?.soldeArrondi);
  if (level >= 1) return level;
  return health?.ok === true || health?.status === 'ok' ? 0 : null;
}

function atLeast(health: Health, level: number): boolean | null {
  const current = niveauArrondiServeur(health);
  return current === null ? null : current >= level;
}

const positive = (value: unknown): number | undefined => (toNumber(value) > 0 ? toNumber(value) : undefined);

const thresholdInForce = (threshold: number | undefined): number => positive(threshold) ?? DEFAULT_THRESHOLD;

/** A threshold as it was entered: a whole number from 1 to 1000, or 100. */
function readThreshold(value: unknown): number {
  const threshold = toNumber(typeof value === 'string' ? value.trim().replace(',', '.') : value);
  return Number.isInteger(threshold) && threshold >= 1 && threshold <= 1_000 ? threshold : DEFAULT_THRESHOLD;
}
