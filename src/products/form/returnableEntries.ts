/** What the sheets of crates and bottles hold, check and send. */

import { saveRecord } from '../../journal/saveRecord';
import type { NewEntry } from '../../journal/storeOnce';
import { toNumber } from '../../kit/cents';
import { type Crate, newBottleId, newCrateId, type Returnable } from '../productRecord';

export type ReturnableKind = 'crate' | 'bottle';

/** A bottle has neither abbreviation nor capacity. */
export interface ReturnableEntries {
  designation: string;
  abbreviation: string;
  capacity: number | '';
  unitPrice: number | '';
  weight: number | '';
  packagingType: NonNullable<Returnable['packagingType']>;
  currency: string;
  description: string;
}

export const ABBREVIATION_LENGTH = 10;

export const returnableEntries = (record: Crate | undefined): ReturnableEntries => ({
  designation: record?.designation || '',
  abbreviation: record?.abbreviation || '',
  capacity: record?.capacity ?? '',
  unitPrice: record?.unitPrice ?? '',
  weight: Math.round(toNumber(record?.weight)) || '',
  packagingType: record?.packagingType || 'consigned',
  currency: record?.currency || 'MGA',
  description: record?.description || '',
});

/** What is wrong, if anything. */
export function checkReturnable(kind: ReturnableKind, entries: ReturnableEntries): string | null {
  const { designation, capacity, packagingType } = entries;
  if (!designation.trim()) return 'La désignation est requise';
  if (kind === 'crate' && !(Number(capacity) >= 1)) return 'La capacité doit être ≥ 1';
  if (!packagingType) return kind === 'crate' ? 'Le type de conditionnement est requis' : 'Le type est requis';
  return null;
}

/** An emptied text is left out: the server computer keeps the old one. */
export function returnableFields(kind: ReturnableKind, entries: ReturnableEntries) {
  const { designation, abbreviation, capacity, unitPrice, weight, packagingType, currency, description } = entries;
  return {
    designation: designation.trim(),
    ...(kind === 'crate' && {
      abbreviation: abbreviation.trim().slice(0, ABBREVIATION_LENGTH) || undefined,
      capacity: Number(capacity),
    }),
    unitPrice: Number(unitPrice),
    weight: Math.max(0, Math.round(Number(weight))),
    packagingType,
    currency,
    description: description.trim() || undefined,
  };
}

const COLLECTIONS = { crate: 'crates', bottle: 'bottles' };
const NEW_IDS = { crate: newCrateId, bottle: newBottleId };

/** `record`: as it was read, to be corrected. `entry`: what the sheet keeps of a new one. Gives what the pages show now. */
export async function saveReturnable(
  kind: ReturnableKind,
  entries: ReturnableEntries,
  record: Returnable | undefined,
  entry: NewEntry,
): Promise<Returnable> {
  const fields = returnableFields(kind, entries);
  const id = await saveRecord({
    collection: COLLECTIONS[kind],
    id: record?.id,
    entry,
    newId: NEW_IDS[kind],
    fields,
    start: { stock: 0 },
  });
  return { ...record, ...fields, id, stock: record?.stock ?? 0 };
}
