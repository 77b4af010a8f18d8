import { useEffect, useState, useSyncExternalStore } from 'react';
import { type EtatLiaison, etatLiaison, onEtatLiaison } from '../link/etatWifi';
import { type Annuler, plateforme } from '../link/plateforme';
import { Icone } from './icones';
import { useDernier } from './useDernier';

/** Whether a request can reach the server computer now. */
export function useOnline(): { online: boolean } {
  return { online: useSyncExternalStore(onEtatLiaison, () => etatLiaison().enLigne) };
}

/** While enabled, calls back when the link comes back or takes the other route. */
export function useReloadOnReconnect(enabled: boolean, callback: () => void): void {
  const recharger = useDernier(callback);
  useEffect(() => (enabled ? surRetourLiaison(() => recharger.current()) : undefined), [enabled, recharger]);
}

export function surRetourLiaison(recharger: () => void): Annuler {
  let avant = etatLiaison();
  return onEtatLiaison((etat) => {
    const revenue = estDeRetour(avant, etat);
    avant = etat;
    if (revenue) recharger();
  });
}

const estDeRetour = (avant: EtatLiaison, apres: EtatLiaison): boolean =>
  apres.enLigne && (!avant.enLigne || avant.chemin !== apres.chemin);

/** A link that comes back sooner is no news for the user. */
const ATTENTE_BANDEAU_MS = 2_500;

/** `actif` is false on the screens before the shell: there the link has its own place. */
export function BandeauHorsLigne({ actif = true }: { actif?: boolean }) {
  const { online } = useOnline();
  const horsLigne = actif && !online;
  const [attendu, setAttendu] = useState(false);
  useEffect(() => {
    if (!horsLigne) return;
    const annuler = plateforme.apres(ATTENTE_BANDEAU_MS, () => setAttendu(true));
    return () => {
      annuler();
      setAttendu(false);
    };
  }, [horsLigne]);
  return horsLigne && attendu ? <BandeauHorsLigneVue /> : null;
}

export function BandeauHorsLigneVue() {
  return (
    <div className="banner" role="status">
      <Icone role="hors-ligne" />
      <span>{messageHorsLigne()}</span>
    </div>
  );
}

export const messageHorsLigne = (): string =>
  'Hors ligne — les encaissements restent possibles, le reste attendra le réseau.';
