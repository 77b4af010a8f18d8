import { useEffect, useRef, useState } from 'react';
import { useConfirm } from '../kit/ConfirmProvider';
import type { Read } from '../kit/useRead';
import { type ErreurApi, messageOf } from '../link/errors';
import { type ActionDialogs, type Phase, type Replacement, removePackaging, switchSale } from './packagingState';
import type { ProductPackaging } from './productRecord';

/** Asks what takes the place of a default package. */
export interface ReplacementQuestion {
  packaging: ProductPackaging;
  action: 'stop-selling' | 'archive';
  /** Nothing when the user gives up. */
  answer: (replacement?: Replacement) => void;
}

type Action = (dialogs: ActionDialogs) => Promise<((rows: ProductPackaging[]) => ProductPackaging[]) | undefined>;

/** Takes packages off sale, brings them back and removes them: one at a time for the whole section. */
export function usePackagingActions(packagings: Read<ProductPackaging[]>, isOldServer: boolean) {
  const confirm = useConfirm();
  const isRunning = useRef(false);
  const [busy, setBusy] = useState<{ id: string; phase: Phase }>();
  const [question, setQuestion] = useState<ReplacementQuestion>();
  // A question whose section goes away gets no for an answer: its action must end.
  const giveUp = useRef<() => void>(undefined);
  useEffect(() => () => giveUp.current?.(), []);

  const run = async ({ id }: ProductPackaging, phase: Phase, action: Action) => {
    if (isRunning.current) return;
    isRunning.current = true;
    const setPhase = (next: Phase) => setBusy({ id, phase: next });
    const dialogs: ActionDialogs = {
      setPhase,
      confirm(options) {
        setPhase('attente');
        return confirm(options);
      },
      chooseReplacement(packaging, change) {
        setPhase('attente');
        return new Promise((resolve) => {
          const answer = (replacement?: Replacement) => {
            setQuestion(undefined);
            resolve(replacement);
          };
          giveUp.current = answer;
          setQuestion({ packaging, action: change, answer });
        });
      },
    };
    setPhase(phase);
    try {
      const change = await action(dialogs);
      if (change) packagings.change(change);
    } catch (error) {
      if ((error as ErreurApi).peutEtreEnregistre) void packagings.refresh();
      const message = messageOf(error) || 'Suppression impossible';
      await dialogs.confirm({ title: 'Erreur', message, confirmLabel: 'OK', hideCancel: true });
    } finally {
      isRunning.current = false;
      setBusy(undefined);
    }
  };

  return {
    /** The package on which an action runs, and what it waits for. */
    busy,
    question,
    switchSale: (packaging: ProductPackaging) => run(packaging, 'attente', (dialogs) => switchSale(packaging, dialogs)),
    remove: (packaging: ProductPackaging) =>
      run(packaging, 'verification', (dialogs) => removePackaging(packaging, isOldServer, dialogs)),
  };
}
