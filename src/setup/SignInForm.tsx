import { type FormEvent, type ReactNode, useRef, useState } from 'react';
import { SmallButton } from '../kit/Button';
import { FieldFrame, onEnterKey } from '../kit/fields/Field';
import { ripple, vibrate } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { Note } from '../kit/Note';
import { Name } from '../kit/Num';
import { getLogoutReason, msgCompteDesactive } from '../link/session';
import { lireNomsRecents } from './recentNames';
import { signIn } from './signIn';

interface SignInFormProps {
  /** The keyboard is open: only what is needed to type stays. */
  keyboardOpen: boolean;
  error: string;
  setError: (error: string) => void;
  onLogin: () => void;
  /** Between the fields and the main button. */
  children?: ReactNode;
}

export function SignInForm({ keyboardOpen, error, setError, onLogin, children }: SignInFormProps) {
  const [username, setUsername] = useState('');
  const [password, setPassword] = useState('');
  const [visible, setVisible] = useState(false);
  const [busy, setBusy] = useState(false);
  const [accountDisabled, setAccountDisabled] = useState(() => getLogoutReason() === 'accountDisabled');
  const passwordField = useRef<HTMLInputElement>(null);
  const canSubmit = username.trim() !== '' && password !== '' && !busy;

  async function send(e: FormEvent) {
    e.preventDefault();
    if (!canSubmit) return;
    setBusy(true);
    setError('');
    setAccountDisabled(false);
    const failure = await signIn(username, password);
    setBusy(false);
    vibrate(failure ? 50 : 30);
    if (failure) setError(failure);
    else onLogin();
  }

  const entering = (write: (text: string) => void) => (text: string) => {
    write(text);
    setError('');
  };
  const enterUsername = entering(setUsername);
  const enterPassword = entering(setPassword);

  return (
    <form className="card signin" onSubmit={send}>
      {!keyboardOpen && (
        <div>
          <h2 className="hero__name">Bienvenue</h2>
          <p className="action__sub">Connectez-vous à votre compte pour continuer</p>
        </div>
      )}
      {accountDisabled && <Note tone="warning" role="alert" text={msgCompteDesactive} />}
      {!keyboardOpen && <RecentNames chosen={username} onChoose={enterUsername} />}
      <FieldFrame label="Identifiant" icon="person" disabled={busy}>
        {(typed) => (
          <input
            {...typed}
            {...AS_TYPED}
            value={username}
            onChange={(e) => enterUsername(e.target.value)}
            placeholder="Identifiant"
            autoComplete="username"
            enterKeyHint="next"
            // The key says "next": it leads on, also when the phone has already filled in the password.
            onKeyDown={onEnterKey(() => passwordField.current?.focus())}
          />
        )}
      </FieldFrame>
      <FieldFrame label="Mot de passe" icon="lock" disabled={busy}>
        {(typed) => (
          <>
            <input
              {...typed}
              {...AS_TYPED}
              ref={passwordField}
              type={visible ? 'text' : 'password'}
              value={password}
              onChange={(e) => enterPassword(e.target.value)}
              placeholder="••••••••"
              autoComplete="current-password"
              enterKeyHint="go"
            />
            <button
              type="button"
              className="field__clear"
              tabIndex={-1}
              aria-label={visible ? 'Masquer le mot de passe' : 'Afficher le mot de passe'}
              // The field keeps the focus, and its keyboard stays open.
              onMouseDown={(e) => e.preventDefault()}
              onClick={() => setVisible(!visible)}
            >
              <Icon name={visible ? 'hide' : 'show'} />
            </button>
          </>
        )}
      </FieldFrame>
      {error && <Note ref={show} key={error} tone="error" text={error} />}
      {children}
      <button type="submit" className="button button--main tap" disabled={!canSubmit} onClick={ripple}>
        <Icon name={busy ? 'waiting' : 'sign-in'} />
        <span>{busy ? 'Connexion en cours…' : 'Se connecter'}</span>
        {!busy && <Icon name="forward" />}
      </button>
    </form>
  );
}

function RecentNames({ chosen, onChoose }: { chosen: string; onChoose: (name: string) => void }) {
  const [names] = useState(lireNomsRecents);
  if (names.length === 0) return null;
  return (
    <div className="recent-names">
      <span>Récents :</span>
      {names.map((name) => (
        <SmallButton key={name} pressed={name === chosen} onClick={() => onChoose(name)}>
          <Name>{name}</Name>
        </SmallButton>
      ))}
    </div>
  );
}

/** The keyboard changes nothing of a name or a password. */
const AS_TYPED = { className: 'field__input', autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false };

const show = (frame: HTMLElement | null) => frame?.scrollIntoView({ block: 'nearest' });
