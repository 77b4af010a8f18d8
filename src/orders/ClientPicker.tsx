import { useMemo, useState } from 'react';
import type { Client } from '../client-records/clientRecord';
import { useScreenState } from '../kit/screenState';
import { ChoixClientSheet } from './ChoixClientSheet';
import { clientsOfWarehouse, searchClients } from './clientChoice';
import type { OrderEntry } from './orderEntry';

interface ClientPickerProps {
  entry: OrderEntry;
  onClose: () => void;
  onPick: (client: Client) => void;
}

/** The customers of the active warehouse, for this order. */
export function ClientPicker({ entry, onClose, onPick }: ClientPickerProps) {
  const { clients, loading, error } = useScreenState(entry.catalogue);
  const { client } = useScreenState(entry);
  const [search, setSearch] = useState('');
  const served = useMemo(() => clientsOfWarehouse(clients, entry.warehouseId), [clients, entry]);
  const found = useMemo(() => searchClients(served, search), [served, search]);
  return (
    <ChoixClientSheet
      onClose={onClose}
      clients={found}
      currentId={client?.id}
      search={search}
      onSearch={setSearch}
      onPick={onPick}
      chargement={loading}
      erreur={error}
      onRecharger={entry.reload}
    />
  );
}
