import { messageErreurEcriture } from '../journal/delivery';
import { useEcriture } from '../journal/useEcriture';
import { useGuardedSend } from '../journal/useGuardedSend';
import { felt } from '../kit/gestures';
import type { SettlementSlip } from '../slips/slipRecord';

export interface SlipChangeSheetProps {
  open: boolean;
  slip: SettlementSlip;
  /** The change is made: the slip has to be read again. The sheet closes by itself. */
  onSuccess: () => void;
  onClose: () => void;
}

interface SlipChange {
  /** The slip as the change finds it. */
  read: () => Promise<SettlementSlip>;
  write: (slip: SettlementSlip) => Promise<void>;
  /** Told when a failure brings no message. */
  failure: string;
}

/** The button of an open sheet that changes the slip's own record. `kind`: of the write's marker. */
export function useSlipChange(kind: string, { slip, onSuccess, onClose }: Omit<SlipChangeSheetProps, 'open'>) {
  useEcriture(true, kind, slip.id);
  const { send, ...guard } = useGuardedSend(true, onClose);
  const change = ({ read, write, failure }: SlipChange) =>
    send(
      async (press) => {
        const isDone = await felt(
          (async () => {
            const fresh = await read();
            // The time limit has freed the button meanwhile: another press may have written something else.
            if (!press.isLatest() || !press.isOpen()) return false;
            await write(fresh);
            return true;
          })(),
        );
        if (!isDone) return;
        onSuccess();
        press.close();
      },
      { failureText: (error) => messageErreurEcriture(error, failure) },
    );
  return { ...guard, change };
}
