import { FilterBar } from '../kit/lists/FilterBar';
import { TabBar } from '../kit/lists/TabBar';
import type { StatusFilter } from './slipList';
import type { AmountFilter } from './slipRecord';

const STATUS_FILTERS = [
  { value: 'validated', label: 'En cours', icon: 'clock', tone: 'brand' },
  { value: 'archived', label: 'Archivés', icon: 'archive', tone: 'success' },
  { value: 'litige', label: 'Litiges', icon: 'warning', tone: 'warning' },
] as const;

const AMOUNT_FILTERS = [
  { value: 'all', label: 'Tous' },
  { value: 'nu', label: 'NU' },
  { value: 'emb', label: 'Emballage' },
] as const;

interface StatusFiltersProps {
  value: StatusFilter;
  /** Missing until the slips are read. */
  counts?: Record<StatusFilter, number>;
  onChange: (filter: StatusFilter) => void;
}

export function StatusFilters({ counts, ...choice }: StatusFiltersProps) {
  const options = STATUS_FILTERS.map((filter) => ({ ...filter, count: counts?.[filter.value] ?? null }));
  return <FilterBar label="État des bordereaux" options={options} {...choice} />;
}

interface AmountTabsProps {
  value: AmountFilter;
  badges: Partial<Record<AmountFilter, number>>;
  onChange: (filter: AmountFilter) => void;
}

export function AmountTabs({ badges, ...choice }: AmountTabsProps) {
  const options = AMOUNT_FILTERS.map((filter) => ({ ...filter, badge: badges[filter.value] || undefined }));
  return <TabBar label="Montant restant" options={options} {...choice} />;
}
