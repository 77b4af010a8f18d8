import { Button } from '../../kit/Button';
import { TotalCell, TotalDetailRow, TotalsFooter } from '../../kit/entry/TotalsFooter';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Num } from '../../kit/Num';
import type { Lines } from '../order-lines/orderLines';
import type { TransportFee } from '../order-lines/transportFee';
import { orderQuantitiesText } from '../purchaseTotals';
import type { PurchaseFigures } from './purchaseFigures';

interface PurchaseOrderFooterProps {
  lines: Lines;
  figures: PurchaseFigures;
  showsTotals: boolean;
  label: string;
  busy: boolean;
  disabled: boolean;
  onSave: () => void;
}

/** What the order comes to, and the button that records it. */
export function PurchaseOrderFooter({
  lines,
  figures,
  showsTotals,
  label,
  busy,
  disabled,
  onSave,
}: PurchaseOrderFooterProps) {
  const { totals, transport } = figures;
  return (
    <TotalsFooter
      total={totals.total}
      cells={
        showsTotals && (
          <>
            <TotalCell label="Articles" value={<Amount of={totals.productSubtotal} />} />
            <TotalCell label="Emballages" value={<Amount of={totals.packagingSubtotal} />} />
            <TotalCell label="TVA" value={<Amount of={totals.vatAmount} />} />
            <TotalCell label="Transport" value={<Amount of={totals.transportFee} />} />
          </>
        )
      }
      button={
        <Button look="main" icon="tick" busy={busy} disabled={disabled} onClick={onSave}>
          {label}
        </Button>
      }
    >
      <dl className="facts">
        <TotalDetailRow label="Quantités">{orderQuantitiesText(lines)}</TotalDetailRow>
        {totals.totalDiscount > 0 && (
          <TotalDetailRow label="Remise (déjà déduite des prix)">
            <Num>{`−${formatAriary(totals.totalDiscount)}`}</Num>
          </TotalDetailRow>
        )}
        {(transport.mode !== 'none' || transport.total > 0) && (
          <TotalDetailRow label={TRANSPORT_ROW_LABELS[transport.mode]}>{transportDetail(transport)}</TotalDetailRow>
        )}
      </dl>
    </TotalsFooter>
  );
}

const TRANSPORT_ROW_LABELS = {
  none: 'Transport : aucun',
  flat: 'Transport : forfait',
  per_bottle: 'Transport : par bouteille',
  per_package: 'Transport : par colis',
} as const;

function transportDetail({ mode, total, unitCount, unitCost }: TransportFee) {
  if (mode === 'none') return withoutModeText(total);
  return (
    <Num>{mode === 'flat' ? formatAriary(total) : `${formatNombre(unitCount, 2)} × ${formatAriary(unitCost)}`}</Num>
  );
}

/** Of a fee that was stored without its mode. */
export const withoutModeText = (total: number): string => `${formatAriary(total)} (sans mode)`;

const Amount = ({ of }: { of: number }) => <Num>{formatAriary(of)}</Num>;
