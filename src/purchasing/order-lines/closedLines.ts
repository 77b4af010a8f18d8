/**
 * Articles are opened for purchase warehouse by warehouse. What an order already held may stay when its article is closed;
 * what is new may not. All that follows from this for one line is told by one value.
 */
import {
  cleLigneAchat,
  clesLignesGardees,
  estOuvertAchat,
  etatLignesFermees,
  type PlanAchat,
} from '../../products/colisAchatParDefaut';
import { texteLigneARetirer, texteLigneGardee } from '../../products/purchaseTexts';
import { type Lines, productIdOf, receivedQuantityOf } from './orderLines';

export interface LineStanding {
  /** Of a line whose article is closed: it stays, or it blocks the save. */
  state?: 'gardee' | 'nouvelle';
  /** It blocks the save, and cannot be removed: a part of it has come in. */
  isStuck?: boolean;
  /** Why the line keeps its package. */
  frozen?: FrozenReason;
  /** On its row. */
  chip?: string;
  /** In its sheet. */
  text?: string;
}

/** The stored order of an edit. */
interface StoredChoice {
  lines: Lines;
  warehouseId: string | null;
  /** For that warehouse; null while it is unknown. */
  plan: PlanAchat;
  /** The label of that warehouse. */
  warehouse: string;
}

export interface PurchaseChoice {
  warehouseId: string | null;
  /** For that warehouse; null while it is unknown: nothing is closed then. */
  plan: PlanAchat;
  warehouse: string;
  stored?: StoredChoice;
}

export const keptKeys = ({ stored, warehouseId }: PurchaseChoice): ReadonlySet<string> =>
  clesLignesGardees(stored?.lines, stored?.warehouseId, warehouseId);

/** The label of the stored warehouse, when another one was chosen since. */
export const replacedWarehouse = ({ stored, warehouseId }: PurchaseChoice): string | undefined =>
  stored?.warehouseId && stored.warehouseId !== warehouseId ? stored.warehouse : undefined;

/** By line id. */
export type LineStandings = ReadonlyMap<string, LineStanding>;

export function lineStandings(lines: Lines, choice: PurchaseChoice): LineStandings {
  const { plan, warehouseId, warehouse, stored } = choice;
  const kept = keptKeys(choice);
  const states = etatLignesFermees(lines, plan, kept);
  const before = replacedWarehouse(choice);
  const held = before === undefined ? kept : clesLignesGardees(stored?.lines, stored?.warehouseId, stored?.warehouseId);

  const frozenReason = (line: Lines[number], state: LineStanding['state']): FrozenReason | undefined => {
    if (receivedQuantityOf(line) > 0) return 'recue';
    if (state === 'gardee') return 'gardee';
    if (!held.has(cleLigneAchat(line))) return undefined;
    if (!plan) return 'inconnu';
    const isClosedThere = stored?.plan && !estOuvertAchat(stored.plan, productIdOf(line));
    return before !== undefined && isClosedThere ? 'entrepot-enregistre' : undefined;
  };

  const standings = lines.map((line): [string, LineStanding] => {
    const state = states.get(cleLigneAchat(line));
    const isStuck = state === 'nouvelle' && receivedQuantityOf(line) > 0 && Boolean(warehouseId);
    return [
      line.id!,
      {
        state,
        isStuck,
        frozen: frozenReason(line, state),
        chip: state && (isStuck ? stuckChip(before) : CHIPS[state]),
        text: state && (isStuck ? closedReceivedLineText(warehouse, before) : TEXTS[state](warehouse)),
      },
    ];
  });
  return new Map(standings);
}

const CHIPS = { nouvelle: 'Achat fermé : à retirer', gardee: 'Achat fermé : ligne gardée' } as const;
const TEXTS = { nouvelle: texteLigneARetirer, gardee: texteLigneGardee } as const;

const stuckChip = (before: string | undefined): string =>
  before === undefined ? 'Achat fermé : cocher la case' : 'Achat fermé : rétablir l’entrepôt';

// ---------- The package that a line keeps ----------

/** Received in part; closed but kept; switches not read yet; closed in the warehouse from which the order was moved. */
export type FrozenReason = 'recue' | 'gardee' | 'inconnu' | 'entrepot-enregistre';

const FROZEN_TEXTS: Readonly<Record<FrozenReason, string>> = {
  recue: 'Ligne déjà reçue en partie : son colis ne change pas.',
  inconnu:
    'Cases « BC (achat) » des fiches produit pas encore lues : le colis de cette ligne ne change pas (si l’achat de l’article est fermé, la ligne deviendrait nouvelle, donc refusée).',
  'entrepot-enregistre':
    'Article fermé à l’achat pour l’entrepôt enregistré du bon : le colis de cette ligne ne change pas (de retour dans cet entrepôt, la ligne deviendrait nouvelle, donc refusée).',
  gardee:
    'Ligne gardée d’un article fermé à l’achat : son colis ne change pas (la ligne deviendrait nouvelle, donc refusée).',
};

export const frozenPackagingText = (reason: FrozenReason): string => FROZEN_TEXTS[reason];

// ---------- Received in part, and closed: neither removed nor saved ----------

/** `before`: the stored warehouse, when the order was moved to another one. */
function closedReceivedLineText(warehouse: string, before: string | undefined): string {
  return before === undefined
    ? `Achat non ouvert pour l’entrepôt « ${warehouse} », et cette ligne est déjà reçue en partie : elle ne se retire pas. Cochez la case « BC (achat) » de l’article pour cet entrepôt (bouton « Achats » sur le téléphone) — le bon ne peut pas être enregistré avec elle.`
    : `Achat non ouvert pour l’entrepôt « ${warehouse} », et cette ligne est déjà reçue en partie : elle ne se retire pas. Remettez l’entrepôt « ${before} » ou cochez la case « BC (achat) » de l’article (bouton « Achats » sur le téléphone) — le bon ne peut pas être enregistré avec elle.`;
}

export function closedReceivedLinesText(count: number, warehouse: string, before: string | undefined): string {
  if (count > 1) {
    return before === undefined
      ? `${count} lignes déjà reçues en partie sont fermées à l’achat pour l’entrepôt « ${warehouse} » : elles ne se retirent pas. Cochez la case « BC (achat) » de ces articles pour cet entrepôt (bouton « Achats » sur le téléphone) avant d’enregistrer.`
      : `${count} lignes déjà reçues en partie sont fermées à l’achat pour l’entrepôt « ${warehouse} » : elles ne se retirent pas. Remettez l’entrepôt « ${before} » ou cochez la case « BC (achat) » de ces articles (bouton « Achats » sur le téléphone) avant d’enregistrer.`;
  }
  return before === undefined
    ? `1 ligne déjà reçue en partie est fermée à l’achat pour l’entrepôt « ${warehouse} » : elle ne se retire pas. Cochez la case « BC (achat) » de l’article pour cet entrepôt (bouton « Achats » sur le téléphone) avant d’enregistrer.`
    : `1 ligne déjà reçue en partie est fermée à l’achat pour l’entrepôt « ${warehouse} » : elle ne se retire pas. Remettez l’entrepôt « ${before} » ou cochez la case « BC (achat) » de l’article (bouton « Achats » sur le téléphone) avant d’enregistrer.`;
}
