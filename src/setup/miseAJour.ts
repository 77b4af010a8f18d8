import type { Ton } from '../kit/couleurs';
import type { RoleIcone } from '../kit/icones';
import { type Annuler, plateforme } from '../link/plateforme';
import { lireObjet } from '../link/pontLan';

/**
 * The update of the application. The native part looks for it, downloads and installs it; the page asks, and learns
 * what happens from events alone.
 */
export interface EtatMiseAJour {
  phase: PhaseMiseAJour;
  /** The new version last offered. */
  offre?: OffreMiseAJour;
  message: string;
  /** What was asked last: tells a failed check from a failed installation. */
  mode: 'check' | 'install';
}

const PHASES = ['idle', 'checking', 'available', 'up_to_date', 'error', 'downloading', 'installing'] as const;
type PhaseMiseAJour = (typeof PHASES)[number];

export interface OffreMiseAJour {
  versionCode?: unknown;
  versionName?: unknown;
  url?: unknown;
  notes?: unknown;
  date?: unknown;
}

export type FaitMiseAJour =
  | { fait: 'verification' | 'installation' }
  /** The native part refused the call itself. */
  | { fait: 'refus'; message: string }
  | { fait: 'annonce'; phase: PhaseMiseAJour; detail: Record<string, unknown> };

export const MISE_A_JOUR_AU_REPOS: EtatMiseAJour = { phase: 'idle', message: '', mode: 'check' };

export function etatSuivant(avant: EtatMiseAJour, evenement: FaitMiseAJour): EtatMiseAJour {
  switch (evenement.fait) {
    case 'verification':
      return { ...avant, phase: 'checking', message: '', mode: 'check' };
    case 'installation':
      return { ...avant, mode: 'install' };
    case 'refus':
      return { ...avant, phase: 'error', message: evenement.message };
    case 'annonce':
      return apresAnnonce(avant, evenement);
  }
}

function apresAnnonce(avant: EtatMiseAJour, { phase, detail }: FaitMiseAJour & { fait: 'annonce' }): EtatMiseAJour {
  switch (phase) {
    case 'available':
      return { phase, offre: detail, message: '', mode: 'check' };
    case 'up_to_date':
      return { phase, message: '', mode: 'check' };
    case 'downloading':
    case 'installing':
      return { ...avant, phase, message: '', mode: 'install' };
    case 'error':
      return { ...avant, phase, message: texte(detail.message) || 'Une erreur est survenue.' };
    default:
      return { ...avant, phase };
  }
}

// --- The native part ---

interface PontMiseAJour {
  check(): void;
  startUpdate(json: string): void;
}

const pont = () => plateforme.pont('ZuviUpdater') as PontMiseAJour | undefined;

export const miseAJourPossible = (): boolean => Boolean(pont());

type Noter = (evenement: FaitMiseAJour) => void;

export function ecouterMiseAJour(noter: Noter): Annuler {
  return plateforme.ecouter('zuvi-update', (recu) => {
    const detail = lireObjet(recu);
    const phase = PHASES.find((connue) => connue === detail?.state);
    if (detail && phase) noter({ fait: 'annonce', phase, detail });
  });
}

export function verifierMiseAJour(noter: Noter): void {
  noter({ fait: 'verification' });
  try {
    pont()?.check();
  } catch {
    noter({ fait: 'refus', message: 'Vérification impossible.' });
  }
}

export function installerMiseAJour(offre: OffreMiseAJour, noter: Noter): void {
  noter({ fait: 'installation' });
  const { versionCode, versionName, url, notes, date } = offre;
  try {
    pont()?.startUpdate(JSON.stringify({ versionCode, versionName, url, notes: notes ?? '', date: date ?? '' }));
  } catch {
    noter({ fait: 'refus', message: 'Téléchargement impossible.' });
  }
}

// --- What the page shows ---

export interface VueMiseAJour {
  icone: RoleIcone;
  ton: Ton | 'muted';
  titre: string;
  detail: string;
  bouton: 'verifier' | 'installer';
  libelle: string;
  occupe: boolean;
}

export function presenterMiseAJour(etat: EtatMiseAJour, versionInstallee: string | undefined): VueMiseAJour {
  const { phase, offre, mode } = etat;
  const installable = phase === 'available' || phase === 'installing' || (phase === 'error' && mode === 'install');
  const bouton =
    offre && installable
      ? ({
          bouton: 'installer',
          libelle: phase === 'installing' ? "Relancer l'installation" : 'Télécharger et installer',
        } as const)
      : ({
          bouton: 'verifier',
          libelle: phase === 'checking' ? 'Vérification…' : 'Vérifier les mises à jour',
        } as const);
  return { ...dire(etat, versionInstallee), ...bouton, occupe: phase === 'checking' || phase === 'downloading' };
}

function dire(
  { phase, offre, message, mode }: EtatMiseAJour,
  versionInstallee = '—',
): Pick<VueMiseAJour, 'icone' | 'ton' | 'titre' | 'detail'> {
  const installee = `Version installée : v${versionInstallee}`;
  switch (phase) {
    case 'idle':
      return { icone: 'actualiser', ton: 'muted', titre: 'Vérifier les mises à jour', detail: installee };
    case 'checking':
      return {
        icone: 'attente',
        ton: 'info',
        titre: 'Vérification en cours…',
        detail: 'Interrogation du serveur de mises à jour…',
      };
    case 'available':
      return {
        icone: 'telecharger',
        ton: 'brand',
        titre: `Nouvelle version disponible · v${texte(offre?.versionName)}`,
        detail: texte(offre?.notes) || 'Téléchargez et installez la dernière version.',
      };
    case 'up_to_date':
      return { icone: 'succes', ton: 'success', titre: 'Vous êtes à jour', detail: installee };
    case 'error':
      return {
        icone: 'erreur',
        ton: 'danger',
        titre: mode === 'install' ? 'Mise à jour impossible' : 'Vérification impossible',
        detail: message || 'Réessayez plus tard.',
      };
    case 'downloading':
      return {
        icone: 'attente',
        ton: 'info',
        titre: 'Téléchargement en cours…',
        detail: "L'installation démarrera automatiquement à la fin.",
      };
    case 'installing':
      return {
        icone: 'succes',
        ton: 'success',
        titre: 'Installation prête',
        detail:
          "Confirmez l'installation dans la fenêtre d'Android. Si elle ne s'est pas ouverte, touchez « Relancer l'installation ».",
      };
  }
}

const texte = (valeur: unknown): string =>
  typeof valeur === 'string' || typeof valeur === 'number' ? String(valeur) : '';
