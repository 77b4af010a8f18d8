import type { MouseEvent, ReactNode } from 'react';
import type { Tone } from '../colors';
import { ripple, vibrate } from '../gestures';
import { Icon, type IconName } from '../icons';

export interface FilterBarProps<Value extends string> {
  /** Read out as the name of the group. */
  label: string;
  options: readonly {
    value: Value;
    label: ReactNode;
    icon?: IconName;
    tone?: Tone;
    /** Rows behind the filter; null until they are read. */
    count?: number | null;
    /** Its rows ask for attention: it is seen while another filter is in force. */
    urgent?: boolean;
  }[];
  value: Value;
  onChange: (value: Value) => void;
  /** The filter in force was tapped again. */
  onAgain?: () => void;
}

/** The pills under a page's header, one of which is in force. */
export function FilterBar<Value extends string>({ label, options, value, onChange, onAgain }: FilterBarProps<Value>) {
  return (
    <fieldset className="filters" aria-label={label}>
      {options.map(({ value: filter, tone, ...option }) => (
        <StatusFilterChip
          key={filter}
          {...option}
          color={tone}
          active={filter === value}
          onClick={() => onChange(filter)}
          onAgain={onAgain}
        />
      ))}
    </fieldset>
  );
}

interface StatusFilterChipProps {
  active: boolean;
  icon?: IconName;
  label: ReactNode;
  count?: number | null;
  color?: Tone;
  urgent?: boolean;
  onClick: () => void;
  onAgain?: () => void;
}

function StatusFilterChip({
  active,
  icon,
  label,
  count,
  color = 'brand',
  urgent = false,
  onClick,
  onAgain,
}: StatusFilterChipProps) {
  const state = active ? ' is-active' : urgent ? ' is-urgent' : '';
  return (
    <button
      type="button"
      className={`filter filter--${color} tap${state}`}
      aria-pressed={active}
      onClick={(event) => choose(event, active, onClick, onAgain)}
    >
      {icon && <Icon name={icon} size={16} />}
      <span>{label}</span>
      {count !== undefined && <span className="filter__count">{count ?? '—'}</span>}
    </button>
  );
}

/** The filter or tab in force answers a tap, and stays. */
export function choose(event: MouseEvent, active: boolean, onClick: () => void, onAgain?: () => void): void {
  ripple(event);
  const chosen = active ? onAgain : onClick;
  if (!chosen) return;
  vibrate(8);
  chosen();
}
