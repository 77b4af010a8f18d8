import { type InputHTMLAttributes, useState } from 'react';
import { mettreEnForme } from './miseEnForme';

export interface DecimalInputProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'value' | 'onChange'> {
  /** The empty text for no value. */
  value: number | '';
  onChange: (valeur: number | '') => void;
  /** Digits after the point, at most. */
  decimals?: number;
  allowNegative?: boolean;
  /** Rewrites the raw typed text before anything else. */
  normaliser?: (texte: string) => string;
}

/** A quantity or a price. The field keeps its own text, so that "2." can become "2.5". */
export function DecimalInput({
  value,
  onChange,
  decimals = 2,
  allowNegative = true,
  normaliser = (texte) => texte,
  ...champ
}: DecimalInputProps) {
  const [texte, setTexte] = useState(String(value));
  // A value set from outside replaces the text, one that the text already says does not.
  const affiche = valeurDecimale(texte) === value ? texte : String(value);
  return (
    <input
      type="text"
      inputMode="decimal"
      className="field__input num"
      autoComplete="off"
      autoCorrect="off"
      autoCapitalize="none"
      spellCheck={false}
      {...champ}
      value={affiche}
      onChange={(e) => {
        const saisi = mettreEnForme(e.target, (brut) => texteDecimal(normaliser(brut), decimals, allowNegative));
        setTexte(saisi);
        onChange(valeurDecimale(saisi));
      }}
    />
  );
}

/** What remains of a typed text: digits, one point, at most one sign in front. */
export function texteDecimal(saisie: string, decimals: number, allowNegative: boolean): string {
  const garde = saisie.replace(',', '.').replace(allowNegative ? /[^\d.-]/g : /[^\d.]/g, '');
  const [entiers = '', ...apresPoint] = garde.replace(/-/g, '').split('.');
  const signe = garde.startsWith('-') ? '-' : '';
  if (apresPoint.length === 0) return signe + entiers;
  return `${signe}${entiers}.${apresPoint.join('').slice(0, decimals)}`;
}

/** The number that a text says, the empty text while it says none yet. */
export function valeurDecimale(texte: string): number | '' {
  return ['', '.', '-', '-.'].includes(texte) ? '' : Number(texte);
}
