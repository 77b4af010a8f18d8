import { useRef } from 'react';
import { felt } from '../kit/gestures';
import { messageErreurEcriture } from './delivery';
import { useEcriture } from './useEcriture';
import { type Press, useGuardedSend } from './useGuardedSend';

/** What a page hands to a sheet that changes one of its records. */
export interface WritingSheet {
  /** The change is made: the page has to read again. The sheet closes by itself. */
  onSuccess: () => unknown;
  onClose: () => unknown;
  /** The sheet was closed after a press that did not end well: the page may show a state that is past. */
  onDoubt?: () => unknown;
}

interface SheetWrite extends WritingSheet {
  /** Told when a failure brings no message. */
  failure?: string;
  timeoutText?: string;
  timeoutMs?: number;
}

/** The main button of an open sheet that makes one write of the journal, under the marker of (type, id). */
export function useSheetWrite(type: string, id: string, sheet: SheetWrite) {
  useEcriture(true, type, id);
  const isInDoubt = useRef(false);
  const { send, ...guard } = useGuardedSend(true, () => {
    if (isInDoubt.current) sheet.onDoubt?.();
    return sheet.onClose();
  });

  /** `choice`: what the user chose, as JSON. `run` gives false when it has made no change. */
  const write = (choice: unknown, run: (press: Press) => Promise<unknown>) =>
    send(
      async (press) => {
        isInDoubt.current = true;
        const isDone = (await felt(run(press))) !== false;
        // Another choice, pressed since, waits for an outcome of its own: the sheet must not go, nor begin anew.
        if (!isDone || !press.isAwaited()) return;
        isInDoubt.current = false;
        sheet.onSuccess();
        press.close();
      },
      {
        choice,
        timeoutText: sheet.timeoutText,
        timeoutMs: sheet.timeoutMs,
        failureText: (error) => messageErreurEcriture(error, sheet.failure),
      },
    );
  return { ...guard, write };
}
