import type { RoleIcone } from '../kit/icones';
import { login } from '../link/compte';
import { etatLiaison, relaiEnDifficulte } from '../link/etatWifi';
import { pontLanPresent } from '../link/pontLan';
import { isRelayConnected, lireCodeServeur } from '../link/relais';
import { clearLogoutReason } from '../link/session';
import { messageCertificatCourt } from '../link/textesWifi';
import { wifiLocalConfigure } from '../link/wifiLocal';
import { retenirNomRecent } from './nomsRecents';

/** Signs the user in. Gives the sentence to show when that fails. */
export async function connecter(identifiant: string, motDePasse: string): Promise<string | undefined> {
  clearLogoutReason();
  const nom = identifiant.trim();
  try {
    await login(nom, motDePasse);
  } catch (erreur) {
    return messageCertificatCourt((erreur instanceof Error && erreur.message) || 'Identifiants invalides');
  }
  retenirNomRecent(nom);
  return undefined;
}

/** The link to the server computer, as far as it matters to somebody who is not signed in. */
export interface LiaisonConnexion {
  enLigne: boolean;
  icone: RoleIcone;
  /** Absent where the phone has one road only. */
  chemin?: 'Internet' | 'Wi-Fi local';
  codeServeur: string;
  /** The phone knows its server computer by its address on the Wi-Fi alone. */
  wifiSeul: boolean;
  /** The Wi-Fi is set up on this phone, which can use it. */
  wifiPossible: boolean;
  /** Signing in waits for the Wi-Fi, and the Wi-Fi does not serve. */
  wifiEnPanne: boolean;
  /** "Wi-Fi local seulement" keeps the phone off the Internet, which might serve. */
  offreAutomatique: boolean;
}

export function lireLiaisonConnexion(): LiaisonConnexion {
  const pont = pontLanPresent();
  const codeServeur = lireCodeServeur();
  const wifiConfigure = wifiLocalConfigure();
  const { enLigne: joignable, chemin, reglage, wifi } = etatLiaison();

  const enLigne = pont ? joignable : isRelayConnected();
  const parInternet = pont && chemin === 'internet';
  const attendWifi = !codeServeur || reglage === 'wifi' || relaiEnDifficulte();
  return {
    enLigne,
    icone: !enLigne ? 'hors-ligne' : parInternet ? 'internet' : 'wifi',
    chemin: !pont || !enLigne ? undefined : parInternet ? 'Internet' : 'Wi-Fi local',
    codeServeur,
    wifiSeul: pont && !codeServeur && wifiConfigure,
    wifiPossible: pont && wifiConfigure,
    wifiEnPanne: pont && wifiConfigure && attendWifi && (wifi === 'injoignable' || wifi === 'empreinte'),
    offreAutomatique: pont && codeServeur !== '' && reglage === 'wifi' && wifi !== 'ok',
  };
}
