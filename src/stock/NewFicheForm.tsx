import { useState } from 'react';
import { useGuardedSend } from '../journal/useGuardedSend';
import { Button } from '../kit/Button';
import { ChoiceField } from '../kit/fields/ChoiceField';
import { Field } from '../kit/fields/Field';
import { texteErreurLecture } from '../kit/reads/erreurLecture';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import type { ConfirmOptions } from '../kit/sheets/ConfirmProvider';
import { useConfirm } from '../kit/sheets/ConfirmProvider';
import { useLatest } from '../kit/useLatest';
import { createFicheOnce, type NewFiche } from './createFicheOnce';

export interface NewFicheProps<Fiche> {
  open: boolean;
  warehouseId: string;
  warehouseName: string;
  onClose: () => void;
  onCree: (fiche: Fiche) => void;
  /** Reads the fiches that there are. */
  list: () => Promise<readonly Fiche[]>;
  /** A creation that was told as failed may have made its fiche: the list is read again before another one is made. */
  relire: () => unknown;
}

interface NewFicheFormProps<Scope extends string, Fiche> extends Omit<NewFicheProps<Fiche>, 'warehouseName'> {
  title: string;
  heightPct: number;
  question: string;
  /** The first one is chosen to begin with. */
  scopes: readonly { value: Scope; label: string }[];
  confirmation: (scope: Scope) => ConfirmOptions;
  create: (draft: { warehouseId: string; scope: Scope; notes?: string }) => Promise<{ fiche?: Fiche } | null>;
}

/** It lives as long as the list behind it: what was chosen, and why a creation failed, is still there when it opens again. */
export function NewFicheForm<Scope extends string, Fiche extends NewFiche>({
  open,
  warehouseId,
  onClose,
  onCree,
  list,
  relire,
  title,
  heightPct,
  question,
  scopes,
  confirmation,
  create,
}: NewFicheFormProps<Scope, Fiche>) {
  const [scope, setScope] = useState(scopes[0]!.value);
  const [notes, setNotes] = useState('');
  const confirm = useConfirm();
  const calls = useLatest({ create, list });
  const [once] = useState(() =>
    createFicheOnce<Parameters<typeof create>[0], Fiche>({
      create: (draft) => calls.current.create(draft),
      list: () => calls.current.list(),
    }),
  );
  const guard = useGuardedSend(onClose, () => {
    once.settle();
    relire();
  });

  const submit = async () => {
    if (!(await confirm({ ...confirmation(scope), confirmLabel: 'Créer la fiche' }))) return;
    guard.send(
      async () => {
        const fiche = await once.create({ warehouseId, scope, notes: notes.trim() || undefined });
        setNotes('');
        onCree(fiche);
      },
      // Freed before the answer, the button would make a second fiche.
      { timeoutMs: null, failureText: texteErreurLecture },
    );
  };

  return (
    open && (
      <BottomSheet
        onClose={guard.close}
        title={title}
        initialHeightPct={heightPct}
        alerte={guard.alert}
        footer={
          <Button look="main" busy={guard.busy} onClick={submit}>
            Créer la fiche
          </Button>
        }
      >
        <ChoiceField label={question} options={scopes} value={scope} onChange={setScope} />
        <Field label="Notes (facultatif)" lines={2} value={notes} onChange={setNotes} />
      </BottomSheet>
    )
  );
}
