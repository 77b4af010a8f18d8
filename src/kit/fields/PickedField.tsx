import { type ReactNode, useState } from 'react';
import { PickerField, type PickerFieldProps, PickerSheet, type PickerSheetProps } from '../sheets/PickerSheet';

interface PickedFieldProps
  extends Pick<PickerFieldProps, 'required' | 'leadingIcon' | 'disabled'>,
    Pick<PickerSheetProps, 'options' | 'value' | 'onChange'> {
  label: string;
  /** Of the sheet, where it is not the label. */
  title?: string;
  /** Shown for none; also the first row of a choice that may stay empty. */
  placeholder: string;
  mayBeEmpty?: boolean;
  /** Where it is not the label of the chosen option. */
  displayValue?: ReactNode;
  searchable?: boolean;
}

/** A field whose value is chosen from a list, and the sheet that it opens. */
export function PickedField({
  label,
  title = label,
  placeholder,
  mayBeEmpty = false,
  displayValue,
  required,
  leadingIcon,
  disabled,
  searchable = true,
  ...choice
}: PickedFieldProps) {
  const [choosing, setChoosing] = useState(false);
  const chosen = choice.options.find(({ value }) => value === choice.value);
  const isWording = chosen?.translate === 'label' || chosen?.translate === 'both';
  return (
    <div>
      <PickerField
        label={label}
        required={required}
        leadingIcon={leadingIcon}
        disabled={disabled}
        displayValue={displayValue || (isWording ? <span>{chosen.label}</span> : chosen?.label)}
        placeholder={placeholder}
        onClick={() => setChoosing(true)}
      />
      {choosing && (
        <PickerSheet
          onClose={() => setChoosing(false)}
          title={title}
          searchable={searchable}
          allowEmpty={mayBeEmpty}
          emptyLabel={placeholder}
          {...choice}
        />
      )}
    </div>
  );
}
