import { type RefObject, useCallback, useMemo, useRef } from 'react';
import { sameJson } from '../journal/marker';
import { type Read, useRead } from '../kit/reads/useRead';
import { useLatest } from '../kit/useLatest';
import { settlementsOf } from '../purchasing/supplierFilters';
import type { SupplierDocument, SupplierSettlement } from '../purchasing/supplierRecord';
import { beginSlipRead, noteRecorded } from '../slips/recordedSinceRead';
import { isInDoubt } from './documentChanges';
import {
  type BaseOrder,
  hasOrigins,
  mergedSettlementsOf,
  type OriginData,
  readBaseOrder,
  readOrigins,
} from './mergedOrigins';
import { readSettlementDocuments } from './readDocuments';
import { bonDeBaseDuBordereau } from './settlementRecord';

type Documents = readonly SupplierDocument[];

export interface DocumentsReading {
  /** Nothing before the first answer. */
  documents: Documents | undefined;
  reading: boolean;
  /** Why the last read failed. */
  failure: unknown;
  /** Reads them again for the page, which says so when that fails. */
  read: () => Promise<unknown>;
  /** Reads them behind an open sheet: what is shown stays when that fails. Gives what it has read; nothing when it failed. */
  readBehind: () => Promise<Documents | undefined>;
  /** Shows what was just recorded. */
  change: Read<Documents>['change'];
}

/**
 * The documents of a settlement, read at once and whenever they may have changed. `onNews`: those behind an open sheet have; the
 * settlement itself may be merged or archived with them.
 */
export function useSettlementDocuments(settlementId: string, onNews: () => unknown): DocumentsReading {
  const tellNews = useLatest(onNews);
  const latest = useRef<Promise<Documents | undefined>>(Promise.resolve(undefined));
  const { data, reading, cause, refresh, change } = useRead<Documents>({
    of: settlementId,
    read: () => readNow(),
    failure: 'Erreur de chargement',
  });
  const known: RefObject<Documents | undefined> = useLatest(data);
  const readNow: () => Promise<Documents> = useCallback(() => {
    // When this read fails, nobody pays what was due before.
    if (isInDoubt(settlementId, known.current ?? [])) noteRecorded(settlementId);
    const isShown = beginSlipRead(settlementId);
    const answer = readSettlementDocuments(settlementId).then((documents) => {
      isShown();
      // Documents that have not changed are the very same list: nothing of it is worked out or drawn again.
      return sameJson(known.current, documents) ? known.current! : documents;
    });
    latest.current = answer.catch(() => undefined);
    return answer;
  }, [settlementId, known]);
  const readBehind = useCallback(async () => {
    const before = known.current;
    void readNow();
    const mine = latest.current;
    const documents = await mine;
    // A later read knows more.
    if (documents && latest.current === mine) {
      change(() => documents);
      if (documents !== before) tellNews.current();
    }
    return documents;
  }, [readNow, change, known, tellNews]);
  return {
    documents: data,
    reading,
    failure: reading ? undefined : cause,
    read: refresh,
    readBehind,
    change,
  };
}

/** What decides whether an invoice can leave: read once, and again when the settlements have changed. */
export interface SettlementFacts {
  settlement: SupplierSettlement;
  /** All of its supplier. */
  settlements: readonly SupplierSettlement[];
  baseOrder: BaseOrder;
  origins: OriginData;
}

export function useSettlementFacts(
  settlement: SupplierSettlement,
  all: readonly SupplierSettlement[],
): SettlementFacts {
  const baseId = bonDeBaseDuBordereau(settlement);
  const { data: baseOrder } = useRead({ of: baseId, read: () => readBaseOrder(baseId) });

  const merged = useMemo(() => mergedSettlementsOf(settlement, all), [settlement, all]);
  const states = [settlement, ...merged].map(({ id, updatedAt }) => `${id} ${updatedAt}`);
  const isMerge = hasOrigins(settlement);
  const { data: origins } = useRead({
    of: isMerge ? states.join() : '',
    read: () => readOrigins(settlement, merged),
  });

  return useMemo(
    () => ({
      settlement,
      settlements: settlementsOf(all, settlement.supplierId),
      baseOrder: baseId ? (baseOrder ?? 'unread') : 'none',
      origins: isMerge ? (origins ?? 'unread') : 'none',
    }),
    [settlement, all, baseId, baseOrder, isMerge, origins],
  );
}
