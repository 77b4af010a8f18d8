import { useEffect, useState, useSyncExternalStore } from 'react';
import { confirmDue } from '../../collection/confirmDue';
import { messageErreurEcriture } from '../../journal/sendRequest';
import { fermerApresVerification } from '../../journal/useEnvoiPrecedent';
import { useGuardedSend } from '../../journal/useGuardedSend';
import { utcDay } from '../../kit/days';
import { ChoiceField } from '../../kit/fields/ChoiceField';
import { Field } from '../../kit/fields/Field';
import { FormSection } from '../../kit/fields/FormSection';
import { formatAriary } from '../../kit/formats';
import { felt } from '../../kit/gestures';
import { Num } from '../../kit/Num';
import { TotalLine } from '../../kit/TotalLine';
import { platform } from '../../link/platform';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import { eachPart, type Parts, SLIP_PARTS, sumOf } from '../../slips/slipParts';
import type { PaymentMethod } from '../../slips/slipRecord';
import { DocumentFormSheet } from '../documents/DocumentFormSheet';
import type { TypedAmount } from '../documents/documentEntry';
import { PaymentPartInput } from './PaymentPartInput';
import { PaymentSource, usePaymentSource } from './PaymentSource';
import { covers, METHOD_CHOICES, type PaymentEntry, referenceExample, refusalOfPayment } from './paymentEntry';
import { MSG_PAYMENT_IN_DOUBT } from './paymentOutcomes';
import { openSupplierPayment } from './paymentSession';

export interface SupplierPaymentSheetProps {
  settlement: SupplierSettlement;
  /** What is owed for goods and for packaging; below 0 when it is overpaid. */
  balances: Parts<number>;
  /** Reads the settlement again, and gives the same of it; nothing when that failed. Each press waits for that. */
  readBalances: () => Promise<Parts<number> | undefined>;
  /** A part was paid, or nobody knows: the page reads again, and the sheet stays. */
  onPartPaid: (payment?: SupplierDocument) => unknown;
  onSaved: () => unknown;
  onClose: () => unknown;
}

const NOTHING: Parts<TypedAmount> = { product: '', packaging: '' };

/** Pays a supplier for goods and packaging at once, out of one treasury. */
export function SupplierPaymentSheet({
  settlement,
  balances,
  readBalances,
  onPartPaid,
  onSaved,
  onClose,
}: SupplierPaymentSheetProps) {
  const { session, precedent, message } = useSupplierPayment(settlement);
  const leave = () => {
    session.markRead();
    onClose();
  };
  const { busy, alert, showAlert, send } = useGuardedSend(leave);
  const [typed, setTyped] = useState(NOTHING);
  const [method, setMethod] = useState<PaymentMethod>('cash');
  const [reference, setReference] = useState('');
  const [date, setDate] = useState(() => utcDay(new Date(platform.now())));
  const source = usePaymentSource(method);
  const { treasury } = source;
  const [focused] = useState(() => SLIP_PARTS.find((part) => balances[part] > 0.01));

  const amounts = eachPart((part) => Number(typed[part]));
  const total = sumOf(amounts);
  const entry: PaymentEntry = { amounts, method, treasury, reference, date };
  const isBlocked = precedent?.etat === 'verification' || precedent?.etat === 'inconnu';
  const earlier = {
    precedent,
    bloque: isBlocked,
    reverifier: session.check,
    nouveau() {
      session.startAnew();
      onPartPaid();
    },
    fermer: session.hide,
  };

  const pay = () => {
    const refusal = refusalOfPayment(entry);
    if (refusal) return showAlert(refusal);
    send(
      async (press) => {
        const isPaid = await felt(
          session.pay(
            press,
            entry,
            (part, payment) => {
              setTyped((before) => ({ ...before, [part]: '' }));
              onPartPaid(payment);
            },
            () => confirmDue(settlement.id, balances, readBalances),
          ),
        );
        if (!isPaid) return void onPartPaid();
        onSaved();
        press.close();
      },
      {
        choice: { ...entry, treasury: treasury?.id },
        timeoutText: MSG_PAYMENT_IN_DOUBT,
        failureText: (error) => messageErreurEcriture(error, 'Erreur lors du paiement'),
      },
    );
  };
  const end = () => {
    onSaved();
    leave();
  };
  const close = () => fermerApresVerification({ busy, trouve: message !== undefined, onSuccess: end, onClose: leave });

  return (
    <DocumentFormSheet
      title="Paiement fournisseur"
      supplierName={settlement.supplierName ?? ''}
      subject={
        <>
          {'Solde : '}
          <Num className={sumOf(balances) > 0 ? 'is-brand' : 'is-success'}>{formatAriary(sumOf(balances))}</Num>
        </>
      }
      sending={{ busy, alert, isBlocked, message, earlier, end, close }}
      action={total > 0 ? `Payer ${formatAriary(total)}` : 'Payer'}
      canSave={total > 0 && treasury !== undefined && covers(treasury, total)}
      onSave={pay}
      onCancel={leave}
    >
      <FormSection
        title={
          <>
            Montants à payer
            <span className="is-brand" aria-hidden="true">
              {' *'}
            </span>
          </>
        }
        help="(NU + Emballage en une seule transaction)"
      >
        {SLIP_PARTS.map((part) => (
          <PaymentPartInput
            key={part}
            part={part}
            balance={balances[part]}
            value={typed[part]}
            onChange={(amount) => {
              showAlert();
              setTyped({ ...typed, [part]: amount });
            }}
            autoFocus={part === focused}
          />
        ))}
      </FormSection>
      <TotalLine label="Total">
        <Num>{formatAriary(total)}</Num>
      </TotalLine>
      <ChoiceField
        label="Méthode"
        options={METHOD_CHOICES}
        value={method}
        onChange={(chosen) => {
          setMethod(chosen);
          source.choose('');
        }}
      />
      <PaymentSource source={source} total={total} />
      <div className="entry-pair">
        <Field
          label="Référence"
          kind="code"
          placeholder={referenceExample(method)}
          value={reference}
          onChange={setReference}
        />
        <Field label="Date" kind="date" value={date} onChange={setDate} />
      </div>
    </DocumentFormSheet>
  );
}

/** One opening of the sheet. */
function useSupplierPayment(settlement: SupplierSettlement) {
  const [session] = useState(() => openSupplierPayment(settlement));
  const state = useSyncExternalStore(session.subscribe, session.state);
  useEffect(() => session.start(), [session]);
  return { session, ...state };
}
