/** The records that belong to one product: read once for its form, then changed by what is saved there. */
import { type Read, useRead } from '../../kit/reads/useRead';
import type { ProductPackaging, ProductSupplier } from '../productRecord';
import { readList } from '../readList';
import { defaultFirst } from '../savedList';

/** In the server computer's order, those no longer sold included. */
export const useProductPackagings = (productId: string | undefined): Read<ProductPackaging[]> =>
  useRead({
    of: productId ?? '',
    read: async () => (await readList<ProductPackaging>('/product_packagings')).filter(isOf(productId)),
  });

export const useProductSuppliers = (productId: string | undefined): Read<ProductSupplier[]> =>
  useRead({
    of: productId ?? '',
    read: async () =>
      defaultFirst((await readList<ProductSupplier>('/product_suppliers')).filter(isOf(productId)), 'isDefault'),
  });

const isOf =
  (wanted: string | undefined) =>
  ({ productId }: { productId: string }) =>
    productId === wanted;
