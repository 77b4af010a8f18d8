import type { Client, DeliveryZone } from '../client-records/clientRecord';
import { listOf } from '../kit/reads/reads';
import { messageOf } from '../link/errors';
import type { Bottle, Crate } from '../products/productRecord';
import type { DocumentLine } from './orderRecord';

/**
 * The lists that deposits and the delivery fee are worked out from. Deleted records count too: what is sold in a deleted
 * crate still has its deposit.
 */
export const CHEMINS_REFERENCES = {
  bottles: '/bottles?includeDeleted=true',
  crates: '/crates?includeDeleted=true',
  zones: '/delivery_zones?includeDeleted=true',
} as const;

export interface References {
  bottles: ReadonlyMap<string, Bottle>;
  crates: ReadonlyMap<string, Crate>;
  zones: ReadonlyMap<string, DeliveryZone>;
}

/** The rows of such a list; a failure says why it could not be read. */
export const referencesById = <Row extends { id: string }>(answer: unknown): Map<string, Row> =>
  new Map(listOf<Row>(answer, UNEXPECTED_ANSWER).flatMap((row) => (row.id ? [[row.id, row] as const] : [])));

/** What deposits and fees are multiplied with. */
const AMOUNTS = ['unitPrice', 'capacity', 'flatFee', 'deliveryFee', 'perBottleFee', 'perPackageFee'] as const;

const isReadable = (row: Partial<Record<(typeof AMOUNTS)[number], unknown>> = {}): boolean =>
  AMOUNTS.every((field) => Number.isFinite(Number(row[field] ?? 0)));

/**
 * The list in which a record that these goods or their delivery need has an unreadable amount: counted as 0, it would give a
 * deposit or a fee away. Damaged records that nobody needs hold nothing up.
 */
export function damagedList(
  lines: readonly DocumentLine[],
  client: Pick<Client, 'deliveryFeeMode' | 'deliveryZoneId'> | null | undefined,
  { bottles, crates, zones }: Partial<References>,
): keyof References | undefined {
  if (!lines.every(({ product }) => isReadable(bottles?.get(product?.bottleId ?? '')))) return 'bottles';
  if (!lines.every(({ product }) => isReadable(crates?.get(product?.saleCrateId ?? '')))) return 'crates';
  const paysFee = (client?.deliveryFeeMode || 'none') !== 'none';
  return paysFee && !isReadable(zones?.get(client?.deliveryZoneId ?? '')) ? 'zones' : undefined;
}

export const UNEXPECTED_ANSWER = 'réponse inattendue du serveur';

/** Why a read failed, inside a sentence that goes on. */
export const reasonOfFailure = (error: unknown): string => messageOf(error) || 'erreur de lecture';
