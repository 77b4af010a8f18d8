import { useState } from 'react';
import { type ConfirmOptions, useConfirm } from '../kit/ConfirmProvider';
import { vibrer } from '../kit/gestes';
import { runLogoutHooks } from '../shell/deconnexion';

/**
 * A way out of the session. The user confirms, what is still to be done with the session is done, then `finir` ends
 * it. `enCours` lasts up to 3 s while the server computer is out of reach.
 */
export function useSortie(question: () => ConfirmOptions, finir: () => void, vibrationMs = 0) {
  const confirmer = useConfirm();
  const [enCours, setEnCours] = useState(false);
  return {
    enCours,
    async sortir() {
      if (!(await confirmer({ ...question(), danger: true }))) return;
      if (vibrationMs) vibrer(vibrationMs);
      setEnCours(true);
      await runLogoutHooks();
      finir();
    },
  };
}
