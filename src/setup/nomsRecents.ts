import { plateforme } from '../link/plateforme';
import { sansEchec } from '../link/session';

const CLE = 'zuvi.mobile.recentUsernames';
const MAX_NOMS = 3;

/** The last users who signed in on this phone, the most recent first. */
export function lireNomsRecents(): string[] {
  try {
    const noms: unknown = JSON.parse(plateforme.local.lire(CLE) ?? '[]');
    return Array.isArray(noms) ? noms.filter((nom) => typeof nom === 'string').slice(0, MAX_NOMS) : [];
  } catch {
    return [];
  }
}

export function retenirNomRecent(nom: string): void {
  const noms = [nom, ...lireNomsRecents().filter((autre) => autre !== nom)].slice(0, MAX_NOMS);
  sansEchec(() => plateforme.local.ecrire(CLE, JSON.stringify(noms)));
}
