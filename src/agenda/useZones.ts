import { useRead } from '../kit/reads/useRead';
import { apiRequest } from '../link/apiRequest';
import { avecRelance } from '../link/avecRelance';
import { estErreurReseauOuServeur } from '../link/errors';
import { zonesInOrder } from './recoveryAgenda';

/** The zones in which customers are delivered. */
export const useZones = () =>
  useRead({
    of: 'zones',
    read: async () =>
      zonesInOrder(
        await avecRelance(() => apiRequest('/delivery_zones'), {
          relanceApresMs: 8_000,
          essaisSupplementaires: 1,
          relancerSurErreur: estErreurReseauOuServeur,
        }),
      ),
    failure: 'Erreur de chargement',
  });
