import { useCallback, useMemo, useState } from 'react';
import type { Client } from '../client-records/clientRecord';
import { EmptyState } from '../kit/EmptyState';
import { SearchField } from '../kit/fields/SearchField';
import { Icon } from '../kit/icons';
import { LongList } from '../kit/lists/LongList';
import { Note, NoteButton } from '../kit/Note';
import { useScreenState } from '../kit/screenState';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { OptionRow } from '../kit/sheets/PickerSheet';
import { useLatest } from '../kit/useLatest';
import { clientsOfWarehouse, searchClients } from './clientChoice';
import type { OrderEntry } from './orderEntry';

interface ChoixClientSheetProps {
  entry: OrderEntry;
  onClose: () => void;
  onPick: (client: Client) => void;
}

/** Whose order it is: one of the customers of the active warehouse. */
export function ChoixClientSheet({ entry, onClose, onPick }: ChoixClientSheetProps) {
  const { clients, loading, error } = useScreenState(entry.catalogue);
  const { client: current } = useScreenState(entry);
  const [search, setSearch] = useState('');
  const served = useMemo(() => clientsOfWarehouse(clients, entry.warehouseId), [clients, entry]);
  const found = useMemo(() => searchClients(served, search), [served, search]);
  const pick = useLatest((id: string) => {
    const client = found.find((candidate) => candidate.id === id);
    if (client) onPick(client);
  });
  const choose = useCallback((id: string) => pick.current(id), [pick]);
  const isEmpty = found.length === 0;
  return (
    <BottomSheet
      onClose={onClose}
      title="Choisir un client"
      initialHeightPct={88}
      header={<SearchField value={search} onChange={setSearch} placeholder="Nom ou téléphone…" autoFocus />}
    >
      {error !== null && !loading && !isEmpty && (
        <Note tone="error" text={error}>
          <NoteButton action={entry.reload}>Recharger</NoteButton>
        </Note>
      )}
      {error !== null && !loading && isEmpty && (
        <EmptyState variant="error" title={error} action={{ label: 'Recharger', onClick: entry.reload }} />
      )}
      {isEmpty && loading && (
        <p className="entry-waiting">
          <Icon name="waiting" size={16} />
          <span>Chargement…</span>
        </p>
      )}
      {isEmpty && !loading && error === null && (
        <p className="picker__none">{search ? 'Aucun client trouvé' : 'Aucun client'}</p>
      )}
      <div role="listbox" aria-label="Choisir un client">
        <LongList items={found} of={search} heightPx={57}>
          {({ id, name, phone }) => (
            <OptionRow
              key={id}
              value={id}
              label={name}
              sublabel={phone || undefined}
              icon="person"
              ton={id === current?.id ? 'brand' : undefined}
              chosen={id === current?.id}
              onChoose={choose}
            />
          )}
        </LongList>
      </div>
    </BottomSheet>
  );
}
