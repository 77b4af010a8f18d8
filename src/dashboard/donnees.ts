import { nombre } from '../kit/centimes';
import { formatDate, parseDateParts } from '../kit/formats';
import { listeOuTexte } from '../kit/valeurs';
import { lireObjet } from '../link/pontLan';

/** The server computer works out every figure. Any of them may be missing: an older one does not know it. */
export interface Tableau {
  treasuryBalance?: number;
  todaySalesAmount?: number;
  todaySalesCount?: number;
  financialMetrics: { revenue?: Mois; profit?: Mois; expenses?: Mois };
  pendingOrdersCount?: number;
  pendingDeliveryNotesCount?: number;
  debts: { customers: DetteResume; suppliers: DetteResume };
  dailyChart: { date: string; revenue: number; expenses: number }[];
  recentTransactions: { id: string; description: string; amount: number; date: string; type: string }[];
  treasuries: Tresorerie[];
}

export interface Mois {
  thisMonth: number;
  lastMonth: number;
  /** In percent. */
  growth: number;
}

export interface DetteResume {
  total?: number;
  overdue?: number;
  pending?: number;
  details: DetteDetail[];
  byAge: { thirtyDays?: number; sixtyDays?: number; ninetyDays?: number; overNinetyDays?: number };
}

export interface DetteDetail {
  id: string;
  name: string;
  amount: number;
  dueDate?: string | null;
  daysLate?: number | null;
  status: string;
}

export interface Tresorerie {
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
export function lireTableau(reponse: unknown): Tableau | null {
  const lu = lireObjet(reponse) as Partial<Tableau> | null;
  if (!lu || Array.isArray(lu)) return null;
  return {
    ...lu,
    financialMetrics: lu.financialMetrics ?? {},
    debts: { customers: lireDette(lu.debts?.customers), suppliers: lireDette(lu.debts?.suppliers) },
    dailyChart: listeOuTexte(lu.dailyChart),
    recentTransactions: listeOuTexte(lu.recentTransactions),
    treasuries: listeOuTexte(lu.treasuries),
  };
}

const lireDette = (lue?: Partial<DetteResume>): DetteResume => ({
  ...lue,
  details: listeOuTexte(lue?.details),
  byAge: lue?.byAge ?? {},
});

/** The server computer lists no more overdue invoices than this. */
export const MAX_FACTURES_EN_RETARD = 50;

export const lireFacturesEnRetard = (reponse: unknown): RetardLigne[] =>
  listeOuTexte(lireObjet(reponse)?.overdueInvoices);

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
export const tresoreriesActives = (treasuries: Tresorerie[]): Tresorerie[] =>
  treasuries.filter(({ deletedAt }) => !deletedAt).sort((a, b) => nombre(b.balance) - nombre(a.balance));

/** "+20 %" since last month; empty when there is nothing to compare with. */
export function evolution({ lastMonth, growth }: Mois): string {
  if (nombre(lastMonth) <= 0) return '';
  const taux = nombre(growth);
  return `${taux > 0 ? '+' : ''}${taux} %`;
}

export const joursEntiers = (jours: unknown): number => Math.max(0, Math.trunc(nombre(jours)));

/** 04/01/2027 */
export const dateLongue = (texte?: string | null): string => (parseDateParts(texte) ? formatDate(texte) : '—');

/** 04/01 */
export const dateCourte = (texte?: string | null): string => dateLongue(texte).slice(0, 5);
