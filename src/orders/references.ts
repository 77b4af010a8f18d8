import type { DeliveryZone } from '../customers/clientRecord';
import { messageOf } from '../link/errors';
import type { Bottle, Crate } from '../products/productRecord';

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
export function referencesById<Row extends { id: string }>(answer: unknown): Map<string, Row> {
  if (!Array.isArray(answer)) throw new Error(UNEXPECTED_ANSWER);
  return new Map((answer as (Row | null)[]).flatMap((row) => (row?.id ? [[row.id, row] as const] : [])));
}

export const UNEXPECTED_ANSWER = 'réponse inattendue du serveur';

/** Why a read failed, inside a sentence that goes on. */
export const reasonOfFailure = (error: unknown): string => messageOf(error) || 'erreur de lecture';
