import { useEffect, useReducer, useSyncExternalStore } from 'react';
import { plateforme } from '../link/plateforme';
import { type EtatPresence, getPresenceWatcher } from './veilleur';

/** What the watcher knows; it runs while the component is shown and `actif`. `page`: see the watcher's `demarrer`. */
export function usePresence({ actif = true, page = false } = {}): EtatPresence {
  const { abonner, etat, demarrer, arreter } = getPresenceWatcher();
  useEffect(() => {
    if (!actif) return;
    demarrer(page);
    return () => arreter(page);
  }, [actif, page, demarrer, arreter]);
  return useSyncExternalStore(abonner, etat);
}

/** The phone's time, for what expires; draws again every `ms` while `actif`. */
export function useHorloge(actif: boolean, ms: number): number {
  const [, redessiner] = useReducer((n: number) => n + 1, 0);
  useEffect(() => (actif ? plateforme.chaque(ms, redessiner) : undefined), [actif, ms]);
  return plateforme.maintenant();
}
