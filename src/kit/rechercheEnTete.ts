/** Whether a page header's search field is open: the warehouse strip leaves its place to it. */
let ouverte = false;
const abonnes = new Set<() => void>();

export const rechercheEnTeteOuverte = (): boolean => ouverte;

export function signalerRechercheEnTete(estOuverte: boolean): void {
  if (estOuverte === ouverte) return;
  ouverte = estOuverte;
  for (const abonne of [...abonnes]) abonne();
}

export function abonnerRechercheEnTete(abonne: () => void): () => void {
  abonnes.add(abonne);
  return () => void abonnes.delete(abonne);
}
