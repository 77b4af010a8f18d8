import { hasRight } from '../src/shell/rights';
import type { Office, User } from './area';
import { refuse } from './refusal';

/** The server computer has the same table of rights as the phone. */
export const holdsRight = ({ role, modules }: User, right: string): boolean =>
  hasRight({ role, modules: modules && [...modules] }, right);

/** Refuses a user who lacks this right. */
export function checkRight(user: User, right: string): void {
  if (!holdsRight(user, right)) refuse(403, 'Insufficient permissions');
}

/** Refuses a user who has none of these rights. */
export function checkAnyRight(user: User, ...rights: readonly string[]): void {
  if (!rights.some((right) => holdsRight(user, right))) refuse(403, 'Insufficient permissions');
}

/** For an area whose calls all need one right. */
export const callsFor =
  ({ call }: Office, right: string): Office['call'] =>
  (key, answer) =>
    call<never>(key, (request) => {
      checkRight(request.user, right);
      return answer(request);
    });

export const isAdmin = ({ role }: User): boolean => role.trim() === 'admin';
