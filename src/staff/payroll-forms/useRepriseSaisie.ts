import { useCallback, useEffect, useState } from 'react';
import { isTravelling, oublierEcriture } from '../../journal/marker';
import { repriseEnAttente } from '../../journal/recordSteps';
import type { GuardedSend } from '../../journal/useGuardedSend';
import { platform } from '../../link/platform';
import { isOlderPlan } from './entryWrite';

/** An entry that was begun and has to be finished, or given up, before another one. */
export interface EtatReprise<Entry = unknown> {
  entry: Entry | undefined;
  /** How many of its steps are recorded. */
  faites: number;
  total: number;
  /** A request of it may still arrive. */
  isTravelling: boolean;
}

const LOOK_AGAIN_MS = 5_000;

/** Looks at the marker when the sheet opens, and after whatever a press has brought about. */
export function useRepriseSaisie<Entry>(
  type: string,
  id: string,
  { busy, alert }: Pick<GuardedSend, 'busy' | 'alert'>,
) {
  const [reprise, setReprise] = useState(() => readReprise<Entry>(type, id));
  const relire = useCallback(() => setReprise(readReprise<Entry>(type, id)), [type, id]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them tells of a press that has begun or ended
  useEffect(relire, [busy, alert, relire]);

  const travels = reprise?.isTravelling ?? false;
  useEffect(() => (travels ? platform.every(LOOK_AGAIN_MS, relire) : undefined), [travels, relire]);
  return {
    reprise,
    oublier() {
      oublierEcriture(type, id);
      setReprise(null);
    },
  };
}

/** What stands in the marker now. */
export function readReprise<Entry>(type: string, id: string): EtatReprise<Entry> | null {
  const marker = repriseEnAttente(type, id);
  if (!marker) return null;
  const { etapes, plan, extra } = marker;
  return {
    entry: isOlderPlan(extra?.requetes) ? undefined : (extra?.requetes as Entry | undefined),
    faites: etapes.length,
    total: Math.max(plan?.length ?? 0, etapes.length),
    isTravelling: isTravelling(marker),
  };
}
