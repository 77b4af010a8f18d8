import { type ComponentType, type ReactNode, useState } from 'react';
import { Button } from '../kit/Button';
import { EmptyState, type EmptyStateProps } from '../kit/EmptyState';
import { useGo } from '../kit/go';
import { ListSkeleton } from '../kit/ListSkeleton';
import { Name } from '../kit/Num';
import { PageHeader } from '../kit/PageHeader';
import { PullToRefresh } from '../kit/PullToRefresh';
import { recordPath } from '../kit/reads/reads';
import { useRead } from '../kit/reads/useRead';
import { useWarehouse } from '../kit/warehouses';
import type { NewSheetProps } from './NewSheetForm';
import { ReadFailure } from './ReadFailure';

interface SheetsPageProps<Sheet extends { id: string }> {
  title: string;
  /** Of the sheets' own pages. */
  path: 'inventaire' | 'casse';
  read: (warehouseId: string) => Promise<Sheet[]>;
  /** Above the list, and under it. */
  head?: ReactNode;
  foot?: ReactNode;
  empty: EmptyStateProps;
  card: ComponentType<SheetCardProps<Sheet>>;
  /** The button that opens the form for a new sheet. */
  add: string;
  canAdd?: boolean;
  newSheet: ComponentType<NewSheetProps<Sheet>>;
}

export interface SheetCardProps<Sheet> {
  sheet: Sheet;
  onOpen: () => void;
}

/** The inventory or breakage sheets of the active warehouse. */
export function SheetsPage<Sheet extends { id: string }>(props: SheetsPageProps<Sheet>) {
  const { title, path, read, head, foot, empty, card: Card, add, canAdd = true, newSheet: NewSheet } = props;
  const { warehouseId, currentWarehouseName } = useWarehouse();
  const sheets = useRead({ of: warehouseId ?? '', read: () => read(warehouseId!) });
  const [creates, setCreates] = useState(false);
  const go = useGo();
  const open = ({ id }: Sheet) => go(recordPath(path, id));
  return (
    <main className="page">
      <PageHeader title={title} subtitle={<Name>{currentWarehouseName}</Name>} />
      {head}
      <PullToRefresh
        onRefresh={sheets.refresh}
        className={sheets.error !== null || sheets.data?.length === 0 ? 'scroll--centre' : 'list'}
      >
        {sheets.error !== null ? (
          <ReadFailure read={sheets} />
        ) : sheets.data === undefined ? (
          warehouseId && <ListSkeleton />
        ) : sheets.data.length === 0 ? (
          <EmptyState {...empty} />
        ) : (
          sheets.data.map((sheet) => <Card key={sheet.id} sheet={sheet} onOpen={() => open(sheet)} />)
        )}
        {foot}
      </PullToRefresh>
      {sheets.error === null && (
        <div className="page-foot">
          <Button look="main" disabled={!sheets.data || !canAdd} onClick={() => setCreates(true)}>
            {add}
          </Button>
        </div>
      )}
      {warehouseId && (
        <NewSheet
          open={creates}
          warehouseId={warehouseId}
          warehouseName={currentWarehouseName}
          onClose={() => setCreates(false)}
          list={() => read(warehouseId)}
          relire={sheets.refresh}
          onCree={(sheet) => {
            setCreates(false);
            open(sheet);
          }}
        />
      )}
    </main>
  );
}
