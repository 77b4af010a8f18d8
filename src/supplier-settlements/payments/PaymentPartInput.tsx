import { roundToCent } from '../../kit/cents';
import { AmountInput } from '../../kit/fields/AmountInput';
import { formatAriary } from '../../kit/formats';
import { Icon } from '../../kit/icons';
import { PART_LABELS, type SlipPart } from '../../slips/slipParts';
import type { TypedAmount } from '../documents/documentEntry';
import { SETTLED } from '../settlementBalances';

interface PaymentPartInputProps {
  part: SlipPart;
  /** What is owed for it. */
  balance: number;
  value: TypedAmount;
  onChange: (amount: TypedAmount) => void;
  autoFocus: boolean;
}

/** What is paid for one part of a settlement. More than is owed is accepted, with a word about it. */
export function PaymentPartInput({ part, balance, value, onChange, autoFocus }: PaymentPartInputProps) {
  const { full: label } = PART_LABELS[part];
  const excess = roundToCent(Number(value) - balance);
  return (
    <AmountInput
      label={
        <>
          <Icon name={part === 'product' ? 'goods' : 'packaging'} size={16} />
          {label}
          <span className="keep-case">{balance > SETTLED ? `dû : ${formatAriary(balance)}` : '✓ Soldé'}</span>
        </>
      }
      ariaLabel={`Montant ${label}`}
      value={value}
      onChange={onChange}
      autoFocus={autoFocus}
      action={
        balance > 0 && Number(value) < balance
          ? {
              label: `Remplir au solde dû (${formatAriary(balance)})`,
              onClick: () => onChange(Math.round(balance)),
            }
          : undefined
      }
      help={
        value !== '' &&
        excess > 0 && (
          <span className="is-warning">{`⚠ Surpaiement : ${formatAriary(excess)} au-dessus du solde dû.`}</span>
        )
      }
    />
  );
}
