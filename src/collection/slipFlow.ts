import type { watchLostAnswers } from '../journal/lostAnswers';
import type { Confirm } from '../kit/sheets/ConfirmProvider';

/** What an action without a sheet of its own does with the page of the slip. */
export interface SlipFlow {
  confirm: Confirm;
  /** Covers the page with this message; without one it is free again. */
  setBusy: (message?: string) => void;
  /** Reads the slip again. */
  refresh: () => Promise<void>;
  can: (right: string) => boolean;
  /** What the actions on this slip have left in doubt. */
  lostAnswers: ReturnType<typeof watchLostAnswers>;
}
