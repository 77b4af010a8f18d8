import type { Business } from '../../dev-server/core';
import { STORAGE_KEYS } from '../../src/link/keys';
import { signedInStorage } from '../roads/practice';

/** What a phone keeps that starts with the slip list, in French. */
export const listStorage = async (business: Business): Promise<Record<string, string>> => ({
  ...(await signedInStorage(business, 'recouvre')),
  [STORAGE_KEYS.warehouse]: '3',
  [STORAGE_KEYS.language]: 'fr',
});
