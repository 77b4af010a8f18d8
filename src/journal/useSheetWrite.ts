import { useRef, useState } from 'react';
import { felt } from '../kit/gestures';
import { messageErreurEcriture } from './sendRequest';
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
  /** Told when an earlier choice is recorded after all, where the next press would add to it. */
  overtaken?: string;
  timeoutMs?: number;
}

/** The main button of an open sheet that makes one write of the journal. */
export function useSheetWrite(sheet: SheetWrite) {
  /** A change is made of which the page hears when the sheet closes. */
  const isUntold = useRef(false);
  const [overtaken, tell] = useState<string>();
  const { send, ...guard } = useGuardedSend(sheet.onClose, () =>
    isUntold.current ? sheet.onSuccess() : sheet.onDoubt?.(),
  );

  /** `choice`: what the user chose, as JSON. `run` gives false when it has made no change. */
  const write = (choice: unknown, run: (press: Press) => Promise<unknown>) => {
    tell(undefined);
    send(
      async (press) => {
        const isDone = (await felt(run(press))) !== false;
        if (!isDone) return false;
        // Another choice, pressed since, waits for an outcome of its own: the sheet must not go, nor begin anew.
        if (press.isOpen() && !press.isAwaited()) {
          isUntold.current = true;
          tell(sheet.overtaken);
          return;
        }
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
  };
  const showAlert = (text?: string) => {
    tell(undefined);
    guard.showAlert(text);
  };
  return { ...guard, alert: overtaken ?? guard.alert, showAlert, write };
}
