import { useEffect, useState, useSyncExternalStore } from 'react';
import { platform, type Stop } from '../link/platform';
import { type EtatLiaison, etatLiaison, onEtatLiaison } from '../link/wifi/etatWifi';
import { Icon } from './icons';
import { useLatest } from './useLatest';

/** Whether a request can reach the server computer now. */
export function useOnline(): { online: boolean } {
  return { online: useSyncExternalStore(onEtatLiaison, () => etatLiaison().enLigne) };
}

/** While enabled, calls back when the link comes back or takes the other route. */
export function useReloadOnReconnect(enabled: boolean, callback: () => void): void {
  const reload = useLatest(callback);
  useEffect(() => (enabled ? onLinkReturn(() => reload.current()) : undefined), [enabled, reload]);
}

export function onLinkReturn(reload: () => void): Stop {
  let before = etatLiaison();
  return onEtatLiaison((state) => {
    const returned = isBack(before, state);
    before = state;
    if (returned) reload();
  });
}

const isBack = (before: EtatLiaison, after: EtatLiaison): boolean =>
  after.enLigne && (!before.enLigne || before.chemin !== after.chemin);

/** A link that comes back sooner is no news for the user. */
const BANNER_AFTER_MS = 2_500;

/** `actif` is false on the screens before the shell: there the link has its own place. */
export function BandeauHorsLigne({ actif = true }: { actif?: boolean }) {
  const { online } = useOnline();
  const offline = actif && !online;
  const [waited, setWaited] = useState(false);
  useEffect(() => {
    if (!offline) return;
    const cancel = platform.after(BANNER_AFTER_MS, () => setWaited(true));
    return () => {
      cancel();
      setWaited(false);
    };
  }, [offline]);
  return offline && waited ? <BandeauHorsLigneVue /> : null;
}

function BandeauHorsLigneVue() {
  return (
    <div className="banner" role="status">
      <Icon name="offline" />
      <span>{messageHorsLigne()}</span>
    </div>
  );
}

const messageHorsLigne = (): string => 'Hors ligne — les encaissements restent possibles, le reste attendra le réseau.';
