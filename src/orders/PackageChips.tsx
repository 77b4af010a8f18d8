import { formatAriary } from '../kit/formats';
import { tapFeedback } from '../kit/gestures';
import { Name, Num } from '../kit/Num';
import type { ProductPackaging } from '../products/productRecord';
import { estPlusVendu } from '../products/salePackageStates';
import { estColisParDefaut } from './colisDeVente';

export interface PackageChipsProps {
  packagings: readonly ProductPackaging[];
  /** The id of the package in force, null for the single unit; absent when neither is. */
  selected: string | null | undefined;
  /** Null is the single unit. */
  onChoose: (packaging: ProductPackaging | null) => void;
  /** Of one package, shown when it is given. */
  priceOf?: (packaging: ProductPackaging) => number;
}

/** The unit and the packages that an article is sold in. */
export function PackageChips({ packagings, selected, onChoose, priceOf }: PackageChipsProps) {
  return (
    <div className="chips">
      <Chip isPressed={selected === null} onClick={() => onChoose(null)}>
        <span>Unité</span>
      </Chip>
      {packagings.map((packaging) => (
        <Chip key={packaging.id} isPressed={packaging.id === selected} onClick={() => onChoose(packaging)}>
          {estColisParDefaut(packaging) && <span title="Conditionnement par défaut">★</span>}
          <Name>{packaging.label}</Name>
          <Num>×{packaging.unitsPerPackage}</Num>
          {priceOf && <Num>{formatAriary(priceOf(packaging))}</Num>}
          {estPlusVendu(packaging) && <span>Plus vendu</span>}
        </Chip>
      ))}
    </div>
  );
}

interface ChipProps {
  isPressed: boolean;
  onClick: () => void;
  children: React.ReactNode;
}

const Chip = ({ isPressed, onClick, children }: ChipProps) => (
  <button
    type="button"
    className={isPressed ? 'order-package tap is-selected' : 'order-package tap'}
    aria-pressed={isPressed}
    onClick={(e) => {
      tapFeedback(e, 6);
      onClick();
    }}
  >
    {children}
  </button>
);
