import { watchHistory } from '../kit/sheets/modalStack';
import { appliquerLangue, langueInitiale } from '../link/language';
import type { Stop } from '../link/platform';
import { waitAtMost } from '../link/waitAtMost';
import { attacherTraductionPage, reinitialiserTraductionDom } from '../translation/page';

/** Gets the interface ready. The result draws the first screen, and is called once; what that gives takes it away. */
export type LoadInterface = () => Promise<() => Stop>;

const RESTORE_MAX_MS = 3000;
const CATALOGUE_MAX_MS = 1500;
/** Too short to be noticed. A slow phone takes longer to draw a page without its records, and then again with them. */
const READ_MAX_MS = 50;

/**
 * From the loaded code to the first screen, in the user's language when its catalogue is there in time. `restoring` brings
 * back what the phone keeps outside the web view's own storage: the first screen waits for it. `reading` fetches what the
 * first page shows: on a fast link the page is drawn with it at once.
 */
export function startScreen(load: LoadInterface, restoring: Promise<unknown>, reading?: Promise<unknown>): Stop {
  const loading = load();
  const language = langueInitiale();
  attacherTraductionPage();
  const catalogue = language === 'fr' ? undefined : appliquerLangue(language);
  const stops = [reinitialiserTraductionDom, watchHistory()];
  let stopped = false;
  void Promise.all([loading, firstScreenReady(restoring, catalogue)]).then(async ([show]) => {
    if (reading) await waitAtMost(READ_MAX_MS, reading);
    if (!stopped) stops.push(show());
  });
  return () => {
    stopped = true;
    for (const stop of stops.reverse()) stop();
  };
}

/** Neither wait looks at how its work ended: a phone that cannot restore or translate still shows its first screen. */
export async function firstScreenReady(restoring?: Promise<unknown>, catalogue?: Promise<unknown>): Promise<void> {
  if (restoring) await waitAtMost(RESTORE_MAX_MS, restoring);
  if (catalogue) await waitAtMost(CATALOGUE_MAX_MS, catalogue);
}
