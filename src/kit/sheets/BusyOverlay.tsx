import { useEffect, useRef, useState } from 'react';
import { platform } from '../../link/platform';
import { Icon } from '../icons';
import { Layer } from './layer';
import { useModalBack } from './useModalBack';

export interface BusyOverlayProps {
  message?: string;
  subtitle?: string;
}

const refuse = () => false;

/** Shorter waits need no count: it would only make them feel long. */
const PATIENCE_S = 8;

/** Covers the screen while a write runs. Nothing closes it but its caller. */
export function BusyOverlay({ message = 'Traitement…', subtitle }: BusyOverlayProps) {
  useModalBack(true, refuse);
  const card = useRef<HTMLDivElement>(null);
  const [seconds, setSeconds] = useState(0);
  // Counted, not taken from the clock: a phone often gets the right time while it sends.
  useEffect(() => platform.every(1000, () => setSeconds((count) => count + 1)), []);
  return (
    <Layer level="busy" focus={card}>
      <div ref={card} className="busy" role="alertdialog" aria-modal="true" aria-label={message} tabIndex={-1}>
        <Icon name="waiting" size={32} />
        <p className="card__title">{message}</p>
        {subtitle && <p className="is-soft">{subtitle}</p>}
        {seconds > PATIENCE_S && <p className="is-soft">{`${seconds}s — patientez`}</p>}
      </div>
    </Layer>
  );
}
