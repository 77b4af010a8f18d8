import { useEffect, useMemo } from 'react';
import { nouvelUuid } from '../link/keys';
import { isCurrent, type JournalPress, pressOn, settle } from './delivery';
import { marquerEnvoyee, reinitialiserEcriture } from './given';
import {
  ecritureAEnvoyer,
  holdEcriture,
  lireEcriture,
  type MarqueEcriture,
  majEcriture,
  ONE,
  openForm,
} from './marker';

/**
 * What a form can do by hand with its write marker; the calls listed in `record.ts` do it by themselves. Each operation works
 * on the marker as it is stored now. A press that waited for an answer hands in what `envoi` gave it: a later entry may have
 * a marker of its own, which is left alone.
 */
export type EcritureHandle = ReturnType<typeof ecritureHandle>;

/**
 * While `actif`, the form holds the marker of (type, id): the journal then knows that its user still sees what he is told. A
 * marker under which nothing has left goes with the form.
 */
export function useEcriture(actif: boolean, type: string, id: string): EcritureHandle {
  useEffect(() => (actif ? holdEcriture({ type, id }) : undefined), [actif, type, id]);
  return useMemo(() => ecritureHandle(type, id), [type, id]);
}

function ecritureHandle(type: string, id: string) {
  /** Of the latest send: its end is told to the opening in which it was made. */
  let press: JournalPress | undefined;
  const etat = () => lireEcriture(type, id) ?? ecritureAEnvoyer(type, id);
  const isPast = (sent?: MarqueEcriture) => sent !== undefined && press !== undefined && !isCurrent(press, sent);
  return {
    cle: () => etat().cle,
    id: () => etat().id,
    date: () => etat().date,
    /** The marker; a fresh one when the last was settled. */
    etat,
    maj: (fields: Parameters<typeof majEcriture>[2]) => majEcriture(type, id, fields),
    /** Marks the write sent, before it leaves. */
    envoi(fingerprint?: string, ageMax?: number): MarqueEcriture {
      press = pressOn(type, id);
      return marquerEnvoyee(type, id, fingerprint, ageMax);
    },
    /** Recorded, and the form tells its user. */
    reussi(sent?: MarqueEcriture): void {
      const told = sent ? press : openForm(type, id) && pressOn(type, id);
      if (told) settle(told, sent ?? etat(), { [ONE]: { state: 'recorded' } });
    },
    /** Refused, or never left: the id goes with the form. */
    refus(sent?: MarqueEcriture): void {
      if (!isPast(sent)) reinitialiserEcriture(type, id);
    },
    /** Verified absent: the next send of the same records gets a new key. */
    nouvelleCle(sent?: MarqueEcriture): string {
      return sent && isPast(sent) ? sent.cle : majEcriture(type, id, { cle: nouvelUuid() }).cle;
    },
  };
}
