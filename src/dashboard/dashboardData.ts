import { toNumber } from '../kit/cents';
import { formatDate, parseDateParts } from '../kit/formats';
import { parseList } from '../kit/reads/recordValues';
import { parseObject } from '../link/wifi/pontLan';

/** The server computer works out every figure. Any of them may be missing: an older one does not know it. */
export interface Dashboard {
  treasuryBalance?: number;
  todaySalesAmount?: number;
  todaySalesCount?: number;
  financialMetrics: { revenue?: MonthFigures; profit?: MonthFigures; expenses?: MonthFigures };
  pendingOrdersCount?: number;
  pendingDeliveryNotesCount?: number;
  debts: { customers: DetteResume; suppliers: DetteResume };
  dailyChart: { date: string; revenue: number; expenses: number }[];
  recentTransactions: { id: string; description: string; amount: number; date: string; type: string }[];
  treasuries: DashboardTreasury[];
}

export interface MonthFigures {
  thisMonth: number;
  lastMonth: number;
  /** In percent. */
  growth: number;
}

export interface DetteResume {
  total?: number;
  overdue?: number;
  pending?: number;
  details: DebtDetail[];
  byAge: { thirtyDays?: number; sixtyDays?: number; ninetyDays?: number; overNinetyDays?: number };
}

export interface DebtDetail {
  id: string;
  name: string;
  amount: number;
  dueDate?: string | null;
  daysLate?: number | null;
  status: string;
}

export interface DashboardTreasury {
  id: string;
  name?: string;
  label?: string;
  balance?: number;
  type?: string;
  isOpen?: boolean;
  deletedAt?: string | null;
}

/** A slip or an invoice that should have been paid. */
export interface RetardLigne {
  id: string;
  clientName: string;
  amount: number;
  dueDate: string;
  daysOverdue: number;
  number?: string;
}

/** Null when the answer is no dashboard at all. */
export function readDashboard(answer: unknown): Dashboard | null {
  const parsed = parseObject(answer) as Partial<Dashboard> | null;
  if (!parsed || Array.isArray(parsed)) return null;
  return {
    ...parsed,
    financialMetrics: parsed.financialMetrics ?? {},
    debts: { customers: readDebt(parsed.debts?.customers), suppliers: readDebt(parsed.debts?.suppliers) },
    dailyChart: parseList(parsed.dailyChart),
    recentTransactions: parseList(parsed.recentTransactions),
    treasuries: parseList(parsed.treasuries),
  };
}

const readDebt = (debt?: Partial<DetteResume>): DetteResume => ({
  ...debt,
  details: parseList(debt?.details),
  byAge: debt?.byAge ?? {},
});

/** The server computer lists no more overdue invoices than this. */
export const MAX_OVERDUE_INVOICES = 50;

export const readOverdueInvoices = (answer: unknown): RetardLigne[] => parseList(parseObject(answer)?.overdueInvoices);

export const voitFacturesEnRetard = (role: string | null | undefined): boolean =>
  ['admin', 'manager'].includes(String(role).trim());

/** The overdue slips among the customers' debts, the longest due first. */
export function retardsBordereaux({ details }: DetteResume): RetardLigne[] {
  return details
    .filter(({ status }) => status === 'overdue')
    .map(({ id, name, amount, dueDate, daysLate }) => ({
      id,
      clientName: name,
      amount,
      dueDate: dueDate ?? '',
      daysOverdue: daysLate ?? 0,
    }))
    .sort((a, b) => a.dueDate.localeCompare(b.dueDate));
}

/** The treasuries that exist, the fullest first. */
export const activeTreasuries = (treasuries: DashboardTreasury[]): DashboardTreasury[] =>
  treasuries.filter(({ deletedAt }) => !deletedAt).sort((a, b) => toNumber(b.balance) - toNumber(a.balance));

/** "+20 %" since last month; empty when there is nothing to compare with. */
export function evolution({ lastMonth, growth }: MonthFigures): string {
  if (toNumber(lastMonth) <= 0) return '';
  const rate = toNumber(growth);
  return `${rate > 0 ? '+' : ''}${rate} %`;
}

export const wholeDays = (days: unknown): number => Math.max(0, Math.trunc(toNumber(days)));

/** 04/01/2027 */
export const fullDate = (text?: string | null): string => (parseDateParts(text) ? formatDate(text) : '—');

/** 04/01 */
export const shortDate = (text?: string | null): string => fullDate(text).slice(0, 5);
