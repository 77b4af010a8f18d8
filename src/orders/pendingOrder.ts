import { platform } from '../link/platform';
import type { DocumentLine } from './orderRecord';

/**
 * The pending order: an order keeps one id from its first entry to the server computer's answer, so that a second send
 * meets the first one there instead of making a second order. A fingerprint tells which cart left under the id.
 */
export interface BonEnAttente {
  id: string;
  /** Null as long as nothing was sent under the id. */
  empreinte: string | null;
}

/** Where the pending order of one user is kept. It never fails. */
export interface StockageBonEnAttente {
  read(): string | null;
  write(text: string): void;
  remove(): void;
}

/** What a cart orders, whoever typed it in what order. Prices and deposits are not part of it. */
export function empreinteBon(clientId: string, cart: readonly DocumentLine[]): string {
  const items = cart
    .filter(({ type }) => type !== 'packaging')
    .map((line) => {
      const { productId, packagingId, quantity, linePricingCategoryId: tariff } = line;
      return `${productId ?? ''}|${packagingId ?? ''}|${quantity}${tariff ? `|T:${tariff}` : ''}`;
    });
  return `${clientId}#${items.sort().join(';')}`;
}

export function lireBonEnAttente(storage: StockageBonEnAttente): BonEnAttente | null {
  try {
    const stored: { id?: unknown; empreinte?: unknown } | null = JSON.parse(storage.read() ?? 'null');
    if (typeof stored?.id !== 'string' || !stored.id) return null;
    known.add(stored.id);
    return { id: stored.id, empreinte: typeof stored.empreinte === 'string' ? stored.empreinte : null };
  } catch {
    return null;
  }
}

/** The id of the pending order; a new one when there is none. */
export const idBonEnAttente = (storage: StockageBonEnAttente): string =>
  (lireBonEnAttente(storage) ?? keep(storage, newId(), null)).id;

/** Binds the cart to the id under which it will be sent, and gives that id: a new one for a cart that was changed. */
export function lierEmpreinte(fingerprint: string, currentId: string, storage: StockageBonEnAttente): string {
  const stored = lireBonEnAttente(storage);
  const isBound = stored?.id === currentId && stored.empreinte === fingerprint;
  if (isBound) return currentId;
  const isFree = stored ? stored.id === currentId && stored.empreinte === null : currentId !== '';
  return keep(storage, isFree ? currentId : newId(), fingerprint).id;
}

export const oublierBonEnAttente = (storage: StockageBonEnAttente): void => storage.remove();

/** Whether the server computer refused an order because it has one with the same id. */
export function estCollisionIdBon(failure: unknown): boolean {
  const { brut, message } = (failure ?? {}) as { brut?: unknown; message?: unknown };
  return /UNIQUE constraint failed:\s*orders\.id/i.test(`${brut ?? ''} ${message || failure}`);
}

function keep(storage: StockageBonEnAttente, id: string, empreinte: string | null): BonEnAttente {
  const pending: BonEnAttente = { id, empreinte };
  storage.write(JSON.stringify(pending));
  return pending;
}

/** The ids that this run of the application has met. */
const known = new Set<string>();

/** The time in ms; later where an id has it already, or two carts would share that id. */
function newId(): string {
  let time = platform.now();
  while (known.has(`DO${time}`)) time++;
  known.add(`DO${time}`);
  return `DO${time}`;
}
