/**
 * What the phone shows and offers to the signed-in user. The server computer applies its own rights to every request.
 *
 * A right is a text such as `settlements:payment`; those of the area `nav` open pages. The stored user is read at
 * each call, so a right that was withdrawn is gone at the next drawing.
 */
import { currentUser, type MobileUser } from '../link/session';

/** Whether the signed-in user holds this right now. */
export function can(right: string): boolean {
  return hasRight(currentUser(), right);
}

export function isAdmin(): boolean {
  return currentUser()?.role === 'admin';
}

/** For components, which call it at each drawing. */
export function usePermissions(): { can: (right: string) => boolean; isAdmin: boolean } {
  return { can, isAdmin: isAdmin() };
}

export function hasRight(user: Pick<MobileUser, 'role' | 'modules'> | null, right: string): boolean {
  if (!user?.role) return false;
  const role = String(user.role).trim();
  if (role === 'admin') return true;

  // A list of his own replaces the rights of his role, it does not add to them.
  const ownRights = Array.isArray(user.modules) && user.modules.length > 0 ? user.modules : undefined;
  if (role === 'manager' && !ownRights && isDeniedToManager(right)) return false;
  const rights = ownRights ?? ROLE_PERMISSIONS.get(role) ?? [];
  return rights.includes(right) || (rights.includes('*') && !EXPLICIT_ONLY_PERMISSIONS.includes(right));
}

/** Granted by name only, never by "*". */
const EXPLICIT_ONLY_PERMISSIONS = ['deliveries:line_pricing_category'];

const MANAGER_DENIED_PERMISSIONS = new Set([
  'employees:delete',
  'deliveries:line_pricing_category',
  'purchases:edit_purchase_price',
  'warehouses:inventory_mobile',
  'warehouses:casse_mobile',
  'warehouses:inventory_view_stock',
  'nav:compta',
  'employees:benefit',
]);
const MANAGER_DENIED_PREFIXES = ['settings:users', 'settings:audit', 'settings:reset', 'settings:database'];

function isDeniedToManager(right: string): boolean {
  return MANAGER_DENIED_PERMISSIONS.has(right) || MANAGER_DENIED_PREFIXES.some((start) => right.startsWith(start));
}

const cashier = 'cashier';
const viewer = 'viewer';
const packagingKeeper = 'magasinier_emballage';
const goodsKeeper = 'magasinier_marchandise';
const salesManager = 'responsable_pdv';
const collector = 'recouvreur';

/** Who holds each right without a list of his own. */
const ROLES_BY_RIGHT: Record<string, string[]> = {
  'nav:dashboard': [cashier, viewer, salesManager, collector],
  'nav:products': [cashier, viewer, packagingKeeper, goodsKeeper, salesManager],
  'nav:clients': [cashier, viewer, salesManager, collector],
  'nav:settlements': [cashier, viewer, packagingKeeper, goodsKeeper, salesManager, collector],
  'nav:treasury': [cashier, viewer, salesManager, collector],
  'nav:deliveries': [cashier, viewer, packagingKeeper, goodsKeeper, salesManager],
  'nav:employees': [cashier, viewer, salesManager],
  'nav:suppliers': [cashier, viewer, salesManager],
  'products:view': [cashier, viewer, packagingKeeper, goodsKeeper, salesManager],
  'products:view_prices': [cashier, viewer, salesManager],
  'products:view_stock': [cashier, viewer, packagingKeeper, goodsKeeper, salesManager],
  'clients:view': [cashier, viewer, salesManager, collector],
  'clients:create': [cashier],
  'clients:edit': [cashier],
  'clients:view_balance': [cashier, viewer, salesManager, collector],
  'settlements:view': [cashier, viewer, packagingKeeper, goodsKeeper, salesManager, collector],
  'settlements:payment': [cashier, salesManager, collector],
  'settlements:payment_packaging': [cashier],
  'settlements:packaging_return': [cashier, packagingKeeper, salesManager],
  'settlements:product_return': [cashier, goodsKeeper, salesManager],
  'settlements:refund': [cashier, salesManager, collector],
  'settlements:reschedule': [cashier, salesManager, collector],
  'settlements:litige': [cashier, salesManager, collector],
  'settlements:remove_credit_note': [cashier, salesManager],
  'settlements:print': [cashier, viewer, salesManager, collector],
  'treasury:view': [cashier, viewer, salesManager, collector],
  'treasury:view_balance': [cashier, viewer, salesManager, collector],
  'treasury:view_history': [cashier, viewer, salesManager, collector],
  'treasury:open': [cashier, salesManager, collector],
  'treasury:close': [cashier, salesManager, collector],
  'treasury:movement': [cashier, salesManager, collector],
  'treasury:transfer': [salesManager],
  'deliveries:view': [cashier, viewer, packagingKeeper, goodsKeeper, salesManager],
  'deliveries:print': [cashier, viewer, packagingKeeper, goodsKeeper, salesManager],
  'deliveries:convert_to_bl': [goodsKeeper, salesManager],
  'deliveries:create_order': [salesManager],
  'deliveries:edit_order': [salesManager],
  'warehouses:receive_transfer': [packagingKeeper, goodsKeeper, salesManager],
  'employees:view': [cashier, viewer, salesManager],
  'employees:advance': [cashier, salesManager],
  'employees:view_salary': [cashier, viewer, salesManager],
  'employees:edit': [salesManager],
  'employees:bonus': [salesManager],
  'employees:absence': [salesManager],
  'movements:view': [cashier, viewer, packagingKeeper, goodsKeeper, salesManager],
  'suppliers:view': [cashier, viewer, salesManager],
  'suppliers:create': [salesManager],
  'suppliers:edit': [salesManager],
  'suppliers:delete': [salesManager],
  'suppliers:delete_po': [salesManager],
  'suppliers:create_po': [salesManager],
  'suppliers:edit_po': [salesManager],
  'suppliers:receive_po': [salesManager],
  'suppliers:create_invoice': [salesManager],
  'suppliers:product_return': [salesManager],
  'suppliers:empty_return': [salesManager],
  'suppliers:cancel_invoice': [salesManager],
  'suppliers:payment': [salesManager],
  'suppliers:create_settlement': [salesManager],
  'supplier_settlements:delete_payment': [salesManager],
};

/** The default rights of each role. A map, since a role is a text from outside: "constructor" must find nothing. */
export const ROLE_PERMISSIONS: ReadonlyMap<string, readonly string[]> = new Map([
  ['admin', ['*']],
  ['manager', ['*']],
  ...[cashier, viewer, packagingKeeper, goodsKeeper, salesManager, collector].map(
    (role) => [role, Object.keys(ROLES_BY_RIGHT).filter((right) => ROLES_BY_RIGHT[right]?.includes(role))] as const,
  ),
]);
