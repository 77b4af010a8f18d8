import { messageErreurEcriture } from '../journal/delivery';
import { useGuardedSend } from '../journal/useGuardedSend';
import { felt } from '../kit/gestures';

interface TreasurySheet {
  /** The change is recorded: the page has to read the cash box again. The sheet closes by itself. */
  onSuccess: () => void;
  onClose: () => unknown;
}

interface SendTexts {
  /** Shown when a failure brings no message. */
  failure: string;
  timeoutText?: string;
}

/** The main button of a sheet that changes a cash box or a transfer. */
export function useTreasurySend({ onSuccess, onClose }: TreasurySheet) {
  const guard = useGuardedSend(true, onClose);
  return {
    ...guard,
    send: (write: () => Promise<unknown>, { failure, timeoutText }: SendTexts) =>
      guard.send(
        async (press) => {
          await felt(write());
          onSuccess();
          // Whoever has pressed again since may have chosen something else: he must not take that for recorded.
          if (press.isLatest()) press.close();
        },
        { timeoutText, failureText: (error) => messageErreurEcriture(error, failure) },
      ),
  };
}
