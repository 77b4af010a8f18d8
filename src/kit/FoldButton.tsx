import type { ReactNode } from 'react';
import { onTap } from './gestures';

interface FoldButtonProps {
  isOpen: boolean;
  onToggle: () => void;
  className: string;
  /** A chevron among them. */
  children: ReactNode;
}

/** Shows and hides what belongs to it. */
export const FoldButton = ({ isOpen, onToggle, className, children }: FoldButtonProps) => (
  <button type="button" className={`${className} tap`} aria-expanded={isOpen} onClick={onTap(onToggle, 6)}>
    {children}
  </button>
);
