import { withoutQuery } from './envelope';

/** POST calls that only read: a lost answer costs nothing, and they may travel again by the other route. */
export const POST_LECTURE_SEULE: ReadonlySet<string> = new Set([
  '/api/_bulk-load',
  '/api/_search',
  '/api/_projected-stock',
  '/api/_exchange-rates/convert',
  '/api/_operations/projected-stock',
  '/api/_operations/stock-movements-query',
  '/api/_operations/stock-find-orphan-lines',
  '/api/_operations/find-missing-packaging',
  '/api/_operations/find-orphan-documents',
  '/api/_operations/stock-find-duplicate-cn-movements',
  '/api/_operations/find-archived-unpaid-slips',
  '/api/_operations/stock-find-orphan-warehouses',
  '/api/_operations/stock-wh-qty',
  '/api/_operations/settlement-duplicate-stock-map',
  '/api/_operations/sales-summary',
  '/api/_operations/states-view',
  '/api/_operations/deliveries-view',
  '/api/_operations/dashboard',
  '/api/_operations/available-documents',
  '/api/_operations/client-encours',
  '/api/_operations/employees-view',
  '/api/_operations/warehouse-stock-view',
  '/api/_operations/inventory-rectified-sheets',
  '/api/_operations/stock-movements-view',
  '/api/_operations/treasury-view',
  '/api/_operations/treasury-verify-balance',
  '/api/_operations/treasury-double-opening-scan',
  '/api/_operations/suppliers-view',
  '/api/_operations/supplier-encours',
  '/api/_operations/check-references',
  '/api/_operations/client-ceilings',
  '/api/_operations/emballage-trace',
  '/api/_operations/line-pricing-options',
  '/api/_operations/pos-payment-requirement',
  '/api/_operations/pos-documents-attente',
  '/api/_operations/inventory-pending-carts',
  '/api/_operations/warehouse-dashboard',
  '/api/taxes/essai',
  '/api/taxes/extraction',
  '/api/taxes/pourquoi',
  '/api/taxes/apercu',
]);

/** Whether a request can change something at the server computer. `path` is the full path, with "/api". */
export function estEcriture(method: string | undefined, path: string): boolean {
  const verb = (method ?? 'GET').toUpperCase();
  if (verb !== 'POST') return verb !== 'GET' && verb !== 'HEAD';
  const target = withoutQuery(path);
  return !POST_LECTURE_SEULE.has(target) && !/^\/api\/[^/]+\/(?:query|count)$/.test(target);
}
