import { useEffect, useMemo } from 'react';
import { nouvelUuid } from '../link/keys';
import { platform } from '../link/platform';
import { isCurrent, type JournalPress, pressOn, settle } from './delivery';
import { ecritureAEnvoyer, holdEcriture, type MarqueEcriture, majEcriture, ONE } from './marker';

/**
 * How a form writes by hand under its marker; the calls listed in `record.ts` do it by themselves. A press hands in what
 * `envoi` gave it: a later entry may have a marker of its own, which is left alone.
 */
export type EcritureHandle = ReturnType<typeof ecritureHandle>;

/**
 * The form holds the marker of (type, id): the journal then knows that its user still sees what he is told. A marker under which
 * nothing has left goes with the form.
 */
export function useEcriture(type: string, id: string): EcritureHandle {
  useEffect(() => holdEcriture({ type, id }), [type, id]);
  return useMemo(() => ecritureHandle(type, id), [type, id]);
}

function ecritureHandle(type: string, id: string) {
  /** Of the latest send: its end is told to the opening in which it was made. */
  let press: JournalPress | undefined;
  return {
    /** Marks the write sent, before it leaves. */
    envoi(): MarqueEcriture {
      press = pressOn(type, id);
      const marker = ecritureAEnvoyer(type, id);
      const now = platform.now();
      return majEcriture(type, id, {
        date: marker.envoye ? marker.date : new Date(now).toISOString(),
        creeLe: now,
        turn: marker.turn + 1,
        requests: { [ONE]: { state: 'unanswered', key: marker.cle } },
      });
    },
    /** Recorded, and the form tells its user. */
    reussi(sent: MarqueEcriture): void {
      if (press) settle(press, sent, { [ONE]: { state: 'recorded' } });
    },
    /** Refused, or never left: the next send has a new key, and the id goes with the form. */
    refus(sent: MarqueEcriture): void {
      if (!press || !isCurrent(press, sent)) return;
      majEcriture(type, id, { cle: nouvelUuid(), extra: undefined, turn: sent.turn + 1, requests: {} });
    },
  };
}
