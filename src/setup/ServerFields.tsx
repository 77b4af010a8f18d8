import { type InputHTMLAttributes, useEffect, useState } from 'react';
import { FieldFrame } from '../kit/fields/Field';
import { Code } from '../kit/Num';
import { codeDeControle } from '../link/wifi/wifiLocal';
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
  disabled,
  ...field
}: FieldProps & { label: string } & Omit<InputHTMLAttributes<HTMLInputElement>, keyof FieldProps>) {
  const name = showsLabel ? { label } : { ariaLabel: label };
  return (
    <FieldFrame {...name} disabled={disabled}>
      {(typed) => (
        <input
          type="text"
          className="field__input server__input"
          autoComplete="off"
          autoCapitalize="none"
          autoCorrect="off"
          {...typed}
          {...field}
          onChange={(e) => onChange(e.target.value)}
        />
      )}
    </FieldFrame>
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
