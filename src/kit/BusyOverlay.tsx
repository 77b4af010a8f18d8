import { useEffect, useRef, useState } from 'react';
import { Couche } from './couche';
import { Icone } from './icones';
import { useModalBack } from './useModalBack';

export interface BusyOverlayProps {
  open: boolean;
  message?: string;
  subtitle?: string;
}

const refuser = () => false;

/** Covers the screen while a write runs. Nothing closes it but its caller. */
export function BusyOverlay({ open, ...attente }: BusyOverlayProps) {
  useModalBack(open, refuser);
  return open ? <Attente {...attente} /> : null;
}

/** Shorter waits need no count: it would only make them feel long. */
const PATIENCE_S = 8;

function Attente({ message = 'Traitement…', subtitle }: Omit<BusyOverlayProps, 'open'>) {
  const carte = useRef<HTMLDivElement>(null);
  const [secondes, setSecondes] = useState(0);
  useEffect(() => {
    const debut = performance.now();
    const minuterie = setInterval(() => setSecondes(Math.floor((performance.now() - debut) / 1000)), 1000);
    return () => clearInterval(minuterie);
  }, []);
  return (
    <Couche niveau="busy" focus={carte}>
      <div ref={carte} className="busy" role="alertdialog" aria-modal="true" aria-label={message} tabIndex={-1}>
        <Icone role="attente" taille={32} />
        <p className="card__title">{message}</p>
        {subtitle && <p className="is-soft">{subtitle}</p>}
        {secondes > PATIENCE_S && <p className="is-soft">{`${secondes}s — patientez`}</p>}
      </div>
    </Couche>
  );
}
