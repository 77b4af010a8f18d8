import { useId, useRef } from 'react';
import { formatMontant, saisieMontant } from '../kit/amount';
import { useFocusOnOpen } from '../kit/BottomSheet';
import { formatTyped } from '../kit/formatTyped';
import { vibrate } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { Note } from '../kit/Note';
import { MSG_LECTURE_REGLAGE } from '../slips/restesArrondi';
import { type AmountField, type EnteredAmount, enterAmount, type PaymentForm } from './paymentForm';
import type { PaymentPart } from './paymentParts';

interface PaymentAmountsProps {
  form: PaymentForm;
  isRefund: boolean;
  texts: Readonly<Record<PaymentPart, string>>;
  disabled: boolean;
  onEnter: (part: PaymentPart, entered: EnteredAmount) => void;
}

/** The amounts of a payment, and what becomes of a small gap between them and what is due. */
export function PaymentAmounts({ form, isRefund, texts, disabled, onEnter }: PaymentAmountsProps) {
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
      {fields.map((field) => (
        <AmountInput
          key={field.part}
          field={field}
          text={field.isCut ? formatMontant(field.max) : texts[field.part]}
          disabled={disabled}
          autoFocus={!combined}
          onEnter={(text) => onEnter(field.part, enterAmount(text, field, isRefund))}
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

interface AmountInputProps {
  field: AmountField;
  text: string;
  disabled: boolean;
  autoFocus: boolean;
  onEnter: (text: string) => void;
}

function AmountInput({ field, text, disabled, autoFocus, onEnter }: AmountInputProps) {
  const id = useId();
  const input = useRef<HTMLInputElement>(null);
  useFocusOnOpen(input, autoFocus);
  return (
    <div className="field">
      <label className="field__label" htmlFor={id}>
        <Icon name={field.part === 'product' ? 'goods' : 'packaging'} size={16} />
        {/* One piece beside the icon: a long label must not leave it alone on its line. */}
        <span className="payment-sheet__label">
          {field.label}
          {field.limit && ' '}
          {field.limit && <span className="keep-case payment-sheet__limit">{field.limit}</span>}
        </span>
      </label>
      <div className={disabled ? 'field__box field__box--amount is-disabled' : 'field__box field__box--amount'}>
        <input
          ref={input}
          id={id}
          className="field__input"
          inputMode="decimal"
          placeholder="0"
          autoComplete="off"
          disabled={disabled}
          value={text}
          onFocus={(e) => e.target.select()}
          onChange={(e) => onEnter(formatTyped(e.target, saisieMontant))}
        />
        <span className="field__unit">Ar</span>
      </div>
      {field.max > 0 && (
        <div className="field__under">
          {/* Without the ripple, which would cut its touch area down to what is drawn. */}
          <button
            type="button"
            className="small-button"
            disabled={disabled}
            onClick={() => {
              vibrate(8);
              onEnter(formatMontant(field.max));
            }}
          >
            <span>{field.fill}</span>
          </button>
        </div>
      )}
    </div>
  );
}
