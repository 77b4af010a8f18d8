import { formatAriary } from '../kit/formats';
import { Name, Num } from '../kit/Num';
import { LigneMontant, ListeCourte, Puce, SectionTableau, Tuile, type TuileProps } from './blocks';
import { CarteDettes } from './CarteDettes';
import {
  activeTreasuries,
  type Dashboard,
  type DashboardTreasury,
  evolution,
  fullDate,
  type MonthFigures,
  retardsBordereaux,
  shortDate,
  voitFacturesEnRetard,
} from './dashboardData';
import { LIBELLES, TREASURY_TYPE_LABELS } from './labels';
import { OverdueInvoices, SectionRetards } from './SectionRetards';
import type { DashboardReading, OverdueState } from './useDashboard';
import './TableauDeBordVue.css';

const { overview, financial, debts, sections, table } = LIBELLES;

interface ViewProps {
  lecture: DashboardReading;
  retards: OverdueState;
  role: string | null;
  onReessayerRetards: () => void;
}

export function TableauDeBordVue({ lecture: { tableau }, retards, role, onReessayerRetards }: ViewProps) {
  return (
    <>
      <Tiles {...tableau} />
      <SectionRetards
        title={sections.overdueSlips}
        empty={sections.noOverdueSlip}
        rows={retardsBordereaux(tableau.debts.customers)}
      />
      {voitFacturesEnRetard(role) && <OverdueInvoices retards={retards} onRetry={onReessayerRetards} />}
      <CarteDettes title={debts.customerDebts} icon="clients" summary={tableau.debts.customers} clients />
      <CarteDettes title={debts.supplierDebts} icon="card" summary={tableau.debts.suppliers} />
      <SevenDays days={tableau.dailyChart} />
      <Transactions transactions={tableau.recentTransactions} />
      <SectionTresoreries treasuries={tableau.treasuries} />
    </>
  );
}

function Tiles({ financialMetrics: month, ...figures }: Dashboard) {
  const { treasuryBalance, todaySalesAmount, todaySalesCount, pendingOrdersCount, pendingDeliveryNotesCount } = figures;
  return (
    <div className="kpis">
      <Tuile
        large
        label={overview.treasuryBalance}
        icon="treasury"
        tone="info"
        value={amount(treasuryBalance)}
        alert={Number(treasuryBalance) < 0}
      />
      <Tuile
        label={overview.todaySales}
        icon="point-of-sale"
        tone="success"
        value={amount(todaySalesAmount)}
        text={todaySalesCount != null && overview.invoices(todaySalesCount)}
      />
      <TuileMois label={financial.revenue} icon="reports" tone="info" month={month.revenue} withRate />
      <TuileMois label={financial.profit} icon="finances" tone="success" month={month.profit} />
      <TuileMois label={financial.expenses} icon="fall" tone="brand" month={month.expenses} withRate />
      <Tuile label={table.pendingPurchaseOrders} icon="purchase-order" tone="warning" value={pendingOrdersCount} />
      <Tuile label={table.pendingDeliveryNotes} icon="deliveries" tone="warning" value={pendingDeliveryNotesCount} />
    </div>
  );
}

const amount = (value?: number | null) => (value == null ? undefined : formatAriary(value));

interface TuileMoisProps extends Pick<TuileProps, 'label' | 'icon' | 'tone'> {
  month?: MonthFigures | null;
  /** How much it grew or fell, in percent. */
  withRate?: boolean;
}

function TuileMois({ month, withRate, ...tile }: TuileMoisProps) {
  if (!month) return <Tuile {...tile} />;
  const rate = withRate && evolution(month);
  const subline = (
    <>
      {financial.vsLastMonth} : <Num>{formatAriary(month.lastMonth)}</Num> {rate && <Num>({rate})</Num>}
    </>
  );
  return <Tuile {...tile} value={formatAriary(month.thisMonth)} alert={month.thisMonth < 0} text={subline} />;
}

function SevenDays({ days }: { days: Dashboard['dailyChart'] }) {
  const largest = Math.max(1, ...days.flatMap(({ revenue, expenses }) => [revenue, expenses]));
  const cell = (amount: number, className: string) => (
    <td className={className}>
      <Num>{formatAriary(amount)}</Num>
      {amount > 0 && <span className="bar" style={{ width: `${(100 * amount) / largest}%` }} />}
    </td>
  );
  return (
    <SectionTableau title={overview.last7Days} icon="reports">
      {days.length === 0 ? (
        <p className="dashboard__empty">{overview.noData}</p>
      ) : (
        <table className="days dashboard__days">
          <thead>
            <tr>
              <th className="caps">{overview.date}</th>
              <th className="caps">{financial.income}</th>
              <th className="caps">{financial.expense}</th>
            </tr>
          </thead>
          <tbody>
            {days.map(({ date, revenue, expenses }) => (
              <tr key={date}>
                <td>
                  <Num>{shortDate(date)}</Num>
                </td>
                {cell(revenue, 'is-success')}
                {cell(expenses, 'is-danger')}
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </SectionTableau>
  );
}

function Transactions({ transactions }: { transactions: Dashboard['recentTransactions'] }) {
  return (
    <SectionTableau title={financial.recentTransactions} icon="movements">
      <ListeCourte
        empty={overview.noData}
        rows={transactions.map(({ id, description, amount, date, type }) => (
          <LigneMontant
            key={id}
            name={<bdi>{description}</bdi>}
            amount={amount}
            detail={<Num>{fullDate(date)}</Num>}
            chip={
              type === 'income' ? (
                <Puce tone="entree">{financial.income}</Puce>
              ) : (
                <Puce tone="sortie">{financial.expense}</Puce>
              )
            }
          />
        ))}
      />
    </SectionTableau>
  );
}

function SectionTresoreries({ treasuries }: { treasuries: DashboardTreasury[] }) {
  return (
    <SectionTableau title={sections.treasuries} icon="treasury">
      <ListeCourte
        empty={table.noTreasury}
        rows={activeTreasuries(treasuries).map(({ id, name, label, balance, type = '', isOpen }) => (
          <LigneMontant
            key={id}
            name={<Name>{name || label || id}</Name>}
            amount={balance}
            detail={TREASURY_TYPE_LABELS.get(type) || type || '—'}
            chip={isOpen ? <Puce tone="entree">{table.open}</Puce> : <Puce tone="neutre">{table.closed}</Puce>}
          />
        ))}
      />
    </SectionTableau>
  );
}
