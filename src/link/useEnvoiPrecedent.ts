import { useEffect, useMemo, useRef, useState } from 'react';
import {
  estInchangee,
  lireEcriture,
  type MarqueEcriture,
  oublierEcriture,
  reinitialiserEcriture,
  verifierMarque,
} from './ecriture';
import type { ConstatVerification } from './verifierEnregistrement';

/** What a sheet knows about an earlier send of its document whose answer was lost. */
export type EnvoiPrecedent = {
  /** The earlier document in words; empty when it was not noted. */
  libelle: string;
  /** ISO time of the first send. */
  envoyeLe: string;
} & ({ etat: 'verification' | 'absent' | 'inconnu'; message?: undefined } | { etat: 'retrouve'; message: string });

type Verifier = (marque: MarqueEcriture) => Promise<ConstatVerification>;

/** Checks the earlier send as soon as the sheet opens; while `bloque`, the sheet sends nothing. */
export function useEnvoiPrecedent(actif: boolean, type: string, id: string, verifier: Verifier) {
  const [precedent, montrer] = useState<EnvoiPrecedent | null>(null);
  const dernier = useRef(verifier);
  useEffect(() => {
    dernier.current = verifier;
  });
  const controle = useMemo(() => controlerEnvoiPrecedent(type, id, (m) => dernier.current(m), montrer), [type, id]);
  useEffect(() => {
    if (!actif) return;
    void controle.reverifier();
    return controle.fermer;
  }, [actif, controle]);
  return { precedent, bloque: precedent?.etat === 'verification' || precedent?.etat === 'inconnu', ...controle };
}

export function controlerEnvoiPrecedent(
  type: string,
  id: string,
  verifier: Verifier,
  montrer: (precedent: EnvoiPrecedent | null) => void,
) {
  /** Only the latest check may speak: a later one, or the closing of the sheet, drops it. */
  let generation = 0;

  async function reverifier(): Promise<void> {
    const numero = ++generation;
    const marque = lireEcriture(type, id);
    if (!marque?.envoye) return montrer(null);

    const { libelle } = (marque.extra?.contenu ?? {}) as { libelle?: unknown };
    const envoi = { libelle: String(libelle ?? ''), envoyeLe: marque.date };
    montrer({ etat: 'verification', ...envoi });
    const constat = await verifierMarque(type, id, marque, verifier);
    if (numero !== generation) return;

    if (constat === null) return montrer({ etat: 'inconnu', ...envoi });
    if (estInchangee(type, id, marque)) (constat ? oublierEcriture : reinitialiserEcriture)(type, id);
    montrer(constat ? { etat: 'retrouve', message: constat.message, ...envoi } : { etat: 'absent', ...envoi });
  }

  function fermer(): void {
    generation++;
    montrer(null);
  }

  /** The user says that the new entry is another one: it gets ids and a key of its own. */
  function nouveau(): void {
    oublierEcriture(type, id);
    fermer();
  }

  return { reverifier, fermer, nouveau };
}
