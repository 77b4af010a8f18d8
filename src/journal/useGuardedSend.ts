import { useEffect, useState, useSyncExternalStore } from 'react';
import { useLatest } from '../kit/useLatest';
import { platform } from '../link/platform';
import { messageErreurEcriture } from './delivery';

/** The press guard of a writing sheet: one write at a time, and a button that never stays blocked. */
export interface GuardedSend {
  /** A press holds the button: it is disabled and says "Enregistrement…". */
  busy: boolean;
  /** For the sheet's `alert`. */
  alert: string | undefined;
  /** Shows an alert of the form's own ("Le nom est requis"), or none. */
  showAlert(text?: string): void;
  /** Runs the write, unless one holds the button. A failure becomes the alert. */
  send(write: (press: Press) => Promise<unknown>, options?: SendOptions): void;
  /** For the sheet's `onClose`: refuses while a press holds the button. */
  close(): unknown;
}

/** One press, whose outcome can come long after its time limit. */
export interface Press {
  /** Closes the sheet that was pressed; not the one that was opened since. */
  close(): void;
}

export interface SendOptions {
  /** Frees the button. The write goes on, and its outcome still counts. */
  timeoutMs?: number;
  timeoutText?: string;
  failureText?: (error: unknown) => string;
}

/** A sheet that exists only while it is open gives `true`. */
export function useGuardedSend(isOpen: boolean, onClose: () => unknown): GuardedSend {
  const close = useLatest(onClose);
  const [guard] = useState(() => createGuard(() => close.current()));
  const { busy, alert } = useSyncExternalStore(guard.subscribe, guard.state);
  useEffect(() => (isOpen ? guard.open() : undefined), [isOpen, guard]);
  return { busy, alert, showAlert: guard.showAlert, send: guard.send, close: guard.close };
}

// --- States ---

interface SendState {
  /** The number of the last press. */
  press: number;
  busy: boolean;
  alert?: string;
}

type SendEvent =
  | { type: 'presse' | 'ouverture' }
  | { type: 'alerte'; alert?: string }
  /** The time limit has passed, or the write has ended. Both may come for one press. */
  | { type: 'fin'; press: number; alert?: string };

function nextState(before: SendState, event: SendEvent): SendState {
  switch (event.type) {
    case 'presse':
      return { press: before.press + 1, busy: true };
    case 'ouverture':
      // The number moves on: what an earlier opening has left running says nothing here.
      return before.busy ? before : { press: before.press + 1, busy: false };
    case 'alerte':
      return { ...before, alert: event.alert };
    case 'fin':
      return event.press === before.press ? { ...before, busy: false, alert: event.alert } : before;
  }
}

// --- The guard of one sheet ---

export function createGuard(onClose: () => unknown) {
  let state: SendState = { press: 0, busy: false };
  let opening: object | undefined;
  const subscribers = new Set<() => void>();

  const dispatch = (event: SendEvent) => {
    state = nextState(state, event);
    for (const subscriber of [...subscribers]) subscriber();
  };

  return {
    state: () => state,
    subscribe(subscriber: () => void) {
      subscribers.add(subscriber);
      return () => void subscribers.delete(subscriber);
    },
    open() {
      opening = {};
      dispatch({ type: 'ouverture' });
      return () => {
        opening = undefined;
      };
    },
    showAlert: (alert?: string) => dispatch({ type: 'alerte', alert }),
    close: () => (state.busy ? false : onClose()),

    send(write: (press: Press) => Promise<unknown>, options: SendOptions = {}) {
      // Read here and not from the drawn page: a second tap comes before the button is drawn disabled.
      if (state.busy) return;
      dispatch({ type: 'presse' });
      const { timeoutMs = 60_000, timeoutText = 'Délai dépassé — vérifiez votre connexion' } = options;
      const { press } = state;
      const pressedIn = opening;
      const finish = (alert?: string) => dispatch({ type: 'fin', press, alert });
      const cancelTimeout = platform.after(timeoutMs, () => finish(timeoutText));
      const close = () => {
        if (pressedIn && pressedIn === opening) onClose();
      };
      void (async () => {
        try {
          await write({ close });
          finish();
        } catch (error) {
          finish((options.failureText ?? messageErreurEcriture)(error));
        } finally {
          cancelTimeout();
        }
      })();
    },
  };
}
