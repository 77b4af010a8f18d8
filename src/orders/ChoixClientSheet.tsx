import { useCallback } from 'react';
import type { Client } from '../client-records/clientRecord';
import { EmptyState } from '../kit/EmptyState';
import { SearchField } from '../kit/fields/SearchField';
import { Icon } from '../kit/icons';
import { LongList } from '../kit/lists/LongList';
import { Note, NoteButton } from '../kit/Note';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { OptionRow } from '../kit/sheets/PickerSheet';
import { useLatest } from '../kit/useLatest';

export interface ChoixClientSheetProps {
  onClose: () => void;
  /** Those that the search has found. */
  clients: readonly Client[];
  currentId?: string | null;
  search: string;
  onSearch: (text: string) => void;
  onPick: (client: Client) => void;
  /** The customers are being read. */
  chargement?: boolean;
  erreur?: string | null;
  onRecharger?: () => void;
}

/** Whose order it is. */
export function ChoixClientSheet({
  onClose,
  clients,
  currentId,
  search,
  onSearch,
  onPick,
  chargement = false,
  erreur = null,
  onRecharger,
}: ChoixClientSheetProps) {
  const pick = useLatest((id: string) => {
    const client = clients.find((candidate) => candidate.id === id);
    if (client) onPick(client);
  });
  const choose = useCallback((id: string) => pick.current(id), [pick]);
  const isEmpty = clients.length === 0;
  return (
    <BottomSheet
      onClose={onClose}
      title="Choisir un client"
      initialHeightPct={88}
      header={<SearchField value={search} onChange={onSearch} placeholder="Nom ou téléphone…" autoFocus />}
    >
      {erreur !== null && !chargement && !isEmpty && (
        <Note tone="error" text={erreur}>
          {onRecharger && <NoteButton action={onRecharger}>Recharger</NoteButton>}
        </Note>
      )}
      {erreur !== null && !chargement && isEmpty && (
        <EmptyState
          variant="error"
          title={erreur}
          action={onRecharger && { label: 'Recharger', onClick: onRecharger }}
        />
      )}
      {isEmpty && chargement && (
        <p className="entry-waiting">
          <Icon name="waiting" size={16} />
          <span>Chargement…</span>
        </p>
      )}
      {isEmpty && !chargement && erreur === null && (
        <p className="picker__none">{search ? 'Aucun client trouvé' : 'Aucun client'}</p>
      )}
      <div role="listbox" aria-label="Choisir un client">
        <LongList items={clients} of={search} heightPx={57}>
          {({ id, name, phone }) => (
            <OptionRow
              key={id}
              value={id}
              label={name}
              sublabel={phone || undefined}
              icon="person"
              ton={id === currentId ? 'brand' : undefined}
              chosen={id === currentId}
              onChoose={choose}
            />
          )}
        </LongList>
      </div>
    </BottomSheet>
  );
}
