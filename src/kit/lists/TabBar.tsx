import type { ReactNode } from 'react';
import { choose } from './FilterBar';

export interface TabBarProps<Value extends string> {
  /** Read out as the name of the tabs. */
  label: string;
  options: readonly {
    value: Value;
    label: ReactNode;
    /** How many rows the tab holds. */
    badge?: number;
    /** Of the badge and the line under the active tab; red without it. */
    tone?: 'success';
    /** Why it cannot be opened yet. */
    closedBy?: string;
  }[];
  value: Value;
  onChange: (value: Value) => void;
}

/** Tabs of equal width, under a page's header or on top of a sheet. */
export function TabBar<Value extends string>({ label, options, value, onChange }: TabBarProps<Value>) {
  return (
    <div className="tabs" role="tablist" aria-label={label}>
      {options.map(({ value: tab, ...option }) => (
        <AmountTab key={tab} {...option} active={tab === value} onClick={() => onChange(tab)} />
      ))}
    </div>
  );
}

interface AmountTabProps {
  active: boolean;
  label: ReactNode;
  badge?: number;
  tone?: 'success';
  closedBy?: string;
  onClick: () => void;
}

function AmountTab({ active, label, badge, tone, closedBy, onClick }: AmountTabProps) {
  return (
    <button
      type="button"
      role="tab"
      className={`tab tap${tone ? ` tab--${tone}` : ''}${active ? ' is-active' : ''}`}
      aria-selected={active}
      disabled={closedBy !== undefined}
      title={closedBy}
      onClick={(event) => choose(event, active, onClick)}
    >
      {label}
      {badge !== undefined && <span className="badge">{badge}</span>}
    </button>
  );
}
