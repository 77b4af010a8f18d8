import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { vibrer } from '../kit/gestes';
import { Code } from '../kit/Num';
import { useDernier } from '../kit/useDernier';
import { type EtatLiaison, etatLiaison, onEtatLiaison } from '../link/etatWifi';
import { plateforme } from '../link/plateforme';
import { reglerChemin } from '../link/sondesWifi';
import { type ReglageChemin, wifiLocalConfigure } from '../link/wifiLocal';
import { creerCommandesWifi } from './commandesWifi';
import { LigneLiaison } from './LigneLiaison';
import { type OptionsSectionWifi, SectionWifi } from './SectionWifi';
import './ConnexionServeur.css';

const CHEMINS: { value: ReglageChemin; label: string; aide: string }[] = [
  { value: 'auto', label: 'Automatique', aide: 'Le Wi-Fi local quand le poste serveur répond, sinon Internet.' },
  {
    value: 'wifi',
    label: 'Wi-Fi local seulement',
    aide: 'Jamais par Internet : seulement sur le Wi-Fi du poste serveur.',
  },
  { value: 'internet', label: 'Internet seulement', aide: 'Toujours par Internet, comme avant.' },
];

/** The signed-in user's view of the link to the server computer, for phones that have the choice of the road. */
export function ConnexionServeurCard({ codeServeur = '' }: { codeServeur?: string }) {
  const [etat, setEtat] = useState(etatLiaison);
  const relire = useCallback(() => setEtat(etatLiaison()), []);
  useEffect(() => {
    relire();
    return onEtatLiaison(relire);
  }, [relire]);
  const sectionWifi = useSectionWifiLocal({
    etat,
    codeServeur,
    avecOubli: true,
    sansSession: false,
    apresChangement: relire,
  });

  const possible = { auto: true, wifi: wifiLocalConfigure(), internet: codeServeur !== '' };
  return (
    <section className="card card--rows connexion">
      <h2 className="card__title card__title--bar">Connexion au serveur</h2>
      <LigneLiaison icone="internet" titre="ID serveur">
        {codeServeur ? <Code>{codeServeur}</Code> : '—'}
      </LigneLiaison>
      <Joignable {...etat} />
      <div className="connexion__bloc">
        <LigneLiaison icone="chemin" titre="Chemin vers le serveur" />
        <div role="radiogroup" aria-label="Chemin vers le serveur">
          {CHEMINS.map(({ value, label, aide }) => (
            <label key={value} className="connexion__choix">
              <input
                type="radio"
                name="chemin"
                checked={etat.reglage === value}
                disabled={!possible[value]}
                onChange={() => {
                  vibrer(8);
                  reglerChemin(value);
                  relire();
                }}
              />
              <span className="action__text">
                {label}
                <span className="action__sub">{aide}</span>
              </span>
            </label>
          ))}
        </div>
      </div>
      <div className="connexion__bloc">{sectionWifi}</div>
    </section>
  );
}

function Joignable({ enLigne, chemin }: EtatLiaison) {
  if (!enLigne) {
    return (
      <LigneLiaison icone="hors-ligne" ton="danger" titre="Déconnecté">
        Reconnexion automatique…
      </LigneLiaison>
    );
  }
  return (
    <LigneLiaison icone={chemin === 'wifi' ? 'wifi' : 'internet'} ton="success" titre="Serveur joignable">
      {chemin === 'wifi' ? 'Wi-Fi local' : 'Internet'}
    </LigneLiaison>
  );
}

/**
 * The Wi-Fi of a paired phone, to show inside a card. What the user is doing there belongs to the calling screen, and
 * outlives the card. `apresChangement`: the section changed something, the screen reads the link again.
 */
export function useSectionWifiLocal({
  apresChangement,
  ...options
}: OptionsSectionWifi & { apresChangement: () => void }): ReactNode {
  const prevenir = useDernier(apresChangement);
  const { sansSession } = options;
  const [commandes] = useState(() => creerCommandesWifi({ sansSession, apresChangement: () => prevenir.current() }));
  return <SectionWifi {...options} commandes={commandes} />;
}

/** The version of the installed application, where its native part tells it. */
export function versionApplication(pont = plateforme.pont('ZuviUpdater')): string | undefined {
  try {
    const version = (pont as { currentVersion(): unknown }).currentVersion();
    return (typeof version === 'string' && version.trim()) || undefined;
  } catch {
    return undefined;
  }
}

export const libelleApplication = (version?: string): string => (version ? `ZUVI Mobile · v${version}` : 'ZUVI Mobile');
