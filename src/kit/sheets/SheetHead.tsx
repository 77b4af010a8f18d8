import type { ReactNode } from 'react';
import { IconButton } from '../Button';

/** The title of a sheet, with its way out beside it. */
export const SheetHead = ({ children, onClose }: { children: ReactNode; onClose: () => unknown }) => (
  <span className="sheet-head">
    <span className="sheet-head__title">{children}</span>
    <IconButton icon="close" label="Fermer" onClick={onClose} />
  </span>
);
