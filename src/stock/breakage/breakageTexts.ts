import { formatNombre } from '../../kit/formats';
import { ficheDate } from '../ficheDate';
import { estCorrection, isNonZeroNumber } from '../typedNumber';
import type { FicheCasse, LigneCasse } from './casseApi';

export const noteCorrection = (quantity: number | ''): string | undefined =>
  estCorrection(quantity) ? 'Correction : la marchandise rentre.' : undefined;

export const ligneCasseEnregistrable = (quantity: number | '', employeeId: string, itemId: string): boolean =>
  isNonZeroNumber(quantity) && employeeId !== '' && itemId !== '';

/** Why this line cannot be changed here; on a validated fiche, who answers for it. */
export function verrouLigneCasse({ employeeName, saisie }: LigneCasse, isValidated: boolean): string {
  if (isValidated) return employeeName ?? '';
  if (saisie?.source !== 'telephone') return 'Saisie au bureau : lecture seule';
  return `Saisie par ${saisie.parNom || 'un autre compte'} : lecture seule`;
}

export const titreFicheCasse = ({ date }: FicheCasse): string => `Casse du ${ficheDate(date)}`;

export const linesText = (count: number): string =>
  count > 1 ? `${formatNombre(count)} lignes` : `${formatNombre(count)} ligne`;
