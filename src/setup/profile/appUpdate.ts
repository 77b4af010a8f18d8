/**
 * The update of the application. The native part looks for it, downloads and installs it; the page asks, and learns
 * what happens from events alone.
 */
import type { Tone } from '../../kit/colors';
import type { IconName } from '../../kit/icons';
import { platform, type Stop } from '../../link/platform';
import { parseObject } from '../../link/wifi/pontLan';

export interface UpdateState {
  phase: UpdatePhase;
  /** The new version last offered. */
  offer?: UpdateOffer;
  message: string;
  /** What was asked last: tells a failed check from a failed installation. */
  mode: 'check' | 'install';
}

const PHASES = ['idle', 'checking', 'available', 'up_to_date', 'error', 'downloading', 'installing'] as const;
type UpdatePhase = (typeof PHASES)[number];

export interface UpdateOffer {
  versionCode?: unknown;
  versionName?: unknown;
  url?: unknown;
  notes?: unknown;
  date?: unknown;
}

export type UpdateEvent =
  | { type: 'check' | 'install' }
  /** The native part refused the call itself. */
  | { type: 'refused'; message: string }
  | { type: 'news'; phase: UpdatePhase; detail: Record<string, unknown> };

export const IDLE_UPDATE: UpdateState = { phase: 'idle', message: '', mode: 'check' };

export function nextState(before: UpdateState, event: UpdateEvent): UpdateState {
  switch (event.type) {
    case 'check':
      return { ...before, phase: 'checking', message: '', mode: 'check' };
    case 'install':
      return { ...before, mode: 'install' };
    case 'refused':
      return { ...before, phase: 'error', message: event.message };
    case 'news':
      return afterNews(before, event);
  }
}

function afterNews(before: UpdateState, { phase, detail }: UpdateEvent & { type: 'news' }): UpdateState {
  switch (phase) {
    case 'available':
      return { phase, offer: detail, message: '', mode: 'check' };
    case 'up_to_date':
      return { phase, message: '', mode: 'check' };
    case 'downloading':
    case 'installing':
      return { ...before, phase, message: '', mode: 'install' };
    case 'error':
      return { ...before, phase, message: text(detail.message) || 'Une erreur est survenue.' };
    default:
      return { ...before, phase };
  }
}

// --- The native part ---

interface UpdateBridge {
  check(): void;
  startUpdate(json: string): void;
}

const bridge = () => platform.bridge('ZuviUpdater') as UpdateBridge | undefined;

export const canUpdate = (): boolean => Boolean(bridge());

type Dispatch = (event: UpdateEvent) => void;

export function watchUpdate(dispatch: Dispatch): Stop {
  return platform.on('zuvi-update', (received) => {
    const detail = parseObject(received);
    const phase = PHASES.find((known) => known === detail?.state);
    if (detail && phase) dispatch({ type: 'news', phase, detail });
  });
}

export function checkForUpdate(dispatch: Dispatch): void {
  dispatch({ type: 'check' });
  try {
    bridge()?.check();
  } catch {
    dispatch({ type: 'refused', message: 'Vérification impossible.' });
  }
}

export function installUpdate(offer: UpdateOffer, dispatch: Dispatch): void {
  dispatch({ type: 'install' });
  const { versionCode, versionName, url, notes, date } = offer;
  try {
    bridge()?.startUpdate(JSON.stringify({ versionCode, versionName, url, notes: notes ?? '', date: date ?? '' }));
  } catch {
    dispatch({ type: 'refused', message: 'Téléchargement impossible.' });
  }
}

// --- What the page shows ---

export interface UpdateView {
  icon: IconName;
  tone: Tone | 'muted';
  title: string;
  detail: string;
  button: 'check' | 'install';
  label: string;
  busy: boolean;
}

export function presentUpdate(state: UpdateState, installedVersion: string | undefined): UpdateView {
  const { phase, offer, mode } = state;
  const installable = phase === 'available' || phase === 'installing' || (phase === 'error' && mode === 'install');
  const button =
    offer && installable
      ? ({
          button: 'install',
          label: phase === 'installing' ? "Relancer l'installation" : 'Télécharger et installer',
        } as const)
      : ({
          button: 'check',
          label: phase === 'checking' ? 'Vérification…' : 'Vérifier les mises à jour',
        } as const);
  return { ...describe(state, installedVersion), ...button, busy: phase === 'checking' || phase === 'downloading' };
}

function describe(
  { phase, offer, message, mode }: UpdateState,
  installedVersion = '—',
): Pick<UpdateView, 'icon' | 'tone' | 'title' | 'detail'> {
  const installed = `Version installée : v${installedVersion}`;
  switch (phase) {
    case 'idle':
      return { icon: 'refresh', tone: 'muted', title: 'Vérifier les mises à jour', detail: installed };
    case 'checking':
      return {
        icon: 'waiting',
        tone: 'info',
        title: 'Vérification en cours…',
        detail: 'Interrogation du serveur de mises à jour…',
      };
    case 'available':
      return {
        icon: 'download',
        tone: 'brand',
        title: `Nouvelle version disponible · v${text(offer?.versionName)}`,
        detail: text(offer?.notes) || 'Téléchargez et installez la dernière version.',
      };
    case 'up_to_date':
      return { icon: 'success', tone: 'success', title: 'Vous êtes à jour', detail: installed };
    case 'error':
      return {
        icon: 'error',
        tone: 'danger',
        title: mode === 'install' ? 'Mise à jour impossible' : 'Vérification impossible',
        detail: message || 'Réessayez plus tard.',
      };
    case 'downloading':
      return {
        icon: 'waiting',
        tone: 'info',
        title: 'Téléchargement en cours…',
        detail: "L'installation démarrera automatiquement à la fin.",
      };
    case 'installing':
      return {
        icon: 'success',
        tone: 'success',
        title: 'Installation prête',
        detail:
          "Confirmez l'installation dans la fenêtre d'Android. Si elle ne s'est pas ouverte, touchez « Relancer l'installation ».",
      };
  }
}

const text = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? String(value) : '');
