import { Button, SmallButton } from '../kit/Button';
import { FormSection } from '../kit/fields/FormSection';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import type { EmployeeFilters } from './employeeFilters';
import { EMPLOYEE_POSITIONS, EMPLOYEE_STATUSES } from './employeeRecord';

interface EmployeeFiltersSheetProps extends EmployeeFilters {
  isFiltered: boolean;
  onStatus: (status: EmployeeFilters['status']) => void;
  onPosition: (position: string) => void;
  onClose: () => void;
}

const ALL = { all: { label: 'Tous' } };
const STATUSES = { ...ALL, ...EMPLOYEE_STATUSES };
const POSITIONS = { ...ALL, ...EMPLOYEE_POSITIONS };

/** Each tap counts at once: the list behind follows. */
export const EmployeeFiltersSheet = ({ isFiltered, onClose, ...filters }: EmployeeFiltersSheetProps) => (
  <BottomSheet
    onClose={onClose}
    title="Filtres"
    initialHeightPct={55}
    footer={
      <Button
        disabled={!isFiltered}
        onClick={() => {
          filters.onStatus('all');
          filters.onPosition('all');
        }}
      >
        Réinitialiser
      </Button>
    }
  >
    <Choices title="Statut" table={STATUSES} chosen={filters.status} onChoose={filters.onStatus} />
    <Choices title="Poste" table={POSITIONS} chosen={filters.position} onChoose={filters.onPosition} />
  </BottomSheet>
);

interface ChoicesProps<Code extends string> {
  title: string;
  table: Readonly<Record<Code, { label: string }>>;
  chosen: string;
  onChoose: (code: Code) => void;
}

const Choices = <Code extends string>({ title, table, chosen, onChoose }: ChoicesProps<Code>) => (
  <FormSection title={title}>
    <div className="chips">
      {(Object.keys(table) as Code[]).map((code) => (
        <SmallButton key={code} pressed={code === chosen} onClick={() => onChoose(code)}>
          {table[code].label}
        </SmallButton>
      ))}
    </div>
  </FormSection>
);
