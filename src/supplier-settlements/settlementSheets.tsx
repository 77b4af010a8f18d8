import { type ReactNode, useEffect, useRef } from 'react';
import { DocumentLockBlocker } from '../kit/locks/DocumentLockBlocker';
import { Name } from '../kit/Num';
import { platform } from '../link/platform';
import { SupplierDocumentDetailsSheet } from '../purchasing/SupplierDocumentDetailsSheet';
import type { Supplier, SupplierDocument } from '../purchasing/supplierRecord';
import { noteRecorded, recordedSinceRead } from '../slips/recordedSinceRead';
import { DeletePaymentSheet } from './corrections/DeletePaymentSheet';
import { verdictDeplacementFacture } from './corrections/invoiceRules';
import { MoveCreditNoteSheet } from './corrections/MoveCreditNoteSheet';
import { MoveInvoiceSheet } from './corrections/MoveInvoiceSheet';
import { changedByOthers, isInDoubt, withoutOwnPayment } from './documentChanges';
import { SupplierCreditNoteSheet } from './documents/SupplierCreditNoteSheet';
import { SupplierInvoiceSheet } from './documents/SupplierInvoiceSheet';
import type { OpenSheet, SheetSubjects } from './openSheet';
import { SupplierPaymentSheet } from './payments/SupplierPaymentSheet';
import { AccountStatementSheet } from './prints/AccountStatementSheet';
import { PackagingDetailsSheet } from './prints/PackagingDetailsSheet';
import { SettlementActionsSheet } from './SettlementActionsSheet';
import { type SupplierSettlementTotals, settlementTotals, soldeDocuments } from './settlementBalances';
import { numberOrIdRef } from './settlementRecord';
import type { DocumentsReading, SettlementFacts } from './useSettlement';
import type { SettlementCommands } from './useSettlementCommands';

/** What the page of a settlement hands to the sheet that is open. */
interface SheetPage {
  facts: SettlementFacts;
  /** None when he is archived. */
  supplier: Supplier | undefined;
  documents: readonly SupplierDocument[];
  totals: SupplierSettlementTotals;
  readBehind: DocumentsReading['readBehind'];
  commands: SettlementCommands;
  onOpen: (sheet: OpenSheet) => void;
  onClose: () => void;
  /** Something was recorded: the page is read again, and the sheet goes. */
  onSaved: () => void;
  /** The same for a sheet that stays. It shows a payment at once: what is read again may not come. */
  onPartSaved: (payment?: SupplierDocument) => void;
}

interface SheetRule<Subject> {
  /** It enters or moves documents: it holds the lock of the settlement, whose documents are read as it opens and closes. */
  changes?: true;
  /** What others have changed in them meanwhile has to be seen first. */
  restsOnDocuments?: true;
  draw: (page: SheetPage, subject: Subject) => ReactNode;
}

const SHEETS: { readonly [Name in keyof SheetSubjects]: SheetRule<SheetSubjects[Name]> } = {
  actions: {
    draw: ({ facts, supplier, totals, ...page }) => (
      <SettlementActionsSheet
        settlement={facts.settlement}
        hasSupplier={supplier !== undefined}
        balance={totals.balance}
        {...page}
      />
    ),
  },
  invoice: {
    changes: true,
    draw: ({ facts: { settlement }, supplier, onSaved, onClose }) =>
      supplier && (
        <SupplierInvoiceSheet settlement={settlement} supplier={supplier} onSaved={onSaved} onClose={onClose} />
      ),
  },
  creditNote: {
    changes: true,
    draw: ({ facts: { settlement }, supplier, onSaved, onClose }, { mode, invoice }) =>
      supplier && (
        <SupplierCreditNoteSheet
          mode={mode}
          sourceInvoice={invoice}
          settlement={settlement}
          supplier={supplier}
          onSaved={onSaved}
          onClose={onClose}
        />
      ),
  },
  payment: {
    changes: true,
    restsOnDocuments: true,
    draw: ({ facts, documents: shown, totals, readBehind, onPartSaved, onSaved, onClose }) => (
      <SupplierPaymentSheet
        settlement={facts.settlement}
        balances={partsOf(totals)}
        readBalances={async () => {
          const documents = await readBehind();
          return documents && partsOf(settlementTotals(withoutOwnPayment(facts.settlement.id, shown, documents)));
        }}
        onPartPaid={onPartSaved}
        onSaved={onSaved}
        onClose={onClose}
      />
    ),
  },
  moveInvoice: {
    changes: true,
    draw({ facts, documents, commands, onClose }, { document }) {
      const invoice = documents.find(({ id }) => id === document.id) ?? document;
      return (
        <MoveInvoiceSheet
          sourceSettlement={facts.settlement}
          invoice={invoice}
          settlements={facts.settlements}
          verdict={verdictDeplacementFacture({ ...facts, documents, invoice })}
          sourceBalance={soldeDocuments(documents)}
          busy={commands.isMoving}
          onConfirm={(target, requestId) => void commands.moveInvoice(invoice, target, requestId)}
          onClose={onClose}
        />
      );
    },
  },
  moveCreditNote: {
    changes: true,
    draw: ({ facts, onSaved, onPartSaved, onClose }, { document }) => (
      <MoveCreditNoteSheet
        sourceSettlement={facts.settlement}
        creditNote={document}
        settlements={facts.settlements}
        onMoved={onSaved}
        onDoubt={onPartSaved}
        onClose={onClose}
      />
    ),
  },
  deletePayment: {
    draw: ({ commands, onClose }, { document }) => (
      <DeletePaymentSheet
        payment={document}
        busy={commands.isBusy}
        onDelete={(motif) => void commands.deletePayment(document, motif)}
        onClose={onClose}
      />
    ),
  },
  document: {
    draw: ({ onClose }, { document }) => <SupplierDocumentDetailsSheet doc={document} onClose={onClose} />,
  },
  statement: {
    draw: ({ facts: { settlement }, documents, totals, onClose }) => (
      <AccountStatementSheet settlement={settlement} documents={documents} totals={totals} onClose={onClose} />
    ),
  },
  packaging: {
    draw: ({ facts: { settlement }, documents, totals: { packagingPayments }, onClose }) => (
      <PackagingDetailsSheet
        invoices={documents.filter(({ type }) => type === 'invoice')}
        creditNotes={documents.filter(({ type }) => type === 'creditNote')}
        settlement={settlement}
        packagingPayments={packagingPayments}
        onClose={onClose}
      />
    ),
  },
};

interface SettlementSheetProps
  extends Omit<SheetPage, 'readBehind' | 'onClose' | 'onSaved' | 'onPartSaved' | 'onOpen'> {
  open: OpenSheet;
  onOpen: (sheet?: OpenSheet) => void;
  reading: DocumentsReading;
  /** Reads the whole page again, after a change. */
  onChange: () => unknown;
}

/** The sheet has come to rest by then: what is read behind it does not hold it up. */
const READ_AFTER_MS = 250;

/** The sheet that is open on a settlement's page. */
export function SettlementSheet({ open, onOpen, reading, onChange, ...shown }: SettlementSheetProps) {
  const { settlement } = shown.facts;
  const { changes = false, restsOnDocuments = false, draw } = SHEETS[open.name] as SheetRule<OpenSheet>;
  const { readBehind, change } = reading;
  // Another phone may have paid since the page was read: the amounts due follow.
  useEffect(
    () => (changes ? platform.after(READ_AFTER_MS, () => void readBehind()) : undefined),
    [changes, readBehind],
  );

  const isSaved = useRef(false);
  const close = () => {
    onOpen();
    if (!changes || isSaved.current) return;
    // What the page shows is past, or may be: it must not stay when it cannot be read again.
    const isPast = recordedSinceRead(settlement.id).length > 0 || isInDoubt(settlement.id, shown.documents);
    void (isPast ? onChange() : readBehind());
  };
  const save = () => {
    isSaved.current = true;
    onChange();
  };
  const partSaved = (payment?: SupplierDocument) => {
    if (payment) {
      change((documents) => (documents.some(({ id }) => id === payment.id) ? documents : [payment, ...documents]));
    }
    noteRecorded(settlement.id);
    void readBehind();
  };
  const sheet = draw({ ...shown, readBehind, onOpen, onClose: close, onSaved: save, onPartSaved: partSaved }, open);
  if (!changes) return sheet;

  const reread = async () => {
    const documents = await readBehind();
    if (!documents) throw new Error('The documents could not be read again');
    return restsOnDocuments && changedByOthers(settlement.id, shown.documents, documents);
  };
  return (
    <DocumentLockBlocker
      docType="supplierSettlement"
      docId={settlement.id}
      title={
        <>
          {'Bordereau fournisseur '}
          <Name>{numberOrIdRef(settlement)}</Name>
        </>
      }
      onBlocked={close}
      relire={reread}
    >
      {sheet}
    </DocumentLockBlocker>
  );
}

const partsOf = ({ productBalance, packagingBalance }: SupplierSettlementTotals) => ({
  product: productBalance,
  packaging: packagingBalance,
});
