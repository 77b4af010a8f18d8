import { Button } from '../../kit/Button';
import { FormSection } from '../../kit/fields/FormSection';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { OptionRow } from '../../kit/sheets/PickerSheet';
import { type KindFilter, MOVEMENT_KINDS } from './movementKinds';

interface MovementFiltersProps {
  kind: KindFilter;
  /** How many filters are set, the active warehouse among them. */
  count: number;
  onChange: (kind: KindFilter) => void;
  onClose: () => void;
}

/** Each tap counts at once: the list behind follows. */
export function MovementFilters({ kind, count, onChange, onClose }: MovementFiltersProps) {
  return (
    <BottomSheet
      onClose={onClose}
      title="Filtres"
      initialHeightPct={70}
      footer={
        <div className="buttons">
          {count > 0 && <Button onClick={() => onChange('all')}>Effacer</Button>}
          <Button look="main" onClick={onClose}>
            Appliquer
          </Button>
        </div>
      }
    >
      <FormSection title="Type de mouvement">
        <div role="listbox" aria-label="Type de mouvement">
          <OptionRow value="all" label="Tous les types" translate="label" chosen={kind === 'all'} onChoose={choose} />
          {Object.entries(MOVEMENT_KINDS).map(([key, { label, icon, tone }]) => (
            <OptionRow
              key={key}
              value={key}
              label={label}
              translate="label"
              icon={icon}
              ton={tone}
              chosen={key === kind}
              onChoose={choose}
            />
          ))}
        </div>
      </FormSection>
    </BottomSheet>
  );

  function choose(chosen: string) {
    onChange(chosen as KindFilter);
  }
}
