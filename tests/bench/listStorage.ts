import type { Business } from '../../dev-server/core';
import { CLES } from '../../src/link/cles';
import { signedInStorage } from '../roads/practice';

/** What a phone keeps that starts with the slip list, in French. */
export const listStorage = async (business: Business): Promise<Record<string, string>> => ({
  ...(await signedInStorage(business, 'recouvre')),
  [CLES.entrepot]: '3',
  [CLES.langue]: 'fr',
});
