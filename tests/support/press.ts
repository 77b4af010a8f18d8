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

/** A sheet that shows until it is closed. `watchSignIn`: of the running application, where another user signs in. */
export function openSheet(watchSignIn = () => () => true) {
  let isOpen = true;
  return {
    press(): Press {
      const isSameUser = watchSignIn();
      return { ...WAITING_PRESS, isOpen: () => isOpen && isSameUser() };
    },
    close(): void {
      isOpen = false;
    },
  };
}
