import { useEffect, useMemo } from 'react';
import { nouvelUuid } from '../link/cles';
import { isCurrent, pressOn, settle } from './delivery';
import { marquerEnvoyee, reinitialiserEcriture } from './given';
import { ecritureAEnvoyer, lireEcriture, type MarqueEcriture, majEcriture, ONE, tenirEcriture } from './marker';

/**
 * What a form does by hand with its write marker. Each operation works on the marker as it is stored now. A press that
 * waited for an answer hands in what `envoi` gave it: a later entry may have a marker of its own, which is left alone.
 */
export interface EcritureHandle {
  cle(): string;
  id(): string;
  date(): string;
  /** The marker; a fresh one when the last was settled. */
  etat(): MarqueEcriture;
  /** Marks the write sent, before its request leaves. */
  envoi(empreinte?: string, ageMax?: number): MarqueEcriture;
  /** Recorded, and the form tells its user. */
  reussi(envoi?: MarqueEcriture): void;
  /** Refused, or never left. */
  refus(envoi?: MarqueEcriture): void;
  maj: (champs: Parameters<typeof majEcriture>[2]) => MarqueEcriture;
  /** Verified absent: the next send of the same records gets a new key. */
  nouvelleCle(envoi?: MarqueEcriture): string;
}

/** While `actif`, the form holds the marker of (type, id). One under which nothing has left goes with the form. */
export function useEcriture(actif: boolean, type: string, id: string): EcritureHandle {
  // A new one at each opening: a press keeps the handle of the form in which it was made.
  const forme = useMemo(() => ({ actif, type, id }), [actif, type, id]);
  useEffect(() => (forme.actif ? tenirEcriture(forme) : undefined), [forme]);
  return useMemo(() => {
    const press = () => ({ ...pressOn(type, id), form: forme });
    const etat = () => lireEcriture(type, id) ?? ecritureAEnvoyer(type, id);
    const isPast = (envoi?: MarqueEcriture) => envoi !== undefined && !isCurrent(press(), envoi);
    return {
      cle: () => etat().cle,
      id: () => etat().id,
      date: () => etat().date,
      etat,
      envoi: (empreinte, ageMax) => marquerEnvoyee(type, id, empreinte, ageMax),
      reussi(envoi = etat()) {
        settle(press(), envoi, { [ONE]: { state: 'recorded' } });
      },
      refus(envoi) {
        if (!isPast(envoi)) reinitialiserEcriture(type, id);
      },
      maj: (champs) => majEcriture(type, id, champs),
      nouvelleCle(envoi) {
        if (envoi && isPast(envoi)) return envoi.cle;
        return majEcriture(type, id, { cle: nouvelUuid() }).cle;
      },
    };
  }, [forme, type, id]);
}
