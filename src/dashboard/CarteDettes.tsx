import { formatAriary } from '../kit/formats';
import type { IconName } from '../kit/icons';
import { Name, Num } from '../kit/Num';
import { DayCount, DueDate, LigneMontant, ListeCourte, Puce, SectionTableau } from './blocks';
import { type DebtDetail, type DetteResume, wholeDays } from './dashboardData';
import { LIBELLES } from './labels';

const { debts, overview } = LIBELLES;

interface CarteDettesProps {
  title: string;
  icon: IconName;
  summary: DetteResume;
  /** Customers' debts tell how many days they are late. */
  clients?: boolean;
}

export function CarteDettes({ title, icon, summary, clients = false }: CarteDettesProps) {
  const { thirtyDays, sixtyDays, ninetyDays, overNinetyDays } = summary.byAge;
  return (
    <SectionTableau title={title} icon={icon}>
      <dl className="dashboard__boxes">
        <Part label={debts.total} amount={summary.total} />
        <Part label={debts.overdue} amount={summary.overdue} tone="brand" />
        <Part label={debts.pending} amount={summary.pending} tone="warning" />
      </dl>
      <h3 className="dashboard__subtitle">{debts.agingBreakdown}</h3>
      <dl className="dashboard__ages">
        <Part label={debts.thirtyDays} amount={thirtyDays} />
        <Part label={debts.sixtyDays} amount={sixtyDays} />
        <Part label={debts.ninetyDays} amount={ninetyDays} />
        <Part label={debts.overNinetyDays} amount={overNinetyDays} tone="brand" />
      </dl>
      <ListeCourte
        empty={overview.noData}
        rows={summary.details.map((debt) => <DebtRow key={debt.id} {...debt} daysLate={clients ? debt.daysLate : 0} />)}
      />
    </SectionTableau>
  );
}

function Part({ label, amount, tone }: { label: string; amount?: number; tone?: 'brand' | 'warning' }) {
  return (
    <div className={tone ? `dashboard__part dashboard__part--${tone}` : 'dashboard__part'}>
      <dt>{label}</dt>
      <dd className={amount ? undefined : 'is-off'}>
        <Num>{formatAriary(amount)}</Num>
      </dd>
    </div>
  );
}

/** A status that is not here is shown as it came. */
const DEBT_CHIPS = new Map([
  ['overdue', <Puce tone="retard">{debts.overdueStatus}</Puce>],
  ['pending', <Puce tone="attente">{debts.pendingStatus}</Puce>],
  ['partial', <Puce tone="attente">{debts.partialStatus}</Puce>],
]);

function DebtRow({ name, amount, dueDate, daysLate, status }: DebtDetail) {
  const days = wholeDays(daysLate);
  const detail = (
    <>
      <DueDate date={dueDate} />
      {days > 0 && ' · '}
      {days > 0 && <DayCount count={days} />}
    </>
  );
  const chip = DEBT_CHIPS.get(status) ?? <Puce tone="neutre">{status}</Puce>;
  return <LigneMontant name={<Name>{name}</Name>} amount={amount} detail={detail} chip={chip} />;
}
