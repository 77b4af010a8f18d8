import { type ReactNode, useState } from 'react';
import { MSG_ETAT_SERVEUR_ILLISIBLE, NothingSent } from '../../journal/record';
import { useOneAction } from '../../journal/useOneAction';
import { messageErreurLecture } from '../../kit/reads/erreurLecture';
import type { Read } from '../../kit/reads/useRead';
import type { Question, Removal } from './payrollRemovals';

/**
 * Deletes one record of a page at a time. `data` and `refresh` are those of the page's read: a payslip may have taken the record
 * since, so that it is read again, and the refusals are applied to that, just before anything leaves.
 */
export function useRemoval<Data>({ data, refresh }: Pick<Read<Data>, 'data' | 'refresh'>) {
  const { busyId, run, confirm } = useOneAction(refresh);
  const [alert, setAlert] = useState<ReactNode>();

  const isRefused = async (refusal: Question | 'gone' | undefined) => {
    if (refusal && refusal !== 'gone') await confirm({ ...refusal, confirmLabel: 'OK', hideCancel: true });
    return refusal !== undefined;
  };

  async function attempt({ refusal, question, lateRefusal, run }: Removal<Data>, onDone: () => unknown): Promise<void> {
    setAlert(undefined);
    if (!data || (await isRefused(refusal(data)))) return;
    if (!(await confirm({ ...question, danger: true, confirmLabel: 'Supprimer' }))) return;
    const now = await refresh();
    if (!now) throw new NothingSent(MSG_ETAT_SERVEUR_ILLISIBLE);
    if (await isRefused(refusal(now) ?? (await lateRefusal?.()))) return;
    await run(now);
    await onDone();
  }

  return {
    busyId,
    /** `onDone`: in place of reading the page again. */
    remove: (removal: Removal<Data>, onDone: () => unknown = refresh): Promise<void> =>
      run(
        removal.id,
        () => attempt(removal, onDone),
        (error) => setAlert(messageErreurLecture(removal.failure, error, removal.advice)),
      ),
    alert,
    closeAlert: () => setAlert(undefined),
  };
}
