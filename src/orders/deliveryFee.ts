import type { Client, DeliveryFeeMode, DeliveryZone } from '../client-records/clientRecord';
import { toNumber } from '../kit/cents';
import type { Crate } from '../products/productRecord';
import { type DocumentLine, effectiveUnits } from './orderRecord';

/** What a customer pays for a delivery, and how that was worked out. */
export interface FraisLivraison {
  /** In Ariary, never rounded. */
  fee: number;
  mode: DeliveryFeeMode;
  zoneName: string;
  unitFee: number;
  unitCount: number;
  /** How it was counted, in short. */
  label: string;
}

/** The fee that the customer's zone and fee mode give for these goods, or null when there is none. */
export function fraisLivraison(
  client: Pick<Client, 'deliveryFeeMode' | 'deliveryZoneId'>,
  zones: ReadonlyMap<string, DeliveryZone>,
  lines: readonly DocumentLine[],
  crates: ReadonlyMap<string, Crate>,
): FraisLivraison | null {
  const mode = client.deliveryFeeMode || 'none';
  const zone = zones.get(client.deliveryZoneId ?? '');
  if (!zone) return null;
  const zoneName = zone.name ?? '';
  const fee = (amount: unknown, unitCount: number, label: string): FraisLivraison | null => {
    const unitFee = toNumber(amount);
    return unitFee > 0 ? { fee: unitFee * unitCount, mode, zoneName, unitFee, unitCount, label } : null;
  };
  switch (mode) {
    case 'flat':
      return fee(toNumber(zone.flatFee) || zone.deliveryFee, 1, zoneName ? `${zoneName} · forfait` : 'forfait');
    case 'per_bottle': {
      const bottles = lines.reduce((sum, line) => sum + effectiveUnits(line), 0);
      return fee(zone.perBottleFee, bottles, `${zoneName} · ${bottles} bout.`);
    }
    case 'per_package': {
      const packages = countPackages(lines, crates);
      return fee(zone.perPackageFee, packages, `${zoneName} · ${packages} colis`);
    }
    default:
      return null;
  }
}

/**
 * A sale package counts once, whatever it holds; loose bottles count by the crates that they fill or begin. Deposits
 * count their crates differently: by half-filled ones.
 */
function countPackages(lines: readonly DocumentLine[], crates: ReadonlyMap<string, Crate>): number {
  let packages = 0;
  const looseBottles = new Map<string, number>();
  for (const { quantity, unitsPerPackage, product } of lines) {
    const crateId = product?.saleCrateId;
    if (toNumber(unitsPerPackage) > 1 || !crateId) packages += quantity;
    else looseBottles.set(crateId, (looseBottles.get(crateId) ?? 0) + quantity);
  }
  for (const [crateId, bottles] of looseBottles) {
    const capacity = toNumber(crates.get(crateId)?.capacity);
    packages += Math.ceil(bottles / (capacity > 0 ? capacity : 1));
  }
  return packages;
}
