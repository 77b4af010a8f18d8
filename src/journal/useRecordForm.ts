import { useEntries } from '../kit/fields/useEntries';
import { useLatest } from '../kit/useLatest';
import { messageErreurEcriture } from './sendRequest';
import { useGuardedSend } from './useGuardedSend';

/** Called between the writes of a save, and not before the first: ends the run when the user has pressed again since. */
export type GoOn = () => void;

interface RecordFormOptions<Entries, Saved> {
  /** What the fields hold as long as the user types nothing in them. */
  opening: Entries;
  /** What is wrong with the entries, if anything. */
  check: (entries: Entries) => string | null | undefined;
  /**
   * Looks at what is stored, such as the names of others. Fails when nothing may be written, with `NothingSent` when it could
   * not look.
   */
  checkStored?: (entries: Entries) => Promise<unknown>;
  /** May take several requests. Gives false where the sheet stays open. */
  save: (entries: Entries, goOn: GoOn) => Promise<Saved | false>;
  /** Told what `save` gives. The sheet closes by itself. */
  onSaved: (saved: Saved) => unknown;
  onClose: () => void;
  /** The sheet was closed after a save that did not end well: whoever shows the records reads them again. */
  onDoubt?: () => void;
  /** An alert goes as soon as something is typed. */
  typingClearsAlert?: boolean;
  timeoutText?: string;
  /** For a failure that brings no message. */
  failure?: string;
}

export type RecordForm<Entries extends object> = ReturnType<typeof useRecordForm<Entries, unknown>>;

/**
 * The form of a record, in a sheet that saves by several requests. When its time limit frees the button, a second press saves
 * everything anew, under the same ids: it starts when the request under way has ended, and the first run goes no further.
 */
export function useRecordForm<Entries extends object, Saved>(form: RecordFormOptions<Entries, Saved>) {
  const { send, ...guard } = useGuardedSend(form.onClose, form.onDoubt);
  const clearAlert = form.typingClearsAlert ? () => guard.showAlert() : undefined;
  const { field, ...fields } = useEntries(form.opening, clearAlert);
  const { entries, typed } = fields;
  const latestTyped = useLatest(typed);

  const save = () => {
    const refusal = form.check(entries);
    if (refusal) return guard.showAlert(refusal);
    send(
      async (press) => {
        const goOn = () => {
          if (!press.isLatest()) throw new Error('The user has pressed again');
        };
        await form.checkStored?.(entries);
        goOn();
        // A sheet that was closed meanwhile writes nothing.
        if (!press.isOpen()) return;
        /** What is recorded by now must not be denied, least of all by the next press. */
        const goOnStored = () => {
          press.partStored();
          goOn();
        };
        const saved = await form.save(entries, goOnStored);
        if (saved !== false) form.onSaved(saved);
        goOnStored();
        // What was typed since is still to be saved.
        if (saved !== false && latestTyped.current === typed) press.close();
      },
      {
        waits: true,
        timeoutText: form.timeoutText,
        failureText: (error) => messageErreurEcriture(error, form.failure),
      },
    );
  };

  return {
    ...guard,
    ...fields,
    save,
    /** For a field of the kit. The keyboard's own "done" saves, too. */
    field: <Name extends keyof Entries>(name: Name) => ({ ...field(name), onEnter: save }),
  };
}
