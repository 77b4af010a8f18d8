import type { ReactNode } from 'react';
import { Button } from '../Button';
import { TotalLine } from '../TotalLine';

interface LineFooterProps {
  total: ReactNode;
  canConfirm: boolean;
  onRemove: () => unknown;
  onCancel: () => unknown;
  onConfirm: () => unknown;
}

/** Under the fields of a line that is already on its document. */
export const LineFooter = ({ total, canConfirm, onRemove, onCancel, onConfirm }: LineFooterProps) => (
  <>
    <TotalLine label="Total ligne">{total}</TotalLine>
    <div className="buttons entry-buttons">
      <Button look="outline" tone="danger" icon="delete" onClick={onRemove}>
        Supprimer
      </Button>
      <Button onClick={onCancel}>Annuler</Button>
      <Button look="accent" icon="tick" disabled={!canConfirm} onClick={onConfirm}>
        OK
      </Button>
    </div>
  </>
);
