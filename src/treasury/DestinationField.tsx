import { type ReactNode, useState } from 'react';
import { Name } from '../kit/Num';
import { PickerField, PickerSheet } from '../kit/sheets/PickerSheet';
import { type Treasury, treasuryType } from './treasuryRecord';

interface DestinationFieldProps {
  label: ReactNode;
  /** Of the sheet with the choices. */
  title: string;
  targets: readonly Treasury[];
  chosen: Treasury | undefined;
  onChoose: (id: string) => void;
  placeholder?: string;
  error?: boolean;
  disabled?: boolean;
}

/** The treasury that money is sent to. */
export function DestinationField({ title, targets, chosen, onChoose, ...field }: DestinationFieldProps) {
  const [choosing, setChoosing] = useState(false);
  return (
    <>
      <PickerField
        {...field}
        leadingIcon="treasury"
        displayValue={
          chosen && (
            <>
              <Name>{chosen.name}</Name> · {treasuryType(chosen).label}
            </>
          )
        }
        onClick={() => setChoosing(true)}
      />
      {choosing && (
        <PickerSheet
          onClose={() => setChoosing(false)}
          title={title}
          options={targets.map((treasury) => ({
            value: treasury.id,
            label: treasury.name,
            sublabel: treasuryType(treasury).label,
            translate: 'sublabel',
            icon: 'treasury',
          }))}
          value={chosen?.id ?? ''}
          onChange={onChoose}
        />
      )}
    </>
  );
}
