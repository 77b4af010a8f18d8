import { useEffect, useMemo, useState } from 'react';
import { useLatest } from '../kit/useLatest';
import { watchEarlierSend } from './earlierSend';
import type { MarqueEcriture } from './marker';
import { entryOf, findOne } from './record';
import { texteMemeIdentifiant } from './sentences';
import type { ConstatVerification } from './verifierEnregistrement';

/** What a sheet knows about an earlier send of its document whose answer was lost. */
export type EnvoiPrecedent = {
  /** The earlier document in words; empty when it was not noted. */
  libelle: string;
  /** ISO time of the send. */
  envoyeLe: string;
} & ({ etat: 'verification' | 'absent' | 'inconnu'; message?: undefined } | { etat: 'retrouve'; message: string });

type Check = (marker: MarqueEcriture) => Promise<ConstatVerification>;

/** Checks the earlier send as soon as the sheet opens; while `bloque`, the sheet sends nothing. */
export function useEnvoiPrecedent(type: string, id: string, check: Check) {
  const [precedent, show] = useState<EnvoiPrecedent | null>(null);
  const latest = useLatest(check);
  const control = useMemo(
    () => envoiPrecedentControl(type, id, (marker) => latest.current(marker), show),
    [type, id, latest],
  );
  useEffect(() => control.ouvrir(), [control]);
  const { ouvrir, ...commands } = control;
  return { precedent, bloque: precedent?.etat === 'verification' || precedent?.etat === 'inconnu', ...commands };
}

const STATES = { checking: 'verification', unknown: 'inconnu', absent: 'absent', partly: 'absent' } as const;

export function envoiPrecedentControl(
  type: string,
  id: string,
  verifier: Check,
  show: (earlier: EnvoiPrecedent | null) => void,
) {
  let message = '';
  const find = findOne(async (marker) => {
    const finding = await verifier(marker);
    if (finding) message = finding.message;
    return finding;
  });
  const earlierSend = watchEarlierSend(type, id, find, (earlier) => {
    if (!earlier) return show(null);
    const { state, marker } = earlier;
    const libelle = String(entryOf<{ libelle?: unknown }>(marker)?.libelle ?? '');
    const sent = { libelle, envoyeLe: marker.date };
    if (state !== 'recorded') return show({ etat: STATES[state], ...sent });
    show({
      etat: 'retrouve',
      message: marker.extra?.mixed ? texteMemeIdentifiant('Un document') : message,
      ...sent,
    });
    return true;
  });
  return {
    ouvrir: earlierSend.open,
    reverifier: earlierSend.check,
    fermer: earlierSend.hide,
    nouveau: earlierSend.startAnew,
  };
}

interface Closing {
  busy: boolean;
  trouve: boolean;
  onSuccess: () => void;
  onClose: () => void;
}

/** Closes a sheet, as after a success when a check found the earlier send. Gives false while the sheet has to stay. */
export function fermerApresVerification({ busy, trouve, onSuccess, onClose }: Closing): boolean {
  if (!busy) (trouve ? onSuccess : onClose)();
  return !busy;
}
