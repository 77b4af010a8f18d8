import { useRef } from 'react';
import { useLatest } from '../kit/useLatest';
import { messageErreurEcriture } from './delivery';
import { type GuardedSend, useGuardedSend } from './useGuardedSend';

/** Called before each request of a save: ends the run when the user has pressed again since. */
export type GoOn = () => void;

interface SheetSaveOptions {
  /** What the user has typed: another object after each change. */
  typed: unknown;
  onClose: () => void;
  /** The sheet was closed, and nobody knows what became of its last save: whoever shows the records reads them again. */
  onDoubt: () => void;
  timeoutText?: string;
  /** For a failure that brings no message. */
  failure: string;
}

/** Without `false` the sheet closes after the save. */
type Save = (goOn: GoOn) => Promise<unknown>;

/**
 * The button of a sheet that saves by several requests. When its time limit frees it, a second press saves everything anew,
 * under the same ids: it starts when the request under way has ended, and the first run goes no further.
 */
export function useSheetSave({ typed, onClose, onDoubt, timeoutText, failure }: SheetSaveOptions) {
  const isInDoubt = useRef(false);
  const latestTyped = useLatest(typed);
  const guard: GuardedSend = useGuardedSend(true, () => {
    onClose();
    if (isInDoubt.current) onDoubt();
  });

  /** `check` fails when nothing may be written. A sheet that was closed meanwhile writes nothing either. */
  const save = (write: Save, check?: () => Promise<unknown>) =>
    guard.send(
      async (press) => {
        const goOn = () => {
          if (!press.isLatest()) throw new Error('The user has pressed again');
        };
        await check?.();
        goOn();
        if (!press.isOpen()) return;
        isInDoubt.current = true;
        const closes = (await write(goOn)) !== false;
        goOn();
        isInDoubt.current = false;
        // What was typed since is still to be saved.
        if (closes && latestTyped.current === typed) press.close();
      },
      { waits: true, timeoutText, failureText: (error) => messageErreurEcriture(error, failure) },
    );

  return { busy: guard.busy, alert: guard.alert, showAlert: guard.showAlert, close: guard.close, save };
}
