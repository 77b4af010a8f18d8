import { useState } from 'react';
import { messageErreurEcriture } from '../../journal/sendRequest';
import { texteSaisieDejaEnregistree, texteSaisieDifferente } from '../../journal/sentences';
import { useGuardedSend } from '../../journal/useGuardedSend';
import type { WritingSheet } from '../../journal/useSheetWrite';
import { felt } from '../../kit/gestures';
import { useLatest } from '../../kit/useLatest';
import { type CashEntryKind, recordEntry } from './cashEntries';
import type { SaisieControl } from './useSaisieEnDoute';

interface CashSheet<E> extends WritingSheet {
  kind: CashEntryKind<E>;
  /** Of the write marker. */
  id: string;
  /** What became of an earlier entry. */
  doubt: SaisieControl<E>;
  /** What stands in the fields now. */
  entry: E;
  /** Shown when a failure brings no message. */
  failure: string;
  /** The entry in the fields was recorded earlier: they are for the next one. */
  onClear: () => void;
}

/** The main button of a sheet that records a cash entry. */
export function useCashEntrySend<E extends { amount: number }>(sheet: CashSheet<E>) {
  const { kind, id, doubt, entry, failure, onClear, onSuccess, onDoubt, onClose } = sheet;
  const guard = useGuardedSend(onClose, onDoubt);
  const [info, setInfo] = useState<string>();
  const [also, setAlso] = useState(false);
  const fields = useLatest(entry);

  const send = () =>
    guard.send(
      async (press) => {
        setInfo(undefined);
        // That an earlier entry never arrived must not be read of this one.
        if (doubt.saisie?.etat === 'absente') doubt.fermer();
        const done = await felt(recordEntry(press, kind, id, entry));
        onSuccess();
        // An answer may come after another entry was typed: that one must not seem recorded too.
        const typed = fields.current;
        const isTyped = done.outcome !== 'other' && (typed.amount === 0 || kind.same(entry, typed));
        if (isTyped && done.outcome === 'recorded') return press.close();

        const { earlier = entry, sentAt = '' } = done;
        doubt.fermer();
        if (isTyped) {
          onClear();
          setInfo(texteSaisieDejaEnregistree(kind.label(earlier), sentAt));
        } else {
          setAlso(true);
          setInfo(texteSaisieDifferente(kind.label(earlier), sentAt, kind.label(typed)));
        }
      },
      { failureText: (error) => messageErreurEcriture(error, failure) },
    );

  return {
    busy: guard.busy,
    alert: guard.alert,
    close: guard.close,
    send,
    /** The alert says nothing of what is typed now. */
    clearAlert: () => guard.showAlert(),
    /** An earlier entry was recorded in place of the one in the fields: the button says that this one comes on top. */
    also,
    /** What became of the last press, where the sheet stays open. */
    info,
  };
}
