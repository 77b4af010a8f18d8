import type { ReactNode } from 'react';
import { Button } from '../Button';

interface SheetButtonsProps {
  busy?: boolean;
  onCancel: () => unknown;
  /** The main button tells an amount, and gets nearly the whole line for it. */
  isWide?: boolean;
  /** What the sheet is for. */
  children: ReactNode;
}

/** "Annuler", and the main button of a sheet beside it. */
export const SheetButtons = ({ busy = false, onCancel, isWide = false, children }: SheetButtonsProps) => (
  <div className={isWide ? 'buttons buttons--wide' : 'buttons'}>
    <Button disabled={busy} onClick={onCancel}>
      Annuler
    </Button>
    {children}
  </div>
);
