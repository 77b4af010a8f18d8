import { formatAriary } from '../../kit/formats';
import type { SlipLine } from '../../slips/slipRecord';
import type { ReturnReadErrors } from './returnData';
import {
  type ReturnDrafts,
  type ReturnQtyIssue,
  type ReturnQuantities,
  returnIssueText,
  returnLineMax,
  validateReturnQty,
} from './returnEntry';
import type { ReturnLine } from './returnLimits';
import { type ReturnEntry, returnedLine } from './returnWrite';

/** What is entered in the sheet of returned goods, and the credit note that follows from it. */
export interface TypedReturn {
  returns: ReturnQuantities;
  drafts: ReturnDrafts;
}

export const NOTHING_TYPED: TypedReturn = { returns: {}, drafts: {} };

/** An empty field, or one of zeros. */
const isNothing = (text: string): boolean => /^0*$/.test(text.replace(/\s/g, ''));

/** The text of a field as its user has it now. */
export function typeReturn({ returns, drafts }: TypedReturn, key: string, text: string, max: number): TypedReturn {
  const { qty = 0 } = validateReturnQty(text, { max });
  return {
    returns: { ...without(returns, key), ...(qty > 0 && { [key]: qty }) },
    drafts: { ...without(drafts, key), ...(!isNothing(text) && { [key]: text }) },
  };
}

/** A quantity chosen with a button. */
export const setReturn = ({ returns, drafts }: TypedReturn, key: string, qty: number): TypedReturn => ({
  returns: { ...without(returns, key), ...(qty > 0 && { [key]: qty }) },
  drafts: without(drafts, key),
});

function without<V>(values: Readonly<Record<string, V>>, key: string): Record<string, V> {
  const { [key]: _, ...rest } = values;
  return rest;
}

/** One offered line with what stands on it. */
export interface EnteredLine {
  line: ReturnLine;
  qty: number;
  /** The most that may stand there. */
  max: number;
  issue?: string;
  /** What the customer gets, with tax and deposit. */
  credit: number;
}

export function enteredLines(offered: readonly ReturnLine[], { returns, drafts }: TypedReturn): EnteredLine[] {
  return offered.map((line) => {
    const qty = returns[line.key] ?? 0;
    const max = returnLineMax(line, offered, returns);
    const issue = issueOf(qty, drafts[line.key], max);
    const isShared = offered.some(({ productId, key }) => productId === line.productId && key !== line.key);
    const credit = qty * line.unitPrice * (1 + line.vatRate / 100) + qty * (line.bottleUnitPrice ?? 0);
    return { line, qty, max, issue: issue && issueText(issue, line, isShared), credit };
  });
}

function issueOf(qty: number, draft: string | undefined, max: number): ReturnQtyIssue | undefined {
  if (draft === undefined) return qty > max ? { kind: 'aboveMax', limit: max } : undefined;
  return isNothing(draft) ? undefined : validateReturnQty(draft, { max }).issue;
}

function issueText(issue: ReturnQtyIssue, { productLimit }: ReturnLine, isShared: boolean): string {
  return issue.kind === 'aboveMax' && isShared
    ? `Quantité max : ${issue.limit} — ${productLimit} u au plus pour ce produit sur ce bordereau, toutes lignes confondues`
    : returnIssueText(issue);
}

/** Why the return cannot leave as it is entered. */
export function refusalOfEntry(lines: readonly EnteredLine[]): string | undefined {
  const wrong = lines.filter(({ issue }) => issue);
  if (wrong.length === 0) return undefined;
  const items = wrong.map(({ line, issue }) => `${line.designation} : ${issue}`);
  return `Quantité à corriger — ${items.join(' ; ')}. Rien n'a été enregistré.`;
}

export const totalOf = (lines: readonly EnteredLine[]) => ({
  units: lines.reduce((sum, { qty }) => sum + qty, 0),
  amount: lines.reduce((sum, { credit }) => sum + credit, 0),
});

// --- Data that could not be read ---

export function msgConsignesIllisibles({ products, bottles, details }: ReturnReadErrors): string | undefined {
  const parts: string[] = [];
  if (products && bottles) {
    parts.push(
      'Liste des produits et des bouteilles illisible : la consigne des bouteilles ne peut pas être calculée.',
    );
  } else if (products) {
    parts.push('Liste des produits illisible : la consigne des bouteilles ne peut pas être calculée.');
  } else if (bottles) {
    parts.push('Liste des bouteilles illisible : la consigne des bouteilles ne peut pas être calculée.');
  }
  if (details) {
    parts.push(`Détail des ventes illisible (${details}) : les quantités retournables ne peuvent pas être calculées.`);
  }
  if (parts.length === 0) return undefined;
  return `${parts.join(' ')} Un retour qui en a besoin sera refusé (rien d'enregistré) — touchez « Recharger ».`;
}

/** `lines`: those of which something comes back. */
export function msgConsigneNonCalculee(
  { products, bottles, details }: ReturnReadErrors,
  lines: readonly EnteredLine[],
): string | undefined {
  const parts: string[] = [];
  if (products) parts.push(`liste des produits illisible : ${products}`);
  if (bottles && lines.some(({ line }) => line.saleBottleId)) parts.push(`liste des bouteilles illisible : ${bottles}`);
  if (details) parts.push(`détail des ventes illisible : ${details}`);
  if (parts.length === 0) return undefined;
  return `La consigne des bouteilles n'a pas pu être calculée (${parts.join(' ; ')}) : rien n'a été enregistré. Vérifiez la connexion, touchez « Recharger » puis réessayez.`;
}

// --- The credit note ---

/** `lines`: those of which something comes back. */
export function goodsReturn(lines: readonly EnteredLine[]): ReturnEntry {
  const { units, amount } = totalOf(lines);
  const credit = formatAriary(amount);
  /** The first one that is known also takes what has none of its own. */
  let warehouseId: string | undefined;
  const credited = lines.flatMap(({ line, qty }): SlipLine[] => {
    warehouseId ??= line.warehouseId;
    const { productId, designation, vatRate, bottleId, bottleDesignation, bottleUnitPrice } = line;
    const place = line.warehouseId ?? warehouseId;
    const goods = { type: 'product', productId, designation, vatRate, warehouseId: place, unitsPerPackage: 1 } as const;
    if (!bottleId || !bottleUnitPrice) return [returnedLine(qty, line.unitPrice, goods)];
    // The bottle comes back with what is in it: the stock of empty ones stays.
    const deposit = { type: 'packaging', bottleId, designation: bottleDesignation || 'Bouteille' } as const;
    return [
      returnedLine(qty, line.unitPrice, goods),
      returnedLine(qty, bottleUnitPrice, { ...deposit, skipStockAdjust: true }),
    ];
  });
  return {
    libelle:
      units > 1
        ? `Retour de marchandise : ${units} unités, ${credit}`
        : `Retour de marchandise : ${units} unité, ${credit}`,
    signature: JSON.stringify(lines.map(({ line, qty }) => `${line.key}:${qty}`).sort()),
    lines: credited,
    warehouseId,
  };
}
