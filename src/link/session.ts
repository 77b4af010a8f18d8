import { CLES, hexadecimal } from './cles';
import { age, plateforme } from './plateforme';

export interface MobileUser {
  id: string;
  username: string;
  fullName: string;
  role: string;
  /** The warehouses the user may work in; an empty list places no restriction. */
  warehouseIds: string[];
  /** A non-empty list replaces the default rights of the role. */
  modules: string[] | null;
}

export type RaisonDeconnexion = 'accountDisabled' | 'pairingRevoked';

export const msgCompteDesactive =
  'Votre session a été fermée : ce compte a été désactivé ou supprimé par un administrateur. Demandez-lui de le réactiver, ou connectez-vous avec un autre compte.';

/** The stored user. Never fails: the root screen and the rights test call it while drawing. */
export function currentUser(): MobileUser | null {
  try {
    const user = JSON.parse(plateforme.local.lire(CLES.utilisateur) ?? 'null');
    return typeof user === 'object' && user !== null && !Array.isArray(user) ? user : null;
  } catch {
    return null;
  }
}

export const setCurrentUser = (user: MobileUser) => plateforme.local.ecrire(CLES.utilisateur, JSON.stringify(user));

export const getWarehouseId = () => plateforme.local.lire(CLES.entrepot);
export const setWarehouseId = (id?: string | null) => poser(CLES.entrepot, id);
export const getAuthToken = () => plateforme.local.lire(CLES.jeton);
export const setAuthToken = (jeton: string) => plateforme.local.ecrire(CLES.jeton, jeton);
export const getRefreshToken = () => plateforme.local.lire(CLES.renouvellement);
export const setRefreshToken = (jeton?: string | null) => poser(CLES.renouvellement, jeton);
export const getPairingToken = () => plateforme.local.lire(CLES.appairage);
export const setPairingToken = (jeton?: string | null) => poser(CLES.appairage, jeton);
export const noterHeureJeton = () => plateforme.local.ecrire(CLES.heureJeton, String(plateforme.maintenant()));

/** Time since the access token was obtained, in ms; 0 when that time is not known. */
export function ageJeton(): number {
  const obtenu = Number(plateforme.local.lire(CLES.heureJeton));
  return obtenu > 0 && Number.isFinite(obtenu) ? age(obtenu) : 0;
}

/**
 * Which sign-in of this page is in force. A request outlives a sign-out by up to 95 s: whoever acts on its answer
 * compares this number first, or one user's late answer signs the next one out.
 */
export const numeroConnexion = () => connexions;
let connexions = 0;

/** Opens the session of the user who just signed in, in the warehouse he left last when he may still work there. */
export function ouvrirSession(user: MobileUser, jeton: string, renouvellement?: string | null): void {
  connexions++;
  setAuthToken(jeton);
  setRefreshToken(renouvellement);
  noterHeureJeton();
  setCurrentUser(user);
  sansEchec(() => {
    const { userId, warehouseId } = JSON.parse(plateforme.local.lire(CLES.dernierEntrepot) ?? '{}');
    const permis = user.warehouseIds.length === 0 || user.warehouseIds.includes(warehouseId);
    if (userId === user.id && typeof warehouseId === 'string' && permis) setWarehouseId(warehouseId);
  });
  // The memory serves the very next sign-in only, whoever signs in.
  sansEchec(() => plateforme.local.oublier(CLES.dernierEntrepot));
  clearLogoutReason();
}

/** This phone's lasting name at the server computer, made on first use. It survives even a full reset. */
export function getMachineId(): string {
  const connu = plateforme.local.lire(CLES.machine);
  if (connu) return connu;
  const nouveau = hexadecimal(plateforme.octetsAleatoires(16));
  plateforme.local.ecrire(CLES.machine, nouveau);
  return nouveau;
}

/** The phone's model as the web view tells it, for the server computer's list of phones. */
export function modeleTelephone(): { modele?: string } {
  const [, trouve = ''] = /Android [^;)]*;\s*([^;)]*)/.exec(plateforme.agent) ?? [];
  const modele = trouve
    .replace(/\s+Build\/.*$/, '')
    .replace(/[^A-Za-z0-9 ._+-]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 30);
  return modele.length >= 2 && modele.toLowerCase() !== 'wv' ? { modele } : {};
}

/** Ends the sign-in. The pairing, the link settings and the warehouse for the next sign-in stay. */
export function clearSession(): void {
  const user = currentUser();
  const warehouseId = getWarehouseId();
  if (user && warehouseId) {
    sansEchec(() => plateforme.local.ecrire(CLES.dernierEntrepot, JSON.stringify({ userId: user.id, warehouseId })));
  }
  for (const cle of [CLES.jeton, CLES.utilisateur, CLES.entrepot, CLES.renouvellement]) plateforme.local.oublier(cle);
  sansEchec(() => plateforme.local.oublier(CLES.heureJeton));
  sansEchec(() => plateforme.emettre('zuvi.session.cleared'));
}

export function getLogoutReason(): RaisonDeconnexion | null {
  try {
    const raison = plateforme.local.lire(CLES.raisonDeconnexion);
    return raison === 'accountDisabled' || raison === 'pairingRevoked' ? raison : null;
  } catch {
    return null;
  }
}

export const setLogoutReason = (raison: RaisonDeconnexion) =>
  sansEchec(() => plateforme.local.ecrire(CLES.raisonDeconnexion, raison));

export const clearLogoutReason = () => sansEchec(() => plateforme.local.oublier(CLES.raisonDeconnexion));

function poser(cle: string, valeur?: string | null): void {
  if (valeur) plateforme.local.ecrire(cle, valeur);
  else plateforme.local.oublier(cle);
}

/** For what may fail without stopping what follows: a storage that is full, a native bridge, somebody's listener. */
export function sansEchec<T>(action: () => T): T | undefined {
  try {
    return action();
  } catch {
    return undefined;
  }
}
