import { ecouterRetourUtilisateur } from './compte';
import { etatLiaison } from './etatWifi';
import { ecouterInfoReseau } from './infoReseau';
import type { Annuler } from './plateforme';
import { lireCodeServeur, relais } from './relais';
import { getPairingToken } from './session';
import { ecouterWifi } from './sondesWifi';

/**
 * Everything of the link that listens or repeats, in the order in which it hears of an event: the roads first, then
 * what asks the server computer something. The result stops it all and closes the relay connection.
 */
export function demarrerLien(): Annuler {
  const arrets = [relais.ecouter(), ecouterWifi(), ecouterInfoReseau(), ecouterRetourUtilisateur()];
  // Nothing else opens the relay before the first request, and the sign-in screen waits for it.
  if (getPairingToken() && lireCodeServeur() && etatLiaison().chemin === 'internet') relais.connect().catch(() => {});
  return () => {
    for (const arreter of arrets) arreter();
    relais.disconnect();
  };
}
