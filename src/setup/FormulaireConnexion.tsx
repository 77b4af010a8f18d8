import { type FormEvent, type InputHTMLAttributes, type ReactNode, useId, useState } from 'react';
import { onduler, vibrer } from '../kit/gestes';
import { Icone, type RoleIcone } from '../kit/icones';
import { Note } from '../kit/Note';
import { getLogoutReason, msgCompteDesactive } from '../link/session';
import { connecter } from './connexion';
import { lireNomsRecents } from './nomsRecents';

interface FormulaireConnexionProps {
  /** The keyboard is open: only what is needed to type stays. */
  clavier: boolean;
  erreur: string;
  setErreur: (erreur: string) => void;
  onLogin: () => void;
  /** Between the fields and the main button. */
  children?: ReactNode;
}

export function FormulaireConnexion({ clavier, erreur, setErreur, onLogin, children }: FormulaireConnexionProps) {
  const [identifiant, setIdentifiant] = useState('');
  const [motDePasse, setMotDePasse] = useState('');
  const [visible, setVisible] = useState(false);
  const [occupe, setOccupe] = useState(false);
  const [compteDesactive, setCompteDesactive] = useState(() => getLogoutReason() === 'accountDisabled');
  const idMotDePasse = useId();
  const permis = identifiant.trim() !== '' && motDePasse !== '' && !occupe;

  async function envoyer(e: FormEvent) {
    e.preventDefault();
    if (!permis) return;
    setOccupe(true);
    setErreur('');
    setCompteDesactive(false);
    const echec = await connecter(identifiant, motDePasse);
    setOccupe(false);
    vibrer(echec ? 50 : 30);
    if (echec) setErreur(echec);
    else onLogin();
  }

  const saisir = (ecrire: (texte: string) => void) => (texte: string) => {
    ecrire(texte);
    setErreur('');
  };
  const choisirNom = saisir(setIdentifiant);

  return (
    <form className="card signin" onSubmit={envoyer}>
      {!clavier && (
        <div>
          <h2 className="hero__name">Bienvenue</h2>
          <p className="action__sub">Connectez-vous à votre compte pour continuer</p>
        </div>
      )}
      {compteDesactive && <Note ton="warning" role="alert" texte={msgCompteDesactive} />}
      {!clavier && <NomsRecents choisi={identifiant} onChoix={choisirNom} />}
      <Champ
        label="Identifiant"
        icone="personne"
        valeur={identifiant}
        onSaisie={choisirNom}
        disabled={occupe}
        placeholder="Identifiant"
        autoComplete="username"
        enterKeyHint="next"
        // The key says "next": it leads on, also when the phone has already filled in the password.
        onKeyDown={(e) => {
          if (e.key !== 'Enter') return;
          e.preventDefault();
          document.getElementById(idMotDePasse)?.focus();
        }}
      />
      <Champ
        id={idMotDePasse}
        label="Mot de passe"
        icone="cadenas"
        valeur={motDePasse}
        onSaisie={saisir(setMotDePasse)}
        disabled={occupe}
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
          <Icone role={visible ? 'masquer' : 'afficher'} />
        </button>
      </Champ>
      {erreur && <Note ref={montrer} key={erreur} ton="error" texte={erreur} />}
      {children}
      <button type="submit" className="button button--main tap" disabled={!permis} onClick={onduler}>
        <Icone role={occupe ? 'attente' : 'connexion'} />
        <span>{occupe ? 'Connexion en cours…' : 'Se connecter'}</span>
        {!occupe && <Icone role="continuer" />}
      </button>
    </form>
  );
}

function NomsRecents({ choisi, onChoix }: { choisi: string; onChoix: (nom: string) => void }) {
  const [noms] = useState(lireNomsRecents);
  if (noms.length === 0) return null;
  return (
    <div className="recents">
      <span>Récents :</span>
      {noms.map((nom) => (
        <button
          key={nom}
          type="button"
          className={nom === choisi ? 'small-button is-active' : 'small-button'}
          data-zuvi-brut=""
          onClick={() => {
            vibrer(8);
            onChoix(nom);
          }}
        >
          {nom}
        </button>
      ))}
    </div>
  );
}

interface ChampProps extends InputHTMLAttributes<HTMLInputElement> {
  label: string;
  icone: RoleIcone;
  valeur: string;
  onSaisie: (texte: string) => void;
  /** A button at the end of the box. */
  children?: ReactNode;
}

function Champ({ label, icone, valeur, onSaisie, children, ...attributs }: ChampProps) {
  const id = useId();
  const { disabled } = attributs;
  return (
    <div className="field">
      <label className="field__label" htmlFor={attributs.id ?? id}>
        {label}
      </label>
      <span className={disabled ? 'field__box is-disabled' : 'field__box'}>
        <Icone role={icone} />
        <input
          id={id}
          className="field__input"
          value={valeur}
          onChange={(e) => onSaisie(e.target.value)}
          autoCapitalize="none"
          autoCorrect="off"
          spellCheck={false}
          {...attributs}
        />
        {children}
      </span>
    </div>
  );
}

const montrer = (cadre: HTMLElement | null) => cadre?.scrollIntoView({ block: 'nearest' });
