import { breakage } from './areas/breakage';
import { company } from './areas/company';
import { counts } from './areas/counts';
import { credit } from './areas/credit';
import { customers } from './areas/customers';
import { dashboard } from './areas/dashboard';
import { deliveries } from './areas/deliveries';
import { deliveryNotes } from './areas/deliveryNotes';
import { locks } from './areas/locks';
import { offlineRemainders } from './areas/offlineRemainders';
import { orders } from './areas/orders';
import { payroll } from './areas/payroll';
import { presence } from './areas/presence';
import { products } from './areas/products';
import { purchaseOrders } from './areas/purchaseOrders';
import { purchasing } from './areas/purchasing';
import { references } from './areas/references';
import { slipPayments } from './areas/slipPayments';
import { slipReturns } from './areas/slipReturns';
import { slipRoundings } from './areas/slipRoundings';
import { slips } from './areas/slips';
import { stock } from './areas/stock';
import { stockTransfers } from './areas/stockTransfers';
import { supplierDocuments } from './areas/supplierDocuments';
import { supplierMoves } from './areas/supplierMoves';
import { supplierSettlements } from './areas/supplierSettlements';
import { transfers } from './areas/transfers';
import { treasury } from './areas/treasury';

/**
 * Every business area, by the name of its controls (`business.areas.<name>`), in the order in which they start: the
 * treasuries find the payments of the slips, and the purchases the treasuries.
 */
export const areas = {
  company,
  stock,
  products,
  counts,
  breakage,
  customers,
  slips,
  slipPayments,
  slipRoundings,
  slipReturns,
  orders,
  deliveryNotes,
  deliveries,
  stockTransfers,
  credit,
  treasury,
  transfers,
  payroll,
  offlineRemainders,
  purchasing,
  purchaseOrders,
  supplierSettlements,
  supplierDocuments,
  supplierMoves,
  dashboard,
  locks,
  references,
  presence,
};
