import { useEffect, useReducer } from 'react';
import { toucher } from '../kit/gestes';
import { Icone } from '../kit/icones';
import {
  ecouterMiseAJour,
  etatSuivant,
  installerMiseAJour,
  MISE_A_JOUR_AU_REPOS,
  presenterMiseAJour,
  verifierMiseAJour,
} from './miseAJour';

export function CarteMiseAJour({ version }: { version: string | undefined }) {
  const [etat, noter] = useReducer(etatSuivant, MISE_A_JOUR_AU_REPOS);
  useEffect(() => ecouterMiseAJour(noter), []);
  const { offre, phase } = etat;
  const { icone, ton, titre, detail, bouton, libelle, occupe } = presenterMiseAJour(etat, version);
  return (
    <section className="card card--pad stack">
      <div className="profil__ligne" role="status">
        <span className={`tile tile--${ton}`}>
          <Icone role={icone} />
        </span>
        <div className="action__text">
          <h2 className="card__title">{titre}</h2>
          <p className="action__sub">{detail}</p>
        </div>
      </div>
      {bouton === 'installer' && offre ? (
        <button
          type="button"
          className="button button--accent tap"
          onClick={(e) => {
            toucher(e, 20);
            installerMiseAJour(offre, noter);
          }}
        >
          <Icone role="telecharger" />
          <span>{libelle}</span>
        </button>
      ) : (
        <button
          type="button"
          className="button tap"
          disabled={occupe}
          onClick={(e) => {
            toucher(e, 15);
            verifierMiseAJour(noter);
          }}
        >
          <Icone role={phase === 'checking' ? 'attente' : 'actualiser'} />
          <span>{libelle}</span>
        </button>
      )}
      {phase === 'downloading' && <p className="action__sub">Suivez la progression dans les notifications Android.</p>}
    </section>
  );
}
