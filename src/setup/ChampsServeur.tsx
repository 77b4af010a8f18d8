import { type ButtonHTMLAttributes, type InputHTMLAttributes, useEffect, useState } from 'react';
import { onduler } from '../kit/gestes';
import { Icone, type RoleIcone } from '../kit/icones';
import { Code } from '../kit/Num';
import { codeDeControle } from '../link/wifiLocal';
import './ChampsServeur.css';

interface ChampProps {
  value: string;
  onChange: (texte: string) => void;
  /** The label stands above the field; else only screen readers hear it, because the card's title says the same. */
  etiquette?: boolean;
  disabled?: boolean;
}

export const ChampAdresse = (champ: ChampProps) => (
  <ChampServeur
    {...champ}
    nom="Adresse du poste serveur"
    placeholder="192.168.1.10"
    inputMode="url"
    enterKeyHint="go"
    spellCheck={false}
  />
);

export const ChampPin = ({ enterKeyHint, ...champ }: ChampProps & { enterKeyHint: 'go' | 'done' }) => (
  <ChampServeur
    {...champ}
    className="field__input serveur__saisie serveur__pin"
    nom="PIN d'appariement"
    placeholder="000000"
    inputMode="numeric"
    pattern="[0-9]*"
    maxLength={8}
    enterKeyHint={enterKeyHint}
  />
);

function ChampServeur({
  nom,
  etiquette = false,
  onChange,
  ...champ
}: ChampProps & { nom: string } & Omit<InputHTMLAttributes<HTMLInputElement>, keyof ChampProps>) {
  return (
    <label className="field">
      {etiquette && <span className="field__label">{nom}</span>}
      <span className="field__box">
        <input
          type="text"
          className="field__input serveur__saisie"
          aria-label={etiquette ? undefined : nom}
          autoComplete="off"
          autoCapitalize="none"
          autoCorrect="off"
          {...champ}
          onChange={(e) => onChange(e.target.value)}
        />
      </span>
    </label>
  );
}

/** The digits that the user compares with those on the server computer. Without `code` they are computed here. */
export function CodeControle({ empreinte, code }: { empreinte: string; code?: string }) {
  const [calcule, setCalcule] = useState<string>();
  useEffect(() => {
    if (code) return;
    let present = true;
    codeDeControle(empreinte).then(
      (resultat) => present && setCalcule(resultat),
      () => {}, // The dots stay. The pairing talks to this certificate alone in any case.
    );
    return () => {
      present = false;
      setCalcule(undefined);
    };
  }, [empreinte, code]);
  return (
    <p className="serveur__controle">
      <Code>{code ?? calcule ?? '···· ···· ····'}</Code>
    </p>
  );
}

interface BoutonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  icone?: RoleIcone;
  texte: string;
  /** Stands in the place of icon and text while the phone waits for an answer. */
  attente?: string | false;
}

export const BoutonServeur = ({ icone, texte, attente, className, onClick, ...bouton }: BoutonProps) => (
  <button
    type="button"
    className={className ? `button ${className} tap` : 'button tap'}
    onClick={(e) => {
      onduler(e);
      onClick?.(e);
    }}
    {...bouton}
  >
    {attente ? <Icone role="attente" /> : icone && <Icone role={icone} />}
    <span>{attente || texte}</span>
  </button>
);
