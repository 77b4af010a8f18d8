import type { ReactNode } from 'react';
import { BottomSheet, type BottomSheetProps } from './BottomSheet';
import { Button } from './Button';
import { Note } from './Note';
import { Name } from './Num';

interface FormSheetProps extends Pick<BottomSheetProps, 'title' | 'header' | 'initialHeightPct' | 'scrollRef'> {
  /** Its press guard. */
  guard: { busy: boolean; alert: string | undefined; close: () => unknown };
  /** On the main button. */
  action: string;
  onSave: () => void;
  /** The record, or what it is chosen from, is still being read. */
  reading?: boolean;
  children: ReactNode;
}

/** A sheet with fields, "Annuler" and its one main button. */
export function FormSheet({ guard, action, onSave, reading = false, header, children, ...sheet }: FormSheetProps) {
  return (
    <BottomSheet
      open
      onClose={guard.close}
      alerte={guard.alert}
      header={!reading && header}
      footer={
        <div className="buttons">
          <Button disabled={guard.busy} onClick={guard.close}>
            Annuler
          </Button>
          <Button look="main" busy={guard.busy} disabled={reading} onClick={onSave}>
            {guard.busy ? 'Enregistrement…' : action}
          </Button>
        </div>
      }
      {...sheet}
    >
      {reading ? <Note icon="waiting" text="Chargement…" /> : children}
    </BottomSheet>
  );
}

/** The title of a sheet that corrects a record. */
export const editTitle = (name: string | undefined): ReactNode => (
  <>
    Modifier <Name>{name}</Name>
  </>
);
