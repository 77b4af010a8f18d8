import { useRead } from '../kit/useRead';
import { apiRequest } from '../link/apiRequest';
import { avecRelance } from '../link/avecRelance';
import { zonesInOrder } from './recoveryAgenda';
import { estErreurReseauOuServeur } from './slipsStore';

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
