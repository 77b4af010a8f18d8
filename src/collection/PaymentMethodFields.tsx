import { useId } from 'react';
import { tapFeedback } from '../kit/gestures';
import { Icon, type IconName } from '../kit/icons';
import { PAYMENT_METHODS, type PaymentMethod } from '../slips/slipRecord';

/** `reference`: what the field for it asks for. Cash has none. */
const SLIP_PAYMENT_METHODS: Readonly<Record<PaymentMethod, { icon: IconName; reference?: string }>> = {
  cash: { icon: 'cash' },
  mobile_money: { icon: 'mobile-money', reference: 'ID transaction Mobile Money' },
  check: { icon: 'check', reference: 'N° de chèque' },
  transfer: { icon: 'bank-transfer', reference: 'Référence virement' },
};

const METHODS = Object.keys(PAYMENT_METHODS) as PaymentMethod[];

export function MethodChoice({
  method,
  onChoose,
}: {
  method: PaymentMethod;
  onChoose: (method: PaymentMethod) => void;
}) {
  const labelId = useId();
  return (
    <fieldset className="field payment-sheet__methods" aria-labelledby={labelId}>
      <span className="field__label" id={labelId}>
        Méthode
      </span>
      <div className="choices">
        {METHODS.map((each) => (
          <button
            key={each}
            type="button"
            aria-pressed={each === method}
            className={each === method ? 'choice tap is-selected' : 'choice tap'}
            onClick={(e) => {
              tapFeedback(e, 6);
              onChoose(each);
            }}
          >
            <Icon name={SLIP_PAYMENT_METHODS[each].icon} />
            {PAYMENT_METHODS[each].label}
          </button>
        ))}
      </div>
    </fieldset>
  );
}

interface ReferenceFieldProps {
  method: PaymentMethod;
  value: string;
  onChange: (reference: string) => void;
}

export function ReferenceField({ method, value, onChange }: ReferenceFieldProps) {
  const id = useId();
  return (
    <div className="field">
      <label className="field__label" htmlFor={id}>
        Référence (optionnel)
      </label>
      <span className="field__box">
        <input
          id={id}
          className="field__input"
          placeholder={SLIP_PAYMENT_METHODS[method].reference}
          autoComplete="off"
          autoCorrect="off"
          autoCapitalize="none"
          spellCheck={false}
          value={value}
          onChange={(e) => onChange(e.target.value)}
        />
      </span>
    </div>
  );
}
