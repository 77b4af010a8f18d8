/* Whether an earlier send has turned an order into its delivery note. */

import { toNumber } from '../../kit/cents';
import { recordsOf } from '../../kit/reads/recordValues';
import { type DocumentLine, goodsOf, type Order } from '../../orders/orderRecord';
import type { DeliveryNote } from '../deliveryRecord';
import { type LineWarehouses, productIdOf } from './conversionLines';
import { avecDelai, type DocumentRead, lireDocument } from './conversionRequests';

/** What the server computer answers about a key. */
interface KeyAnswer {
  dejaCree?: unknown;
  deliveryNoteId?: unknown;
  deliveryNoteNumber?: unknown;
}

export interface LecturesConversion {
  lireBc(orderId: string): Promise<DocumentRead<Order>>;
  /** Every note of the order. */
  lireBls(orderId: string): Promise<readonly DeliveryNote[]>;
  /** Asks whether the key has made a note, and converts nothing. */
  verifierCle(orderId: string, key: string): Promise<KeyAnswer | null>;
}

export const CONVERT = '/_operations/delivery-convert';

export const lecturesConversion: LecturesConversion = {
  lireBc: (orderId) => lireDocument('orders', orderId),
  async lireBls(orderId) {
    const options = { method: 'POST', body: { where: { orderId } } };
    return recordsOf<DeliveryNote>(await avecDelai('/delivery_notes/query', options));
  },
  verifierCle: (orderId, idempotencyKey) =>
    avecDelai(CONVERT, { method: 'POST', body: { orderId, idempotencyKey, verifierCle: true } }, true),
};

interface CreatedNote {
  id: string | null;
  numero: string | null;
  /** The fingerprint of its lines, when they could be read. */
  lignes?: string;
}

/**
 * "inconnu": the order could not be read. "pasCree": it still waits. "cree": this key has made its note. "autre": it was
 * converted, and not under this key.
 */
export type Finding = { etat: 'inconnu' | 'pasCree' } | ({ etat: 'cree' | 'autre' } & CreatedNote);

/** Never fails. A delivered order counts as converted by this key, unless the server computer denies it. */
export async function verifierBlDejaCree(reads: LecturesConversion, orderId: string, key: string): Promise<Finding> {
  const order = await reads.lireBc(orderId).catch(() => null);
  if (order?.status !== 'found' || order.doc.deletedAt) return { etat: 'inconnu' };
  if (order.doc.status !== 'delivered') return { etat: 'pasCree' };

  const notes = await reads.lireBls(orderId).catch(() => []);
  const newest = newestOf(notes);
  const [id, numero] = [textOrNull(newest?.id), textOrNull(newest?.number)];
  const answer = await reads.verifierCle(orderId, key).catch(() => null);
  if (answer?.dejaCree === false) return { etat: 'autre', id, numero };
  const isNamed = answer?.dejaCree === true;
  const noteId = (isNamed && textOrNull(answer.deliveryNoteId)) || id;
  return {
    etat: 'cree',
    id: noteId,
    numero: (isNamed && textOrNull(answer.deliveryNoteNumber)) || numero,
    lignes: empreinteBl(notes, noteId),
  };
}

export const textOrNull = (value: unknown): string | null => String(value ?? '') || null;

/** Among equal times the first one stays. */
const newestOf = (notes: readonly DeliveryNote[]): DeliveryNote | undefined =>
  notes
    .filter(({ deletedAt }) => !deletedAt)
    .reduce<DeliveryNote | undefined>(
      (newest, note) => (newest && dateBl(newest) >= dateBl(note) ? newest : note),
      undefined,
    );

const dateBl = ({ createdAt, date }: Pick<DeliveryNote, 'createdAt' | 'date'>): number =>
  Date.parse(createdAt || date) || 0;

/** What a send delivers, and from where: two sends with the same one make the same note. */
export const empreinteLignes = (lines: readonly DocumentLine[], warehouses: LineWarehouses): string =>
  lines
    .map((line) => {
      const id = line.id ?? '';
      return `${id}:${productIdOf(line)}:${toNumber(line.quantity)}:${warehouses[id] ?? ''}`;
    })
    .sort()
    .join('|');

/** The same of a note that is read back. */
export function empreinteBl(notes: readonly DeliveryNote[], id: string | null): string | undefined {
  const goods = goodsOf(notes.find((note) => String(note.id) === id) ?? {});
  const warehouses = Object.fromEntries(goods.map((line) => [line.id ?? '', String(line.warehouseId ?? '')]));
  return goods.length > 0 ? empreinteLignes(goods, warehouses) : undefined;
}
