import { correspondRecherche, normaliserRecherche } from '../kit/search';
import type { Supplier } from './supplierRecord';

/** By name and e-mail as everywhere; a phone number counts only as it is typed, blanks included. */
export function searchSuppliers(suppliers: readonly Supplier[], search: string): readonly Supplier[] {
  const query = normaliserRecherche(search.trim());
  if (!query) return suppliers;
  return suppliers.filter(
    ({ name, email, phone }) =>
      correspondRecherche(name, query) || correspondRecherche(email, query) || String(phone ?? '').includes(search),
  );
}
