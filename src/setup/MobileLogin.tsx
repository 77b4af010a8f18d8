import { useEffect, useReducer, useState } from 'react';
import { useConfirm } from '../kit/ConfirmProvider';
import { toucher } from '../kit/gestes';
import { Icone } from '../kit/icones';
import { Code } from '../kit/Num';
import { etatLiaison, onEtatLiaison } from '../link/etatWifi';
import { onRelayConnectionChange } from '../link/relais';
import { reglerChemin } from '../link/sondesWifi';
import { useKeyboardOpen } from '../shell/clavier';
import { libelleApplication, useSectionWifiLocal, versionApplication } from './ConnexionServeur';
import { type LiaisonConnexion, lireLiaisonConnexion } from './connexion';
import { FormulaireConnexion } from './FormulaireConnexion';
import { Logo } from './Logo';
import { questionReconfigurer, reconfigurer } from './reconfiguration';
import './MobileLogin.css';

/** Signs a user in. */
export function MobileLogin({ onLogin }: { onLogin: () => void }) {
  const clavier = useKeyboardOpen();
  const [liaison, relireLiaison] = useLiaisonConnexion();
  const [version] = useState(() => versionApplication());
  const [erreur, setErreur] = useState('');

  // Repairing the Wi-Fi is not interrupted by the Wi-Fi coming back.
  const [wifiOuvert, setWifiOuvert] = useState(false);
  if (liaison.wifiEnPanne && !wifiOuvert) setWifiOuvert(true);
  const sectionWifi = useSectionWifiLocal({
    etat: etatLiaison(),
    codeServeur: liaison.codeServeur,
    avecOubli: false,
    sansSession: true,
    apresChangement() {
      relireLiaison();
      setErreur('');
    },
  });

  return (
    <main className="page">
      <div className={clavier ? 'scroll login login--clavier' : 'scroll login'}>
        <EnTete compact={clavier} />
        <FormulaireConnexion clavier={clavier} erreur={erreur} setErreur={setErreur} onLogin={onLogin}>
          {liaison.offreAutomatique && (
            <button
              type="button"
              className="button button--outline tap"
              onClick={(e) => {
                toucher(e);
                reglerChemin('auto');
                setErreur('');
                relireLiaison();
              }}
            >
              <Icone role="internet" />
              <span>Passer en Automatique</span>
            </button>
          )}
        </FormulaireConnexion>
        {!clavier && (
          <>
            <CarteLiaison {...liaison} />
            <footer className="foot">
              <p>{libelleApplication(version)}</p>
              <p>Distribution & gestion de boissons</p>
            </footer>
          </>
        )}
        {wifiOuvert && liaison.wifiPossible && <section className="card card--pad login__wifi">{sectionWifi}</section>}
      </div>
    </main>
  );
}

/** The link as it is at each drawing, and what draws again after a change made here. */
function useLiaisonConnexion(): [LiaisonConnexion, () => void] {
  const [, relire] = useReducer((n: number) => n + 1, 0);
  useEffect(() => {
    const arrets = [onEtatLiaison(relire), onRelayConnectionChange(relire)];
    // It may have changed between the first drawing and now.
    relire();
    return () => {
      for (const arreter of arrets) arreter();
    };
  }, []);
  return [lireLiaisonConnexion(), relire];
}

/** A low bar while the keyboard takes half of the screen. */
function EnTete({ compact }: { compact: boolean }) {
  const confirmer = useConfirm();
  const reinitialiser = (
    <button
      type="button"
      className="icon-button tap"
      aria-label="Reconfigurer le serveur"
      onClick={async (e) => {
        toucher(e);
        if (await confirmer(questionReconfigurer('connexion'))) reconfigurer();
      }}
    >
      <Icone role="reglages" taille={22} />
    </button>
  );
  if (compact) {
    return (
      <header className="header header--primary">
        <Logo className="welcome__logo" />
        <h1 className="header__text header__title">ZUVI</h1>
        {reinitialiser}
      </header>
    );
  }
  return (
    <header className="welcome">
      {reinitialiser}
      <Logo className="welcome__logo" />
      <h1 className="welcome__name">ZUVI</h1>
      <p className="welcome__line">Gestion ERP — Distribution boissons</p>
    </header>
  );
}

function CarteLiaison({ enLigne, icone, chemin, codeServeur, wifiSeul }: LiaisonConnexion) {
  return (
    <section className="card card--row link-state">
      <span className={enLigne ? 'tile tile--success' : 'tile tile--danger'}>
        <Icone role={icone} />
      </span>
      <div className="action__text">
        <p className="card__title">{enLigne ? 'Serveur joignable' : 'Connexion au serveur…'}</p>
        <p className="action__sub">
          {wifiSeul ? (
            'Wi-Fi local'
          ) : (
            <>
              ID&nbsp;: <Code>{codeServeur || '—'}</Code>
            </>
          )}
        </p>
      </div>
      {chemin ? (
        <span className="chip chip--success">
          <i className="live-dot" />
          {chemin}
        </span>
      ) : (
        enLigne && <i className="live-dot" />
      )}
    </section>
  );
}
