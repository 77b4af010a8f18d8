import type { Press } from '../../src/journal/useGuardedSend';

/** A press whose user waits for its outcome, in a sheet that stays. */
export const WAITING_PRESS: Press = {
  isLatest: () => true,
  holdsButton: () => true,
  isOpen: () => true,
  isAwaited: () => true,
  startLimit() {},
  partStored() {},
  close() {},
};
