import type { Tone } from '../kit/colors';
import type { MobileUser } from '../link/session';

export interface Role {
  label: string;
  description: string;
  /** Colour of its badge; without one it is quiet. */
  ton?: Tone;
}

export const ROLES: ReadonlyMap<string, Role> = new Map([
  ['admin', { label: 'Administrateur', description: 'Accès total au système', ton: 'brand' }],
  ['manager', { label: 'Manager', description: 'Supervision opérationnelle', ton: 'info' }],
  ['cashier', { label: 'Caissier', description: 'Ventes & paiements clients', ton: 'success' }],
  ['viewer', { label: 'Consultation', description: 'Lecture seule' }],
  [
    'magasinier_emballage',
    { label: 'Magasinier emballage', description: 'Gestion des emballages vides', ton: 'warning' },
  ],
  [
    'magasinier_marchandise',
    { label: 'Magasinier marchandise', description: 'Gestion des produits pleins', ton: 'warning' },
  ],
  ['responsable_pdv', { label: 'Responsable PDV', description: 'Pilotage point de vente', ton: 'info' }],
  ['recouvreur', { label: 'Recouvreur', description: 'Recouvrement clients', ton: 'brand' }],
]);

/** A role that the phone does not know is shown by its own text. */
export const shownRole = (role: string): Role => ROLES.get(role) ?? { label: role, description: '', ton: 'brand' };

export type Identity = Pick<MobileUser, 'fullName' | 'username'>;

export function initials({ fullName, username }: Partial<Identity>): string {
  const words = (fullName ?? '').trim().split(/\s+/).slice(0, 2);
  return upperCase(words.map(firstLetter).join('')) || upperCase(firstLetter(username ?? '')) || '?';
}

/** By character, not by code unit: half of one would be drawn as a box. */
const firstLetter = (word: string): string => Array.from(word)[0] ?? '';
const upperCase = (text: string): string => text.toUpperCase();
