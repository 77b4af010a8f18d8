import type { ReactNode } from 'react';
import { onTap } from '../kit/gestures';
import './EntryCard.css';

interface EntryCardProps {
  title: ReactNode;
  /** At the end of the title's line, or the quantity of a line with its caption. */
  end?: ReactNode;
  /** The lines under the title. */
  children?: ReactNode;
  /** It cannot be opened. */
  disabled?: boolean;
  /** Reads as out of reach. Whatever is disabled does, unless it is told otherwise. */
  dimmed?: boolean;
  onClick: () => void;
}

/** A fiche, or one line of it. */
export function EntryCard({ title, end, children, disabled, dimmed = disabled, onClick }: EntryCardProps) {
  return (
    <button
      type="button"
      className={dimmed ? 'card entry-card tap is-dimmed' : 'card entry-card tap'}
      disabled={disabled}
      onClick={onTap(onClick, 6)}
    >
      <span className="entry-card__text">
        <span className="entry-card__title clamp-2">{title}</span>
        {children}
      </span>
      {end}
    </button>
  );
}

/** The quantity at the end of a line's card. */
export function EntryQuantity({
  tone,
  children,
  caption,
}: {
  tone?: 'success' | 'brand';
  children: ReactNode;
  caption?: ReactNode;
}) {
  return (
    <span className={tone ? `entry-card__quantity is-${tone}` : 'entry-card__quantity'}>
      {children}
      {caption && <span className="entry-card__caption">{caption}</span>}
    </span>
  );
}
