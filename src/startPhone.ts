import { watchPrintErrors } from './kit/printing/printing';
import { setCatalogueLoader } from './link/language';
import { restoreMarkers } from './link/markerStorage';
import type { Stop } from './link/platform';
import { startLink } from './link/startLink';
import { restaurerCopieDurable } from './receipts/restoreReceipts';
import { openFirstPage } from './shell/firstPage';
import { type LoadInterface, startScreen } from './shell/startUp';
import { readSlipsIfFree, startSlips } from './slips/slipsStore';
import { chargerCatalogue } from './translation/catalogue';

/**
 * The running phone, built in this order; the result stops it all. Nothing else starts by being imported. Tests of what
 * goes on behind the pages leave the interface out.
 */
export function startPhone(loadInterface?: LoadInterface): Stop {
  setCatalogueLoader(chargerCatalogue);
  const markers = restoreMarkers();
  const stops = [startLink(), startSlips(), watchPrintErrors()];
  if (loadInterface) {
    const restoring = Promise.all([markers, restaurerCopieDurable()]);
    // The interface's modules take a slow phone a while: what its first page waits for is asked for before they run.
    const reading = openFirstPage() === '/bordereaux' ? readSlipsIfFree() : undefined;
    stops.push(startScreen(loadInterface, restoring, reading));
  }
  return () => {
    for (const stop of stops.reverse()) stop();
  };
}
