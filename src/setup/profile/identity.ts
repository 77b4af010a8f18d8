import type { Tone } from '../../kit/colors';
import type { MobileUser } from '../../link/session';

export interface Role {
  label: string;
  description: string;
  /** Colour of its badge; without one it is quiet. */
  tone?: Tone;
}

const ROLES: ReadonlyMap<string, Role> = new Map([
  ['admin', { label: 'Administrateur', description: 'Accès total au système', tone: 'brand' }],
  ['manager', { label: 'Manager', description: 'Supervision opérationnelle', tone: 'info' }],
  ['cashier', { label: 'Caissier', description: 'Ventes & paiements clients', tone: 'success' }],
  ['viewer', { label: 'Consultation', description: 'Lecture seule' }],
  [
    'magasinier_emballage',
    { label: 'Magasinier emballage', description: 'Gestion des emballages vides', tone: 'warning' },
  ],
  [
    'magasinier_marchandise',
    { label: 'Magasinier marchandise', description: 'Gestion des produits pleins', tone: 'warning' },
  ],
  ['responsable_pdv', { label: 'Responsable PDV', description: 'Pilotage point de vente', tone: 'info' }],
  ['recouvreur', { label: 'Recouvreur', description: 'Recouvrement clients', tone: 'brand' }],
]);

/** A role that the phone does not know is shown by its own text. */
export const shownRole = (role: string): Role => ROLES.get(role) ?? { label: role, description: '', tone: 'brand' };

type Identity = Partial<Record<keyof Pick<MobileUser, 'fullName' | 'username'>, unknown>> | null;

/** What the user is called. A damaged record may hold anything in the place of a name. */
export const displayName = (user: Identity): string => textOf(user?.fullName) || textOf(user?.username);

export function initials(user: Identity): string {
  const words = textOf(user?.fullName).trim().split(/\s+/).slice(0, 2);
  return upperCase(words.map(firstLetter).join('')) || upperCase(firstLetter(textOf(user?.username))) || '?';
}

const textOf = (name: unknown): string => (typeof name === 'string' ? name : '');

/** By character, not by code unit: half of one would be drawn as a box. */
const firstLetter = (word: string): string => Array.from(word)[0] ?? '';
const upperCase = (text: string): string => text.toUpperCase();
