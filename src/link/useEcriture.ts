import { useEffect, useMemo } from 'react';
import { nouvelUuid } from './cles';
import {
  ecritureAEnvoyer,
  lireEcriture,
  type MarqueEcriture,
  majEcriture,
  marquerEnvoyee,
  noterExtra,
  oublierEcriture,
  reinitialiserEcriture,
  suivreEnvoi,
} from './ecriture';

/** What a form does with its write marker. Each operation works on the marker as it is stored now. */
export interface EcritureHandle {
  cle(): string;
  id(): string;
  date(): string;
  /** The marker; a fresh one when the last was settled. */
  etat(): MarqueEcriture;
  /** Marks the write sent, before its request leaves. */
  envoi(empreinte?: string, ageMax?: number): MarqueEcriture;
  /** Runs the request of a write: `suivre(() => apiRequest(…))`. See `suivreEnvoi`. */
  suivre<T>(envoyer: () => Promise<T>): Promise<T>;
  /** Recorded. */
  reussi(): void;
  /** Refused, or never left. */
  refus(): void;
  maj(champs: Partial<MarqueEcriture>): MarqueEcriture;
  /** Verified absent: the next send of the same records gets a new key. */
  nouvelleCle(): string;
}

/** While `actif`, the form holds the marker of (type, id). One that was never sent goes with the form. */
export function useEcriture(actif: boolean, type: string, id: string): EcritureHandle {
  useEffect(() => {
    if (!actif) return;
    ecritureAEnvoyer(type, id);
    return () => {
      if (!lireEcriture(type, id)?.envoye) oublierEcriture(type, id);
    };
  }, [actif, type, id]);
  return useMemo(() => poigneeEcriture(type, id), [type, id]);
}

export function poigneeEcriture(type: string, id: string): EcritureHandle {
  const etat = () => lireEcriture(type, id) ?? ecritureAEnvoyer(type, id);
  return {
    cle: () => etat().cle,
    id: () => etat().id,
    date: () => etat().date,
    etat,
    envoi: (empreinte, ageMax) => marquerEnvoyee(type, id, empreinte, ageMax),
    suivre: (envoyer) => suivreEnvoi(type, id, envoyer),
    reussi: () => oublierEcriture(type, id),
    refus: () => reinitialiserEcriture(type, id),
    maj: (champs) => majEcriture(type, id, champs),
    nouvelleCle() {
      noterExtra(type, id, 'dernierEnvoi', undefined);
      return majEcriture(type, id, { cle: nouvelUuid() }).cle;
    },
  };
}
