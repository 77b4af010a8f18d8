import { Button, SmallButton } from '../kit/Button';
import { Field } from '../kit/fields/Field';
import { FormSection } from '../kit/fields/FormSection';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { countFilters, FILTER_VALUES_BY_TAB, PERIODS, type SupplierFilter, type SupplierTab } from './supplierFilters';

interface SupplierFilterSheetProps {
  tab: SupplierTab;
  filter: SupplierFilter;
  onChange: (changes: Partial<SupplierFilter>) => void;
  onClear: () => void;
  onClose: () => void;
}

/** Each tap counts at once: the list behind follows. */
export function SupplierFilterSheet({ tab, filter, onChange, onClear, onClose }: SupplierFilterSheetProps) {
  const { value, from, to } = filter;
  return (
    <BottomSheet
      onClose={onClose}
      title="Filtres"
      initialHeightPct={62}
      footer={
        <div className="buttons">
          <Button
            onClick={() => {
              onClear();
              onClose();
            }}
          >
            Réinitialiser
          </Button>
          <Button look="main" onClick={onClose}>{`Appliquer (${countFilters(filter, tab)})`}</Button>
        </div>
      }
    >
      <FormSection title={tab === 'documents' ? 'Type de document' : 'Statut'}>
        <div className="chips">
          {Object.entries({ '': 'Tous', ...FILTER_VALUES_BY_TAB[tab] }).map(([option, label]) => (
            <SmallButton key={option} pressed={option === value} onClick={() => onChange({ value: option })}>
              {label}
            </SmallButton>
          ))}
        </div>
      </FormSection>
      <FormSection title="Plage de dates">
        <div className="filter-period">
          <Field kind="date" label="Du" value={from} max={to} onChange={(day) => onChange({ from: day })} />
          <Field kind="date" label="Au" value={to} min={from} onChange={(day) => onChange({ to: day })} />
        </div>
      </FormSection>
      <FormSection title="Raccourcis">
        <div className="chips">
          {PERIODS.map(({ label, period }) => (
            <SmallButton key={label} onClick={() => onChange(period())}>
              {label}
            </SmallButton>
          ))}
        </div>
      </FormSection>
    </BottomSheet>
  );
}
