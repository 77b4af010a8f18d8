import { apiRequest } from './apiRequest';
import { CLES } from './cles';
import { oublierWifiLocal } from './etatWifi';
import { refreshNetworkInfo } from './infoReseau';
import { oublierToutesLesMarques } from './marques';
import { type Annuler, age, plateforme } from './plateforme';
import { lireCodeServeur, oublierCodeServeur } from './relais';
import {
  clearLogoutReason,
  clearSession,
  currentUser,
  getAuthToken,
  getMachineId,
  type MobileUser,
  modeleTelephone,
  ouvrirSession,
  sansEchec,
  setCurrentUser,
  setPairingToken,
} from './session';

/** Makes this phone known to the server computer whose code is stored, with the PIN shown there. */
export async function pairPhone(pin: string): Promise<{ token: string; machineId: string }> {
  if (!lireCodeServeur()) throw new Error('ID serveur non configuré');
  const machineId = getMachineId();
  const reponse = await apiRequest<{ success?: boolean; token?: string; error?: string } | null>('/_network/pair', {
    method: 'POST',
    body: { machineId, pin, clientName: 'ZUVI Mobile', ...modeleTelephone() },
    skipAuth: true,
  });
  if (reponse?.success !== true || !reponse.token) throw new Error(reponse?.error || 'Pairing échoué');
  setPairingToken(reponse.token);
  return { token: reponse.token, machineId };
}

/** The user as the server computer describes him; older servers leave fields out. */
type ReponseUtilisateur = Pick<MobileUser, 'id' | 'username' | 'role'> & {
  fullName?: string;
  warehouseIds?: unknown;
  modules?: unknown;
};

export async function login(username: string, password: string): Promise<MobileUser> {
  const reponse = await apiRequest<(ReponseUtilisateur & { token?: string; refreshToken?: string }) | null>(
    '/auth/login',
    { method: 'POST', body: { username, password }, skipAuth: true },
  );
  if (!reponse?.token) throw new Error('Réponse serveur invalide (token manquant)');
  const user: MobileUser = {
    id: reponse.id,
    username: reponse.username,
    fullName: reponse.fullName || reponse.username,
    role: reponse.role,
    warehouseIds: liste(reponse.warehouseIds) ?? [],
    modules: liste(reponse.modules),
  };
  ouvrirSession(user, reponse.token, reponse.refreshToken);
  void refreshNetworkInfo(true);
  return user;
}

/** Back to a phone that knows no server computer. Its machine id, its language and the offline receipts stay. */
export function reinitialiserTelephone(): void {
  clearSession();
  clearLogoutReason();
  sansEchec(() => plateforme.local.oublier(CLES.dernierEntrepot));
  setPairingToken(null);
  // Before the Wi-Fi is forgotten: with a code still stored, the link would turn to the relay again.
  oublierCodeServeur();
  oublierWifiLocal();
  sansEchec(() => plateforme.local.oublier(CLES.chemin));
  oublierToutesLesMarques();
}

/** Whether the server computer answers; asked before the phone is paired. */
export async function pingServer(): Promise<{ ok: true; mode: unknown } | { ok: false; error: string }> {
  try {
    const reponse = await apiRequest<{ mode?: unknown } | null>('/_network/ping', { skipAuth: true });
    return { ok: true, mode: reponse?.mode };
  } catch (erreur) {
    return { ok: false, error: (erreur instanceof Error && erreur.message) || 'Serveur injoignable' };
  }
}

const INTERVALLE_UTILISATEUR_MS = 300_000;
let dernierRafraichissement = 0;

/** Follows the user's rights, role and warehouses each time the application comes back to the foreground. */
export const ecouterRetourUtilisateur = (): Annuler =>
  plateforme.surVisibilite(() => {
    if (plateforme.visible()) void rafraichirUtilisateur();
  });

/** Reads the signed-in user again, at most every 5 minutes; true when something that counts has changed. */
export async function rafraichirUtilisateur(): Promise<boolean> {
  if (!currentUser() || !getAuthToken() || age(dernierRafraichissement) < INTERVALLE_UTILISATEUR_MS) return false;
  dernierRafraichissement = plateforme.maintenant();
  try {
    const recu = await apiRequest<Partial<ReponseUtilisateur> | null>('/auth/me');
    // Read after the answer: another user may have signed in while it travelled.
    const user = currentUser();
    if (!user || recu?.id !== user.id) return false;
    const nouveau: MobileUser = {
      ...user,
      fullName: recu.fullName || user.fullName,
      role: recu.role || user.role,
      warehouseIds: liste(recu.warehouseIds) ?? user.warehouseIds ?? [],
      modules: liste(recu.modules),
    };
    if (memesDroits(user, nouveau)) return false;
    setCurrentUser(nouveau);
    sansEchec(() => plateforme.emettre('zuvi.user.updated'));
    return true;
  } catch {
    dernierRafraichissement = 0;
    return false;
  }
}

const memesDroits = (avant: MobileUser, apres: MobileUser) => droits(avant) === droits(apres);
const droits = ({ role, modules, warehouseIds }: MobileUser) =>
  JSON.stringify([role, modules ?? null, warehouseIds ?? []]);

const liste = (valeur: unknown): string[] | null => (Array.isArray(valeur) ? valeur : null);
