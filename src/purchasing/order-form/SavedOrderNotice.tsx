import { useEffect } from 'react';
import { Icon } from '../../kit/icons';
import { useLatest } from '../../kit/useLatest';
import { platform } from '../../link/platform';
import type { PurchaseOrder } from '../purchaseOrder';

const SHOWN_MS = 5_000;

/** An order is recorded; each one is told for a while. */
export function SavedOrderNotice({ order, onEnd }: { order: PurchaseOrder; onEnd: () => void }) {
  const end = useLatest(onEnd);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another order begins anew
  useEffect(() => platform.after(SHOWN_MS, () => end.current()), [order, end]);
  if (!order.number) return null;
  return (
    <div className="toast order-saved" role="status">
      <Icon name="success" />
      <span>{`Bon ${order.number} enregistré. Le stock prévu est à jour.`}</span>
    </div>
  );
}
