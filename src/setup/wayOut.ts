import { useState } from 'react';
import { vibrate } from '../kit/gestures';
import { type ConfirmOptions, useConfirm } from '../kit/sheets/ConfirmProvider';
import { runLogoutHooks } from '../shell/logoutHooks';

/**
 * A way out of the session. The user confirms, what is still to be done with the session is done, then `finish` ends
 * it. `running` lasts up to 3 s while the server computer is out of reach.
 */
export function useWayOut(question: () => ConfirmOptions, finish: () => void, vibrationMs = 0) {
  const confirm = useConfirm();
  const [running, setRunning] = useState(false);
  return {
    running,
    async leave() {
      if (!(await confirm({ ...question(), danger: true }))) return;
      if (vibrationMs) vibrate(vibrationMs);
      setRunning(true);
      await runLogoutHooks();
      finish();
    },
  };
}
