import type { ReactNode } from 'react';
import { Button } from '../Button';
import { Note } from '../Note';
import { Name } from '../Num';
import { TotalLine } from '../TotalLine';
import { BottomSheet, type BottomSheetProps } from './BottomSheet';
import { SheetButtons } from './SheetButtons';

interface FormSheetProps extends Pick<BottomSheetProps, 'title' | 'header' | 'initialHeightPct' | 'scrollRef'> {
  /** What `useRecordForm` gives. */
  form: { busy: boolean; alert: string | undefined; close: () => unknown; save: () => void };
  /** What all fields come to, always in sight above the buttons. */
  total?: { label: string; value: ReactNode };
  /** On the main button. */
  action: string;
  /** The record is shown, and cannot be saved. */
  readOnly?: boolean;
  /** The record, or what it is chosen from, is still being read. */
  reading?: boolean;
  children: ReactNode;
}

/** A sheet with fields, "Annuler" and its one main button. */
export function FormSheet({
  form,
  total,
  action,
  readOnly = false,
  reading = false,
  header,
  children,
  ...sheet
}: FormSheetProps) {
  return (
    <BottomSheet
      onClose={form.close}
      alerte={form.alert}
      header={!reading && header}
      footer={
        <>
          {total && !reading && <TotalLine label={total.label}>{total.value}</TotalLine>}
          <SheetButtons busy={form.busy} onCancel={form.close}>
            <Button look="main" busy={form.busy} disabled={reading || readOnly} onClick={form.save}>
              {form.busy ? 'Enregistrement…' : action}
            </Button>
          </SheetButtons>
        </>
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
