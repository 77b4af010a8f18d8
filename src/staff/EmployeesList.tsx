import { useCallback, useMemo, useState } from 'react';
import { IconButton, RoundButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { useGo } from '../kit/go';
import { FilterBar } from '../kit/lists/FilterBar';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { Name } from '../kit/Num';
import { PageHeader } from '../kit/PageHeader';
import { ReadView } from '../kit/reads/ReadView';
import { useRead } from '../kit/reads/useRead';
import { useSearchState, useSessionState } from '../kit/sessionState';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { usePermissions } from '../shell/rights';
import { EmployeeFiltersSheet } from './EmployeeFiltersSheet';
import { EmployeeFormSheet } from './EmployeeFormSheet';
import { EmployeeRows } from './EmployeeRows';
import { countByStatus, type EmployeeFilters, filterEmployees, searchEmployees, searchTexts } from './employeeFilters';
import { type Employee, employeeName } from './employeeRecord';
import { PageAlert } from './PageAlert';
import { monthTotals } from './payroll/monthFigures';
import { readStaff, type Staff } from './payroll/payrollReads';
import { listedEmployeeRemoval } from './payroll/payrollRemovals';
import { useRemoval } from './payroll/useRemoval';
import { currentMonth } from './today';

type OpenSheet = { name: 'filters' } | { name: 'form'; employee?: Employee } | { name: 'actions'; employee: Employee };

const NOBODY: Staff = { employees: [], advances: [], bonuses: [], payments: [] };

/** Who works for the business, and what each got this month. */
export function EmployeesList() {
  const read = useRead({ of: 'staff', read: readStaff, failure: 'Erreur de chargement' });
  const { employees, advances, bonuses } = read.data ?? NOBODY;
  const [search, setSearch] = useSearchState('employees');
  const [status, setStatus] = useSessionState<EmployeeFilters['status']>('employees.statusFilter', 'active');
  const [position, setPosition] = useSessionState('employees.positionFilter', 'all');
  const isFiltered = status !== 'all' || position !== 'all';
  const filtered = useMemo(() => filterEmployees(employees, { status, position }), [employees, status, position]);
  const texts = useMemo(() => searchTexts(employees), [employees]);
  const shown = useMemo(() => searchEmployees(filtered, texts, search), [filtered, texts, search]);
  const counts = useMemo(() => countByStatus(employees), [employees]);
  const month = currentMonth();
  const totals = useMemo(() => monthTotals(advances, bonuses, month), [advances, bonuses, month]);

  const [sheet, setSheet] = useState<OpenSheet>();
  const close = () => setSheet(undefined);
  const removal = useRemoval(read);
  const { can } = usePermissions();
  const [mayAdd, mayEdit, mayDelete] = [can('employees:create'), can('employees:edit'), can('employees:delete')];
  const add = () => setSheet({ name: 'form' });
  const go = useGo();
  const open = useCallback(({ id }: Employee) => go(`/employes/${encodeURIComponent(id)}`), [go]);
  const showActions = useCallback((employee: Employee) => setSheet({ name: 'actions', employee }), []);

  return (
    <main className="page">
      <PageHeader
        title="Employés"
        subtitle={read.data ? countOf(shown) : read.reading && 'Chargement…'}
        search={{ value: search, onChange: setSearch, placeholder: 'Nom, téléphone, poste…' }}
        rightAction={
          <IconButton
            icon="filter"
            label="Filtres"
            badge={isFiltered ? Number(status !== 'all') + Number(position !== 'all') : undefined}
            onClick={() => setSheet({ name: 'filters' })}
          />
        }
      />
      <FilterBar
        label="Statut"
        options={[
          { value: 'active', label: 'Actifs', count: read.data ? counts.active : null },
          { value: 'terminated', label: 'Terminés', count: read.data ? counts.terminated : null },
          { value: 'all', label: 'Tous', count: read.data ? counts.all : null },
        ]}
        value={status}
        onChange={setStatus}
      />
      <PullToRefresh onRefresh={read.refresh} className="list scroll--action">
        <PageAlert text={removal.alert} onClose={removal.closeAlert} />
        <ReadView read={read} waiting={<ListSkeleton />}>
          {() =>
            shown.length === 0 ? (
              <EmptyState icon="employees" title={search.trim() || isFiltered ? 'Aucun résultat' : 'Aucun employé'} />
            ) : (
              <EmployeeRows
                employees={shown}
                chosenBy={`${search} ${status} ${position}`}
                totals={totals}
                onOpen={open}
                onActions={mayEdit || mayDelete ? showActions : undefined}
              />
            )
          }
        </ReadView>
      </PullToRefresh>
      {mayAdd && read.data && <RoundButton label="Nouveau" onClick={add} />}

      {sheet?.name === 'filters' && (
        <EmployeeFiltersSheet
          status={status}
          position={position}
          isFiltered={isFiltered}
          onStatus={setStatus}
          onPosition={setPosition}
          onClose={close}
        />
      )}
      {sheet?.name === 'form' && <EmployeeFormSheet editing={sheet.employee} onSaved={read.refresh} onClose={close} />}
      {sheet?.name === 'actions' && (
        <BottomSheet onClose={close} title={<Name>{employeeName(sheet.employee)}</Name>} initialHeightPct={35}>
          {mayEdit && (
            <ActionSheetItem
              icon="edit"
              label="Modifier"
              onClick={() => setSheet({ name: 'form', employee: sheet.employee })}
            />
          )}
          {mayDelete && (
            <ActionSheetItem
              icon="delete"
              danger
              label="Supprimer"
              disabled={removal.busyId !== undefined}
              onClick={() => {
                close();
                void removal.remove(listedEmployeeRemoval(sheet.employee));
              }}
            />
          )}
        </BottomSheet>
      )}
    </main>
  );
}

const countOf = ({ length }: readonly Employee[]): string => (length > 1 ? `${length} employés` : `${length} employé`);
