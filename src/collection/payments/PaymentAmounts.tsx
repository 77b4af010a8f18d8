import { AmountInput } from '../../kit/fields/AmountInput';
import { Icon } from '../../kit/icons';
import { Note } from '../../kit/Note';
import { MSG_LECTURE_REGLAGE } from '../../slips/restesArrondi';
import type { Parts, SlipPart } from '../../slips/slipParts';
import { keptAmount, type PaymentForm } from './paymentForm';
import type { TypedAmount } from './usePayment';

interface PaymentAmountsProps {
  form: PaymentForm;
  isRefund: boolean;
  typed: Parts<TypedAmount>;
  disabled: boolean;
  onEnter: (part: SlipPart, amount: TypedAmount) => void;
}

/** The amounts of a payment, and what becomes of a small gap between them and what is due. */
export function PaymentAmounts({ form, isRefund, typed, disabled, onEnter }: PaymentAmountsProps) {
  const { combined, fields, shortage, waiting, reason } = form;
  const [terms, ...planLines] = form.planLines;
  return (
    <>
      {fields.length === 2 && (
        <Note
          icon="split"
          title={isRefund ? 'Remboursement combiné NU + Emballage' : 'Paiement combiné NU + Emballage'}
          text="Saisissez les 2 montants. L'un OU l'autre peut rester à 0."
        />
      )}
      {fields.map(({ part, label, limit, max, fill, isCut }) => (
        <AmountInput
          key={part}
          label={
            <>
              <Icon name={part === 'product' ? 'goods' : 'packaging'} size={16} />
              {label}
              {limit && <span className="keep-case">{limit}</span>}
            </>
          }
          value={isCut ? max : typed[part]}
          onChange={(amount) => onEnter(part, keptAmount(amount, max, isRefund))}
          action={max > 0 ? { label: fill, onClick: () => onEnter(part, max) } : undefined}
          disabled={disabled}
          autoFocus={!combined}
        />
      ))}
      {shortage && <Note tone="error" text={shortage} />}
      {terms && (
        <Note tone="info" icon="rounding" title={terms} text={planLines.map((line) => <p key={line}>{line}</p>)} />
      )}
      {waiting && <Note icon="waiting" text={MSG_LECTURE_REGLAGE} />}
      {reason && <Note tone="warning" text={reason} />}
    </>
  );
}
