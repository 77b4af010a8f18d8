import { currentUser, type MobileUser } from '../link/session';

/**
 * What the phone shows and offers to the signed-in user. The server computer applies its own rights to every request.
 *
 * A right is a text such as `settlements:payment`; those of the area `nav` open pages. The stored user is read at
 * each call, so a right that was withdrawn is gone at the next drawing.
 */
export function can(droit: string): boolean {
  return aLeDroit(currentUser(), droit);
}

export function isAdmin(): boolean {
  return currentUser()?.role === 'admin';
}

/** For components, which call it at each drawing. */
export function usePermissions(): { can: (droit: string) => boolean; isAdmin: boolean } {
  return { can, isAdmin: isAdmin() };
}

export function aLeDroit(user: Pick<MobileUser, 'role' | 'modules'> | null, droit: string): boolean {
  if (!user?.role) return false;
  const role = String(user.role).trim();
  if (role === 'admin') return true;

  // A list of his own replaces the rights of his role, it does not add to them.
  const propres = Array.isArray(user.modules) && user.modules.length > 0 ? user.modules : undefined;
  if (role === 'manager' && !propres && estRefuseAuManager(droit)) return false;
  const droits = propres ?? ROLE_PERMISSIONS.get(role) ?? [];
  return droits.includes(droit) || (droits.includes('*') && !EXPLICIT_ONLY_PERMISSIONS.includes(droit));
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

function estRefuseAuManager(droit: string): boolean {
  return MANAGER_DENIED_PERMISSIONS.has(droit) || MANAGER_DENIED_PREFIXES.some((debut) => droit.startsWith(debut));
}

const caissier = 'cashier';
const lecteur = 'viewer';
const emballage = 'magasinier_emballage';
const marchandise = 'magasinier_marchandise';
const vente = 'responsable_pdv';
const recouvreur = 'recouvreur';

/** Who holds each right without a list of his own. */
const ROLES_PAR_DROIT: Record<string, string[]> = {
  'nav:dashboard': [caissier, lecteur, vente, recouvreur],
  'nav:products': [caissier, lecteur, emballage, marchandise, vente],
  'nav:clients': [caissier, lecteur, vente, recouvreur],
  'nav:settlements': [caissier, lecteur, emballage, marchandise, vente, recouvreur],
  'nav:treasury': [caissier, lecteur, vente, recouvreur],
  'nav:deliveries': [caissier, lecteur, emballage, marchandise, vente],
  'nav:employees': [caissier, lecteur, vente],
  'nav:suppliers': [caissier, lecteur, vente],
  'products:view': [caissier, lecteur, emballage, marchandise, vente],
  'products:view_prices': [caissier, lecteur, vente],
  'products:view_stock': [caissier, lecteur, emballage, marchandise, vente],
  'clients:view': [caissier, lecteur, vente, recouvreur],
  'clients:create': [caissier],
  'clients:edit': [caissier],
  'clients:view_balance': [caissier, lecteur, vente, recouvreur],
  'settlements:view': [caissier, lecteur, emballage, marchandise, vente, recouvreur],
  'settlements:payment': [caissier, vente, recouvreur],
  'settlements:payment_packaging': [caissier],
  'settlements:packaging_return': [caissier, emballage, vente],
  'settlements:product_return': [caissier, marchandise, vente],
  'settlements:refund': [caissier, vente, recouvreur],
  'settlements:reschedule': [caissier, vente, recouvreur],
  'settlements:litige': [caissier, vente, recouvreur],
  'settlements:remove_credit_note': [caissier, vente],
  'settlements:print': [caissier, lecteur, vente, recouvreur],
  'treasury:view': [caissier, lecteur, vente, recouvreur],
  'treasury:view_balance': [caissier, lecteur, vente, recouvreur],
  'treasury:view_history': [caissier, lecteur, vente, recouvreur],
  'treasury:open': [caissier, vente, recouvreur],
  'treasury:close': [caissier, vente, recouvreur],
  'treasury:movement': [caissier, vente, recouvreur],
  'treasury:transfer': [vente],
  'deliveries:view': [caissier, lecteur, emballage, marchandise, vente],
  'deliveries:print': [caissier, lecteur, emballage, marchandise, vente],
  'deliveries:convert_to_bl': [marchandise, vente],
  'deliveries:create_order': [vente],
  'deliveries:edit_order': [vente],
  'warehouses:receive_transfer': [emballage, marchandise, vente],
  'employees:view': [caissier, lecteur, vente],
  'employees:advance': [caissier, vente],
  'employees:view_salary': [caissier, lecteur, vente],
  'employees:edit': [vente],
  'employees:bonus': [vente],
  'employees:absence': [vente],
  'movements:view': [caissier, lecteur, emballage, marchandise, vente],
  'suppliers:view': [caissier, lecteur, vente],
  'suppliers:create': [vente],
  'suppliers:edit': [vente],
  'suppliers:delete': [vente],
  'suppliers:delete_po': [vente],
  'suppliers:create_po': [vente],
  'suppliers:edit_po': [vente],
  'suppliers:receive_po': [vente],
  'suppliers:create_invoice': [vente],
  'suppliers:product_return': [vente],
  'suppliers:empty_return': [vente],
  'suppliers:cancel_invoice': [vente],
  'suppliers:payment': [vente],
  'suppliers:create_settlement': [vente],
  'supplier_settlements:delete_payment': [vente],
};

/** The default rights of each role. A map, since a role is a text from outside: "constructor" must find nothing. */
export const ROLE_PERMISSIONS: ReadonlyMap<string, readonly string[]> = new Map([
  ['admin', ['*']],
  ['manager', ['*']],
  ...[caissier, lecteur, emballage, marchandise, vente, recouvreur].map(
    (role) => [role, Object.keys(ROLES_PAR_DROIT).filter((droit) => ROLES_PAR_DROIT[droit]?.includes(role))] as const,
  ),
]);
