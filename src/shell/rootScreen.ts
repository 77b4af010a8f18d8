import { lireCodeServeur } from '../link/relay/relay';
import { currentUser, getAuthToken, getPairingToken, getWarehouseId } from '../link/session';
import { wifiLocalConfigure } from '../link/wifi/wifiLocal';

export type RootScreen = 'setup' | 'sign-in' | 'warehouse' | 'pages';

/** What the phone's storage says is still missing before the user can work. */
export function chooseScreen(): RootScreen {
  if (!getPairingToken() || !(lireCodeServeur() || wifiLocalConfigure())) return 'setup';
  if (!getAuthToken() || !currentUser()) return 'sign-in';
  return getWarehouseId() ? 'pages' : 'warehouse';
}
