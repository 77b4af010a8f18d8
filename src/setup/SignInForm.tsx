import { type FormEvent, type InputHTMLAttributes, type ReactNode, useId, useState } from 'react';
import { ripple, vibrate } from '../kit/gestures';
import { Icon, type IconName } from '../kit/icons';
import { Note } from '../kit/Note';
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
  const passwordId = useId();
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
      <Field
        label="Identifiant"
        icon="person"
        value={username}
        onEnter={enterUsername}
        disabled={busy}
        placeholder="Identifiant"
        autoComplete="username"
        enterKeyHint="next"
        // The key says "next": it leads on, also when the phone has already filled in the password.
        onKeyDown={(e) => {
          if (e.key !== 'Enter') return;
          e.preventDefault();
          document.getElementById(passwordId)?.focus();
        }}
      />
      <Field
        id={passwordId}
        label="Mot de passe"
        icon="lock"
        value={password}
        onEnter={entering(setPassword)}
        disabled={busy}
        type={visible ? 'text' : 'password'}
        placeholder="••••••••"
        autoComplete="current-password"
        enterKeyHint="go"
      >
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
      </Field>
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
    <div className="recents">
      <span>Récents :</span>
      {names.map((name) => (
        <button
          key={name}
          type="button"
          className={name === chosen ? 'small-button is-active' : 'small-button'}
          data-zuvi-brut=""
          onClick={() => {
            vibrate(8);
            onChoose(name);
          }}
        >
          {name}
        </button>
      ))}
    </div>
  );
}

interface FieldProps extends InputHTMLAttributes<HTMLInputElement> {
  label: string;
  icon: IconName;
  value: string;
  onEnter: (text: string) => void;
  /** A button at the end of the box. */
  children?: ReactNode;
}

function Field({ label, icon, value, onEnter, children, ...attributes }: FieldProps) {
  const id = useId();
  const { disabled } = attributes;
  return (
    <div className="field">
      <label className="field__label" htmlFor={attributes.id ?? id}>
        {label}
      </label>
      <span className={disabled ? 'field__box is-disabled' : 'field__box'}>
        <Icon name={icon} />
        <input
          id={id}
          className="field__input"
          value={value}
          onChange={(e) => onEnter(e.target.value)}
          autoCapitalize="none"
          autoCorrect="off"
          spellCheck={false}
          {...attributes}
        />
        {children}
      </span>
    </div>
  );
}

const show = (frame: HTMLElement | null) => frame?.scrollIntoView({ block: 'nearest' });
