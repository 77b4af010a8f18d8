/** The rules of the form in which a supplier is created and corrected. */
import { toNumber } from '../kit/cents';
import type { Supplier } from './supplierRecord';
import type { SupplierFields } from './supplierWrites';

export interface SupplierEntries {
  name: string;
  email: string;
  phone: string;
  address: string;
  nif: string;
  stat: string;
  rcs: string;
  /** In days. */
  paymentTerms: number | '';
}

/** Filled from the supplier to be corrected; empty for a new one. */
export function supplierEntries(supplier: Supplier | undefined): SupplierEntries {
  const text = (field: Exclude<keyof SupplierEntries, 'paymentTerms'>) => String(supplier?.[field] ?? '');
  return {
    name: text('name'),
    email: text('email'),
    phone: text('phone'),
    address: text('address'),
    nif: text('nif'),
    stat: text('stat'),
    rcs: text('rcs'),
    paymentTerms: toNumber(supplier?.paymentTerms) || '',
  };
}

/** Why the form cannot be sent, or null. */
export function checkSupplier(entries: SupplierEntries): string | null {
  if (!entries.name.trim()) return 'Le nom est requis';
  if (!entries.email.trim()) return "L'email est requis";
  if (!entries.email.includes('@')) return 'Email invalide';
  if (!entries.phone.trim()) return 'Le téléphone est requis';
  if (!entries.address.trim()) return "L'adresse est requise";
  return null;
}

/** What was emptied goes out as null: the server computer keeps what is left out. */
export const supplierFields = (entries: SupplierEntries): SupplierFields => ({
  name: entries.name.trim(),
  email: entries.email.trim(),
  phone: entries.phone.trim(),
  address: entries.address.trim(),
  nif: entries.nif.trim() || null,
  stat: entries.stat.trim() || null,
  rcs: entries.rcs.trim() || null,
  paymentTerms: Number(entries.paymentTerms) > 0 ? Number(entries.paymentTerms) : null,
});
