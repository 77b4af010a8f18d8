/** The rules of the form in which a customer is created and corrected. */

import { clientWarehouseIds } from '../client-records/clientMatching';
import type { Client, DeliveryFeeMode, DeliveryZone } from '../client-records/clientRecord';
import { toNumber } from '../kit/cents';
import { isFalse, parseList } from '../kit/reads/recordValues';
import type { Warehouse } from '../kit/warehouses';
import type { PricingCategory } from '../products/productRecord';

export interface ClientForm {
  name: string;
  email: string;
  phone: string;
  address: string;
  /** The empty text stands for none, here and below. */
  pricingCategoryId: string;
  deliveryZoneId: string;
  deliveryFeeMode: DeliveryFeeMode;
  paymentDueDays: number | '';
  packagingDueDays: number | '';
  merchandiseCeiling: number | '';
  packagingCeiling: number | '';
  outstandingDeliveryLimit: number | '';
  /** The ticked warehouses, in the order in which they were ticked. Some of them the user may not see. */
  warehouseIds: readonly string[];
}

/** Filled from the customer to be corrected; empty for a new one. */
export function clientForm(client: Client | null | undefined): ClientForm {
  const text = (value: unknown) => String(value ?? '');
  const number = (value: unknown) => (isStated(value) && isReadable(value) ? Number(value) : '');
  return {
    name: text(client?.name),
    email: text(client?.email),
    phone: text(client?.phone),
    address: text(client?.address),
    pricingCategoryId: client?.pricingCategoryId ?? '',
    deliveryZoneId: client?.deliveryZoneId ?? '',
    deliveryFeeMode: client?.deliveryFeeMode || 'none',
    paymentDueDays: number(client?.paymentDueDays),
    packagingDueDays: number(client?.packagingDueDays),
    merchandiseCeiling: number(client?.merchandiseCeiling),
    packagingCeiling: number(client?.packagingCeiling),
    outstandingDeliveryLimit: number(client?.outstandingDeliveryLimit),
    warehouseIds: clientWarehouseIds(client),
  };
}

const isStated = (value: unknown): boolean => value != null && value !== '';
const isReadable = (value: unknown): boolean => Number.isFinite(Number(value));

// ---------- The lists to choose from ----------

export const offeredWarehouses = <W extends Warehouse>(warehouses: readonly W[]): W[] =>
  warehouses.filter(({ isActive, deletedAt }) => !deletedAt && !isFalse(isActive));

export const offeredZones = (zones: readonly DeliveryZone[]): DeliveryZone[] =>
  zones.filter(({ deletedAt }) => !deletedAt).sort((a, b) => toNumber(a.sortOrder) - toNumber(b.sortOrder));

/** The tariffs that the ticked warehouses allow; all where none of them restricts its customers. */
export function allowedCategories(
  categories: readonly PricingCategory[],
  visible: readonly Warehouse[],
  ticked: readonly string[],
): PricingCategory[] {
  const allowed = new Set(
    visible
      .filter(({ id }) => ticked.includes(id))
      .flatMap(({ allowedPricingCategoryIds }) => parseList(allowedPricingCategoryIds)),
  );
  return categories.filter(({ id, deletedAt }) => !deletedAt && (allowed.size === 0 || allowed.has(id)));
}

// ---------- What a new customer gets by himself ----------

/** A new customer is never left without a warehouse, as long as his user sees one. */
export const ticksOfNewClient = (ticked: readonly string[], visible: readonly Warehouse[]): readonly string[] =>
  ticked.length > 0 ? ticked : visible.map(({ id }) => id);

/** His tariff, where the user may not choose it: that of the first ticked warehouse that has one, else the one before. */
export const categoryOfNewClient = (before: string, ticked: readonly string[], visible: readonly Warehouse[]): string =>
  visible.find(({ id, defaultPricingCategoryId }) => defaultPricingCategoryId && ticked.includes(id))
    ?.defaultPricingCategoryId ?? before;

interface TickRules {
  isNew: boolean;
  visible: readonly Warehouse[];
  /** The user chooses the tariff himself. */
  choosesCategory: boolean;
}

/** The form with these warehouses ticked, and with what follows from them. */
export function withWarehouses(
  form: ClientForm,
  warehouseIds: readonly string[],
  { isNew, visible, choosesCategory }: TickRules,
): ClientForm {
  if (!isNew) return { ...form, warehouseIds };
  const ticked = ticksOfNewClient(warehouseIds, visible);
  const before = form.pricingCategoryId;
  const pricingCategoryId = choosesCategory ? before : categoryOfNewClient(before, ticked, visible);
  return { ...form, warehouseIds: ticked, pricingCategoryId };
}

// ---------- Checks ----------

/** Why the form cannot be sent, or null. */
export function checkClientForm(form: ClientForm, visible: readonly Warehouse[]): string | null {
  const isWrong = (value: number | '') => value !== '' && !(value >= 0);
  if (!form.name.trim()) return 'Le nom est requis';
  if (form.email && !form.email.includes('@')) return 'Email invalide';
  if (visible.length === 0) return "Vous n'avez accès à aucun entrepôt. Contactez un administrateur.";
  if (form.warehouseIds.length === 0) return 'Au moins un entrepôt est requis';
  if (isWrong(form.merchandiseCeiling)) return 'Plafond marchandise doit être ≥ 0';
  if (isWrong(form.packagingCeiling)) return 'Plafond emballage doit être ≥ 0';
  if (isWrong(form.outstandingDeliveryLimit)) return 'Limite BL en cours doit être ≥ 0';
  if (isWrong(form.paymentDueDays)) return 'Échéance NU doit être ≥ 0';
  if (isWrong(form.packagingDueDays)) return 'Échéance Emb doit être ≥ 0';
  return null;
}

/**
 * Why the name cannot be used, or null. `ownId` is the id of the customer to be corrected, or the one under which a new
 * customer has already been sent: he may be in the list, with his answer lost.
 */
export function checkClientName(name: string, clients: readonly Client[], ownId: string | undefined): string | null {
  const trimmed = name.trim();
  const sameName = (client: Client) =>
    String(client.name ?? '')
      .trim()
      .toLowerCase() === trimmed.toLowerCase();
  return clients.some((client) => client.id !== ownId && sameName(client))
    ? `Un client avec le nom "${trimmed}" existe déjà`
    : null;
}

/** When the customers could not be read to look for the name. */
export const msgNameUnchecked = (reason: string): string =>
  `Vérification du nom impossible (${reason}) : rien n'a été enregistré. Réessayez avec une connexion stable.`;

// ---------- What is sent ----------

type AmountField =
  'paymentDueDays' | 'packagingDueDays' | 'merchandiseCeiling' | 'packagingCeiling' | 'outstandingDeliveryLimit';

/**
 * The fields that the form writes. The server computer keeps what is left out: a text that was emptied, and a number that
 * the form could not read and nobody typed anew.
 */
export function clientFields(form: ClientForm, client: Client | null | undefined) {
  const { deliveryFeeMode, warehouseIds } = form;
  const text = (value: string) => value.trim() || undefined;
  const number = (field: AmountField) => {
    const typed = form[field];
    if (typed !== '') return typed;
    return isReadable(client?.[field] ?? 0) ? null : undefined;
  };
  const limit = number('outstandingDeliveryLimit');
  return {
    name: form.name.trim(),
    email: text(form.email),
    phone: text(form.phone),
    address: text(form.address),
    status: client?.status || 'active',
    pricingCategoryId: form.pricingCategoryId || null,
    deliveryZoneId: form.deliveryZoneId || null,
    paymentDueDays: number('paymentDueDays'),
    packagingDueDays: number('packagingDueDays'),
    merchandiseCeiling: number('merchandiseCeiling'),
    packagingCeiling: number('packagingCeiling'),
    outstandingDeliveryLimit: limit && Math.max(0, Math.floor(limit)),
    deliveryFeeMode,
    deliveryFeeEnabled: deliveryFeeMode !== 'none',
    warehouseIds,
  };
}

/** The record as the pages show it from now on; it carries no times until they read it again. */
export function savedClient(
  id: string,
  fields: ReturnType<typeof clientFields>,
  client: Client | null | undefined,
): Client {
  const { email = '', phone = '', address = '', ...others } = fields;
  const filled = Object.fromEntries(Object.entries(others).filter(([, value]) => value != null));
  return {
    ...(filled as Pick<Client, 'name'>),
    id,
    email,
    phone,
    address,
    totalOrders: client?.totalOrders ?? 0,
  };
}
