import { toNumber } from '../kit/cents';
import { formatNombre } from '../kit/formats';
import { UNREADABLE_ANSWER } from '../kit/reads/erreurLecture';
import { apiRequest } from '../link/apiRequest';

/** What a customer owes, in Ariary. */
export interface ClientEncours {
  merchandiseOutstanding: number;
  packagingOutstanding: number;
  /** His settlement slips in progress. */
  slipCount: number;
  pendingBLCount: number;
  freeInvoiceCount: number;
}

/** Stands before the reason when the outstanding could not be read. */
export const MSG_ENCOURS_ILLISIBLE = 'Encours illisible';

export async function lireEncoursClient(clientId: string): Promise<ClientEncours> {
  const answer = await apiRequest<Partial<Record<keyof ClientEncours, unknown>> | null>('/_operations/client-encours', {
    method: 'POST',
    body: { clientId },
  });
  // A debt that is missing from the answer is no debt of 0.
  const needed = (name: keyof ClientEncours): number => {
    const amount = answer?.[name];
    if (typeof amount !== 'number' || !Number.isFinite(amount)) throw new Error(UNREADABLE_ANSWER);
    return amount;
  };
  return {
    merchandiseOutstanding: needed('merchandiseOutstanding'),
    packagingOutstanding: needed('packagingOutstanding'),
    slipCount: needed('slipCount'),
    pendingBLCount: toNumber(answer?.pendingBLCount),
    freeInvoiceCount: toNumber(answer?.freeInvoiceCount),
  };
}

export function libelleBordereauxEnCours(slips: number): string {
  if (slips <= 0) return 'Aucun bordereau en cours';
  return slips > 1 ? `${formatNombre(slips)} bordereaux en cours` : `${formatNombre(slips)} bordereau en cours`;
}
