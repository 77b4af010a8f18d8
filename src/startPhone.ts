import { watchPrintErrors } from './kit/printing';
import { setCatalogueLoader } from './link/language';
import type { Stop } from './link/platform';
import { startLink } from './link/startLink';
import { restaurerCopieDurable } from './receipts/restoreReceipts';
import { type Screen, startScreen } from './shell/startUp';
import { startSlips } from './slips/slipsStore';
import { chargerCatalogue } from './translation/catalogue';

/**
 * The running phone, built in this order; the result stops it all. Nothing else starts by being imported. Tests of what
 * goes on behind the pages leave the screen out.
 */
export function startPhone(screen?: Screen): Stop {
  setCatalogueLoader(chargerCatalogue);
  const stops = [startLink(), startSlips(), watchPrintErrors()];
  if (screen) stops.push(startScreen({ restore: restaurerCopieDurable, ...screen }));
  return () => {
    for (const stop of stops.reverse()) stop();
  };
}
