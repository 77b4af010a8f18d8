import { ecouterRetourUtilisateur } from './compte';
import { transport } from './etatWifi';
import { ecouterInfoReseau } from './infoReseau';
import type { Annuler } from './plateforme';
import { relais } from './relais';
import { getPairingToken, sansEchec } from './session';
import { ecouterWifi } from './sondesWifi';

/**
 * Everything of the link that listens or repeats, in the order in which it hears of an event: the roads first, then
 * what asks the server computer something. The result stops it all and closes the relay connection.
 */
export function demarrerLien(): Annuler {
  // A paired phone opens its relay without waiting for a request, unless the first probe finds the Wi-Fi serving.
  sansEchec(() => {
    transport.relaiEnVeille = Boolean(getPairingToken());
  });
  const arrets = [relais.ecouter(), ecouterWifi(), ecouterInfoReseau(), ecouterRetourUtilisateur()];
  return () => {
    for (const arreter of arrets) arreter();
    relais.disconnect();
  };
}
