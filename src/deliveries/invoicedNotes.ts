import { useEffect, useState } from 'react';
import { derniereLecture } from '../kit/reads/derniereLecture';
import { lirePageParDate } from '../kit/reads/pagesParDate';
import { createScreenState, useScreenState } from '../kit/screenState';
import { inWarehouse } from './deliveryFilters';
import type { DeliveryNote } from './deliveryRecord';

interface InvoicedNotes {
  /** Those read so far, of all warehouses, newest first. */
  rows: readonly DeliveryNote[];
  wasRead: boolean;
  /** There are no older ones. */
  isEnd: boolean;
  reading: boolean;
  failure?: { cause: unknown };
  /** The further pages that were read without a tap. */
  automaticPages: number;
}

const UNREAD: InvoicedNotes = { rows: [], wasRead: false, isEnd: false, reading: false, automaticPages: 0 };

const PAGE_SIZE = 50;
const AUTOMATIC_PAGES_MAX = 5;

/**
 * The invoiced notes, read page by page while their tab is shown. Further pages come by themselves until one note of the
 * warehouse is among them, or some 300 were read: then the user is asked.
 */
export function useInvoicedNotes(isShown: boolean, warehouseId: string | null) {
  const [list] = useState(createList);
  const state = useScreenState(list.state);
  const { rows, wasRead, isEnd, reading, failure, automaticPages } = state;
  const mayRead = isShown && !reading && !failure;
  const lacksOwn = rows.length > 0 && !isEnd && inWarehouse(rows, warehouseId).length === 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them begins the count anew
  useEffect(() => list.resetCount, [list, isShown, warehouseId]);
  useEffect(() => {
    if (!mayRead) return;
    if (!wasRead) void list.refresh();
    else if (lacksOwn && automaticPages < AUTOMATIC_PAGES_MAX) void list.readOnAlone();
  }, [list, mayRead, wasRead, lacksOwn, automaticPages]);
  const { refresh, readOn, forget } = list;
  return { ...state, refresh, readOn, forget };
}

function createList() {
  const state = createScreenState(UNREAD);
  const { read, change } = state;
  const latest = derniereLecture();

  const readPage = async (deja: readonly DeliveryNote[], automaticPages: number) => {
    const reading = latest.demarrer();
    change({ reading: true, failure: undefined, automaticPages });
    const outcome = await lirePageParDate<DeliveryNote>({
      table: 'delivery_notes',
      where: { status: 'invoiced' },
      deja,
      taille: PAGE_SIZE,
    }).then(
      ({ nouveaux, fin }) => ({ rows: [...deja, ...nouveaux], isEnd: fin, wasRead: true }),
      (cause) => ({ failure: { cause } }),
    );
    if (latest.estLaDerniere(reading)) change({ reading: false, ...outcome });
  };

  return {
    state,
    refresh: () => readPage([], 0),
    readOn: () => readPage(read().rows, read().automaticPages),
    /** Without a tap. */
    readOnAlone: () => readPage(read().rows, read().automaticPages + 1),
    /** The tab starts again from its first page when it is next shown. */
    forget(): void {
      latest.demarrer();
      change({ ...UNREAD, failure: undefined });
    },
    resetCount: () => change({ automaticPages: 0 }),
  };
}
