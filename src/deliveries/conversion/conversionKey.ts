/*
 * The key under which an order is turned into its delivery note. The server computer makes one note of a key, for good. So a
 * key that has left stays with its order until it is known what became of it, also when the phone ends the application. One
 * that never left is worth nothing.
 */

import { nouvelUuid } from '../../link/keys';
import {
  effacerMarqueEcriture,
  isMarkerPast,
  lireMarqueEcriture,
  PREFIXE_MARQUE_ECRITURE,
  poserMarqueEcriture,
} from '../../link/markerStorage';
import { platform } from '../../link/platform';
import { safely } from '../../link/safely';

/** A key under which something has left, as the phone keeps it. The sign-in token stays as it is meanwhile. */
interface SentKey {
  cle: string;
  envoye: true;
  /** When it was first stored, in ms. */
  creeLe: number;
  /** The fingerprint of the last send that left and failed. */
  dernierEnvoi: string | null;
}

const FORME_CLE_BL = /^[A-Za-z0-9._:-]{6,80}$/;

/** By order. */
const unsentKeys = new Map<string, string>();
const failedAt = new Map<string, number>();

/** The order's key; a new one when it has none. */
export function cleTransformation(orderId: string): string {
  const known = sentKey(orderId)?.cle ?? unsentKeys.get(orderId);
  if (known) return known;
  const key = nouvelleCleTransformation();
  unsentKeys.set(orderId, key);
  return key;
}

/** Whether the server computer may have made a note under the order's key. */
export const cleEnvoyee = (orderId: string): boolean => sentKey(orderId) !== undefined;

/** It is known what became of the order. */
export function oublierCle(orderId: string): void {
  unsentKeys.delete(orderId);
  failedAt.delete(orderId);
  effacerMarqueEcriture(storageKey(orderId));
}

export const libererCleNonEnvoyee = (orderId: string): void => void unsentKeys.delete(orderId);

/** To call before a send leaves; and once one has left and failed, with its fingerprint. */
export function noteSend(orderId: string, cle: string, fingerprint?: string): void {
  const now = platform.now();
  const known = sentKey(orderId);
  const { creeLe, dernierEnvoi } = known?.cle === cle ? known : { creeLe: now, dernierEnvoi: null };
  const sent: SentKey = { cle, envoye: true, creeLe, dernierEnvoi: fingerprint ?? dernierEnvoi };
  unsentKeys.delete(orderId);
  if (fingerprint !== undefined) failedAt.set(orderId, now);
  poserMarqueEcriture(storageKey(orderId), JSON.stringify(sent));
}

/** When the last send failed; after a new start of the application, when the first one left. */
export const lastSendAt = (orderId: string): number =>
  failedAt.get(orderId) ?? sentKey(orderId)?.creeLe ?? Number.NEGATIVE_INFINITY;

export function sentKey(orderId: string): SentKey | undefined {
  const key = storageKey(orderId);
  const text = lireMarqueEcriture(key);
  if (text === null) return undefined;
  const { cle, creeLe, dernierEnvoi } = safely(() => JSON.parse(text) as Partial<SentKey> | null) ?? {};
  if (typeof cle !== 'string' || typeof creeLe !== 'number' || isMarkerPast(key, creeLe)) {
    effacerMarqueEcriture(key);
    return undefined;
  }
  if (!FORME_CLE_BL.test(cle)) return undefined;
  return { cle, envoye: true, creeLe, dernierEnvoi: typeof dernierEnvoi === 'string' ? dernierEnvoi : null };
}

const storageKey = (orderId: string) => `${PREFIXE_MARQUE_ECRITURE}transformerBl.${orderId}`;

const nouvelleCleTransformation = () => `TR-${platform.now().toString(36)}-${nouvelUuid()}`.slice(0, 80);
