import { useEffect, useReducer, useState } from 'react';
import { Button, IconButton } from '../kit/Button';
import { Icon } from '../kit/icons';
import { Code } from '../kit/Num';
import { useConfirm } from '../kit/sheets/ConfirmProvider';
import { onRelayConnectionChange } from '../link/relay/relay';
import { etatLiaison, onEtatLiaison } from '../link/wifi/etatWifi';
import { reglerChemin } from '../link/wifi/wifiProbes';
import { useKeyboardOpen } from '../shell/keyboard';
import { libelleApplication, useSectionWifiLocal, versionApplication } from './ConnexionServeur';
import { Logo } from './Logo';
import { reconfigure, reconfigureQuestion } from './reconfiguration';
import { SignInForm } from './SignInForm';
import { readSignInLink, type SignInLink } from './signIn';
import './MobileLogin.css';

/** Signs a user in. */
export function MobileLogin({ onLogin }: { onLogin: () => void }) {
  const keyboardOpen = useKeyboardOpen();
  const [link, refreshLink] = useSignInLink();
  const [version] = useState(() => versionApplication());
  const [error, setError] = useState('');

  // Repairing the Wi-Fi is not interrupted by the Wi-Fi coming back.
  const [wifiOpen, setWifiOpen] = useState(false);
  if (link.wifiFailed && !wifiOpen) setWifiOpen(true);
  const wifiSection = useSectionWifiLocal({
    etat: etatLiaison(),
    codeServeur: link.serverCode,
    avecOubli: false,
    sansSession: true,
    apresChangement() {
      refreshLink();
      setError('');
    },
  });

  return (
    <main className="page">
      <div className={keyboardOpen ? 'scroll login login--keyboard' : 'scroll login'}>
        <LoginHeader compact={keyboardOpen} />
        <SignInForm keyboardOpen={keyboardOpen} error={error} setError={setError} onLogin={onLogin}>
          {link.offersAutomatic && (
            <Button
              look="outline"
              icon="internet"
              onClick={() => {
                reglerChemin('auto');
                setError('');
                refreshLink();
              }}
            >
              Passer en Automatique
            </Button>
          )}
        </SignInForm>
        {!keyboardOpen && (
          <>
            <LinkCard {...link} />
            <footer className="foot">
              <p>{libelleApplication(version)}</p>
              <p>Distribution & gestion de boissons</p>
            </footer>
          </>
        )}
        {wifiOpen && link.wifiPossible && <section className="card card--pad login__wifi">{wifiSection}</section>}
      </div>
    </main>
  );
}

/** The link as it is at each drawing, and what draws again after a change made here. */
function useSignInLink(): [SignInLink, () => void] {
  const [, reread] = useReducer((n: number) => n + 1, 0);
  useEffect(() => {
    const stops = [onEtatLiaison(reread), onRelayConnectionChange(reread)];
    // It may have changed between the first drawing and now.
    reread();
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  return [readSignInLink(), reread];
}

/** A low bar while the keyboard takes half of the screen. */
function LoginHeader({ compact }: { compact: boolean }) {
  const confirm = useConfirm();
  const reset = (
    <IconButton
      icon="settings"
      label="Reconfigurer le serveur"
      onClick={async () => {
        if (await confirm(reconfigureQuestion('sign-in'))) reconfigure();
      }}
    />
  );
  if (compact) {
    return (
      <header className="header header--primary">
        <Logo className="welcome__logo" />
        <h1 className="header__text header__title">ZUVI</h1>
        {reset}
      </header>
    );
  }
  return (
    <header className="welcome">
      {reset}
      <Logo className="welcome__logo" />
      <h1 className="welcome__name">ZUVI</h1>
      <p className="welcome__line">Gestion ERP — Distribution boissons</p>
    </header>
  );
}

function LinkCard({ online, icon, route, serverCode, wifiOnly }: SignInLink) {
  return (
    <section className="card card--row link-state">
      <span className={online ? 'tile tile--success' : 'tile tile--danger'}>
        <Icon name={icon} />
      </span>
      <div className="action__text">
        <p className="card__title">{online ? 'Serveur joignable' : 'Connexion au serveur…'}</p>
        <p className="action__sub">
          {wifiOnly ? (
            'Wi-Fi local'
          ) : (
            <>
              ID&nbsp;: <Code>{serverCode || '—'}</Code>
            </>
          )}
        </p>
      </div>
      {route ? (
        <span className="chip chip--success">
          <i className="live-dot" />
          {route}
        </span>
      ) : (
        online && <i className="live-dot" />
      )}
    </section>
  );
}
