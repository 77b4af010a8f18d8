import { useEffect, useState } from 'react';
import { SlipPaymentSheet } from '../collection/payments/SlipPaymentSheet';
import { BusyOverlay } from '../kit/sheets/BusyOverlay';
import { useLatest } from '../kit/useLatest';
import { platform } from '../link/platform';
import { hasAllLines } from '../slips/readWholeSlip';
import { computeSlipBalancesByRule } from '../slips/slipBalances';
import type { Parts } from '../slips/slipParts';
import { isLive, normalizeSlip, type ServerSlip, type SettlementSlip } from '../slips/slipRecord';
import { marquerBordereauxPerimes } from '../slips/slipsStore';
import { msgRegleIllisible } from '../slips/splitRuleSetting';
import { useSlip } from '../slips/useSlip';
import { useSplitRule } from '../slips/useSplitRule';

interface AgendaPaymentProps {
  /** As the list holds it. */
  slip: ServerSlip;
  /** Something was recorded. */
  onSuccess: () => void;
  onClose: () => void;
}

/** After this time the sheet opens on the slip as it was listed; a press in it still waits for the slip. */
const LONGEST_WAIT_MS = 16_000;

/** Money received on a slip of the agenda: the slip is read first, then the sheet opens. */
export function AgendaPayment({ slip: serverSlip, onSuccess, onClose }: AgendaPaymentProps) {
  const [listed] = useState(() => normalizeSlip(serverSlip));
  const reading = useSlip(listed.id, listed);
  const { slip = listed, loading, failure } = reading;
  const rule = useSplitRule();

  const [isLate, setLate] = useState(false);
  useEffect(() => platform.after(LONGEST_WAIT_MS, () => setLate(true)), []);
  const [isOpen, setOpen] = useState(false);
  const isReady = isLate || (!loading && rule.since !== undefined);
  const isGone = !isOpen && isReady && (failure?.introuvable || !isLive(slip));
  const leave = useLatest(onClose);
  useEffect(() => {
    if (!isGone) return;
    // Nobody pays on it any more: it leaves the list.
    marquerBordereauxPerimes();
    leave.current();
  }, [isGone, leave]);
  if (isReady && !isGone && !isOpen) setOpen(true);
  if (!isOpen) return <BusyOverlay message="Ouverture…" />;

  const balancesOf = (of: SettlementSlip): Parts<number> => {
    if (of.documents.length === 0 || !hasAllLines(of)) {
      return { product: of.nuBalance ?? 0, packaging: of.embBalance ?? 0 };
    }
    const { productBalance, packagingBalance } = computeSlipBalancesByRule(of, rule.since);
    return { product: productBalance, packaging: packagingBalance };
  };
  const due = balancesOf(slip);
  return (
    <SlipPaymentSheet
      slip={slip}
      productBalance={due.product}
      packagingBalance={due.packaging}
      notice={rule.failure && slip.documents.length > 0 ? msgRegleIllisible(rule.failure) : undefined}
      reading={reading}
      balancesOf={balancesOf}
      onSuccess={() => {
        void reading.read();
        onSuccess();
      }}
      onClose={onClose}
    />
  );
}
