import { watchHistory } from '../kit/modalStack';
import { appliquerLangue, langueInitiale } from '../link/language';
import type { Stop } from '../link/platform';
import { attacherTraductionPage, reinitialiserTraductionDom } from '../translation/page';
import { waitAtMost } from './waitAtMost';

export interface Screen {
  /** Brings back what the phone keeps outside the web view's own storage. The first screen waits for it. */
  restore?: () => Promise<unknown>;
  /** Draws the first screen; called once. The result takes it away. */
  show: () => Stop;
}

const RESTORE_MAX_MS = 3000;
const CATALOGUE_MAX_MS = 1500;

/** From the loaded code to the first screen, in the user's language when its catalogue is there in time. */
export function startScreen({ restore, show }: Screen): Stop {
  const language = langueInitiale();
  attacherTraductionPage();
  const catalogue = language === 'fr' ? undefined : appliquerLangue(language);
  const stops = [reinitialiserTraductionDom, watchHistory()];
  let stopped = false;
  void firstScreenReady(restore?.(), catalogue).then(() => {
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
