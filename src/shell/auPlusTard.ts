import { plateforme } from '../link/plateforme';

/** Resolves when `attendu` has settled, well or not, and after `ms` at the latest. */
export function auPlusTard(ms: number, attendu: Promise<unknown>): Promise<void> {
  return new Promise((fin) => {
    const annuler = plateforme.apres(ms, fin);
    const finir = () => {
      annuler();
      fin();
    };
    attendu.then(finir, finir);
  });
}
