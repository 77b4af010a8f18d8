import { watchUserReturn } from './account';
import { watchNetworkInfo } from './networkInfo';
import type { Stop } from './platform';
import { relay } from './relay/relay';
import { safely } from './safely';
import { getPairingToken } from './session';
import { relaiAutorise } from './wifi/etatWifi';
import { lireChemin } from './wifi/wifiLocal';
import { watchWifi } from './wifi/wifiProbes';

/**
 * Everything of the link that listens or repeats, in the order in which it hears of an event: the roads first, then
 * what asks the server computer something. The result stops it all and closes the relay connection.
 */
export function startLink(): Stop {
  const stops = [relay.ecouter(), watchWifi(), watchNetworkInfo(), watchUserReturn()];
  // Beside the first look at the Wi-Fi, which can take seconds. If that serves, the relay sleeps again.
  safely(() => {
    if (getPairingToken() && relaiAutorise(lireChemin())) relay.connect().catch(() => {});
  });
  return () => {
    for (const stop of stops) stop();
    relay.disconnect();
  };
}
