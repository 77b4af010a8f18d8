import type { PickerOption } from '../kit/sheets/PickerSheet';

/** A table of codes as a list to choose from. */
export const labelOptions = (table: Readonly<Record<string, { label: string }>>): PickerOption[] =>
  Object.entries(table).map(([value, { label }]) => ({ value, label, translate: 'label' }));
