import { type ApiRequestOptions, apiRequest } from '../link/apiRequest';
import { lireObjet } from '../link/pontLan';
import { classerEchecPresence, type RaisonPresence } from './raisons';

/** Presence codes confirm writes: they never travel through the Internet relay. */
export function apiRequestWifi<T = unknown>(path: string, options: ApiRequestOptions = {}): Promise<T> {
  return apiRequest<T>(path, { ...options, wifiSeulement: true });
}

/** Answers at once, or, when it is given the version read last, as soon as something has changed. */
export function lirePresence(version: number): Promise<unknown> {
  const connue = version >= 0 ? `version=${version}&` : '';
  return apiRequestWifi(`/presence/telephone?${connue}attendre=20`);
}

export type CodeVu = { ok: true; code: string; expiresAt: string } | { ok: false; raison: RaisonPresence };

/** The six digits themselves. Whoever asks for them keeps them in memory only. Never fails: read the result. */
export async function voirCodePresence(id: string, lire = apiRequestWifi): Promise<CodeVu> {
  try {
    const lu = lireObjet(await lire(`/presence/telephone?voir=${encodeURIComponent(id)}`)) ?? {};
    const { code, expiresAt } = lu;
    const complet = lu.ok === true && lu.id === id && typeof code === 'string' && typeof expiresAt === 'string';
    return complet && /^\d{6}$/.test(code) ? { ok: true, code, expiresAt } : { ok: false, raison: 'inconnue' };
  } catch (echec) {
    return { ok: false, raison: classerEchecPresence(echec) };
  }
}

/** The user did not ask for these writes: all codes and series of the account go, and the computer is warned. */
export const retirerCodesPresence = (): Promise<unknown> =>
  apiRequestWifi('/presence/telephone/pas-moi', { method: 'POST', body: {} });

export const fermerSeriePresence = (serie: string): Promise<unknown> =>
  apiRequestWifi('/presence/telephone/fermer-serie', { method: 'POST', body: { serie } });
