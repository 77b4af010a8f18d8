import { useEffect, useReducer, useSyncExternalStore } from 'react';
import { platform } from '../link/platform';
import { type EtatPresence, getPresenceWatcher } from './watcher';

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

/** The phone's time, for what expires; draws again every `ms` while `active`. */
export function useClock(active: boolean, ms: number): number {
  const [, redraw] = useReducer((n: number) => n + 1, 0);
  useEffect(() => (active ? platform.every(ms, redraw) : undefined), [active, ms]);
  return platform.now();
}
