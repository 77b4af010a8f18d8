import { useEffect, useRef, useState } from 'react';
import { queryCollection } from '../kit/reads/reads';
import { type Read, useRead } from '../kit/reads/useRead';
import { platform, type Stop } from '../link/platform';
import type { Order } from '../orders/orderRecord';
import { isDelivery } from './conversion/conversionRule';
import type { DeliveryNote } from './deliveryRecord';
import type { StockTransfer } from './transfers/stockTransfer';

/** What waits to be delivered, invoiced and received, in all warehouses, newest first. */
export interface Deliveries {
  orders: Read<readonly Order[]>;
  notes: Read<readonly DeliveryNote[]>;
  transfers: Read<readonly StockTransfer[]>;
  /** Nothing is shown before all of them have come or failed. */
  loading: boolean;
  refresh: () => Promise<unknown>;
}

export function useDeliveries(mayReceive: boolean): Deliveries {
  const orders = useRead<readonly Order[]>({
    of: 'orders',
    read: async () => newestFirst((await waiting<Order>('orders', 'pending')).filter(isDelivery), ({ date }) => date),
  });
  const notes = useRead<readonly DeliveryNote[]>({
    of: 'notes',
    read: async () => newestFirst(await waiting<DeliveryNote>('delivery_notes', 'pending'), ({ date }) => date),
  });
  const transfers = useRead<readonly StockTransfer[]>({
    of: mayReceive ? 'transfers' : '',
    known: mayReceive ? undefined : [],
    read: async () =>
      newestFirst(await waiting<StockTransfer>('stock_transfers', 'validated'), ({ validatedAt }) => validatedAt),
  });
  return {
    orders,
    notes,
    transfers,
    loading: orders.loading || notes.loading || transfers.loading,
    refresh: () => Promise.all([orders.refresh(), notes.refresh(), mayReceive && transfers.refresh()]),
  };
}

async function waiting<Row extends { deletedAt?: string | null }>(collection: string, status: string): Promise<Row[]> {
  const rows = await queryCollection<Row>(collection, { where: { status } });
  return rows.filter(({ deletedAt }) => !deletedAt);
}

function newestFirst<Row>(rows: readonly Row[], timeOf: (row: Row) => string | null | undefined): Row[] {
  const time = (row: Row) => timeOf(row) ?? '';
  return [...rows].sort((a, b) => (time(a) < time(b) ? 1 : time(a) > time(b) ? -1 : 0));
}

/** A list that was asked for just before a conversion still holds its order. */
const HIDE_MS = 30_000;

/** The orders just converted: they stay out of sight until the server computer lists them no more, or for 30 s. */
export function useHiddenOrders(orders: readonly Order[] | undefined) {
  const [hidden, setHidden] = useState<ReadonlySet<string>>(new Set());
  const timers = useRef<Stop[]>([]);
  useEffect(
    () => () => {
      for (const stop of timers.current) stop();
    },
    [],
  );
  const show = (isShown: (id: string) => boolean) =>
    setHidden((before) => {
      const kept = [...before].filter((id) => !isShown(id));
      return kept.length < before.size ? new Set(kept) : before;
    });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new list tells
  useEffect(() => {
    show((id) => orders !== undefined && !orders.some((order) => order.id === id));
  }, [orders]);
  return {
    hidden,
    hide(id: string): void {
      setHidden((before) => new Set(before).add(id));
      timers.current.push(platform.after(HIDE_MS, () => show((shown) => shown === id)));
    },
  };
}
