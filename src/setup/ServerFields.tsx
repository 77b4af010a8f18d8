import { type InputHTMLAttributes, useEffect, useState } from 'react';
import { Code } from '../kit/Num';
import { codeDeControle } from '../link/wifiLocal';
import './ServerFields.css';

interface FieldProps {
  value: string;
  onChange: (text: string) => void;
  /** The label stands above the field; else only screen readers hear it, because the card's title says the same. */
  showsLabel?: boolean;
  disabled?: boolean;
}

export const AddressField = (field: FieldProps) => (
  <ServerField
    {...field}
    label="Adresse du poste serveur"
    placeholder="192.168.1.10"
    inputMode="url"
    enterKeyHint="go"
    spellCheck={false}
  />
);

export const PinField = ({ enterKeyHint, ...field }: FieldProps & { enterKeyHint: 'go' | 'done' }) => (
  <ServerField
    {...field}
    className="field__input server__input server__pin"
    label="PIN d'appariement"
    placeholder="000000"
    inputMode="numeric"
    pattern="[0-9]*"
    maxLength={8}
    enterKeyHint={enterKeyHint}
  />
);

function ServerField({
  label,
  showsLabel = false,
  onChange,
  ...field
}: FieldProps & { label: string } & Omit<InputHTMLAttributes<HTMLInputElement>, keyof FieldProps>) {
  return (
    <label className="field">
      {showsLabel && <span className="field__label">{label}</span>}
      <span className="field__box">
        <input
          type="text"
          className="field__input server__input"
          aria-label={showsLabel ? undefined : label}
          autoComplete="off"
          autoCapitalize="none"
          autoCorrect="off"
          {...field}
          onChange={(e) => onChange(e.target.value)}
        />
      </span>
    </label>
  );
}

/** The digits that the user compares with those on the server computer. Without `code` they are computed here. */
export function ControlCode({ empreinte, code }: { empreinte: string; code?: string }) {
  const [computed, setComputed] = useState<string>();
  useEffect(() => {
    if (code) return;
    let present = true;
    codeDeControle(empreinte).then(
      (result) => present && setComputed(result),
      () => {}, // The dots stay. The pairing talks to this certificate alone in any case.
    );
    return () => {
      present = false;
      setComputed(undefined);
    };
  }, [empreinte, code]);
  return (
    <p className="server__control">
      <Code>{code ?? computed ?? '···· ···· ····'}</Code>
    </p>
  );
}
