import { Button } from '../../kit/Button';
import { DecimalInput } from '../../kit/fields/DecimalInput';
import { Field, FieldFrame, onEnterKey } from '../../kit/fields/Field';
import { normaliserNombreSaisi } from '../typedNumber';
import type { CountEntry, CountEntryState } from './countEntry';

interface QuantityFieldsProps {
  entry: CountEntry;
  quantity: number | '';
  colis?: number;
  disabled: boolean;
  onEnter: () => unknown;
}

export function QuantityFields({ entry, quantity, colis, disabled, onEnter }: QuantityFieldsProps) {
  return (
    <>
      <FieldFrame large ariaLabel="Quantité comptée" unit="unités">
        {(typed) => (
          <DecimalInput
            {...typed}
            // The keyboard stays open from line to line.
            autoFocus
            decimals={0}
            allowNegative={false}
            inputMode="numeric"
            enterKeyHint="next"
            placeholder="Quantité"
            value={quantity}
            onChange={(quantity) => entry.enter({ quantity })}
            onKeyDown={onEnterKey(onEnter)}
          />
        )}
      </FieldFrame>
      <div className="count-editor__adds">
        {colis && (
          <Button disabled={disabled} onClick={() => entry.add(colis)}>
            {`+ 1 colis (${colis})`}
          </Button>
        )}
        <Button disabled={disabled} onClick={() => entry.add(1)}>
          + 1
        </Button>
        <Button disabled={disabled || quantity === ''} onClick={() => entry.enter({ quantity: '' })}>
          Effacer
        </Button>
      </div>
    </>
  );
}

interface GapFieldsProps {
  entry: CountEntry;
  state: CountEntryState;
  disabled: boolean;
}

/** A difference that the user knows without counting, and its reason. */
export function GapFields({ entry, state, disabled }: GapFieldsProps) {
  return (
    <>
      <FieldFrame large ariaLabel="Écart connu" unit="unités d’écart" disabled={disabled}>
        {(typed) => (
          <DecimalInput
            {...typed}
            decimals={0}
            // Keyboards for numbers may lack the minus sign.
            inputMode="text"
            normaliser={normaliserNombreSaisi}
            placeholder="Écart (+ ou −)"
            value={state.gap}
            onChange={(gap) => entry.enter({ gap })}
          />
        )}
      </FieldFrame>
      <Field
        ariaLabel="Motif de l’écart"
        placeholder="Motif (3 caractères au moins)"
        maxLength={200}
        disabled={disabled}
        value={state.reason}
        onChange={(reason) => entry.enter({ reason })}
      />
    </>
  );
}
