import { type ComponentType, type ReactNode, useState } from 'react';
import { Button } from '../kit/Button';
import { EmptyState, type EmptyStateProps } from '../kit/EmptyState';
import { useGo } from '../kit/go';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { Name } from '../kit/Num';
import { PageHeader } from '../kit/PageHeader';
import { recordPath } from '../kit/reads/reads';
import { useRead } from '../kit/reads/useRead';
import { useWarehouse } from '../kit/warehouses';
import type { NewFicheProps } from './NewFicheForm';
import { ReadFailure } from './ReadFailure';

interface FichesPageProps<Fiche extends { id: string }> {
  title: string;
  /** Of the fiches' own pages. */
  path: 'inventaire' | 'casse';
  read: (warehouseId: string) => Promise<Fiche[]>;
  /** Above the list, and under it. */
  head?: ReactNode;
  foot?: ReactNode;
  empty: EmptyStateProps;
  card: ComponentType<FicheCardProps<Fiche>>;
  /** The button that opens the form for a new fiche. */
  add: string;
  canAdd?: boolean;
  newFiche: ComponentType<NewFicheProps<Fiche>>;
}

export interface FicheCardProps<Fiche> {
  fiche: Fiche;
  onOpen: () => void;
}

/** The inventory or breakage fiches of the active warehouse. */
export function FichesPage<Fiche extends { id: string }>(props: FichesPageProps<Fiche>) {
  const { title, path, read, head, foot, empty, card: Card, add, canAdd = true, newFiche: NewFiche } = props;
  const { warehouseId, currentWarehouseName } = useWarehouse();
  const fiches = useRead({ of: warehouseId ?? '', read: () => read(warehouseId!) });
  const [creates, setCreates] = useState(false);
  const go = useGo();
  const open = ({ id }: Fiche) => go(recordPath(path, id));
  return (
    <main className="page">
      <PageHeader title={title} subtitle={<Name>{currentWarehouseName}</Name>} />
      {head}
      <PullToRefresh
        onRefresh={fiches.refresh}
        className={fiches.error !== null || fiches.data?.length === 0 ? 'scroll--centre' : 'list'}
      >
        {fiches.error !== null ? (
          <ReadFailure read={fiches} />
        ) : fiches.data === undefined ? (
          warehouseId && <ListSkeleton />
        ) : fiches.data.length === 0 ? (
          <EmptyState {...empty} />
        ) : (
          fiches.data.map((fiche) => <Card key={fiche.id} fiche={fiche} onOpen={() => open(fiche)} />)
        )}
        {foot}
      </PullToRefresh>
      {fiches.error === null && (
        <div className="page-foot">
          <Button look="main" disabled={!fiches.data || !canAdd} onClick={() => setCreates(true)}>
            {add}
          </Button>
        </div>
      )}
      {warehouseId && (
        <NewFiche
          open={creates}
          warehouseId={warehouseId}
          warehouseName={currentWarehouseName}
          onClose={() => setCreates(false)}
          list={() => read(warehouseId)}
          relire={fiches.refresh}
          onCree={(fiche) => {
            setCreates(false);
            open(fiche);
          }}
        />
      )}
    </main>
  );
}
