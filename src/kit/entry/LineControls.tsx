import { IconButton } from '../Button';
import { formatNombre } from '../formats';
import { onTap } from '../gestures';
import { Icon } from '../icons';
import { Name, Num } from '../Num';
import './entry.css';

interface LineControlsProps {
  /** Of the package in which the line counts; the empty text for single units, null where there is nothing to choose. */
  packageLabel: string | null;
  quantity: number;
  onQuantity: (quantity: number) => void;
  onEditQuantity: () => void;
  onEditPackage: () => void;
  onRemove: () => void;
}

/** What can be done to one line of a document that is being entered. */
export const LineControls = ({
  packageLabel,
  quantity,
  onQuantity,
  onEditQuantity,
  onEditPackage,
  onRemove,
}: LineControlsProps) => (
  <div className="line-controls">
    {packageLabel !== null && (
      <button
        type="button"
        className="line-controls__package tap"
        aria-label="Changer le colis"
        onClick={onTap(onEditPackage, 6)}
      >
        <span className="clamp-2">{packageLabel ? <Name>{packageLabel}</Name> : 'Unité'}</span>
        <Icon name="unfold" size={16} />
      </button>
    )}
    <div className="line-controls__stepper">
      <IconButton icon="minus" label="Diminuer" onClick={() => onQuantity(quantity - 1)} />
      <button
        type="button"
        className="line-controls__quantity tap"
        aria-label="Modifier la quantité"
        onClick={onTap(onEditQuantity, 6)}
      >
        <Num>{formatNombre(quantity)}</Num>
      </button>
      <IconButton icon="add" label="Augmenter" onClick={() => onQuantity(quantity + 1)} />
    </div>
    <IconButton icon="delete" label="Supprimer la ligne" className="is-danger" onClick={onRemove} />
  </div>
);
