import { recordsOf } from '../kit/reads/recordValues';
import { useRead } from '../kit/reads/useRead';
import { apiRequest } from '../link/apiRequest';
import type { Crate, Product } from '../products/productRecord';
import type { LigneInventaire } from './counts/comptageApi';
import { tailleColis } from './counts/countLines';

/** How many units a package of a line's article holds. Without the catalogue the editor has one button less. */
export function usePackageSize(): (line: LigneInventaire) => number | undefined {
  const { data } = useRead({
    of: 'colis',
    read: async () => ({ products: await readList<Product>('/products'), crates: await readList<Crate>('/crates') }),
  });
  return ({ itemType, itemId }) => {
    if (!data || itemType !== 'product') return undefined;
    return tailleColis(
      data.products.find(({ id }) => String(id) === String(itemId)),
      data.crates,
    );
  };
}

const readList = async <T extends object>(path: string) => recordsOf<T>(await apiRequest(path).catch(() => []));
