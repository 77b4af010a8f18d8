import type { Client } from '../../src/client-records/clientRecord';
import type { Office } from '../area';
import { refuse } from '../refusal';
import type { Treasury } from './cashBook';

/** The figures of the first page, and the alerts on overdue invoices. */
export function dashboard({ collection, call, time, random }: Office) {
  const treasuries = collection<Treasury>('treasuries');
  const clients = collection<Client>('clients');
  let overdueInvoices = 6;
  let changes: Record<string, unknown> = {};

  const dailyChart = Array.from({ length: 7 }, (_, index) => ({
    date: time(6 - index).slice(0, 10),
    revenue: 1_000 * Math.round(400 + 900 * random()),
    expenses: 1_000 * Math.round(200 + 500 * random()),
  }));

  const debts = (statuses: readonly string[], largest: number) => {
    const details = statuses.map((status, index) => {
      const client = clients.rows()[index + 2];
      const daysLate = status === 'overdue' ? 12 * (index + 1) : 0;
      const dueDate = status === 'partial' ? undefined : time(daysLate || -9);
      return { id: client?.id, name: client?.name, amount: largest / (index + 1), dueDate, daysLate, status };
    });
    const sum = (wanted: (detail: (typeof details)[number]) => boolean) =>
      details.filter(wanted).reduce((total, { amount }) => total + amount, 0);
    const late = (above: number, upTo: number) => sum(({ daysLate }) => daysLate > above && daysLate <= upTo);
    return {
      total: sum(() => true),
      overdue: sum(({ status }) => status === 'overdue'),
      pending: sum(({ status }) => status !== 'overdue'),
      details,
      byAge: {
        thirtyDays: late(0, 30),
        sixtyDays: late(30, 60),
        ninetyDays: late(60, 90),
        overNinetyDays: late(90, Number.POSITIVE_INFINITY),
      },
    };
  };

  call('POST /_operations/dashboard', () => ({
    treasuryBalance: treasuries.rows().reduce((total, { balance }) => total + balance, 0),
    todaySalesAmount: dailyChart[6]!.revenue,
    todaySalesCount: 14,
    financialMetrics: {
      revenue: { thisMonth: 18_400_000, lastMonth: 15_333_000, growth: 20 },
      profit: { thisMonth: -320_000, lastMonth: 0, growth: 0 },
      expenses: { thisMonth: 9_650_000, lastMonth: 10_000_000, growth: -3.5 },
    },
    pendingOrdersCount: collection('orders').count({ status: 'pending', type: 'delivery' }),
    pendingDeliveryNotesCount: collection('delivery_notes').count({ status: 'pending' }),
    debts: {
      customers: debts([...Array(6).fill('overdue'), 'pending', 'partial', 'litige'], 3_600_000),
      suppliers: debts(['pending', 'overdue'], 1_200_000),
    },
    dailyChart,
    recentTransactions: [
      { id: 'R1', description: 'Paiement bordereau BRD0004', amount: 240_000, date: time(0.1), type: 'income' },
      { id: 'R2', description: 'Carburant', amount: 85_000, date: time(0.3), type: 'expense' },
    ],
    treasuries: [...treasuries.rows(), ...ODD_TREASURIES].map((row) => ({ ...row, label: row.name })),
    ...changes,
  }));

  call('GET /_alerts/overdue', ({ user }) => {
    if (!['admin', 'manager'].includes(user.role.trim())) refuse(403, 'Insufficient permissions');
    const all = clients.rows();
    return {
      overdueInvoices: Array.from({ length: overdueInvoices }, (_, index) => ({
        id: `F${index + 1}`,
        number: `FAC${String(index + 1).padStart(6, '0')}`,
        clientName: all[index % all.length]?.name,
        amount: 45_000 * (index + 1),
        dueDate: time(index + 1).slice(0, 10),
        daysOverdue: index + 1,
      })),
    };
  });

  return {
    /** Fields that the dashboard shows in place of its own; undefined leaves one out. */
    show(fields: Record<string, unknown>) {
      changes = fields;
    },
    setOverdueInvoices(count: number) {
      overdueInvoices = count;
    },
  };
}

/** The figures of a dashboard may be hours old: it also shows what no treasury looks like today. */
const ODD_TREASURIES = [
  { id: 'T901', name: 'Banque de secours', type: 'bank', balance: -85_000, isOpen: true },
  { id: 'T902', name: 'Caisse sans solde', type: 'cash', isOpen: false },
  { id: 'T903', name: 'Ancienne caisse', type: 'cash', balance: 0, deletedAt: '2024-05-02T08:00:00.000Z' },
];
