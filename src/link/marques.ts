import { plateforme } from './plateforme';
import { sansEchec } from './session';

/**
 * The raw storage of the write markers: who is about to record something leaves a text here first, so that an
 * interruption cannot make the phone forget it. What the texts say is the business of `ecriture`.
 */
export const PREFIXE_MARQUE_ECRITURE = 'zuvi.mobile.ecriture.';

/** A marker older than this is forgotten: 12 h. */
export const DUREE_MARQUE_ECRITURE = 43_200_000;

/** Serves while the phone refuses its storages. */
const enMemoire = new Map<string, string>();

export function lireMarqueEcriture(cle: string): string | null {
  return (
    sansEchec(() => plateforme.session.lire(cle)) ??
    enMemoire.get(cle) ??
    sansEchec(() => plateforme.local.lire(cle)) ??
    null
  );
}

export function poserMarqueEcriture(cle: string, texte: string): void {
  enMemoire.set(cle, texte);
  sansEchec(() => {
    // A full storage refuses the new text: the older one must not be read in place of the one in memory.
    plateforme.session.oublier(cle);
    plateforme.session.ecrire(cle, texte);
  });
  // Phones end applications in the background: the doubt about a sent write has to outlive that.
  if (lireFaits(texte).envoye === true) sansEchec(() => plateforme.local.ecrire(cle, texte));
  else sansEchec(() => plateforme.local.oublier(cle));
}

export function effacerMarqueEcriture(cle: string): void {
  enMemoire.delete(cle);
  sansEchec(() => plateforme.session.oublier(cle));
  sansEchec(() => plateforme.local.oublier(cle));
}

/** Whether a write was sent and nobody knows yet what became of it. The sign-in token then stays as it is. */
export function ecritureEnAttenteDeVerification(): boolean {
  return clesDesMarques().some((cle) => {
    const { envoye, creeLe } = lireFaits(lireMarqueEcriture(cle));
    if (envoye !== true || typeof creeLe !== 'number') return false;
    const attend = plateforme.maintenant() - creeLe <= DUREE_MARQUE_ECRITURE;
    // Its form may never be opened again, and nothing else would remove it from the lasting storage.
    if (!attend) effacerMarqueEcriture(cle);
    return attend;
  });
}

/** The phone is handed over: nothing of its writes remains. */
export const oublierToutesLesMarques = () => clesDesMarques().forEach(effacerMarqueEcriture);

function clesDesMarques(): string[] {
  const toutes = [
    ...enMemoire.keys(),
    ...(sansEchec(() => plateforme.session.cles()) ?? []),
    ...(sansEchec(() => plateforme.local.cles()) ?? []),
  ];
  return [...new Set(toutes)].filter((cle) => cle.startsWith(PREFIXE_MARQUE_ECRITURE));
}

function lireFaits(texte: string | null): { envoye?: unknown; creeLe?: unknown } {
  return sansEchec(() => JSON.parse(texte ?? '')) ?? {};
}
