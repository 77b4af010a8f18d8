import type { Confirmer } from '../kit/ConfirmProvider';

/** What an action without a sheet of its own does with the page of the slip. */
export interface SlipFlow {
  confirmer: Confirmer;
  /** Covers the page with this message; without one it is free again. */
  occuper: (message?: string) => void;
  /** Reads the slip again. */
  actualiser: () => Promise<void>;
  can: (right: string) => boolean;
}
