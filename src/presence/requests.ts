import { type ApiRequestOptions, apiRequest } from '../link/apiRequest';
import { parseObject } from '../link/wifi/pontLan';
import { isAdmin } from '../shell/rights';
import { classerEchecPresence, type PresenceReason } from './reasons';

/** Presence codes confirm writes: they never travel through the Internet relay. */
function apiRequestWifi<T = unknown>(path: string, options: ApiRequestOptions = {}): Promise<T> {
  return apiRequest<T>(path, { ...options, wifiSeulement: true });
}

/** Answers at once, or, when it is given the version read last, as soon as something has changed. */
export function readPresence(version: number): Promise<unknown> {
  const known = version >= 0 ? `version=${version}&` : '';
  return apiRequestWifi(`/presence/telephone?${known}attendre=20`);
}

export type RevealedCode = { ok: true; code: string; expiresAt: string } | { ok: false; raison: PresenceReason };

/** The six digits themselves. Whoever asks for them keeps them in memory only. Never fails: read the result. */
export async function voirCodePresence(id: string, read = apiRequestWifi): Promise<RevealedCode> {
  try {
    const parsed = parseObject(await read(`/presence/telephone?voir=${encodeURIComponent(id)}`)) ?? {};
    const { code, expiresAt } = parsed;
    const complete =
      parsed.ok === true && parsed.id === id && typeof code === 'string' && typeof expiresAt === 'string';
    return complete && /^\d{6}$/.test(code) ? { ok: true, code, expiresAt } : { ok: false, raison: 'inconnue' };
  } catch (failure) {
    return { ok: false, raison: classerEchecPresence(failure) };
  }
}

/** The user did not ask for these writes: all codes and series of the account go, and the computer is warned. */
export const withdrawPresenceCodes = (): Promise<unknown> =>
  apiRequestWifi('/presence/telephone/pas-moi', { method: 'POST', body: {} });

export const closePresenceSeries = (serie: string): Promise<unknown> =>
  apiRequestWifi('/presence/telephone/fermer-serie', { method: 'POST', body: { serie } });

/** An administrator signs out: the server computer stops sending codes to this phone. */
export const leavePresence = (): Promise<unknown> | undefined =>
  isAdmin() ? apiRequest('/presence/lecteurs/deconnexion', { method: 'POST', body: {} }) : undefined;
