import { SearchField } from '../../kit/fields/SearchField';
import { formatNombre } from '../../kit/formats';
import { TabBar } from '../../kit/lists/TabBar';
import { Note } from '../../kit/Note';
import type { CountFilter, CountTab } from './countLines';
import { messageComptageHorsLigne } from './countTexts';
import './CountTools.css';

interface CountToolsProps {
  online: boolean;
  /** The fiche takes counts. */
  isOpen: boolean;
  /** Nothing is said about it before the lines are there. */
  seesStock: boolean | undefined;
  /** None until the fiche is read. */
  counts: Record<CountTab, number> | undefined;
  filter: CountFilter;
  onFilter: (changes: Partial<CountFilter>) => void;
}

const ONGLETS_COMPTAGE: readonly { value: CountTab; label: string }[] = [
  { value: 'a_compter', label: 'À compter' },
  { value: 'comptes', label: 'Comptés' },
  { value: 'tous', label: 'Tous' },
];

/** Above the lines of an inventory fiche: how to count, and which lines are shown. */
export function CountTools({ online, isOpen, seesStock, counts, filter, onFilter }: CountToolsProps) {
  return (
    <div className="count-tools">
      {!online && <Note className="page-alert" tone="warning" role="alert" text={messageComptageHorsLigne()} />}
      <div className="count-tools__hints">
        {online && isOpen && (
          <p>
            <b>Touchez l’article avant de compter</b> : le stock est noté à ce moment-là.
          </p>
        )}
        {seesStock !== undefined && (
          <p>
            {seesStock
              ? 'Vous voyez le stock : droit accordé à ce compte.'
              : 'Stock caché : vous comptez ce que vous voyez.'}
          </p>
        )}
      </div>
      <TabBar
        label="Articles"
        options={ONGLETS_COMPTAGE.map(({ value, label }) => ({
          value,
          label: (
            <>
              <span>{label}</span> {counts && <span className="badge">{formatNombre(counts[value])}</span>}
            </>
          ),
        }))}
        value={filter.tab}
        onChange={(tab) => onFilter({ tab })}
      />
      <div className="count-tools__search">
        <SearchField
          value={filter.search}
          onChange={(search) => onFilter({ search })}
          placeholder="Nom ou code"
          ariaLabel="Rechercher un article"
        />
      </div>
    </div>
  );
}
