import { memo, useCallback, useMemo, useState } from 'react';
import { IconButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { useGo } from '../kit/go';
import { useOpening } from '../kit/lists/entrance';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { LongList } from '../kit/lists/LongList';
import { useListPlace } from '../kit/lists/listPlace';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { classerErreurLecture } from '../kit/reads/erreurLecture';
import { recordPath } from '../kit/reads/reads';
import { useSearchState } from '../kit/sessionState';
import { usePermissions } from '../shell/rights';
import { SupplierActionsSheet } from './SupplierActionsSheet';
import { SupplierCard } from './SupplierCard';
import { SupplierFormSheet } from './SupplierFormSheet';
import { searchSuppliers } from './supplierFilters';
import type { Supplier } from './supplierRecord';
import { LIST_WORDS, useSupplierCommands } from './useSupplierCommands';
import { useSuppliers } from './useSuppliers';
import './purchasing.css';

type OpenSheet = { name: 'form'; supplier?: Supplier } | { name: 'actions'; supplier: Supplier };

/** Everyone from whom the business buys. */
export function SuppliersList() {
  const { suppliers, loading, error, erreurLecture, refresh } = useSuppliers();
  useReloadOnReconnect(error !== null, refresh);
  const [search, setSearch] = useSearchState('suppliers');
  const shown = useMemo(() => searchSuppliers(suppliers, search), [suppliers, search]);
  const [sheet, setSheet] = useState<OpenSheet>();
  const close = () => setSheet(undefined);
  const commands = useSupplierCommands({
    words: LIST_WORDS,
    onArchived: refresh,
    onDeleted: refresh,
    onDoubt: refresh,
  });
  const { can } = usePermissions();
  const mayCreate = can('suppliers:create');
  const mayAct = can('suppliers:create_po') || can('suppliers:edit') || can('suppliers:delete');
  const go = useGo();
  const open = useCallback(({ id }: Supplier) => go(recordPath('fournisseurs', id)), [go]);
  const showActions = useCallback((supplier: Supplier) => setSheet({ name: 'actions', supplier }), []);

  const list = () => {
    if (loading) return <ListSkeleton rows={6} />;
    if (error !== null) {
      const { titre, message } = classerErreurLecture(erreurLecture);
      return (
        <EmptyState variant="error" title={titre} message={message} action={{ label: 'Réessayer', onClick: refresh }} />
      );
    }
    if (shown.length === 0) {
      const isSearching = search.trim() !== '';
      return (
        <EmptyState
          icon="suppliers"
          title={isSearching ? 'Aucun résultat' : 'Aucun fournisseur'}
          message={!isSearching && mayCreate && 'Tapez sur + pour créer le premier fournisseur.'}
        />
      );
    }
    return <SupplierRows suppliers={shown} of={search} onOpen={open} onActions={mayAct ? showActions : undefined} />;
  };

  return (
    <main className="page">
      <PageHeader
        title="Fournisseurs"
        subtitle={loading ? 'Chargement…' : error === null && countOf(shown)}
        search={{ value: search, onChange: setSearch, placeholder: 'Nom, email, téléphone…' }}
        rightAction={
          mayCreate &&
          error === null && (
            <IconButton icon="add" label="Nouveau fournisseur" onClick={() => setSheet({ name: 'form' })} />
          )
        }
      />
      <PullToRefresh onRefresh={refresh} className="list">
        {list()}
      </PullToRefresh>
      {sheet?.name === 'form' && (
        <SupplierFormSheet supplier={sheet.supplier ?? null} onSaved={refresh} onClose={close} onDoubt={refresh} />
      )}
      {sheet?.name === 'actions' && (
        <SupplierActionsSheet
          supplier={sheet.supplier}
          commands={commands}
          onOrder={(action) => {
            close();
            go(`${recordPath('fournisseurs', sheet.supplier.id)}?action=${action}`);
          }}
          onEdit={() => setSheet({ name: 'form', supplier: sheet.supplier })}
          onClose={close}
        />
      )}
    </main>
  );
}

const countOf = ({ length }: readonly Supplier[]): string =>
  length > 1 ? `${length} fournisseurs` : `${length} fournisseur`;

interface SupplierRowsProps {
  suppliers: readonly Supplier[];
  /** What is searched for: another list begins at its top. */
  of: string;
  onOpen: (supplier: Supplier) => void;
  onActions?: (supplier: Supplier) => void;
}

const CARD_HEIGHT_PX = 94;

/** A typed letter is drawn before them. */
const SupplierRows = memo(function SupplierRows({ suppliers, of, ...commands }: SupplierRowsProps) {
  const isOpening = useOpening();
  return (
    <LongList items={suppliers} of={of} heightPx={CARD_HEIGHT_PX} place={useListPlace(of)}>
      {(supplier, index) => (
        <SupplierCard key={supplier.id} supplier={supplier} index={index} isOpening={isOpening} {...commands} />
      )}
    </LongList>
  );
});
