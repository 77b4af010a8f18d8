import { useEffect, useMemo } from 'react';
import { nouvelUuid } from '../link/keys';
import { isCurrent, pressOn, settle } from './delivery';
import { marquerEnvoyee, reinitialiserEcriture } from './given';
import { ecritureAEnvoyer, holdEcriture, lireEcriture, type MarqueEcriture, majEcriture, ONE } from './marker';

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
  envoi(fingerprint?: string, ageMax?: number): MarqueEcriture;
  /** Recorded, and the form tells its user. */
  reussi(sent?: MarqueEcriture): void;
  /** Refused, or never left. */
  refus(sent?: MarqueEcriture): void;
  maj: (fields: Parameters<typeof majEcriture>[2]) => MarqueEcriture;
  /** Verified absent: the next send of the same records gets a new key. */
  nouvelleCle(sent?: MarqueEcriture): string;
}

/** While `actif`, the form holds the marker of (type, id). One under which nothing has left goes with the form. */
export function useEcriture(actif: boolean, type: string, id: string): EcritureHandle {
  // A new one at each opening: a press keeps the handle of the form in which it was made.
  const form = useMemo(() => ({ actif, type, id }), [actif, type, id]);
  useEffect(() => (form.actif ? holdEcriture(form) : undefined), [form]);
  return useMemo(() => {
    const press = () => ({ ...pressOn(type, id), form });
    const etat = () => lireEcriture(type, id) ?? ecritureAEnvoyer(type, id);
    const isPast = (sent?: MarqueEcriture) => sent !== undefined && !isCurrent(press(), sent);
    return {
      cle: () => etat().cle,
      id: () => etat().id,
      date: () => etat().date,
      etat,
      envoi: (fingerprint, ageMax) => marquerEnvoyee(type, id, fingerprint, ageMax),
      reussi(sent = etat()) {
        settle(press(), sent, { [ONE]: { state: 'recorded' } });
      },
      refus(sent) {
        if (!isPast(sent)) reinitialiserEcriture(type, id);
      },
      maj: (fields) => majEcriture(type, id, fields),
      nouvelleCle(sent) {
        if (sent && isPast(sent)) return sent.cle;
        return majEcriture(type, id, { cle: nouvelUuid() }).cle;
      },
    };
  }, [form, type, id]);
}
