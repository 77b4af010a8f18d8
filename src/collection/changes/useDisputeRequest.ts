import { useEffect, useRef, useState } from 'react';
import { useSearchParams } from 'react-router';
import { useGo } from '../../kit/go';
import { useLatest } from '../../kit/useLatest';
import { can } from '../../shell/rights';
import { isLive, type SettlementSlip } from '../../slips/slipRecord';
import type { OpenSheet } from '../slipSheets';

/** Another page opens a slip with `?action=litige` to have a dispute set on it. */
export function useDisputeRequest(slip: SettlementSlip, onOpen: (sheet: OpenSheet) => void) {
  const isAsked = useSearchParams()[0].get('action') === 'litige';
  const [refusal, setRefusal] = useState<string>();
  const go = useGo();
  const answer = useLatest(() => {
    const reason = refusalOf(slip);
    setRefusal(reason);
    if (!reason) onOpen('set_litige');
  });
  const isOpen = useRef(false);
  useEffect(() => {
    if (isAsked) {
      isOpen.current = true;
      go(`/bordereaux/${encodeURIComponent(slip.id)}`, { replace: true });
    } else if (isOpen.current) {
      // Only now: the sheet takes a place in the history, above the page's own.
      isOpen.current = false;
      answer.current();
    }
  }, [isAsked, slip.id, go, answer]);
  return { refusal, forget: () => setRefusal(undefined) };
}

function refusalOf(slip: SettlementSlip): string | undefined {
  if (!can('settlements:litige')) return 'Vous n’avez pas le droit de signaler un litige.';
  if (slip.status === 'litige') return 'Ce bordereau est déjà en litige.';
  return isLive(slip)
    ? undefined
    : 'Ce bordereau est archivé, fusionné ou annulé : il ne peut plus être mis en litige.';
}
