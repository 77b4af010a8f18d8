import type { ReactNode } from 'react';
import { IconButton, SmallButton } from '../kit/Button';
import { SearchField } from '../kit/fields/SearchField';
import { Icon, type IconName } from '../kit/icons';
import { TabBar } from '../kit/lists/TabBar';
import { countFilters, hasArchive, type SupplierFilter, type SupplierTab } from './supplierFilters';

const TABS: Readonly<Record<SupplierTab, { icon: IconName; label: string }>> = {
  settlements: { icon: 'supplier-slips', label: 'Bordereaux' },
  documents: { icon: 'invoice', label: 'Documents' },
  orders: { icon: 'order', label: 'Commandes' },
  info: { icon: 'info', label: 'Infos' },
};

interface SupplierTabsProps {
  tab: SupplierTab;
  /** How many rows each shows; "30+" while there are older ones. */
  counts: Partial<Record<SupplierTab, string>>;
  onChange: (tab: SupplierTab) => void;
}

export function SupplierTabs({ tab, counts, onChange }: SupplierTabsProps) {
  const label = (name: SupplierTab): ReactNode => (
    <span className="supplier-tab">
      <span>
        <Icon name={TABS[name].icon} size={16} />
        {counts[name] && <span className="badge">{counts[name]}</span>}
      </span>
      <span>{TABS[name].label}</span>
    </span>
  );
  const options = (Object.keys(TABS) as SupplierTab[]).map((value) => ({ value, label: label(value) }));
  return <TabBar label="Fournisseur" options={options} value={tab} onChange={onChange} />;
}

const SEARCHES: Partial<Record<SupplierTab, string>> = {
  settlements: 'Rechercher un bordereau…',
  documents: 'Rechercher un n° de document…',
  orders: 'Rechercher un n° de commande…',
};

interface SupplierToolsProps {
  tab: SupplierTab;
  filter: SupplierFilter;
  onChange: (changes: Partial<SupplierFilter>) => void;
  onFilters: () => void;
}

/** Above the rows of a tab: its search, its archive and its filters. */
export function SupplierTools({ tab, filter, onChange, onFilters }: SupplierToolsProps) {
  const { search, isArchived } = filter;
  return (
    <div className="supplier-tools">
      <SearchField placeholder={SEARCHES[tab]} value={search} onChange={(text) => onChange({ search: text })} />
      {hasArchive(tab) && (
        <SmallButton
          tone={isArchived ? 'info' : undefined}
          label={isArchived ? 'Voir les actifs' : 'Voir les archivés'}
          onClick={() => onChange({ isArchived: !isArchived })}
        >
          {isArchived ? 'Archivés' : 'Actifs'}
        </SmallButton>
      )}
      <IconButton icon="filter" label="Filtres" badge={countFilters(filter, tab) || undefined} onClick={onFilters} />
    </div>
  );
}
