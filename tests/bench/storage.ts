import type { Business } from '../../dev-server/core';
import { STORAGE_KEYS } from '../../src/link/keys';
import { signedInStorage } from '../roads/practice';

/** What a phone keeps that starts in French. A collector's starts with the slip list. */
export const frenchStorage = async (business: Business, username = 'recouvre'): Promise<Record<string, string>> => ({
  ...(await signedInStorage(business, username)),
  [STORAGE_KEYS.warehouse]: '3',
  [STORAGE_KEYS.language]: 'fr',
});
