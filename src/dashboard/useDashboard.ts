import { nettoyerMessage } from '../kit/reads/erreurLecture';
import { type Read, useRead } from '../kit/reads/useRead';
import { apiRequest } from '../link/apiRequest';
import { currentUser } from '../link/session';
import {
  type Dashboard,
  type RetardLigne,
  readDashboard,
  readOverdueInvoices,
  voitFacturesEnRetard,
} from './dashboardData';

/** The last good reading; it stays on the page when a later one fails. */
export interface DashboardReading {
  tableau: Dashboard;
  lueLe: string;
}

export type OverdueState =
  { etat: 'chargement' } | { etat: 'ok'; retards: RetardLigne[] } | { etat: 'erreur'; message: string };

const FAILURE = 'Erreur de lecture';

export function useDashboard() {
  const seesInvoices = voitFacturesEnRetard(currentUser()?.role);
  const invoices = useRead({
    of: seesInvoices ? 'invoices' : '',
    read: async () => readOverdueInvoices(await apiRequest('/_alerts/overdue')),
    failure: FAILURE,
  });
  const { data, reading, error, readAt, refresh } = useRead({
    of: 'dashboard',
    async read() {
      const dashboard = readDashboard(await apiRequest('/_operations/dashboard', { method: 'POST', body: {} }));
      return dashboard ?? Promise.reject(new Error(FAILURE));
    },
    failure: FAILURE,
  });
  return {
    lecture: data && { tableau: data, lueLe: new Date(readAt!).toISOString() },
    reading,
    /** Why the last refresh failed, ready to stand inside a sentence. */
    error: error === null ? null : nettoyerMessage(error) || FAILURE,
    /** Invoices outside any slip, for those who may see them. */
    retards: overdueState(invoices),
    chargerRetards: invoices.refresh,
    chargerTableau() {
      if (seesInvoices) void invoices.refresh();
      return refresh();
    },
  };
}

function overdueState({ data = [], reading, error }: Read<RetardLigne[]>): OverdueState {
  if (reading) return { etat: 'chargement' };
  return error === null
    ? { etat: 'ok', retards: data }
    : { etat: 'erreur', message: nettoyerMessage(error) || FAILURE };
}
