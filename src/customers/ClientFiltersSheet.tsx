import { Button } from '../kit/Button';
import { ChoiceField } from '../kit/fields/ChoiceField';
import { FormSection } from '../kit/fields/FormSection';
import { LongList } from '../kit/lists/LongList';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { OptionRow } from '../kit/sheets/PickerSheet';
import { CLIENT_STATUS_OPTIONS, type ClientFilters, countFilters, NO_FILTERS } from './clientFilters';
import type { ClientChoices } from './clientReads';

interface ClientFiltersSheetProps {
  filters: ClientFilters;
  /** Those that the user may filter by. */
  choices: ClientChoices;
  onChange: (filters: ClientFilters) => void;
  onClose: () => void;
}

/** Each tap counts at once: the list behind follows. */
export function ClientFiltersSheet({ filters, choices, onChange, onClose }: ClientFiltersSheetProps) {
  const count = countFilters(filters);
  const set = (field: Partial<ClientFilters>) => onChange({ ...filters, ...field });
  return (
    <BottomSheet
      onClose={onClose}
      title="Filtres"
      initialHeightPct={88}
      footer={
        <div className="buttons">
          {count > 0 && <Button onClick={() => onChange(NO_FILTERS)}>{`Effacer (${count})`}</Button>}
          <Button look="main" onClick={onClose}>
            Appliquer
          </Button>
        </div>
      }
    >
      <ChoiceField
        label="Statut"
        columns={3}
        options={CLIENT_STATUS_OPTIONS}
        value={filters.status}
        onChange={(status) => set({ status })}
      />
      <FilterRows
        title="Entrepôt"
        all="Tous les entrepôts"
        rows={choices.warehouses}
        chosen={filters.warehouseId}
        onChoose={(warehouseId) => set({ warehouseId })}
      />
      <FilterRows
        title="Zone de livraison"
        all="Toutes les zones"
        rows={choices.zones}
        chosen={filters.zoneId}
        onChoose={(zoneId) => set({ zoneId })}
      />
      <FilterRows
        title="Catégorie tarifaire"
        all="Toutes les catégories"
        rows={choices.categories}
        chosen={filters.categoryId}
        onChoose={(categoryId) => set({ categoryId })}
      />
    </BottomSheet>
  );
}

interface FilterRowsProps {
  title: string;
  /** The first row, which filters nothing. */
  all: string;
  rows: readonly { id: string; name?: string }[];
  chosen: string;
  onChoose: (id: string) => void;
}

function FilterRows({ title, all, rows, chosen, onChoose }: FilterRowsProps) {
  if (rows.length === 0) return null;
  return (
    <FormSection title={title} count={rows.length}>
      <div role="listbox" aria-label={title}>
        <OptionRow value="" label={all} translate="label" chosen={chosen === ''} onChoose={onChoose} />
        <LongList items={rows} heightPx={57}>
          {({ id, name = id }) => (
            <OptionRow key={id} value={id} label={name} chosen={chosen === id} onChoose={onChoose} />
          )}
        </LongList>
      </div>
    </FormSection>
  );
}
