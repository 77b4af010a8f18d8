import { watchUserReturn } from './account';
import { transport } from './etatWifi';
import { watchNetworkInfo } from './networkInfo';
import type { Stop } from './platform';
import { relay } from './relay';
import { getPairingToken, safely } from './session';
import { watchWifi } from './wifiProbes';

/**
 * Everything of the link that listens or repeats, in the order in which it hears of an event: the roads first, then
 * what asks the server computer something. The result stops it all and closes the relay connection.
 */
export function startLink(): Stop {
  // A paired phone opens its relay without waiting for a request, unless the first probe finds the Wi-Fi serving.
  safely(() => {
    transport.relaiEnVeille = Boolean(getPairingToken());
  });
  const stops = [relay.ecouter(), watchWifi(), watchNetworkInfo(), watchUserReturn()];
  return () => {
    for (const stop of stops) stop();
    relay.disconnect();
  };
}
