import { nettoyerMessage } from '../kit/erreurLecture';
import { createScreenState } from '../kit/screenState';
import { apiRequest } from '../link/apiRequest';
import { platform } from '../link/platform';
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

export interface DashboardState {
  lecture: DashboardReading | null;
  /** Why the last refresh failed. */
  erreur: string | null;
  enCours: boolean;
  /** Invoices outside any slip, for those who may see them. */
  retards: OverdueState;
}

/** Reads the dashboard for the page that shows it. Only the answers of the latest refresh count. */
export function createDashboardReader() {
  const state = createScreenState<DashboardState>({
    lecture: null,
    erreur: null,
    enCours: true,
    retards: { etat: 'chargement' },
  });
  let latest = 0;

  async function chargerRetards(): Promise<void> {
    const reading = latest;
    state.change({ retards: { etat: 'chargement' } });
    const retards = await apiRequest('/_alerts/overdue').then(
      (answer): OverdueState => ({ etat: 'ok', retards: readOverdueInvoices(answer) }),
      (failure): OverdueState => ({ etat: 'erreur', message: failureMessage(failure) }),
    );
    if (reading === latest) state.change({ retards });
  }

  async function chargerTableau(): Promise<void> {
    const reading = ++latest;
    state.change({ enCours: true });
    if (voitFacturesEnRetard(currentUser()?.role)) void chargerRetards();
    const result = await apiRequest('/_operations/dashboard', { method: 'POST', body: {} }).then(
      (answer) => {
        const tableau = readDashboard(answer);
        return tableau ? { lecture: { tableau, lueLe: now() }, erreur: null } : { erreur: 'Erreur de lecture' };
      },
      (failure) => ({ erreur: failureMessage(failure) }),
    );
    if (reading === latest) state.change({ ...result, enCours: false });
  }

  return {
    ...state,
    chargerTableau,
    chargerRetards,
    /** The page is left: what still arrives changes nothing. */
    leave: () => void latest++,
  };
}

const now = () => new Date(platform.now()).toISOString();

/** Ready to stand inside a sentence. */
const failureMessage = (failure: unknown): string => nettoyerMessage((failure as Error).message) || 'Erreur de lecture';
