import type { Client, DeliveryZone } from '../../client-records/clientRecord';
import { toNumber } from '../../kit/cents';
import { randomBytes } from '../../link/keys';
import { platform } from '../../link/platform';
import { type FraisLivraison, fraisLivraison } from '../../orders/deliveryFee';
import { lignesConsigne } from '../../orders/deposits';
import type { DocumentLine } from '../../orders/orderRecord';
import type { Bottle, Crate, Product } from '../../products/productRecord';
import { packageSize, productIdOf, totalOf } from './conversionLines';

type ById<T> = ReadonlyMap<string, T>;

/** What the deposits and the fee of a delivery are worked out from. */
export interface ConversionReferences {
  bouteilles: ById<Bottle>;
  casiers: ById<Crate>;
  zones: ById<DeliveryZone>;
  client: Client | null;
  /** The products that had to be read for it; null for one that does not exist. */
  produits: ById<Product | null>;
}

/** The lines with the products that they do not carry themselves. */
export const avecProduits = <Line extends DocumentLine>(
  lines: readonly Line[],
  products: ConversionReferences['produits'],
): Line[] =>
  lines.map((line) => {
    const product = line.product ?? products.get(String(line.productId ?? ''));
    return product ? { ...line, product } : { ...line };
  });

/** The deposits on what is delivered, each time with new ids. */
export function lignesConsigneBl(
  lines: readonly DocumentLine[],
  { produits, bouteilles, casiers }: ConversionReferences,
  currency = 'MGA',
): DocumentLine[] {
  return lignesConsigne(avecProduits(lines, produits), bouteilles, casiers, newLineIds(lines), currency);
}

/** Each id is one that no other line has. */
function newLineIds(lines: readonly DocumentLine[]): () => string {
  const taken = new Set(lines.map(({ id }) => String(id)));
  return () => {
    for (let clashes = 0; ; clashes++) {
      const [high = 0, low = 0] = randomBytes(2);
      const id = `L${platform.now()}${(256 * high + low) % 1_000}${clashes < 50 ? '' : `_${clashes}`}`;
      if (taken.has(id)) continue;
      taken.add(id);
      return id;
    }
  };
}

export function detailFraisBl(
  lines: readonly DocumentLine[],
  { client, zones, casiers, produits }: ConversionReferences,
): FraisLivraison | null {
  if (!client) return null;
  if (client.deliveryFeeMode !== 'per_package') {
    return fraisLivraison(client, zones, avecProduits(lines, produits), casiers);
  }
  // Loose bottles are counted by the crates of today, whatever crate their order knew.
  const counted = lines.map((line) =>
    packageSize(line) > 1 ? line : { ...line, product: produits.get(productIdOf(line)) ?? null },
  );
  return fraisLivraison(client, zones, counted, casiers);
}

export const fraisBl = (lines: readonly DocumentLine[], references: ConversionReferences): number =>
  detailFraisBl(lines, references)?.fee ?? 0;

/** What a delivery adds to its customer's debt, without tax. `nu`: the goods and the fee. */
export interface ConversionAmounts {
  nu: number;
  emballage: number;
}

export const montantsConversion = (
  lines: readonly DocumentLine[],
  fee: unknown,
  deposits: readonly DocumentLine[],
): ConversionAmounts => ({ nu: totalOf(lines) + toNumber(fee), emballage: totalOf(deposits) });
