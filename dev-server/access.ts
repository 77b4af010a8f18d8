import { randomBytes } from 'node:crypto';
import type { Office, User } from './area';
import type { ReceivedRequest } from './levers';
import { refuse } from './refusal';

/** A phone renews its sign-in after 20 hours. */
const TOKEN_LIFE_MS = 24 * 3_600_000;

/** Calls that a phone may make before it is paired, and those before its user has signed in. */
const WITHOUT_PAIRING = new Set(['/_network/ping', '/_network/pair']);
const WITHOUT_SIGN_IN = new Set(['/auth/login', '/auth/refresh']);

/**
 * Pairing by PIN, sign-in and renewal. `secret` is the PIN of the server computer and the password of every user:
 * the practice business has one setting for all.
 */
export function createAccess({ clock, collection, call }: Office, secret: string) {
  const users = collection<User>('users');
  const pairings = new Map<string, string>();
  const sessions = new Map<string, { userId: string; until: number }>();
  const renewals = new Map<string, string>();

  const startSession = (userId: string) => {
    const token = newToken();
    const refreshToken = newToken();
    sessions.set(token, { userId, until: clock.now() + TOKEN_LIFE_MS });
    renewals.set(refreshToken, userId);
    return { token, refreshToken };
  };

  call<{ machineId?: string; pin?: string }>('POST /_network/pair', ({ body: { machineId, pin } }) => {
    if (!machineId || !pin) refuse(400, 'MachineId and PIN required');
    if (pin !== secret) refuse(401, 'Invalid PIN');
    const token = newToken();
    pairings.set(machineId, token);
    return { success: true, token };
  });

  call<{ username?: string; password?: string }>('POST /auth/login', ({ body: { username, password } }) => {
    if (!username || !password) refuse(400, 'Username and password required');
    const [user] = users.query({ where: { username } });
    if (!user || password !== secret) refuse(401, 'Invalid credentials');
    if (!user.isActive) refuse(403, 'Account is disabled');
    return { ...startSession(user.id), ...profile(user) };
  });

  call<{ refreshToken?: string }>('POST /auth/refresh', ({ body: { refreshToken = '' } }) => {
    const userId = renewals.get(refreshToken) ?? refuse(401, 'Invalid refresh token');
    renewals.delete(refreshToken);
    return startSession(activeUser(userId).id);
  });

  call('GET /auth/me', ({ user }) => profile(user));

  const activeUser = (id: string): User => {
    const user = users.get(id);
    return user?.isActive && !user.deletedAt ? user : refuse(401, 'User not found or disabled');
  };

  const checkPairing = (headers: ReceivedRequest['headers']) => {
    const token = headers['x-pairing-token'];
    if (!token) refuse(401, 'Pairing token required');
    if (pairings.get(headers['x-machine-id'] ?? '') !== token) refuse(401, 'Invalid pairing token');
  };

  return {
    checkPairing,
    /** The signed-in user of a request, or the refusal; undefined for calls that need none. */
    check(path: string, headers: ReceivedRequest['headers']): User | undefined {
      if (WITHOUT_PAIRING.has(path)) return undefined;
      checkPairing(headers);
      if (WITHOUT_SIGN_IN.has(path)) return undefined;
      const token = /^Bearer (.+)$/i.exec(headers.authorization ?? '')?.[1];
      const session = sessions.get(token ?? '') ?? refuse(401, 'Authentication required');
      if (clock.now() >= session.until) refuse(401, 'Token expired');
      return activeUser(session.userId);
    },

    levers: {
      /** Every sign-in must be renewed before its next call. */
      expireTokens() {
        for (const session of sessions.values()) session.until = 0;
      },
      /** Every user must sign in again: the renewal is refused too. */
      endSessions() {
        sessions.clear();
        renewals.clear();
      },
      /** Every phone must be paired again. */
      withdrawPairings: () => pairings.clear(),
    },
  };
}

const newToken = () => randomBytes(32).toString('hex');

const profile = ({ id, username, fullName, role, warehouseIds, modules }: User) => ({
  id,
  username,
  fullName,
  role,
  warehouseIds,
  modules,
});
