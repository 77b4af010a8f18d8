/** What the phone stores of its pairing, its sign-in and its user. */
import { hexadecimal, STORAGE_KEYS } from './keys';
import { platform } from './platform';
import { safely } from './safely';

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

export type LogoutReason = 'accountDisabled' | 'pairingRevoked';

export const msgCompteDesactive =
  'Votre session a été fermée : ce compte a été désactivé ou supprimé par un administrateur. Demandez-lui de le réactiver, ou connectez-vous avec un autre compte.';

/** The stored user. Never fails: the root screen and the rights test call it while drawing. */
export function currentUser(): MobileUser | null {
  const user = safely(() => JSON.parse(platform.local.read(STORAGE_KEYS.user) ?? 'null'));
  return typeof user === 'object' && user !== null && !Array.isArray(user) ? withTexts(user) : null;
}

/** Screens draw these fields as they are: what is no text would take the whole page. */
export function withTexts(user: MobileUser): MobileUser {
  const text = (value: unknown) => (typeof value === 'string' ? value : '');
  const username = text(user.username);
  return { ...user, username, fullName: text(user.fullName) || username, role: text(user.role) };
}

export const setCurrentUser = (user: MobileUser) => platform.local.write(STORAGE_KEYS.user, JSON.stringify(user));

export const getWarehouseId = () => platform.local.read(STORAGE_KEYS.warehouse);

export function setWarehouseId(id?: string | null): void {
  store(STORAGE_KEYS.warehouse, id);
  // Whoever has a warehouse again needs no way back to the one before.
  if (id) forgetLastWarehouse();
}

export const getAuthToken = () => platform.local.read(STORAGE_KEYS.token);
export const setAuthToken = (token: string) => platform.local.write(STORAGE_KEYS.token, token);
export const getRefreshToken = () => platform.local.read(STORAGE_KEYS.refreshToken);
export const setRefreshToken = (token?: string | null) => store(STORAGE_KEYS.refreshToken, token);
export const getPairingToken = () => platform.local.read(STORAGE_KEYS.pairing);
export const noterHeureJeton = () => platform.local.write(STORAGE_KEYS.tokenTime, String(platform.now()));

/**
 * Time since the access token was obtained, in ms; 0 when that is not known. A clock that was set back makes no token
 * old: each request would wait for a renewal first. A token that has really ended is renewed when it is refused.
 */
export function tokenAge(): number {
  const obtained = Number(platform.local.read(STORAGE_KEYS.tokenTime));
  return obtained > 0 && Number.isFinite(obtained) ? Math.max(0, platform.now() - obtained) : 0;
}

/** The next pairing may lead to another business: the warehouse for the next sign-in goes with this one. */
export function setPairingToken(token?: string | null): void {
  store(STORAGE_KEYS.pairing, token);
  forgetLastWarehouse();
}

/**
 * Which sign-in of this page is in force. A request outlives a sign-out by up to 95 s: whoever acts on its answer
 * compares this number first, or one user's late answer signs the next one out.
 */
export const signInNumber = () => signIns;
let signIns = 0;

/** Tells from now on whether the user is still signed in as at the call. */
export function watchSignIn(): () => boolean {
  const present = () => `${signIns} ${currentUser()?.id}`;
  const before = present();
  return () => present() === before;
}

/** Whose session this page has ended last. */
let formerUserId: string | undefined;

/**
 * Whether somebody else has worked on this page before. What he has left running may still send: only a restart ends it, or
 * it would leave in the present user's name.
 */
export const followsSomebodyElse = (): boolean => formerUserId !== undefined && formerUserId !== currentUser()?.id;

/** Opens the session of the user who just signed in, in the warehouse he left last when he may still work there. */
export function openSession(user: MobileUser, token: string, refreshToken?: string | null): void {
  signIns++;
  safely(() => forgetPagesOfOthers(user.id));
  setAuthToken(token);
  setRefreshToken(refreshToken);
  noterHeureJeton();
  setCurrentUser(user);
  const warehouseId = lastWarehouse(user);
  if (warehouseId) setWarehouseId(warehouseId);
  // The memory serves the very next sign-in only, whoever signs in.
  forgetLastWarehouse();
  clearLogoutReason();
}

/** The warehouse that the user left last, if he may still work there. */
export function lastWarehouse(user: MobileUser): string | undefined {
  return safely(() => {
    const { userId, warehouseId } = JSON.parse(platform.local.read(STORAGE_KEYS.lastWarehouse) ?? '{}');
    const allowed = user.warehouseIds.length === 0 || user.warehouseIds.includes(warehouseId);
    return userId === user.id && typeof warehouseId === 'string' && allowed ? warehouseId : undefined;
  });
}

const forgetLastWarehouse = () => safely(() => platform.local.remove(STORAGE_KEYS.lastWarehouse));

/** Searches, filters and tabs outlive a sign-out for the same user only. */
function forgetPagesOfOthers(userId: string): void {
  if (platform.session.read(PAGES_OWNER) !== userId) {
    for (const key of platform.session.keys()) if (KEPT_BY_PAGES.test(key)) platform.session.remove(key);
  }
  platform.session.write(PAGES_OWNER, userId);
}
const PAGES_OWNER = 'mobile.owner';
const KEPT_BY_PAGES = /^(mobile|zuvi\.mobile\.(bordereaux|clients))\./;

/** This phone's lasting name at the server computer, if it has one. A damaged one counts as none. */
export function storedMachineId(): string | null {
  const id = platform.local.read(STORAGE_KEYS.machine);
  return id && /^[A-Za-z0-9-]{1,128}$/.test(id) ? id : null;
}

/** The same, made on first use. It survives even a full reset. */
export function getMachineId(): string {
  const known = storedMachineId();
  if (known) return known;
  const next = hexadecimal(platform.randomBytes(16));
  platform.local.write(STORAGE_KEYS.machine, next);
  return next;
}

/** The phone's model as the web view tells it, for the server computer's list of phones. */
export function modeleTelephone(): { modele?: string } {
  const [, found = ''] = /Android [^;)]*;\s*([^;)]*)/.exec(platform.agent) ?? [];
  const modele = found
    .replace(/\s+Build\/.*$/, '')
    .replace(/[^A-Za-z0-9 ._+-]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 30);
  return modele.length >= 2 && modele.toLowerCase() !== 'wv' ? { modele } : {};
}

/** To sign out or to choose another warehouse. The phone remembers this one for `lastWarehouse`. */
export function leaveWarehouse(): void {
  const user = currentUser();
  const warehouseId = getWarehouseId();
  if (user && warehouseId) {
    safely(() => platform.local.write(STORAGE_KEYS.lastWarehouse, JSON.stringify({ userId: user.id, warehouseId })));
  }
  setWarehouseId(null);
}

/** Ends the sign-in. The pairing, the link settings and the warehouse for the next sign-in stay. */
export function clearSession(): void {
  const user = currentUser();
  formerUserId = user?.id ?? formerUserId;
  // Whoever was choosing another warehouse is asked again.
  if (user && !getWarehouseId()) forgetLastWarehouse();
  leaveWarehouse();
  for (const key of [STORAGE_KEYS.token, STORAGE_KEYS.user, STORAGE_KEYS.refreshToken]) platform.local.remove(key);
  safely(() => platform.local.remove(STORAGE_KEYS.tokenTime));
  safely(() => platform.emit('zuvi.session.cleared'));
}

export function getLogoutReason(): LogoutReason | null {
  const reason = safely(() => platform.local.read(STORAGE_KEYS.logoutReason));
  return reason === 'accountDisabled' || reason === 'pairingRevoked' ? reason : null;
}

export const setLogoutReason = (reason: LogoutReason) =>
  safely(() => platform.local.write(STORAGE_KEYS.logoutReason, reason));

export const clearLogoutReason = () => safely(() => platform.local.remove(STORAGE_KEYS.logoutReason));

function store(key: string, value?: string | null): void {
  if (value) platform.local.write(key, value);
  else platform.local.remove(key);
}
