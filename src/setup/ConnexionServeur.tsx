import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { RadioRows } from '../kit/fields/RadioRows';
import { Code } from '../kit/Num';
import { useLatest } from '../kit/useLatest';
import { platform } from '../link/platform';
import { type EtatLiaison, etatLiaison, onEtatLiaison } from '../link/wifi/etatWifi';
import { type RouteSetting, wifiLocalConfigure } from '../link/wifi/wifiLocal';
import { reglerChemin } from '../link/wifi/wifiProbes';
import { LinkRow } from './LinkRow';
import { WifiSection, type WifiSectionOptions } from './WifiSection';
import { createWifiCommands } from './wifiCommands';
import './ConnexionServeur.css';

const CHEMINS: { value: RouteSetting; label: string; help: string }[] = [
  { value: 'auto', label: 'Automatique', help: 'Le Wi-Fi local quand le poste serveur répond, sinon Internet.' },
  {
    value: 'wifi',
    label: 'Wi-Fi local seulement',
    help: 'Jamais par Internet : seulement sur le Wi-Fi du poste serveur.',
  },
  { value: 'internet', label: 'Internet seulement', help: 'Toujours par Internet, comme avant.' },
];

/** The signed-in user's view of the link to the server computer, for phones that have the choice of the road. */
export function ConnexionServeurCard({ codeServeur = '' }: { codeServeur?: string }) {
  const [etat, setEtat] = useState(etatLiaison);
  const reread = useCallback(() => setEtat(etatLiaison()), []);
  useEffect(() => {
    reread();
    return onEtatLiaison(reread);
  }, [reread]);
  const wifiSection = useSectionWifiLocal({
    etat,
    codeServeur,
    avecOubli: true,
    sansSession: false,
    apresChangement: reread,
  });

  const possible = { auto: true, wifi: wifiLocalConfigure(), internet: codeServeur !== '' };
  return (
    <section className="card card--rows connection">
      <h2 className="card__title card__title--bar">Connexion au serveur</h2>
      <LinkRow icon="internet" title="ID serveur">
        {codeServeur ? <Code>{codeServeur}</Code> : '—'}
      </LinkRow>
      <Reachability {...etat} />
      <div className="connection__block">
        <LinkRow icon="route" title="Chemin vers le serveur" />
        <RadioRows
          label="Chemin vers le serveur"
          options={CHEMINS.map((road) => ({ ...road, disabled: !possible[road.value] }))}
          value={etat.reglage}
          onChange={(road) => {
            reglerChemin(road);
            reread();
          }}
        />
      </div>
      <div className="connection__block">{wifiSection}</div>
    </section>
  );
}

function Reachability({ enLigne, chemin }: EtatLiaison) {
  if (!enLigne) {
    return (
      <LinkRow icon="offline" tone="danger" title="Déconnecté">
        Reconnexion automatique…
      </LinkRow>
    );
  }
  return (
    <LinkRow icon={chemin === 'wifi' ? 'wifi' : 'internet'} tone="success" title="Serveur joignable">
      {chemin === 'wifi' ? 'Wi-Fi local' : 'Internet'}
    </LinkRow>
  );
}

/**
 * The Wi-Fi of a paired phone, to show inside a card. What the user is doing there belongs to the calling screen, and
 * outlives the card. `apresChangement`: the section changed something, the screen reads the link again.
 */
export function useSectionWifiLocal({
  apresChangement,
  ...options
}: WifiSectionOptions & { apresChangement: () => void }): ReactNode {
  const tell = useLatest(apresChangement);
  const { sansSession } = options;
  const [commands] = useState(() => createWifiCommands({ sansSession, apresChangement: () => tell.current() }));
  return <WifiSection {...options} commands={commands} />;
}

/** The version of the installed application, where its native part tells it. */
export function versionApplication(bridge = platform.bridge('ZuviUpdater')): string | undefined {
  try {
    const version = (bridge as { currentVersion(): unknown }).currentVersion();
    return (typeof version === 'string' && version.trim()) || undefined;
  } catch {
    return undefined;
  }
}

export const libelleApplication = (version?: string): string => (version ? `ZUVI Mobile · v${version}` : 'ZUVI Mobile');
