import type { IconName } from '../kit/icons';
import { login } from '../link/account';
import { messageOf } from '../link/errors';
import { isRelayConnected, lireCodeServeur } from '../link/relay/relay';
import { clearLogoutReason } from '../link/session';
import { etatLiaison, relaiEnDifficulte } from '../link/wifi/etatWifi';
import { pontLanPresent } from '../link/wifi/pontLan';
import { wifiLocalConfigure } from '../link/wifi/wifiLocal';
import { messageCertificatCourt } from '../link/wifi/wifiTexts';
import { retenirNomRecent } from './recentNames';

/** Signs the user in. Gives the sentence to show when that fails. */
export async function signIn(username: string, password: string): Promise<string | undefined> {
  clearLogoutReason();
  const name = username.trim();
  try {
    await login(name, password);
  } catch (error) {
    return messageCertificatCourt(messageOf(error) || 'Identifiants invalides');
  }
  retenirNomRecent(name);
  return undefined;
}

/** The link to the server computer, as far as it matters to somebody who is not signed in. */
export interface SignInLink {
  online: boolean;
  icon: IconName;
  /** Absent where the phone has one road only. */
  route?: 'Internet' | 'Wi-Fi local';
  serverCode: string;
  /** The phone knows its server computer by its address on the Wi-Fi alone. */
  wifiOnly: boolean;
  /** The Wi-Fi is set up on this phone, which can use it. */
  wifiPossible: boolean;
  /** Signing in waits for the Wi-Fi, and the Wi-Fi does not serve. */
  wifiFailed: boolean;
  /** "Wi-Fi local seulement" keeps the phone off the Internet, which might serve. */
  offersAutomatic: boolean;
}

export function readSignInLink(): SignInLink {
  const bridge = pontLanPresent();
  const serverCode = lireCodeServeur();
  const wifiSetUp = wifiLocalConfigure();
  const { enLigne: reachable, chemin, reglage, wifi } = etatLiaison();

  const online = bridge ? reachable : isRelayConnected();
  const byInternet = bridge && chemin === 'internet';
  const needsWifi = !serverCode || reglage === 'wifi' || relaiEnDifficulte();
  return {
    online,
    icon: !online ? 'offline' : byInternet ? 'internet' : 'wifi',
    route: !bridge || !online ? undefined : byInternet ? 'Internet' : 'Wi-Fi local',
    serverCode,
    wifiOnly: bridge && !serverCode && wifiSetUp,
    wifiPossible: bridge && wifiSetUp,
    wifiFailed: bridge && wifiSetUp && needsWifi && (wifi === 'injoignable' || wifi === 'empreinte'),
    offersAutomatic: bridge && serverCode !== '' && reglage === 'wifi' && wifi !== 'ok',
  };
}
