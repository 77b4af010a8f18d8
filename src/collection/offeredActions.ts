/* What can be done with a slip, and when. */
import { toNumber } from '../kit/cents';
import type { Tone } from '../kit/colors';
import type { IconName } from '../kit/icons';
import { isTrue, recordsOf } from '../kit/reads/recordValues';
import { computeSlipBalances } from '../slips/slipBalances';
import {
  isLive,
  type RoundedBreakdown,
  SEUIL_PETIT_SOLDE,
  type SettlementSlip,
  type SlipDocument,
} from '../slips/slipRecord';

export interface SlipAction {
  id: string;
  label: string;
  description?: string;
  icon: IconName;
  /** The main colour when missing. */
  color?: Tone;
  visible: boolean;
  onClick: () => void;
  danger?: boolean;
}

interface ActionRule extends Pick<SlipAction, 'label' | 'description' | 'icon' | 'color'> {
  right?: string;
  /** The slips that have the action: those open to changes when missing. */
  slip?: (slip: SettlementSlip) => boolean;
  /** Asks for the final balances. */
  balance?: (balance: RoundedBreakdown, reserve: SlipReserve) => boolean;
}

const counts = (amount: number): boolean => amount >= SEUIL_PETIT_SOLDE;
const isLitige = ({ status }: SettlementSlip): boolean => status === 'litige';
const always = () => true;

/** In the order in which they are offered. */
const ACTIONS = {
  payment: {
    label: 'Ajouter un paiement',
    description: 'Encaisser un règlement client',
    icon: 'receipts',
    color: 'success',
    right: 'settlements:payment',
    balance: ({ productBalance, packagingBalance }) => counts(productBalance) || counts(packagingBalance),
  },
  refund: {
    label: 'Remboursement',
    description: 'Rendre un trop-perçu au client',
    icon: 'money-out',
    color: 'warning',
    right: 'settlements:refund',
    balance: ({ totalBalance }, { remboursementReserve }) => Math.round(totalBalance) < 0 && !remboursementReserve,
  },
  product_return: {
    label: 'Retour marchandise',
    description: 'Le client rend des produits',
    icon: 'goods-return',
    color: 'info',
    right: 'settlements:product_return',
  },
  packaging_return: {
    label: 'Retour emballage',
    description: 'Le client retourne ses emballages consignés',
    icon: 'packaging',
    color: 'success',
    right: 'settlements:packaging_return',
  },
  reschedule: {
    label: 'Replanifier le recouvrement',
    description: 'Décaler la date prévue avec motif',
    icon: 'reschedule',
    color: 'info',
    right: 'settlements:reschedule',
  },
  set_litige: {
    label: 'Marquer en litige',
    description: 'Bloquer le recouvrement avec motif',
    icon: 'warning',
    color: 'warning',
    right: 'settlements:litige',
    slip: (slip) => isLive(slip) && !isLitige(slip),
  },
  resolve_litige: {
    label: 'Résoudre le litige',
    description: 'Le bordereau revient en cours',
    icon: 'tick',
    color: 'success',
    right: 'settlements:litige',
    slip: isLitige,
  },
  add_bl: {
    label: 'Ajouter un BL',
    description: 'Rattacher une livraison existante',
    icon: 'deliveries',
    right: 'settlements:add_bl',
    slip: (slip) => isLive(slip) && !slip.mergedFrom?.length,
  },
  petit_reste: {
    label: 'Solder le petit reste',
    description: 'Sans paiement, tracé au journal',
    icon: 'rounding',
    balance: ({ totalBalance }) => counts(totalBalance) && totalBalance < 1_000,
  },
  archive: {
    label: 'Archiver le bordereau',
    description: 'Solde à zéro — clôturer définitivement',
    icon: 'archive',
    color: 'success',
    right: 'settlements:archive',
    balance: ({ totalBalance, productBalance, packagingBalance }, { archiverReserve }) =>
      ![totalBalance, productBalance, packagingBalance].some(counts) && !archiverReserve,
  },
  print_58: {
    label: 'Imprimer 58 mm',
    description: 'Reçu thermique étroit (58 mm)',
    icon: 'print',
    slip: always,
    balance: always,
  },
  print_88: {
    label: 'Imprimer 88 mm',
    description: 'Reçu thermique large (88 mm)',
    icon: 'print',
    slip: always,
    balance: always,
  },
} satisfies Record<string, ActionRule>;

export type SlipActionId = keyof typeof ACTIONS;

export interface Offer {
  slip: SettlementSlip;
  /** The final breakdown, once it is known. */
  balance: RoundedBreakdown | undefined;
  can: (right: string) => boolean;
  isAdmin: boolean;
  /** What each action does. One that does nothing here is not visible. */
  commands: Partial<Record<SlipActionId, () => void>>;
}

export function offeredActions({ slip, balance, can, isAdmin, commands }: Offer): SlipAction[] {
  const reserve = slipReserveRules(slip.documents, { isAdmin });
  return Object.entries<ActionRule>(ACTIONS).map(([id, rule]) => {
    const { label, description, icon, color, right, slip: fits = isLive, balance: allows } = rule;
    const onClick = commands[id as SlipActionId];
    const visible =
      onClick !== undefined &&
      (!right || can(right)) &&
      fits(slip) &&
      (!allows || (balance !== undefined && allows(balance, reserve)));
    return { id, label, description, icon, color, visible, onClick: onClick ?? (() => {}) };
  });
}

/** Slips of till sales: what only an administrator may do with them. */
interface SlipReserve {
  /** The slip comes from a sale at the till. */
  deCaisse: boolean;
  /** By the documents' totals; below 0 the customer has a credit. */
  solde: number;
  credit: number;
  /** Net of refunds. */
  encaisse: number;
  archiverReserve: boolean;
  /** The credit is more than was ever paid. */
  remboursementReserve: boolean;
}

function slipReserveRules(documents: unknown, { isAdmin }: { isAdmin?: unknown }): SlipReserve {
  const list = recordsOf<SlipDocument>(documents).filter(({ deletedAt }) => !deletedAt);
  const deCaisse = list.some(({ type, orderId }) => type === 'invoice' && Boolean(orderId));
  const solde = list.reduce((sum, { type, isRefund, amount }) => {
    const raises = type === 'invoice' || isTrue(isRefund);
    return raises ? sum + toNumber(amount) : sum - toNumber(amount);
  }, 0);
  const credit = Math.max(0, -solde);
  const { productPayments, packagingPayments } = computeSlipBalances(list);
  const encaisse = productPayments + packagingPayments;
  const reserved = deCaisse && isAdmin !== true;
  return {
    deCaisse,
    solde,
    credit,
    encaisse,
    archiverReserve: reserved && solde <= -SEUIL_PETIT_SOLDE,
    remboursementReserve: reserved && credit - encaisse >= SEUIL_PETIT_SOLDE,
  };
}
