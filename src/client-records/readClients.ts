import { listOf } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import { avecRelance } from '../link/avecRelance';
import { estErreurReseauOuServeur } from '../link/errors';
import type { Client } from './clientRecord';

/** Every customer of the business. */
export const lireClientsAvecRelance = (): Promise<readonly Client[]> =>
  avecRelance(async () => listOf<Client>(await apiRequest('/clients'), 'Réponse du serveur inattendue (clients)'), {
    relanceApresMs: 8_000,
    essaisSupplementaires: 1,
    relancerSurErreur: estErreurReseauOuServeur,
  });
