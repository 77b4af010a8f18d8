import { useCallback } from 'react';
import { useOneAction } from '../journal/useOneAction';
import { useGo } from '../kit/go';
import { useLatest } from '../kit/useLatest';
import type { SupplierDocument, SupplierSettlement } from '../purchasing/supplierRecord';
import { noteRecorded } from '../slips/recordedSinceRead';
import {
  askToArchive,
  askToCancel,
  askToDelete,
  askToUnarchive,
  type CommandPage,
  removePayment,
} from './corrections/documentCommands';
import { askToRemove, moveToSettlement, refuseMove } from './corrections/invoiceDeparture';
import type { OpenSheet } from './openSheet';
import type { RowActionName } from './rowActions';
import type { SettlementFacts } from './useSettlement';

interface CommandsOptions {
  facts: SettlementFacts;
  documents: readonly SupplierDocument[];
  balance: number;
  reread: () => Promise<unknown>;
  refreshLists: () => Promise<unknown>;
  onOpen: (sheet?: OpenSheet) => void;
}

/** The commands of a settlement's page, of which one runs at a time; the move of an invoice is another one. */
export function useSettlementCommands(options: CommandsOptions) {
  const { facts, documents, balance, reread, refreshLists, onOpen } = options;
  const { id } = facts.settlement;
  const rereadChanged = () => {
    noteRecorded(id);
    return reread();
  };
  const { busyId, run, confirm } = useOneAction(rereadChanged);
  const moving = useOneAction(rereadChanged);
  const go = useGo();
  const leave = () => {
    void refreshLists();
    go(-1);
  };
  const close = () => onOpen();

  const page: CommandPage = {
    facts,
    documents,
    confirm,
    tell: ({ title, message }) => confirm({ title, message, confirmLabel: 'OK', hideCancel: true }),
    run,
    reread,
    rereadChanged,
  };

  const onRow: Record<RowActionName, (document: SupplierDocument) => unknown> = {
    creditNote: (invoice) => onOpen({ name: 'creditNote', mode: 'product', invoice }),
    cancel: (invoice) => askToCancel(page, invoice),
    remove: (invoice) => askToRemove(page, invoice),
    move(document) {
      // The office may have made the settlement to which it goes.
      void refreshLists();
      if (document.type !== 'invoice') return onOpen({ name: 'moveCreditNote', document });
      const refused = refuseMove(page, document, documents);
      return refused ? page.tell(refused) : onOpen({ name: 'moveInvoice', document });
    },
    delete: (document) =>
      document.type === 'payment' ? onOpen({ name: 'deletePayment', document }) : askToDelete(page, document),
  };
  const latestOnRow = useLatest(onRow);

  return {
    /** The document, or the settlement itself, on which one runs. */
    busyId,
    isBusy: busyId !== undefined,
    isMoving: moving.busyId !== undefined,
    rereadChanged,
    /** Stays the same: rows are not drawn again for it. */
    onRow: useCallback(
      (name: RowActionName, document: SupplierDocument) => void latestOnRow.current[name](document),
      [latestOnRow],
    ),
    archive: () => askToArchive(page, balance, leave),
    unarchive: () => askToUnarchive(page, leave),
    deletePayment: (payment: SupplierDocument, motif: string) => removePayment(page, payment, motif, close),
    moveInvoice: (invoice: SupplierDocument, target: SupplierSettlement, requestId: string) =>
      moveToSettlement({ ...page, run: moving.run }, invoice, target, requestId, close),
  };
}

export type SettlementCommands = ReturnType<typeof useSettlementCommands>;
