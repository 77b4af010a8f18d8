/** What is typed into the lines of a return: how much fits, and what becomes of it when other lines are offered. */
import type { ReturnLine } from './returnLimits';

/** Units by the key of their line. */
export type ReturnQuantities = Readonly<Record<string, number>>;
/** The text being typed, by the key of its line. */
export type ReturnDrafts = Readonly<Record<string, string>>;

/** The most that may stand on this line, given what stands on the others of its product. */
export function returnLineMax(line: ReturnLine, offered: readonly ReturnLine[], returns: ReturnQuantities): number {
  const others = offered
    .filter(({ productId, key }) => productId === line.productId && key !== line.key)
    .reduce((sum, { key }) => sum + (returns[key] ?? 0), 0);
  return Math.max(0, Math.min(line.invoiceQty, line.productLimit - others));
}

interface DroppedEntry {
  key: string;
  qty: number;
}

export interface RemappedDrafts {
  /** Some of what was typed stood on lines that are not offered any more. */
  changed: boolean;
  returns: ReturnQuantities;
  drafts: ReturnDrafts;
  /** What found no new place. */
  dropped: DroppedEntry[];
}

/**
 * Carries what was typed over to the lines that are offered now. A line's key changes when its bottle becomes known: the
 * entry moves when the product has one line only, and nothing stands there yet.
 */
export function remapReturnDrafts(
  offered: readonly ReturnLine[],
  returns: ReturnQuantities,
  drafts: ReturnDrafts,
): RemappedDrafts {
  const known = new Set(offered.map(({ key }) => key));
  const stale = [...new Set([...Object.keys(returns), ...Object.keys(drafts)])].filter((key) => !known.has(key));
  if (stale.length === 0) return { changed: false, returns, drafts, dropped: [] };

  const movedReturns = { ...returns };
  const movedDrafts = { ...drafts };
  const dropped: DroppedEntry[] = [];
  const taken = new Set([...Object.keys(returns).filter((key) => returns[key]! > 0), ...Object.keys(drafts)]);
  for (const key of stale) {
    const qty = returns[key] ?? 0;
    const draft = drafts[key];
    delete movedReturns[key];
    delete movedDrafts[key];
    const [target, ...others] = offered.filter(({ productId }) => productId === productOf(key));
    if (target && others.length === 0 && !taken.has(target.key)) {
      taken.add(target.key);
      if (qty > 0) movedReturns[target.key] = qty;
      if (draft !== undefined) movedDrafts[target.key] = draft;
    } else if (qty > 0 || draft?.trim()) {
      dropped.push({ key, qty });
    }
  }
  return { changed: true, returns: movedReturns, drafts: movedDrafts, dropped };
}

const productOf = (key: string): string => {
  const end = key.lastIndexOf('::');
  return end > 0 ? key.slice(0, end) : key;
};

/** `lines`: all of `returnableLines`, offered or not. */
export function msgLignesRelues(dropped: readonly DroppedEntry[], lines: readonly ReturnLine[]): string | undefined {
  if (dropped.length === 0) return undefined;
  const items = dropped.map(({ key, qty }) => {
    const name = lines.find((line) => line.key === key)?.designation ?? productOf(key);
    return qty > 0 ? `${name} (${qty} u)` : name;
  });
  return `Bordereau relu : ${items.join(', ')} — quantité retirée de la saisie (la ligne n'est plus proposée telle quelle). Vérifiez les quantités avant d'enregistrer.`;
}

export type ReturnQtyIssue = { kind: 'empty' | 'notInteger' | 'belowMin' } | { kind: 'aboveMax'; limit: number };

/** A quantity above the most is still a quantity: the field shows it with its issue. */
export function validateReturnQty(
  text: string | null | undefined,
  { max }: { max?: number } = {},
): { qty?: number; issue?: ReturnQtyIssue } {
  const typed = (text ?? '').replace(/\s/g, '');
  if (typed === '') return { issue: { kind: 'empty' } };
  if (!/^-?\d+$/.test(typed)) return { issue: { kind: 'notInteger' } };
  const qty = Number(typed);
  if (qty < 1) return { issue: { kind: 'belowMin' } };
  return max !== undefined && qty > max ? { qty, issue: { kind: 'aboveMax', limit: max } } : { qty };
}

export function returnIssueText(issue: ReturnQtyIssue): string {
  switch (issue.kind) {
    case 'aboveMax':
      return `Quantité max : ${issue.limit}`;
    case 'notInteger':
      return 'Quantité en unités entières (ex. 12).';
    case 'belowMin':
      return 'Minimum : 1.';
    // An empty field is no mistake.
    case 'empty':
      return '';
  }
}
