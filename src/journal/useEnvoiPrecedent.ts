import { useEffect, useMemo, useState } from 'react';
import { useDernier } from '../kit/useDernier';
import { watchEarlierSend } from './earlierSend';
import { type MarqueEcriture, oublierEcriture } from './marker';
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

type Verifier = (marque: MarqueEcriture) => Promise<ConstatVerification>;

/** Checks the earlier send as soon as the sheet opens; while `bloque`, the sheet sends nothing. */
export function useEnvoiPrecedent(actif: boolean, type: string, id: string, verifier: Verifier) {
  const [precedent, montrer] = useState<EnvoiPrecedent | null>(null);
  const dernier = useDernier(verifier);
  const controle = useMemo(
    () => controlerEnvoiPrecedent(type, id, (marque) => dernier.current(marque), montrer),
    [type, id, dernier],
  );
  useEffect(() => {
    if (!actif) return;
    void controle.reverifier();
    return controle.fermer;
  }, [actif, controle]);
  return { precedent, bloque: precedent?.etat === 'verification' || precedent?.etat === 'inconnu', ...controle };
}

const ETATS = { checking: 'verification', unknown: 'inconnu', absent: 'absent', partly: 'absent' } as const;

export function controlerEnvoiPrecedent(
  type: string,
  id: string,
  verifier: Verifier,
  montrer: (precedent: EnvoiPrecedent | null) => void,
) {
  let message = '';
  const verifierUn = findOne(async (marque) => {
    const constat = await verifier(marque);
    if (constat) message = constat.message;
    return constat;
  });
  const { check, drop } = watchEarlierSend(type, id, verifierUn, (earlier) => {
    if (!earlier) return montrer(null);
    const { state, marker } = earlier;
    const libelle = String(entryOf<{ libelle?: unknown }>(marker)?.libelle ?? '');
    const envoi = { libelle, envoyeLe: marker.date };
    if (state !== 'recorded') return montrer({ etat: ETATS[state], ...envoi });
    montrer({
      etat: 'retrouve',
      message: marker.extra?.mixed ? texteMemeIdentifiant('Un document') : message,
      ...envoi,
    });
  });
  const fermer = () => {
    drop();
    montrer(null);
  };
  return {
    reverifier: check,
    fermer,
    /** The user says that the new entry is another one: it gets ids and a key of its own. */
    nouveau() {
      oublierEcriture(type, id);
      fermer();
    },
  };
}
