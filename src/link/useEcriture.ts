import { useEffect, useMemo } from 'react';
import { nouvelUuid } from './cles';
import {
  conclureEcriture,
  ecritureAEnvoyer,
  estInchangee,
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

/**
 * What a form does with its write marker. Each operation works on the marker as it is stored now. A press that waited for
 * an answer hands in what `envoi` gave it: by then a later entry may have a marker of its own, which is left alone.
 */
export interface EcritureHandle {
  cle(): string;
  id(): string;
  date(): string;
  /** The marker; a fresh one when the last was settled. */
  etat(envoi?: MarqueEcriture): MarqueEcriture;
  /** Marks the write sent, before its request leaves. */
  envoi(empreinte?: string, ageMax?: number): MarqueEcriture;
  /** Runs the request of a write: `suivre(() => apiRequest(…))`. See `suivreEnvoi`. */
  suivre<T>(envoyer: () => Promise<T>): Promise<T>;
  /** Recorded, and the form tells its user. */
  reussi(envoi?: MarqueEcriture): void;
  /** Refused, or never left. */
  refus(envoi?: MarqueEcriture): void;
  maj(champs: Partial<MarqueEcriture>): MarqueEcriture;
  /** Verified absent: the next send of the same records gets a new key. */
  nouvelleCle(envoi?: MarqueEcriture): string;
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
  const depasse = (envoi?: MarqueEcriture) => envoi !== undefined && !estInchangee(type, id, envoi);
  const etat = (envoi?: MarqueEcriture) =>
    envoi && depasse(envoi) ? envoi : (lireEcriture(type, id) ?? ecritureAEnvoyer(type, id));
  return {
    cle: () => etat().cle,
    id: () => etat().id,
    date: () => etat().date,
    etat,
    envoi: (empreinte, ageMax) => marquerEnvoyee(type, id, empreinte, ageMax),
    suivre: (envoyer) => suivreEnvoi(type, id, envoyer),
    reussi(envoi) {
      if (!depasse(envoi)) conclureEcriture(type, id, forme);
    },
    refus(envoi) {
      if (!depasse(envoi)) reinitialiserEcriture(type, id);
    },
    maj: (champs) => majEcriture(type, id, champs),
    nouvelleCle(envoi) {
      if (envoi && depasse(envoi)) return envoi.cle;
      noterExtra(type, id, 'dernierEnvoi', undefined);
      return majEcriture(type, id, { cle: nouvelUuid() }).cle;
    },
  };
}
