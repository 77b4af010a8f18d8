/** What the slips read of a customer. */
export interface Client {
  id: string;
  name: string;
  address?: string | null;
  phone?: string | null;
  deliveryZoneId?: string | null;
  /** "inactive" for a customer who is no longer served. */
  status?: string | null;
  /** The warehouses that serve the customer, in more than one form: read them with `clientWarehouseIds`. */
  warehouseIds?: unknown;
  /** Payment terms in days, of goods and of packaging; numbers or numeric texts. */
  paymentDueDays?: unknown;
  packagingDueDays?: unknown;
  deletedAt?: string | null;
}
