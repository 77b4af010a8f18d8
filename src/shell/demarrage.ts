import { appliquerLangue, langueInitiale } from '../link/langue';
import { attacherTraductionPage } from '../translation/page';
import { auPlusTard } from './auPlusTard';

export interface Demarrage {
  /** Brings back what the phone keeps outside the web view's own storage. The first screen waits for it. */
  restaurer?: () => Promise<unknown>;
  /** Draws the first screen; called once. */
  afficher: () => void;
}

const RESTAURATION_MAX_MS = 3000;
const CATALOGUE_MAX_MS = 1500;

/** From the loaded code to the first screen, in the user's language when its catalogue is there in time. */
export async function demarrer({ restaurer, afficher }: Demarrage): Promise<void> {
  const langue = langueInitiale();
  attacherTraductionPage();
  const catalogue = langue === 'fr' ? undefined : appliquerLangue(langue);
  await premierEcranPret(restaurer?.(), catalogue);
  afficher();
}

/** Neither wait looks at how its work ended: a phone that cannot restore or translate still shows its first screen. */
export async function premierEcranPret(restauration?: Promise<unknown>, catalogue?: Promise<unknown>): Promise<void> {
  if (restauration) await auPlusTard(RESTAURATION_MAX_MS, restauration);
  if (catalogue) await auPlusTard(CATALOGUE_MAX_MS, catalogue);
}
