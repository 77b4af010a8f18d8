import { useCallback, useMemo, useState } from 'react';
import { EmptyState } from '../kit/EmptyState';
import { SearchField } from '../kit/fields/SearchField';
import { FilterBar } from '../kit/lists/FilterBar';
import { LongList } from '../kit/lists/LongList';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { OptionRow } from '../kit/sheets/PickerSheet';
import { useLatest } from '../kit/useLatest';
import type { FollowedItem } from './movements/useMovements';
import { ITEM_TYPE_TABS, ITEM_TYPES, type ItemTypeTab } from './stockItems';

interface ItemPickerProps {
  items: readonly FollowedItem[];
  followed: FollowedItem | null;
  tab: ItemTypeTab;
  onTab: (tab: ItemTypeTab) => void;
  onChoose: (item: FollowedItem) => void;
  onClose: () => void;
}

/** Chooses the article whose history is shown. */
export function ItemPicker({ items, followed, tab, onTab, onChoose, onClose }: ItemPickerProps) {
  const [search, setSearch] = useState('');
  const shown = useMemo(() => {
    const query = search.trim().toLowerCase();
    return items.filter(({ type, name }) => (tab === 'all' || type === tab) && name.toLowerCase().includes(query));
  }, [items, tab, search]);
  const latest = useLatest({ items, onChoose });
  const choose = useCallback(
    (key: string) => {
      const chosen = latest.current.items.find((item) => keyOf(item) === key);
      if (chosen) latest.current.onChoose(chosen);
    },
    [latest],
  );
  return (
    <BottomSheet
      onClose={onClose}
      title="Choisir un article"
      initialHeightPct={92}
      header={
        <div className="stack item-picker">
          <SearchField value={search} onChange={setSearch} placeholder="Rechercher un article…" autoFocus />
          <FilterBar label="Type d’article" options={ITEM_TYPE_TABS} value={tab} onChange={onTab} />
        </div>
      }
    >
      {shown.length === 0 ? (
        <EmptyState
          icon="search"
          title="Aucun article trouvé"
          message={search.trim() ? 'Essayez un autre terme' : 'Catalogue vide'}
        />
      ) : (
        <div role="listbox" aria-label="Choisir un article">
          <LongList items={shown} heightPx={57}>
            {(item) => (
              <OptionRow
                key={keyOf(item)}
                value={keyOf(item)}
                label={item.name}
                sublabel={ITEM_TYPES[item.type].label}
                translate="sublabel"
                icon={ITEM_TYPES[item.type].icon}
                chosen={followed !== null && keyOf(item) === keyOf(followed)}
                onChoose={choose}
              />
            )}
          </LongList>
        </div>
      )}
    </BottomSheet>
  );
}

const keyOf = ({ type, id }: FollowedItem): string => `${type}:${id}`;
