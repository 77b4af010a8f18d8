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
import { createSheetOnce, type NewSheet } from './createSheetOnce';

export interface NewSheetProps<Sheet> {
  open: boolean;
  warehouseId: string;
  warehouseName: string;
  onClose: () => void;
  onCree: (sheet: Sheet) => void;
  /** Reads the sheets that there are. */
  list: () => Promise<readonly Sheet[]>;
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
export function NewSheetForm<Scope extends string, Sheet extends NewSheet>({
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
}: NewSheetFormProps<Scope, Sheet>) {
  const [scope, setScope] = useState(scopes[0]!.value);
  const [notes, setNotes] = useState('');
  const confirm = useConfirm();
  const calls = useLatest({ create, list });
  const [once] = useState(() =>
    createSheetOnce<Parameters<typeof create>[0], Sheet>({
      create: (draft) => calls.current.create(draft),
      list: () => calls.current.list(),
    }),
  );
  const guard = useGuardedSend(true, () => {
    onClose();
    if (!guard.alert) return;
    once.settle();
    relire();
  });

  const submit = async () => {
    if (!(await confirm({ ...confirmation(scope), confirmLabel: 'Créer la fiche' }))) return;
    guard.send(
      async () => {
        const sheet = await once.create({ warehouseId, scope, notes: notes.trim() || undefined });
        setNotes('');
        onCree(sheet);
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
