import { useState } from 'react';
import { repriseEnAttente } from '../../journal/recordSteps';
import type { Press } from '../../journal/useGuardedSend';
import { useSheetWrite } from '../../journal/useSheetWrite';
import { SmallButton } from '../../kit/Button';
import { EARLIER_ENTRY, MSG_EARLIER_FINISHED, MSG_PERHAPS_HALF_DONE } from './entryWrite';
import { RepriseBanner } from './RepriseBanner';
import { useRepriseSaisie } from './useRepriseSaisie';

interface EntrySheetOptions<Entry> {
  /**
   * One press. `begun`: the earlier entry that it finishes. Gives false when another than this one was finished, nothing when
   * the press has passed.
   */
  record: (press: Press, begun: Entry | undefined) => Promise<boolean | undefined>;
  /** Names an entry in the banner. */
  titleOf: (entry: Entry) => string;
  timeoutText: string;
  timeoutMs?: number;
  /** Something may have been recorded: the page reads again. */
  onSaved: () => unknown;
  onClose: () => void;
}

/** The sheet of an advance or a payslip: its main button, and the banner of an earlier entry that it has to finish first. */
export function useEntrySheet<Entry>(type: string, id: string, sheet: EntrySheetOptions<Entry>) {
  const { onSaved, onClose, timeoutText, timeoutMs } = sheet;
  const { write, ...guard } = useSheetWrite({
    onSuccess: onSaved,
    onDoubt: onSaved,
    onClose,
    timeoutText,
    timeoutMs,
    failure: 'Erreur',
  });
  const { reprise, oublier } = useRepriseSaisie<Entry>(type, id, guard);
  const begun = reprise?.entry;
  /** All presses finish the same entry, until the user gives it up. */
  const [entryNumber, setEntryNumber] = useState(1);

  const save = () =>
    write(entryNumber, async (press) => {
      const isThis = await sheet.record(press, begun).catch((error) => {
        // The office has changed what was begun: the page shows it as it was.
        if (begun && !repriseEnAttente(type, id)) onSaved();
        throw error;
      });
      if (isThis !== false) return isThis === true;
      onSaved();
      throw new Error(MSG_EARLIER_FINISHED);
    });

  const startAnew = () => {
    oublier();
    setEntryNumber(entryNumber + 1);
    guard.showAlert(MSG_PERHAPS_HALF_DONE);
    onSaved();
  };
  return {
    form: { ...guard, save },
    /** For the top of the sheet. */
    banner: reprise && (
      <RepriseBanner reprise={reprise} titre={begun ? sheet.titleOf(begun) : EARLIER_ENTRY}>
        <SmallButton disabled={guard.busy || reprise.isTravelling} onClick={startAnew}>
          Ce n’est pas la suite : nouvelle saisie
        </SmallButton>
      </RepriseBanner>
    ),
    /** The button finishes the earlier entry, whatever stands in the fields. Where nobody knows that entry, they count. */
    isResumed: begun !== undefined,
  };
}
