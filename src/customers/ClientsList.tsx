import { type Dispatch, type SetStateAction, useCallback, useEffect, useRef, useState } from 'react';
import type { Client } from '../client-records/clientRecord';
import { IconButton, RoundButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { useGo } from '../kit/go';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { PageHeader } from '../kit/PageHeader';
import { ReadView } from '../kit/reads/ReadView';
import { recordPath } from '../kit/reads/reads';
import { useConfirm } from '../kit/sheets/ConfirmProvider';
import { WarehouseBar } from '../kit/WarehouseBar';
import { useWarehouse } from '../kit/warehouses';
import { platform, type Stop } from '../link/platform';
import { usePermissions } from '../shell/rights';
import { ClientActionsSheet } from './ClientActionsSheet';
import { ClientFiltersSheet } from './ClientFiltersSheet';
import { ClientFormSheet } from './ClientFormSheet';
import { ClientRows } from './ClientRows';
import { countFilters } from './clientFilters';
import { CLIENT_SHEETS, type ClientSheetName } from './clientSheets';
import { useClientCommands } from './useClientCommands';
import { useClientsList } from './useClientsList';

type OpenSheet =
  { name: 'filters' } | { name: 'form'; client?: Client } | { name: 'actions' | ClientSheetName; client: Client };

/** The customers of the active warehouse. */
export function ClientsList() {
  const { warehouseId, currentWarehouseName, changeWarehouse } = useWarehouse();
  const { read, view, shown, filters, setFilters, search, setSearch, ...list } = useClientsList(warehouseId);
  const filterCount = countFilters(filters);
  const [sheet, setSheet] = useState<OpenSheet>();
  const close = () => setSheet(undefined);
  const confirm = useConfirm();
  const openNext = useNextSheet(setSheet);
  const commands = useClientCommands({ onStatus: list.setStatus, onDeleted: list.remove, onDoubt: read.refresh });
  const { can } = usePermissions();
  const add = can('clients:create') && (() => setSheet({ name: 'form' }));
  const go = useGo();
  const open = useCallback(({ id }: Client) => go(recordPath('clients', id)), [go]);
  const showActions = useCallback((client: Client) => setSheet({ name: 'actions', client }), []);

  const openSheet = () => {
    if (!sheet) return null;
    switch (sheet.name) {
      case 'filters':
        return <ClientFiltersSheet filters={filters} choices={view} onChange={setFilters} onClose={close} />;
      case 'form':
        return <ClientFormSheet client={sheet.client} onSaved={list.save} onClose={close} onDoubt={read.refresh} />;
      case 'actions': {
        const { client } = sheet;
        const closeAnd = (command: (client: Client) => Promise<void>) => () => {
          close();
          void command(client);
        };
        return (
          <ClientActionsSheet
            client={client}
            isBusy={commands.busyId === client.id}
            onSheet={(name) => openNext({ name, client })}
            onEdit={() => setSheet({ name: 'form', client })}
            onSwitch={closeAnd(commands.switchStatus)}
            onDelete={closeAnd(commands.remove)}
            onClose={close}
          />
        );
      }
      default:
        return CLIENT_SHEETS[sheet.name]({ client: sheet.client, close, confirm });
    }
  };

  return (
    <main className="page">
      <PageHeader
        title="Clients"
        subtitle={read.data ? countOf(shown) : read.reading && 'Chargement…'}
        search={{ value: search, onChange: setSearch, placeholder: 'Nom, téléphone, email…' }}
        rightAction={
          <>
            <IconButton
              icon="filter"
              label="Filtres"
              badge={filterCount || undefined}
              onClick={() => setSheet({ name: 'filters' })}
            />
            {add && <IconButton icon="add" label="Nouveau client" onClick={add} />}
          </>
        }
      />
      <WarehouseBar name={currentWarehouseName} onChange={changeWarehouse} />
      <PullToRefresh onRefresh={list.refresh} className="list scroll--action">
        <ReadView read={read} waiting={<ListSkeleton rows={8} />}>
          {() =>
            list.isUncertain ? (
              <ListSkeleton rows={8} />
            ) : shown.length === 0 ? (
              <EmptyState
                icon="clients"
                title={search.trim() || filterCount > 0 ? 'Aucun résultat' : 'Aucun client'}
                message={search.trim() ? undefined : `Aucun client pour ${currentWarehouseName}.`}
              />
            ) : (
              <ClientRows
                clients={shown}
                chosenBy={list.chosenBy}
                choices={view}
                onOpen={open}
                onActions={showActions}
              />
            )
          }
        </ReadView>
      </PullToRefresh>
      {add && <RoundButton label="Nouveau client" onClick={add} />}

      {openSheet()}
    </main>
  );
}

const countOf = ({ length }: readonly Client[]): string => (length > 1 ? `${length} clients` : `${length} client`);

/** The sheet with the actions is seen to go before the next one comes. */
const NEXT_SHEET_MS = 200;

/** Closes the open sheet, and then opens another one. */
function useNextSheet(setSheet: Dispatch<SetStateAction<OpenSheet | undefined>>): (sheet: OpenSheet) => void {
  const stopWaiting = useRef<Stop>(undefined);
  useEffect(() => () => stopWaiting.current?.(), []);
  return (next) => {
    setSheet(undefined);
    stopWaiting.current = platform.after(NEXT_SHEET_MS, () => setSheet((open) => open ?? next));
  };
}
