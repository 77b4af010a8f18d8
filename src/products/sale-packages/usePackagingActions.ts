import { useEffect, useRef, useState } from 'react';
import { useOneAction } from '../../journal/useOneAction';
import type { Read } from '../../kit/reads/useRead';
import type { ProductPackaging } from '../productRecord';
import { type ActionDialogs, type Phase, type Replacement, removePackaging, switchSale } from './packagingState';

/** Asks what takes the place of a default package. */
export interface ReplacementQuestion {
  packaging: ProductPackaging;
  action: 'stop-selling' | 'archive';
  /** Nothing when the user gives up. */
  answer: (replacement?: Replacement) => void;
}

type Action = (dialogs: ActionDialogs) => Promise<((rows: ProductPackaging[]) => ProductPackaging[]) | undefined>;

/** Takes packages off sale, brings them back and removes them. */
export function usePackagingActions(packagings: Read<ProductPackaging[]>, isOldServer: boolean) {
  const { busyId, run, confirm } = useOneAction(packagings.refresh);
  const [phase, setPhase] = useState<Phase>('attente');
  const [question, setQuestion] = useState<ReplacementQuestion>();
  // A question whose section goes away gets no for an answer: its action must end.
  const giveUp = useRef<() => void>(undefined);
  useEffect(() => () => giveUp.current?.(), []);

  const dialogs: ActionDialogs = {
    setPhase,
    confirm(options) {
      setPhase('attente');
      return confirm(options);
    },
    chooseReplacement(packaging, action) {
      setPhase('attente');
      return new Promise((resolve) => {
        const answer = (replacement?: Replacement) => {
          setQuestion(undefined);
          resolve(replacement);
        };
        giveUp.current = answer;
        setQuestion({ packaging, action, answer });
      });
    },
  };
  const act = ({ id }: ProductPackaging, action: Action) =>
    run(id, async () => {
      setPhase('attente');
      const change = await action(dialogs);
      if (change) packagings.change(change);
    });

  return {
    /** The package on which an action runs, and what that waits for. */
    busy: busyId === undefined ? undefined : { id: busyId, phase },
    question,
    switchSale: (packaging: ProductPackaging) => act(packaging, () => switchSale(packaging, dialogs)),
    remove: (packaging: ProductPackaging) => act(packaging, () => removePackaging(packaging, isOldServer, dialogs)),
  };
}
