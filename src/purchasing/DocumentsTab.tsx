import { memo } from 'react';
import { EmptyState } from '../kit/EmptyState';
import { formatNombre } from '../kit/formats';
import { CREDIT_NOTE_LABELS, documentKind } from './documentLabels';
import { PagedRows, type PagedTabProps } from './PagedRows';
import { PaperCard } from './PaperCard';
import { isFiltering } from './supplierFilters';
import type { SupplierDocument } from './supplierRecord';

/** The supplier's invoices and credit notes. */
export function DocumentsTab({ filter, onClearFilter, onOpen, ...rows }: PagedTabProps<SupplierDocument>) {
  return (
    <PagedRows
      {...rows}
      failed="Documents illisibles"
      more="Charger plus (documents plus anciens)"
      empty={
        isFiltering(filter) ? (
          <EmptyState
            title="Aucun résultat"
            message="Aucun document ne correspond à ces filtres."
            action={{ label: 'Effacer les filtres', onClick: onClearFilter }}
          />
        ) : (
          <EmptyState icon="invoice" title="Aucun document" message="Les factures et avoirs liés apparaîtront ici." />
        )
      }
      emptyHint={`Aucun résultat parmi les ${formatNombre(rows.pages.rows.length)} documents déjà lus.`}
    >
      {(document) => <DocumentCard key={document.id} document={document} onOpen={onOpen} />}
    </PagedRows>
  );
}

interface DocumentCardProps {
  document: SupplierDocument;
  onOpen: (document: SupplierDocument) => void;
}

const DocumentCard = memo(function DocumentCard({ document, onOpen }: DocumentCardProps) {
  const { type, number, date, amount, creditNoteType } = document;
  return (
    <PaperCard
      number={number}
      state={documentKind({ type: type === 'invoice' ? type : 'creditNote' })}
      date={date}
      detail={creditNoteType && <span>{CREDIT_NOTE_LABELS.get(creditNoteType) ?? 'Emballage'}</span>}
      amount={amount}
      onClick={() => onOpen(document)}
    />
  );
});
