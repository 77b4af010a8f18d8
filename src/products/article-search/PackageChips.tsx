import { formatAriary } from '../../kit/formats';
import { onTap } from '../../kit/gestures';
import { Name, Num } from '../../kit/Num';
import './articleEntry.css';

export interface PackageChoice {
  id: string;
  label: string;
  unitsPerPackage: number;
  /** Of one package, shown when it is given. */
  price?: number;
  /** Proposed first. */
  hasStar: boolean;
  note?: string;
}

interface PackageChipsProps {
  packages: readonly PackageChoice[];
  /** The id of the package in force, null for the single unit; absent when neither is. */
  selected: string | null | undefined;
  /** Null is the single unit. */
  onChoose: (id: string | null) => void;
  /** Of the single unit, shown when it is given. */
  unitPrice?: number;
  disabled?: boolean;
}

/** The unit and the packages in which an article is sold or bought. */
export const PackageChips = ({ packages, selected, onChoose, unitPrice, disabled }: PackageChipsProps) => (
  <div className="chips">
    <Chip isPressed={selected === null} disabled={disabled} onClick={() => onChoose(null)}>
      <span>Unité</span>
      {unitPrice !== undefined && <Num>{formatAriary(unitPrice)}</Num>}
    </Chip>
    {packages.map(({ id, label, unitsPerPackage, price, hasStar, note }) => (
      <Chip key={id} isPressed={id === selected} disabled={disabled} onClick={() => onChoose(id)}>
        {hasStar && <span title="Conditionnement par défaut">★</span>}
        <Name>{label}</Name>
        <Num>×{unitsPerPackage}</Num>
        {price !== undefined && <Num>{formatAriary(price)}</Num>}
        {note && <span>{note}</span>}
      </Chip>
    ))}
  </div>
);

interface ChipProps {
  isPressed: boolean;
  disabled: boolean | undefined;
  onClick: () => void;
  children: React.ReactNode;
}

const Chip = ({ isPressed, disabled, onClick, children }: ChipProps) => (
  <button
    type="button"
    className={isPressed ? 'package-chip tap is-selected' : 'package-chip tap'}
    aria-pressed={isPressed}
    disabled={disabled}
    onClick={onTap(onClick, 6)}
  >
    {children}
  </button>
);
