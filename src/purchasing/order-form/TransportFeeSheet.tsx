import { useState } from 'react';
import { Button } from '../../kit/Button';
import { AmountInput } from '../../kit/fields/AmountInput';
import { ChoiceField } from '../../kit/fields/ChoiceField';
import { formatAriary, formatNombre } from '../../kit/formats';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SheetButtons } from '../../kit/sheets/SheetButtons';
import {
  NO_TRANSPORT_FEE,
  recomputeTransportFee,
  type TransportCounts,
  type TransportFee,
  transportCount,
  validateTransportFee,
} from '../order-lines/transportFee';
import { TRANSPORT_MODE_LABELS, type TransportMode } from '../purchaseOrder';

interface TransportFeeSheetProps {
  fee: TransportFee;
  counts: TransportCounts;
  /** An amount that the stored order has without a mode: it can be kept. */
  kept: TransportFee | undefined;
  onChange: (fee: TransportFee) => void;
  onClose: () => void;
}

const AMOUNT_LABELS = {
  flat: 'Montant forfaitaire',
  per_bottle: 'Coût par bouteille',
  per_package: 'Coût par colis',
} as const;

type Choice = TransportMode | 'keep';

const MODES = (Object.entries(TRANSPORT_MODE_LABELS) as [Choice, string][]).map(([value, label]) => ({ value, label }));

/** What the supplier takes for the transport. */
export function TransportFeeSheet({ fee, counts, kept, onChange, onClose }: TransportFeeSheetProps) {
  const [mode, setMode] = useState<Choice>(fee.mode === 'none' && fee.total > 0 ? 'keep' : fee.mode);
  const [amount, setAmount] = useState<number | ''>(fee.unitCost || '');
  const [refusal, setRefusal] = useState<string>();
  const hasAmount = mode !== 'keep' && mode !== 'none';
  const keeping = kept && formatAriary(kept.total);

  const confirm = () => {
    const next = hasAmount ? feeOf(mode, Number(amount), counts) : NO_TRANSPORT_FEE;
    const chosen = mode === 'keep' && kept ? kept : next;
    const reason = validateTransportFee(chosen);
    if (reason) return setRefusal(reason);
    onChange(chosen);
    onClose();
  };

  return (
    <BottomSheet
      onClose={onClose}
      title="Frais de transport"
      initialHeightPct={hasAmount ? 88 : 64}
      alerte={refusal}
      footer={
        <>
          {(mode === 'per_bottle' || mode === 'per_package') && (
            <p className="total-line">
              <span>
                <span>{countText(mode, transportCount(mode, counts))}</span>
                {' · '}
                <span>{`Total : ${formatAriary(Number(amount) * transportCount(mode, counts))}`}</span>
              </span>
            </p>
          )}
          <SheetButtons onCancel={onClose}>
            <Button look="accent" icon="tick" onClick={confirm}>
              Valider
            </Button>
          </SheetButtons>
        </>
      }
    >
      <ChoiceField
        label="Mode de calcul"
        options={
          kept ? [{ value: 'keep', label: `Garder les frais actuels (${keeping})`, isWide: true }, ...MODES] : MODES
        }
        value={mode}
        onChange={(chosen) => {
          setRefusal(undefined);
          setMode(chosen);
        }}
        help={kept && keepingHelp(mode, keeping)}
      />
      {hasAmount && (
        <AmountInput
          label={AMOUNT_LABELS[mode]}
          value={amount}
          onChange={(typed) => {
            setRefusal(undefined);
            setAmount(typed);
          }}
          error={refusal !== undefined}
          onEnter={confirm}
        />
      )}
    </BottomSheet>
  );
}

function feeOf(mode: TransportMode, unitCost: number, counts: TransportCounts): TransportFee {
  const fee = { mode, unitCost, unitCount: 0, total: 0 };
  return recomputeTransportFee(fee, counts) ?? fee;
}

function keepingHelp(mode: Choice, total: string | undefined): string | undefined {
  if (mode === 'keep') {
    return `Frais de ${total} enregistrés sans mode de calcul sur ce bon : gardés tels quels (comme au bureau).`;
  }
  return mode === 'none' ? `Les frais actuels (${total}) seront supprimés.` : undefined;
}

function countText(mode: 'per_bottle' | 'per_package', count: number): string {
  const shown = formatNombre(count, 2);
  if (mode === 'per_package') return `${shown} colis dans la commande`;
  return count > 1 ? `${shown} bouteilles dans la commande` : `${shown} bouteille dans la commande`;
}
