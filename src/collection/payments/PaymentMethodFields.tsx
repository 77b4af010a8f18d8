import { ChoiceField } from '../../kit/fields/ChoiceField';
import { Field } from '../../kit/fields/Field';
import type { IconName } from '../../kit/icons';
import { PAYMENT_METHODS, type PaymentMethod } from '../../slips/slipRecord';

/** `reference`: what the field for it asks for. Cash has none. */
const SLIP_PAYMENT_METHODS: Readonly<Record<PaymentMethod, { icon: IconName; reference?: string }>> = {
  cash: { icon: 'cash' },
  mobile_money: { icon: 'mobile-money', reference: 'ID transaction Mobile Money' },
  check: { icon: 'check', reference: 'N° de chèque' },
  transfer: { icon: 'bank-transfer', reference: 'Référence virement' },
};

const METHODS = (Object.keys(PAYMENT_METHODS) as PaymentMethod[]).map((value) => ({
  value,
  label: PAYMENT_METHODS[value].label,
  icon: SLIP_PAYMENT_METHODS[value].icon,
}));

interface MethodChoiceProps {
  method: PaymentMethod;
  onChoose: (method: PaymentMethod) => void;
}

export const MethodChoice = ({ method, onChoose }: MethodChoiceProps) => (
  <ChoiceField label="Méthode" options={METHODS} value={method} onChange={onChoose} />
);

interface ReferenceFieldProps {
  method: PaymentMethod;
  value: string;
  onChange: (reference: string) => void;
}

export const ReferenceField = ({ method, ...field }: ReferenceFieldProps) => (
  <Field label="Référence (optionnel)" kind="code" placeholder={SLIP_PAYMENT_METHODS[method].reference} {...field} />
);
