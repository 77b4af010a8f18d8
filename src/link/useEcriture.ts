import { useEffect, useMemo } from 'react';
import { nouvelUuid } from './cles';
import {
  conclureEcriture,
  ecritureAEnvoyer,
  type FormeEcriture,
  lireEcriture,
  type MarqueEcriture,
  majEcriture,
  marquerEnvoyee,
  noterExtra,
  reinitialiserEcriture,
  suivreEnvoi,
  tenirEcriture,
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
  /** Recorded, and the form tells its user. */
  reussi(): void;
  /** Refused, or never left. */
  refus(): void;
  maj(champs: Partial<MarqueEcriture>): MarqueEcriture;
  /** Verified absent: the next send of the same records gets a new key. */
  nouvelleCle(): string;
}

/** While `actif`, the form holds the marker of (type, id). One that was never sent goes with the form. */
export function useEcriture(actif: boolean, type: string, id: string): EcritureHandle {
  // A new one at each opening: a press keeps the handle of the form in which it was made.
  const forme = useMemo(() => ({ actif, type, id }), [actif, type, id]);
  useEffect(() => (forme.actif ? tenirEcriture(forme) : undefined), [forme]);
  return useMemo(() => poigneeEcriture(forme), [forme]);
}

export function poigneeEcriture(forme: FormeEcriture): EcritureHandle {
  const { type, id } = forme;
  const etat = () => lireEcriture(type, id) ?? ecritureAEnvoyer(type, id);
  return {
    cle: () => etat().cle,
    id: () => etat().id,
    date: () => etat().date,
    etat,
    envoi: (empreinte, ageMax) => marquerEnvoyee(type, id, empreinte, ageMax),
    suivre: (envoyer) => suivreEnvoi(type, id, envoyer),
    reussi: () => conclureEcriture(type, id, forme),
    refus: () => reinitialiserEcriture(type, id),
    maj: (champs) => majEcriture(type, id, champs),
    nouvelleCle() {
      noterExtra(type, id, 'dernierEnvoi', undefined);
      return majEcriture(type, id, { cle: nouvelUuid() }).cle;
    },
  };
}
