import { waitAtMost } from '../link/waitAtMost';

/** What must still be done with the session of the user who signs out. Owners add a hook and remove it again. */
export const logoutHooks = new Set<() => unknown>();

/** A sign-out does not wait longer for a server computer that is out of reach. */
const MAX_WAIT_MS = 3000;

/** Every sign-out awaits it before it clears the session. Never rejects. */
export async function runLogoutHooks(): Promise<void> {
  if (logoutHooks.size === 0) return;
  const hooks = [...logoutHooks].map((hook) => Promise.resolve().then(hook));
  await waitAtMost(MAX_WAIT_MS, Promise.allSettled(hooks));
}
