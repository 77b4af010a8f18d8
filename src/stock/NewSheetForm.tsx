import { useState } from 'react';
import { useGuardedSend } from '../journal/useGuardedSend';
import { BottomSheet } from '../kit/BottomSheet';
import { Button } from '../kit/Button';
import { ChoiceField } from '../kit/ChoiceField';
import type { ConfirmOptions } from '../kit/ConfirmProvider';
import { useConfirm } from '../kit/ConfirmProvider';
import { texteErreurLecture, UNREADABLE_ANSWER } from '../kit/erreurLecture';
import { Field } from '../kit/Field';

export interface NewSheetProps<Sheet> {
  open: boolean;
  warehouseId: string;
  warehouseName: string;
  onClose: () => void;
  onCree: (sheet: Sheet) => void;
  /** A creation that was told as failed may have made its sheet: the list is read again before another one is made. */
  relire: () => unknown;
}

interface NewSheetFormProps<Scope extends string, Sheet> extends Omit<NewSheetProps<Sheet>, 'warehouseName'> {
  title: string;
  heightPct: number;
  question: string;
  /** The first one is chosen to begin with. */
  scopes: readonly { value: Scope; label: string }[];
  confirmation: (scope: Scope) => ConfirmOptions;
  create: (draft: { warehouseId: string; scope: Scope; notes?: string }) => Promise<{ fiche?: Sheet } | null>;
}

/** It lives as long as the list behind it: what was chosen, and why a creation failed, is still there when it opens again. */
export function NewSheetForm<Scope extends string, Sheet>({
  open,
  warehouseId,
  onClose,
  onCree,
  relire,
  title,
  heightPct,
  question,
  scopes,
  confirmation,
  create,
}: NewSheetFormProps<Scope, Sheet>) {
  const [scope, setScope] = useState(scopes[0]!.value);
  const [notes, setNotes] = useState('');
  const confirm = useConfirm();
  const guard = useGuardedSend(true, () => {
    onClose();
    if (guard.alert) relire();
  });

  const submit = async () => {
    if (!(await confirm({ ...confirmation(scope), confirmLabel: 'Créer la fiche' }))) return;
    guard.send(
      async () => {
        const answer = await create({ warehouseId, scope, notes: notes.trim() || undefined });
        if (!answer?.fiche) throw new Error(UNREADABLE_ANSWER);
        setNotes('');
        onCree(answer.fiche);
      },
      // Freed before the answer, the button would make a second sheet.
      { timeoutMs: null, failureText: texteErreurLecture },
    );
  };

  return (
    <BottomSheet
      open={open}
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
  );
}
