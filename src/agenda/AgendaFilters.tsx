import { useMemo, useState } from 'react';
import { onTap } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { FilterBar } from '../kit/lists/FilterBar';
import { parseList } from '../kit/reads/recordValues';
import { useSearchState, useSessionState } from '../kit/sessionState';

const TABS = ['calendar', 'overdue', 'litige'] as const;
export type AgendaTab = (typeof TABS)[number];

/** How the agenda was left: it comes back so until the application is closed. */
export function useAgendaFilter() {
  const [tab, setTab] = useSessionState<AgendaTab>('bordereaux.agenda.subTab', 'calendar');
  const [stored, setZoneIds] = useSessionState<string[]>('bordereaux.agenda.zoneIds', []);
  const [search, setSearch] = useSearchState('bordereaux.agenda');
  const zoneIds = useMemo(() => parseList<string>(stored), [stored]);
  const [isAsked, setSearching] = useState(false);
  return {
    tab: TABS.includes(tab) ? tab : 'calendar',
    setTab,
    zoneIds,
    setZoneIds,
    search,
    setSearch,
    /** The field of the search shows: somebody has asked for it, or left a text in it. */
    isSearching: isAsked || search !== '',
    setSearching,
  };
}

interface AgendaTabsProps {
  value: AgendaTab;
  counts: Record<'overdue' | 'litige', number>;
  onChange: (tab: AgendaTab) => void;
  /** The present tab was tapped again. */
  onAgain: () => void;
}

export function AgendaTabs({ counts, ...choice }: AgendaTabsProps) {
  const pressing = (count: number) => ({ tone: 'warning', count: count || undefined, urgent: count > 0 }) as const;
  return (
    <FilterBar
      label="Agenda des recouvrements"
      options={[
        { value: 'calendar', label: 'Calendrier', icon: 'agenda' },
        { value: 'overdue', label: 'Retards', icon: 'clock', ...pressing(counts.overdue) },
        { value: 'litige', label: 'Litiges', icon: 'warning', ...pressing(counts.litige) },
      ]}
      {...choice}
    />
  );
}

interface AgendaFiltersProps {
  filter: ReturnType<typeof useAgendaFilter>;
  /** Names the zones chosen. */
  zones: string;
  onChooseZones: () => void;
}

/** Under the tabs: the zones and the search that choose among all slips of the agenda. */
export function AgendaFilters({ filter, zones, onChooseZones }: AgendaFiltersProps) {
  const { zoneIds, setZoneIds, search, setSearch, isSearching, setSearching } = filter;
  const hasZones = zoneIds.length > 0;
  const clearZones = () => setZoneIds([]);
  return (
    <div className={isSearching ? 'filters agenda-filters is-searching' : 'filters agenda-filters'}>
      <div className={hasZones ? 'filter is-active agenda-zone' : 'filter agenda-zone'}>
        <button type="button" className="agenda-zone__choose tap" onClick={onTap(onChooseZones, 6)}>
          <Icon name="address" size={16} />
          <span className="cut">{zones}</span>
        </button>
        {hasZones && (
          <button
            type="button"
            className="agenda-zone__clear tap"
            aria-label="Effacer la sélection"
            onClick={onTap(clearZones, 8)}
          >
            <Icon name="close" size={16} />
          </button>
        )}
      </div>
      {isSearching ? (
        <div className="field__box agenda-search">
          <input
            // biome-ignore lint/a11y/noAutofocus: the user has just asked for this field
            autoFocus={search === ''}
            className="field__input"
            type="text"
            enterKeyHint="search"
            placeholder="Client, n° doc…"
            aria-label="Client, n° doc…"
            autoComplete="off"
            autoCorrect="off"
            autoCapitalize="none"
            spellCheck={false}
            value={search}
            onFocus={() => setSearching(true)}
            onChange={({ target }) => setSearch(target.value)}
          />
          <button
            type="button"
            className="field__clear tap"
            aria-label="Effacer la recherche"
            onClick={onTap(() => {
              setSearch('');
              setSearching(false);
            }, 6)}
          >
            <Icon name="close" />
          </button>
        </div>
      ) : (
        <>
          <button type="button" className="filter tap" onClick={onTap(() => setSearching(true), 6)}>
            <Icon name="search" size={16} />
            <span>Rechercher</span>
          </button>
          {hasZones && (
            <button type="button" className="filter tap" onClick={onTap(clearZones, 8)}>
              Effacer
            </button>
          )}
        </>
      )}
    </div>
  );
}
