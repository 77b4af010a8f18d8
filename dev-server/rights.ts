import { hasRight } from '../src/shell/rights';
import type { User } from './area';
import { refuse } from './refusal';

/** Refuses a user who lacks this right. The server computer has the same table of rights as the phone. */
export function checkRight(user: User, right: string): void {
  if (!holdsRight(user, right)) refuse(403, 'Insufficient permissions');
}

export const holdsRight = ({ role, modules }: User, right: string): boolean =>
  hasRight({ role, modules: modules && [...modules] }, right);

export const isAdmin = ({ role }: User): boolean => role.trim() === 'admin';
