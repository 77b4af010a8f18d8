import type { MouseEvent } from 'react';
import type { Tone } from '../kit/colors';
import { ripple, vibrate } from '../kit/gestures';
import { Icon, type IconName } from '../kit/icons';
import type { StatusFilter } from './slipList';
import type { AmountFilter } from './slipRecord';

const STATUS_FILTERS: readonly { filter: StatusFilter; label: string; icon: IconName; color: Tone }[] = [
  { filter: 'validated', label: 'En cours', icon: 'clock', color: 'brand' },
  { filter: 'archived', label: 'Archivés', icon: 'archive', color: 'success' },
  { filter: 'litige', label: 'Litiges', icon: 'warning', color: 'warning' },
];

const AMOUNT_FILTERS: readonly { filter: AmountFilter; label: string }[] = [
  { filter: 'all', label: 'Tous' },
  { filter: 'nu', label: 'NU' },
  { filter: 'emb', label: 'Emballage' },
];

interface StatusFiltersProps {
  value: StatusFilter;
  /** Missing until the slips are read. */
  counts?: Record<StatusFilter, number>;
  onChange: (filter: StatusFilter) => void;
}

export function StatusFilters({ value, counts, onChange }: StatusFiltersProps) {
  return (
    <div className="filters">
      {STATUS_FILTERS.map(({ filter, ...look }) => (
        <SlipStatusFilterChip
          key={filter}
          {...look}
          count={counts?.[filter]}
          active={filter === value}
          onClick={() => onChange(filter)}
        />
      ))}
    </div>
  );
}

interface AmountTabsProps {
  value: AmountFilter;
  badges: Partial<Record<AmountFilter, number>>;
  onChange: (filter: AmountFilter) => void;
}

export function AmountTabs({ value, badges, onChange }: AmountTabsProps) {
  return (
    <div className="tabs" role="tablist">
      {AMOUNT_FILTERS.map(({ filter, label }) => (
        <AmountTab
          key={filter}
          label={label}
          badge={badges[filter]}
          active={filter === value}
          onClick={() => onChange(filter)}
        />
      ))}
    </div>
  );
}

interface ControlProps {
  active: boolean;
  label: string;
  onClick: () => void;
}

interface SlipStatusFilterChipProps extends ControlProps {
  icon: IconName;
  count?: number;
  color: Tone;
}

function SlipStatusFilterChip({ active, label, icon, count, color, onClick }: SlipStatusFilterChipProps) {
  return (
    <button
      type="button"
      className={`filter filter--${color} tap${active ? ' is-active' : ''}`}
      aria-pressed={active}
      onClick={(event) => choose(event, active, onClick)}
    >
      <Icon name={icon} size={16} />
      <span>{label}</span>
      <span className="filter__count">{count ?? '—'}</span>
    </button>
  );
}

function AmountTab({ active, label, badge = 0, onClick }: ControlProps & { badge?: number }) {
  return (
    <button
      type="button"
      role="tab"
      className={`tab tap${active ? ' is-active' : ''}`}
      aria-selected={active}
      onClick={(event) => choose(event, active, onClick)}
    >
      {label}
      {badge > 0 && <span className="badge">{badge}</span>}
    </button>
  );
}

/** The filter in force answers a tap, and stays. */
function choose(event: MouseEvent, active: boolean, onClick: () => void): void {
  ripple(event);
  if (active) return;
  vibrate(8);
  onClick();
}
