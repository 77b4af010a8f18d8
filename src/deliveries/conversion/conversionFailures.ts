import { type ErreurApi, messageOf } from '../../link/errors';

interface RefusalKind {
  type: 'plafond' | 'plafondsIllisibles' | 'quantite' | 'droit' | 'stock' | 'autre';
  /** The stock has changed: it is read again. */
  relireStock?: true;
  /** The same press may pass the next time. */
  reessayer?: true;
}

const MOTIF_STOCK_INSUFFISANT = /stock (?:global|entrep[oô]t).*insuffisant|stock insuffisant|insufficient stock/is;

/** The first row that holds: a code says more than the words around it. */
const KINDS: readonly (RefusalKind & { holds(failure: Partial<ErreurApi>): boolean })[] = [
  { type: 'plafond', holds: ({ code }) => code === 'PLAFOND_CLIENT_DEPASSE' },
  { type: 'plafondsIllisibles', reessayer: true, holds: ({ code }) => code === 'PLAFONDS_ILLISIBLES' },
  { type: 'quantite', holds: ({ code }) => code === 'QUANTITE_INVALIDE' },
  { type: 'droit', holds: ({ code, motif }) => code === 'TARIF_LIGNE_REFUSE' && motif === 'droit' },
  {
    type: 'stock',
    relireStock: true,
    holds: ({ status = 0, brut, message = '' }) => status >= 400 && MOTIF_STOCK_INSUFFISANT.test(brut || message),
  },
  { type: 'autre', holds: () => true },
];

/** What a refused send means. */
export function classerErreurConversion(failure: unknown): RefusalKind & { message: string } {
  const { type, relireStock, reessayer } = KINDS.find(({ holds }) => holds(failure as Partial<ErreurApi>))!;
  return { type, relireStock, reessayer, message: messageOf(failure) };
}
