import type { Client } from '../client-records/clientRecord';
import { exceedsCeiling } from '../customers/ceilings';
import { formatAriary } from '../kit/formats';
import type { ClientEncours } from './outstanding';

/** Which of a customer's ceilings an order would exceed. It can be recorded all the same. */
export interface ExceededCeilings {
  nu: boolean;
  emballage: boolean;
  bordereaux: boolean;
  /** In this order. */
  messages: string[];
}

/** `nu`: the goods and the delivery, without tax. `emballage`: the deposits. */
export function depassementsPlafonds(
  outstanding: Pick<ClientEncours, 'merchandiseOutstanding' | 'packagingOutstanding' | 'slipCount'>,
  ceilings: Pick<Client, 'merchandiseCeiling' | 'packagingCeiling' | 'outstandingDeliveryLimit'>,
  amounts: { nu: number; emballage: number },
  format: (amount: number | null | undefined) => string = formatAriary,
): ExceededCeilings | null {
  const { merchandiseOutstanding, packagingOutstanding, slipCount } = outstanding;
  const { merchandiseCeiling, packagingCeiling, outstandingDeliveryLimit: limit } = ceilings;
  const nu = exceedsCeiling(merchandiseOutstanding, amounts.nu, merchandiseCeiling);
  const emballage = exceedsCeiling(packagingOutstanding, amounts.emballage, packagingCeiling);
  const bordereaux = exceedsCeiling(slipCount, 1, limit);
  const messages: string[] = [];
  if (nu) {
    messages.push(
      `Plafond marchandise (NU) dépassé : encours ${format(merchandiseOutstanding)} + commande ${format(amounts.nu)} > plafond ${format(merchandiseCeiling)}.`,
    );
  }
  if (emballage) {
    messages.push(
      `Plafond emballage dépassé : encours ${format(packagingOutstanding)} + commande ${format(amounts.emballage)} > plafond ${format(packagingCeiling)}.`,
    );
  }
  if (bordereaux) {
    messages.push(`Limite de bordereaux en cours atteinte : ${slipCount} en cours, limite ${limit}.`);
  }
  return messages.length > 0 ? { nu, emballage, bordereaux, messages } : null;
}

export function titreDepassement({ bordereaux, messages }: ExceededCeilings): string {
  if (messages.length > 1) return `${messages.length} alertes`;
  return bordereaux ? 'Limite atteinte' : 'Plafond dépassé';
}
