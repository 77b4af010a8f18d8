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
  const copies = [
    sansEchec(() => plateforme.session.lire(cle)),
    enMemoire.get(cle),
    sansEchec(() => plateforme.local.lire(cle)),
  ];
  // A damaged copy must not hide a good one: the doubt about a payment would be forgotten.
  return copies.find((texte) => texte && lireFaits(texte).creeLe !== undefined) ?? copies.find(Boolean) ?? null;
}

/** `durable`: the text outlives the application, as phones end it in the background. */
export function poserMarqueEcriture(cle: string, texte: string, durable = lireFaits(texte).envoye === true): void {
  enMemoire.set(cle, texte);
  sansEchec(() => {
    // A full storage refuses the new text: the older one must not be read in place of the one in memory.
    plateforme.session.oublier(cle);
    plateforme.session.ecrire(cle, texte);
  });
  if (durable) sansEchec(() => plateforme.local.ecrire(cle, texte));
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
    const faits = lireFaits(lireMarqueEcriture(cle));
    const { envoye, creeLe } = faits;
    if (typeof creeLe !== 'number') return false;
    const estPassee = plateforme.maintenant() - creeLe > DUREE_MARQUE_ECRITURE;
    // Its form may never be opened again, and nothing else would remove it from the lasting storage.
    if (estPassee && !isHalfDone(faits)) effacerMarqueEcriture(cle);
    return envoye === true && !estPassee;
  });
}

/** A plan of which a part is recorded: it is finished or given up, however long that takes. */
export const isHalfDone = ({ etapes, extra }: { etapes?: unknown; extra?: { requetes?: unknown } }) =>
  Array.isArray(etapes) && etapes.length > 0 && Boolean(extra?.requetes);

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

function lireFaits(texte: string | null): { envoye?: unknown; creeLe?: unknown; etapes?: unknown; extra?: object } {
  return sansEchec(() => JSON.parse(texte ?? '')) ?? {};
}
