import { lireCodeServeur } from '../link/relay';
import { currentUser, getAuthToken, getPairingToken, getWarehouseId } from '../link/session';
import { wifiLocalConfigure } from '../link/wifiLocal';

export type RootScreen = 'installation' | 'connexion' | 'entrepot' | 'pages';

/** What the phone's storage says is still missing before the user can work. */
export function chooseScreen(): RootScreen {
  if (!getPairingToken() || !(lireCodeServeur() || wifiLocalConfigure())) return 'installation';
  if (!getAuthToken() || !currentUser()) return 'connexion';
  return getWarehouseId() ? 'pages' : 'entrepot';
}
