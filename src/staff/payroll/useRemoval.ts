import { type ReactNode, useRef, useState } from 'react';
import { watchLostAnswers } from '../../journal/lostAnswers';
import { MSG_ETAT_SERVEUR_ILLISIBLE, NothingSent } from '../../journal/record';
import { messageErreurLecture } from '../../kit/reads/erreurLecture';
import type { Read } from '../../kit/reads/useRead';
import { useConfirm } from '../../kit/sheets/ConfirmProvider';
import type { Question, Removal } from './payrollRemovals';

/**
 * Deletes one record of a page at a time. `data` and `refresh` are those of the page's read: a payslip may have taken the record
 * since, so that it is read again, and the refusals are applied to that, just before anything leaves.
 */
export function useRemoval<Data>({ data, refresh }: Pick<Read<Data>, 'data' | 'refresh'>) {
  const confirm = useConfirm();
  const isRunning = useRef(false);
  /** For each record. */
  const lostAnswers = useRef<Record<string, ReturnType<typeof watchLostAnswers>>>({});
  const [busyId, setBusyId] = useState<string>();
  const [alert, setAlert] = useState<ReactNode>();

  const isRefused = async (refusal: Question | 'gone' | undefined) => {
    if (refusal && refusal !== 'gone') await confirm({ ...refusal, confirmLabel: 'OK', hideCancel: true });
    return refusal !== undefined;
  };

  async function attempt({ refusal, question, lateRefusal, run }: Removal<Data>, onDone: () => unknown): Promise<void> {
    if (!data || (await isRefused(refusal(data)))) return;
    if (!(await confirm({ ...question, danger: true, confirmLabel: 'Supprimer' }))) return;
    const now = await refresh();
    if (!now) throw new NothingSent(MSG_ETAT_SERVEUR_ILLISIBLE);
    if (await isRefused(refusal(now) ?? (await lateRefusal?.()))) return;
    await run(now);
    await onDone();
  }

  /** `onDone`: in place of reading the page again. */
  const remove = async (removal: Removal<Data>, onDone: () => unknown = refresh): Promise<void> => {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusyId(removal.id);
    setAlert(undefined);
    lostAnswers.current[removal.id] ??= watchLostAnswers();
    const { worded, doubt } = lostAnswers.current[removal.id]!;
    try {
      await attempt(removal, onDone);
    } catch (error) {
      setAlert(messageErreurLecture(removal.failure, worded(error), removal.advice));
      // Of several requests, some may have been recorded.
      if (removal.advice && !(error instanceof NothingSent)) doubt();
      // It may have been recorded all the same.
      void refresh();
    }
    isRunning.current = false;
    setBusyId(undefined);
  };
  return { busyId, remove, alert, closeAlert: () => setAlert(undefined) };
}
