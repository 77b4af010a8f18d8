import { centimes, nombre } from './centimes';
import { grouperMilliers } from './formats';

/** Amounts as they are typed and shown again in a field: ordinary spaces, decimal comma, no unit. */

export function formatMontant(montant: number | null | undefined): string {
  const [entiers = '', decimales] = nombre(montant).toFixed(2).split('.');
  if (decimales !== '00') return `${grouperMilliers(entiers, ' ')},${decimales}`;
  return entiers === '-0' ? '0' : grouperMilliers(entiers, ' ');
}

/** The typed amount to the cent; 0 when nothing readable or a negative number stands there. */
export function parseMontant(texte: string): number {
  const montant = Number.parseFloat(texte.replace(/\s/g, '').replace(',', '.'));
  return Number.isFinite(montant) && montant > 0 ? centimes(montant) : 0;
}

/** Regroups the whole text of a field at each keystroke. The last point or comma typed is the decimal one. */
export function saisieMontant(texte: string): string {
  const saisi = texte.replace(/[^\d.,]/g, '');
  const virgule = Math.max(saisi.lastIndexOf(','), saisi.lastIndexOf('.'));
  if (virgule < 0) return grouperMilliers(saisi, ' ');
  const entiers = saisi.slice(0, virgule).replace(/[.,]/g, '');
  return `${grouperMilliers(entiers, ' ')},${saisi.slice(virgule + 1, virgule + 3)}`;
}

/** Applies a whole adjustment to an amount: a real amount keeps its cents, a settled one ends at a whole number, at least 0. */
export function ajouterArrondi(montant: number, ajustement: number): number {
  const base = nombre(montant);
  const ajout = nombre(ajustement);
  return base > 0.005 ? base + Math.round(ajout) : Math.max(0, Math.round(base + ajout));
}
