import { useRef, useState } from 'react';
import { type Confirm, useConfirm } from '../kit/sheets/ConfirmProvider';
import { type ErreurApi, messageOf } from '../link/errors';
import { watchLostAnswers } from './lostAnswers';

/**
 * Runs one action at a time on the records of a page or section, and tells why one failed. `onDoubt`: nobody knows what
 * became of it, so that the records have to be read again.
 */
export function useOneAction(onDoubt?: () => unknown) {
  const ask = useConfirm();
  const runningId = useRef<string>(undefined);
  const [busyId, setBusyId] = useState<string>();
  const [lostAnswersOf] = useState(watchRecords);

  /** For the questions of an action, too: what they deny would be believed of an earlier one on its record. */
  const confirm: Confirm = ({ message, ...options }) => {
    const id = options.deniesAll && runningId.current;
    return ask({ ...options, message: id ? lostAnswersOf(id).denial(message) : message });
  };
  const tellFailure = async (id: string, error: unknown, failure: Failure, title = 'Erreur') => {
    if ((error as ErreurApi).peutEtreEnregistre) void onDoubt?.();
    const told = lostAnswersOf(id).worded(error);
    if (typeof failure === 'function') return failure(told);
    const message = messageOf(told) || failure;
    await ask({ title, message, confirmLabel: 'OK', hideCancel: true });
  };
  const run = async (
    id: string,
    action: () => Promise<unknown>,
    failure: Failure = 'Suppression impossible',
    title?: string,
  ) => {
    if (runningId.current !== undefined) return;
    runningId.current = id;
    setBusyId(id);
    const end = () => {
      runningId.current = undefined;
      setBusyId(undefined);
    };
    await action().then(end, (error) => {
      end();
      return tellFailure(id, error, failure, title);
    });
  };
  /** `busyId`: of the record on which the action runs. */
  return { busyId, run, confirm, tellFailure };
}

/** For a failure that brings no message; or what tells it, on a page with a place of its own for that. */
type Failure = string | ((error: unknown) => void);

/** A doubt stays as long as the page: an action that ends well may have done nothing, as its user gave it up. */
function watchRecords() {
  const records = new Map<string, ReturnType<typeof watchLostAnswers>>();
  return (id: string) => {
    const watched = records.get(id) ?? watchLostAnswers();
    records.set(id, watched);
    return watched;
  };
}
