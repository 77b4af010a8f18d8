import { useEffect, useMemo, useState } from 'react';
import type { SaisieEnDoute } from '../../journal/BandeauSaisieEnDoute';
import { watchEarlierSend } from '../../journal/earlierSend';
import { entryOf, findOne } from '../../journal/record';
import { useLatest } from '../../kit/useLatest';
import type { CashEntryKind } from './cashEntries';

const STATES = {
  checking: 'verification',
  recorded: 'enregistree',
  absent: 'absente',
  partly: 'absente',
  unknown: 'inconnue',
} as const;

export interface SaisieControl<E> {
  /** The earlier entry, as the banner shows it. */
  saisie: SaisieEnDoute<E> | undefined;
  /** Asks again. */
  reverifier: () => Promise<void>;
  /** The user gives the earlier entry up: it can be impossible to tell, and would stop every other one. */
  nouvelle: () => void;
  /** Hides the banner. */
  fermer: () => void;
}

/**
 * Asks as soon as the sheet of a cash entry opens what became of an earlier one whose answer was lost. `onRecorded`: the page
 * does not show that entry yet.
 */
export function useSaisieEnDoute<E>(
  { type, find }: CashEntryKind<E>,
  id: string,
  onRecorded: () => void,
): SaisieControl<E> {
  const [saisie, show] = useState<SaisieEnDoute<E>>();
  const recorded = useLatest(onRecorded);
  const { open, check, hide, startAnew } = useMemo(() => {
    const question = findOne(async (marker) => {
      const entry = entryOf<E>(marker);
      return entry === undefined ? null : find(entry, marker);
    });
    return watchEarlierSend(type, id, question, (earlier) => {
      const contenu = earlier ? entryOf<E>(earlier.marker) : undefined;
      if (!earlier || contenu === undefined) return show(undefined);
      show({ etat: STATES[earlier.state], contenu, envoyeLe: earlier.marker.date });
      if (earlier.state === 'recorded') recorded.current();
    });
  }, [type, id, find, recorded]);

  useEffect(() => open(), [open]);
  return { saisie, reverifier: check, fermer: hide, nouvelle: startAnew };
}
