/** What the supplier takes for the transport of an order. */
import { toNumber } from '../../kit/cents';
import type { DocumentLine } from '../../orders/orderRecord';
import type { PurchaseOrder, TransportMode } from '../purchaseOrder';
import { unitsOf } from '../purchaseTotals';

export interface TransportFee {
  mode: TransportMode;
  /** For one unit of what the mode counts. */
  unitCost: number;
  unitCount: number;
  /** With "none" an amount that was stored without a mode: it stays as it is. */
  total: number;
}

export const NO_TRANSPORT_FEE: TransportFee = { mode: 'none', unitCost: 0, unitCount: 0, total: 0 };

export const transportOf = (order: PurchaseOrder): TransportFee => ({
  mode: order.transportFeeMode || 'none',
  unitCost: toNumber(order.transportFeeUnitCost),
  unitCount: toNumber(order.transportFeeUnitCount),
  total: toNumber(order.transportFee),
});

export interface TransportCounts {
  totalBottles: number;
  /** Single units count as packages too. */
  totalPackages: number;
}

export const transportCounts = (goods: readonly DocumentLine[]): TransportCounts => ({
  totalBottles: unitsOf(goods),
  totalPackages: goods.reduce((sum, { quantity }) => sum + quantity, 0),
});

/** The fee for these counts, or null when it has not changed. */
export function recomputeTransportFee(fee: TransportFee, counts: TransportCounts): TransportFee | null {
  if (fee.mode === 'none') return null;
  const unitCount = transportCount(fee.mode, counts);
  const total = fee.unitCost * unitCount;
  return unitCount === fee.unitCount && total === fee.total ? null : { ...fee, unitCount, total };
}

/** How often the cost of one is taken. */
export const transportCount = (mode: TransportMode, { totalBottles, totalPackages }: TransportCounts): number =>
  ({ none: 0, flat: 1, per_bottle: totalBottles, per_package: totalPackages })[mode];

/** As it follows from the lines. */
export const currentTransportFee = (fee: TransportFee, goods: readonly DocumentLine[]): TransportFee =>
  recomputeTransportFee(fee, transportCounts(goods)) ?? fee;

// ---------- What is wrong with it ----------

type Fault = 'unreadable' | 'noBottle' | 'noPackage' | 'nothing';

function faultOf({ mode, unitCost, unitCount, total }: TransportFee): Fault | null {
  if (mode === 'none') return null;
  if (!Number.isFinite(unitCost) || !Number.isFinite(total)) return 'unreadable';
  if (total > 0) return null;
  const isUncounted = unitCost > 0 && !(unitCount > 0);
  if (isUncounted && mode === 'per_bottle') return 'noBottle';
  return isUncounted && mode === 'per_package' ? 'noPackage' : 'nothing';
}

const FAULT_TEXTS: Readonly<Record<Fault, string>> = {
  unreadable: 'Montant des frais de transport illisible : saisissez un nombre.',
  noBottle:
    'Le total des frais de transport doit être supérieur à 0 : aucune bouteille dans la commande pour l’instant.',
  noPackage: 'Le total des frais de transport doit être supérieur à 0 : aucun colis dans la commande pour l’instant.',
  nothing:
    'Le total des frais de transport doit être supérieur à 0 (saisissez un montant positif, ou choisissez « Aucun »).',
};

/** The same inside a sentence: the translation knows whole texts only. */
const FAULT_CLAUSES: Readonly<Record<Fault, string>> = {
  unreadable: 'montant des frais de transport illisible : saisissez un nombre.',
  noBottle:
    'le total des frais de transport doit être supérieur à 0 : aucune bouteille dans la commande pour l’instant.',
  noPackage: 'le total des frais de transport doit être supérieur à 0 : aucun colis dans la commande pour l’instant.',
  nothing:
    'le total des frais de transport doit être supérieur à 0 (saisissez un montant positif, ou choisissez « Aucun »).',
};

/** Why the fee is refused, or null. */
export function validateTransportFee(fee: TransportFee): string | null {
  const fault = faultOf(fee);
  return fault && FAULT_TEXTS[fault];
}

/** Why the order with this fee is refused, or null. */
export function transportRefusal(fee: TransportFee): string | null {
  const fault = faultOf(fee);
  if (!fault) return null;
  const clause = FAULT_CLAUSES[fault];
  switch (fee.mode) {
    case 'per_bottle':
      return `Frais de transport (par bouteille) invalides : ${clause} Rien n’a été enregistré.`;
    case 'per_package':
      return `Frais de transport (par colis) invalides : ${clause} Rien n’a été enregistré.`;
    default:
      return `Frais de transport (forfait) invalides : ${clause} Rien n’a été enregistré.`;
  }
}
