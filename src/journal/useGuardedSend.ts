import { useEffect, useState, useSyncExternalStore } from 'react';
import { createScreenState } from '../kit/screenState';
import { useLatest } from '../kit/useLatest';
import { platform } from '../link/platform';
import { watchSignIn } from '../link/session';
import { watchLostAnswers } from './lostAnswers';
import { sameJson } from './marker';
import { messageErreurEcriture, type SheetUser } from './sendRequest';

/**
 * The press guard of a writing sheet: one write at a time, and a button that never stays blocked.
 *
 *   const guard = useGuardedSend(onClose);
 *   const save = () => guard.send(async (press) => {
 *     await recordDocument(press, …);
 *     press.close();
 *   });
 *
 * After the time limit the button is free while the write goes on, and a second press can overtake it. Who needs what:
 *
 * | the press …                                                  | uses                                                |
 * | ------------------------------------------------------------ | --------------------------------------------------- |
 * | makes one call of the journal                                | nothing: the journal takes it, and asks it          |
 * | reads before it writes                                       | stops unless `press.isLatest() && press.isOpen()`   |
 * | the same, and what is entered can be changed once it is free | stops unless `press.holdsButton()`                  |
 * | saves by several requests, each of which the next may repeat | `waits: true`, and stops unless `press.isLatest()`  |
 * | must not be made twice, or limits its requests by itself     | `timeoutMs: null`                                   |
 * | reads or asks first, for as long as that takes               | `startsLimit: true`, then `press.startLimit()`      |
 * | may be followed by one for another choice or other entries   | `choice`, so that it leaves the sheet to that one   |
 */
export interface GuardedSend {
  /** A press holds the button: it is disabled and says "Enregistrement…". */
  busy: boolean;
  /** For the sheet's `alert`. */
  alert: string | undefined;
  /** Shows an alert of the form's own ("Le nom est requis"), or none. */
  showAlert(text?: string): void;
  /** Runs the write, unless one holds the button. It gives false when it has made no change; a failure becomes the alert. */
  send(write: (press: Press) => Promise<unknown>, options?: SendOptions): void;
  /** For the sheet's `onClose`: refuses while a press holds the button. */
  close(): unknown;
}

/** One press, whose outcome can come long after its time limit. `isOpen`: its user still sees the sheet. */
export interface Press extends SheetUser {
  /** Nobody has pressed since. */
  isLatest(): boolean;
  /** The same, and its time limit has not passed. */
  holdsButton(): boolean;
  /** The user waits for this outcome: nobody has pressed since for another `choice`. */
  isAwaited(): boolean;
  /** Closes the sheet while it `isOpen` and the outcome `isAwaited`. */
  close(): void;
  /** With `startsLimit`: the time limit counts from here. */
  startLimit(): void;
  /** A part of the write is recorded: no later failure may say that nothing was. */
  partStored(): void;
}

export interface SendOptions {
  /** Frees the button. The write goes on, and its outcome still counts. Null: the button waits for the outcome. */
  timeoutMs?: number | null;
  timeoutText?: string;
  startsLimit?: boolean;
  /** Begins once the write that a time limit has left under way has ended; not at all when the user has gone on by then. */
  waits?: boolean;
  /** What the press is for, as JSON. */
  choice?: unknown;
  failureText?: (error: unknown) => string;
}

/** `onDoubt`: the user closes the sheet after a press that did not end well: its page may show a state that is past. */
export function useGuardedSend(onClose: () => unknown, onDoubt?: () => unknown): GuardedSend {
  const on = useLatest({ onClose, onDoubt });
  const [guard] = useState(() =>
    createGuard(
      () => on.current.onClose(),
      () => on.current.onDoubt?.(),
    ),
  );
  const { busy, alert } = useSyncExternalStore(guard.subscribe, guard.state);
  useEffect(() => guard.open(), [guard]);
  return { busy, alert, showAlert: guard.showAlert, send: guard.send, close: guard.close };
}

export function createGuard(onClose: () => unknown, onDoubt: () => unknown = () => {}) {
  const { read: state, change, subscribe } = createScreenState<{ busy: boolean; alert?: string }>({ busy: false });
  /** The last press: what an earlier one has left running says nothing here. */
  let latest: object | undefined;
  let latestChoice: unknown;
  let isOpen = false;
  /** The last press has not ended well, or not yet. */
  let isInDoubt = false;
  const lostAnswers = watchLostAnswers();
  /** The presses whose time limit has passed, and whose outcome is still to come. */
  const overdue = new Set<object>();
  /** Ends with all writes that were begun. */
  let underWay: Promise<unknown> = Promise.resolve();

  return {
    state,
    subscribe,
    /** The sheet shows, until the result is called. */
    open() {
      isOpen = true;
      return () => {
        isOpen = false;
      };
    },
    showAlert: (alert?: string) => change({ alert }),
    close() {
      if (state().busy) return false;
      if (isInDoubt) onDoubt();
      return onClose();
    },

    send(write: (press: Press) => Promise<unknown>, options: SendOptions = {}) {
      // Read here and not from the drawn page: a second tap comes before the button is drawn disabled.
      if (state().busy) return;
      const { timeoutMs = 60_000, timeoutText = 'Délai dépassé — vérifiez votre connexion' } = options;
      const { startsLimit, waits, choice, failureText = messageErreurEcriture } = options;
      const me = {};
      latest = me;
      latestChoice = choice;
      isInDoubt = true;
      change({ busy: true, alert: undefined });

      const isSameUser = watchSignIn();
      const isLatest = () => latest === me;
      const isAwaited = () => sameJson(choice, latestChoice);
      /** The time limit has passed, or the write has ended. Both may come for one press. */
      const end = (alert?: string) => {
        if (isLatest()) change({ busy: false, alert });
      };
      let cancelLimit = () => {};
      const startLimit = () => {
        cancelLimit();
        if (timeoutMs === null) return;
        cancelLimit = platform.after(timeoutMs, () => {
          overdue.add(me);
          end(timeoutText);
        });
      };
      const press: Press = {
        isLatest,
        holdsButton: () => isLatest() && state().busy,
        isOpen: () => isOpen && isSameUser(),
        isAwaited,
        startLimit,
        partStored: lostAnswers.doubt,
        close() {
          if (press.isOpen() && isAwaited()) onClose();
        },
      };

      if (!startsLimit) startLimit();
      const earlier = underWay;
      const run = async () => {
        try {
          if (waits) await earlier;
          const isDone = (!waits || (isLatest() && press.isOpen())) && (await write(press)) !== false;
          if (isDone && press.holdsButton()) isInDoubt = false;
          if (isLatest()) lostAnswers.settled();
          // The press that has followed it must not deny what it has recorded.
          else if (overdue.has(me)) lostAnswers.doubt();
          end();
        } catch (error) {
          overdue.delete(me);
          if (overdue.size > 0) lostAnswers.doubt();
          end(failureText(lostAnswers.worded(error)));
        } finally {
          overdue.delete(me);
          cancelLimit();
        }
      };
      underWay = Promise.all([earlier, run()]);
    },
  };
}
