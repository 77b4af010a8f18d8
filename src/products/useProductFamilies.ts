import { pageCache } from '../kit/reads/caches';
import { useRead } from '../kit/reads/useRead';
import { apiRequest } from '../link/apiRequest';
import { messageOf } from '../link/errors';
import { checkFamilies, type FamilyNames, familyNames, type ProductFamily } from './families';

export interface ProductFamilies extends FamilyNames {
  /** As they were read last, deleted ones included; null when that never succeeded. */
  rows: readonly ProductFamily[] | null;
  /** Why they could not be read the last time. */
  error: string | null;
  reload: () => void;
}

const known = pageCache<ProductFamily[]>('familles', 'otherServer');

/** The product families, read while `enabled`. Until then, and when that fails, the last good list names them. */
export function useProductFamilies(enabled = true): ProductFamilies {
  const { error, cause, refresh } = useRead({
    of: enabled ? 'familles' : '',
    known: known.read(),
    read: () => known.keep(apiRequest('/product_families?includeDeleted=1').then(checkFamilies)),
  });
  const rows = known.read() ?? null;
  return {
    ...familyNames(rows),
    rows,
    error: error === null ? null : messageOf(cause) || 'erreur inconnue',
    reload: () => void refresh(),
  };
}
