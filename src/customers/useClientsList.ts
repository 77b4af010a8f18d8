import { useEffect, useMemo, useState } from 'react';
import type { Client } from '../client-records/clientRecord';
import { saveClientsDirectory } from '../client-records/clientsDirectory';
import { useReloadOnReconnect } from '../kit/online';
import { useRead } from '../kit/reads/useRead';
import { useSearchState } from '../kit/sessionState';
import { platform } from '../link/platform';
import { currentUser } from '../link/session';
import {
  clientsByName,
  clientView,
  filterClients,
  prepareSearch,
  readClientFilters,
  saveClientFilters,
  searchClients,
  withClient,
} from './clientFilters';
import { NO_CHOICES, readClientChoices, readClients } from './clientReads';

/** With thousands of customers, each of these takes a slow phone a moment: the list is painted first. */
const PREPARE_SEARCH_AFTER_MS = 300;
const SAVE_CLIENTS_AFTER_MS = 1_000;

/** The customers by name, and those that filters and search show in a warehouse. */
export function useClientsList(warehouseId: string | null) {
  const read = useRead({
    of: 'clients',
    read: async () => clientsByName(await readClients()),
    accept(clients) {
      platform.after(PREPARE_SEARCH_AFTER_MS, () => prepareSearch(clients));
      platform.after(SAVE_CLIENTS_AFTER_MS, () => saveClientsDirectory(clients));
    },
  });
  const [filters, setFilters] = useState(readClientFilters);
  useEffect(() => saveClientFilters(filters), [filters]);

  const [initialView] = useState(() => clientView(NO_CHOICES, currentUser()));
  const choices = useRead({
    of: 'choices',
    read: async () => clientView(await readClientChoices(), currentUser()),
    accept({ warehouses: [only, ...others], seenWarehouses }) {
      if (!seenWarehouses || !only || others.length > 0) return;
      setFilters((before) => (before.warehouseId ? before : { ...before, warehouseId: only.id }));
    },
  });
  const { refresh: refreshChoices } = choices;
  useEffect(() => platform.on('zuvi.user.updated', refreshChoices), [refreshChoices]);

  const [search, setSearch] = useSearchState('clients');
  const { data: clients } = read;
  const view = choices.data ?? initialView;
  const { seenWarehouses } = view;
  // Without a warehouse he would see no customer: those that were not read come with the link.
  useReloadOnReconnect(seenWarehouses?.length === 0, refreshChoices);
  const filtered = useMemo(
    () => filterClients(clients ?? [], { filters, warehouseId, seenWarehouses }),
    [clients, filters, warehouseId, seenWarehouses],
  );
  const shown = useMemo(() => searchClients(filtered, search), [filtered, search]);

  return {
    read,
    view,
    shown,
    filters,
    setFilters,
    search,
    setSearch,
    /** Names what chose the customers shown. */
    chosenBy: [search, ...Object.values(filters)].join(),
    /** None is shown, but the warehouses that would show some are still being read. */
    isUncertain: shown.length === 0 && choices.loading,
    refresh: () => Promise.all([read.refresh(), refreshChoices()]),
    save: (client: Client) => read.change((before) => withClient(before, client)),
    setStatus: ({ id }: Client, status: string) =>
      read.change((before) => before.map((client) => (client.id === id ? { ...client, status } : client))),
    remove: ({ id }: Client) => read.change((before) => before.filter((other) => other.id !== id)),
  };
}
