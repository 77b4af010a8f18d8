import { useRef, useState } from 'react';
import { useConfirm } from '../kit/sheets/ConfirmProvider';
import { type ErreurApi, messageOf } from '../link/errors';

/**
 * Runs one action at a time on the records of a page or section, and tells why one failed. `onDoubt`: nobody knows what
 * became of it, so that the records have to be read again.
 */
export function useOneAction(onDoubt?: () => unknown) {
  const confirm = useConfirm();
  const isRunning = useRef(false);
  const [busyId, setBusyId] = useState<string>();

  const tellFailure = async (error: unknown, failure: string, title = 'Erreur') => {
    if ((error as ErreurApi).peutEtreEnregistre) void onDoubt?.();
    const message = messageOf(error) || failure;
    await confirm({ title, message, confirmLabel: 'OK', hideCancel: true });
  };
  /** `failure`: for one that brings no message. */
  const run = async (
    id: string,
    action: () => Promise<unknown>,
    failure = 'Suppression impossible',
    title?: string,
  ) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusyId(id);
    const end = () => {
      isRunning.current = false;
      setBusyId(undefined);
    };
    await action().then(end, (error) => {
      end();
      return tellFailure(error, failure, title);
    });
  };
  /** `busyId`: of the record on which the action runs. */
  return { busyId, run, confirm, tellFailure };
}
