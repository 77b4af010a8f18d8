/** Pairing, sign-in, and what follows them: the user read again, the phone reset. */
import { apiRequest } from './apiRequest';
import { messageOf } from './errors';
import { STORAGE_KEYS } from './keys';
import { refreshNetworkInfo } from './networkInfo';
import { age, platform, type Stop } from './platform';
import { lireCodeServeur, oublierCodeServeur } from './relay/relay';
import { safely } from './safely';
import {
  clearLogoutReason,
  clearSession,
  currentUser,
  getAuthToken,
  getMachineId,
  type MobileUser,
  modeleTelephone,
  openSession,
  setCurrentUser,
  setPairingToken,
  withTexts,
} from './session';
import { oublierWifiLocal } from './wifi/etatWifi';

/** Makes this phone known to the server computer whose code is stored, with the PIN shown there. */
export async function pairPhone(pin: string): Promise<{ token: string; machineId: string }> {
  if (!lireCodeServeur()) throw new Error('ID serveur non configuré');
  const machineId = getMachineId();
  const answer = await apiRequest<{ success?: boolean; token?: string; error?: string } | null>('/_network/pair', {
    method: 'POST',
    body: { machineId, pin, clientName: 'ZUVI Mobile', ...modeleTelephone() },
    skipAuth: true,
  });
  if (answer?.success !== true || !answer.token) throw new Error(answer?.error || 'Pairing échoué');
  setPairingToken(answer.token);
  return { token: answer.token, machineId };
}

/** The user as the server computer describes him; older servers leave fields out. */
type UserAnswer = Pick<MobileUser, 'id' | 'username' | 'role'> & {
  fullName?: string;
  warehouseIds?: unknown;
  modules?: unknown;
};

export async function login(username: string, password: string): Promise<MobileUser> {
  const answer = await apiRequest<(UserAnswer & { token?: string; refreshToken?: string }) | null>('/auth/login', {
    method: 'POST',
    body: { username, password },
    skipAuth: true,
  });
  if (!answer?.token) throw new Error('Réponse serveur invalide (token manquant)');
  const user = withTexts({
    id: answer.id,
    username: answer.username,
    fullName: answer.fullName ?? '',
    role: answer.role,
    warehouseIds: listOrNull(answer.warehouseIds) ?? [],
    modules: listOrNull(answer.modules),
  });
  openSession(user, answer.token, answer.refreshToken);
  void refreshNetworkInfo(true);
  return user;
}

/**
 * Back to a phone that knows no server computer. Its machine id, its language, the offline receipts and the writes in doubt
 * stay: it may be paired with the same one again.
 */
export function reinitialiserTelephone(): void {
  clearSession();
  clearLogoutReason();
  setPairingToken(null);
  // Before the Wi-Fi is forgotten: with a code still stored, the link would turn to the relay again.
  oublierCodeServeur();
  oublierWifiLocal();
  safely(() => platform.local.remove(STORAGE_KEYS.route));
}

/** Whether the server computer answers; asked before the phone is paired. */
export async function pingServer(): Promise<{ ok: true; mode: unknown } | { ok: false; error: string }> {
  try {
    const answer = await apiRequest<{ mode?: unknown } | null>('/_network/ping', { skipAuth: true });
    return { ok: true, mode: answer?.mode };
  } catch (error) {
    return { ok: false, error: messageOf(error) || 'Serveur injoignable' };
  }
}

const USER_REFRESH_MS = 300_000;
let lastRefresh = 0;

/** Follows the user's rights, role and warehouses each time the application comes back to the foreground. */
export const watchUserReturn = (): Stop =>
  platform.onVisibility(() => {
    if (platform.visible()) void rafraichirUtilisateur();
  });

/** Reads the signed-in user again, at most every 5 minutes; true when something that counts has changed. */
async function rafraichirUtilisateur(): Promise<boolean> {
  if (!currentUser() || !getAuthToken() || age(lastRefresh) < USER_REFRESH_MS) return false;
  lastRefresh = platform.now();
  try {
    const received = await apiRequest<Partial<UserAnswer> | null>('/auth/me');
    // Read after the answer: another user may have signed in while it travelled.
    const user = currentUser();
    if (!user || received?.id !== user.id) return false;
    const next = withTexts({
      ...user,
      fullName: received.fullName || user.fullName,
      role: received.role || user.role,
      warehouseIds: listOrNull(received.warehouseIds) ?? user.warehouseIds ?? [],
      modules: listOrNull(received.modules),
    });
    if (sameRights(user, next)) return false;
    setCurrentUser(next);
    safely(() => platform.emit('zuvi.user.updated'));
    return true;
  } catch {
    lastRefresh = 0;
    return false;
  }
}

const sameRights = (before: MobileUser, after: MobileUser) => rightsOf(before) === rightsOf(after);
const rightsOf = ({ role, modules, warehouseIds }: MobileUser) =>
  JSON.stringify([role, modules ?? null, warehouseIds ?? []]);

const listOrNull = (value: unknown): string[] | null => (Array.isArray(value) ? value : null);
