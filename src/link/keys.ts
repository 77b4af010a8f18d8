import { platform } from './platform';

/** Local storage keys of the session and of the link settings. Other stations and older versions rely on these names. */
export const STORAGE_KEYS = {
  serverCode: 'zuvi.mobile.roomCode',
  machine: 'zuvi.mobile.machineId',
  pairing: 'zuvi.mobile.pairingToken',
  token: 'zuvi.mobile.authToken',
  tokenTime: 'zuvi.mobile.authTokenAt',
  refreshToken: 'zuvi.mobile.refreshToken',
  user: 'zuvi.mobile.user',
  warehouse: 'zuvi.mobile.warehouseId',
  lastWarehouse: 'zuvi.mobile.lastWarehouse',
  logoutReason: 'zuvi.mobile.logoutReason',
  wifi: 'zuvi.mobile.wifiLocal',
  forgottenWifi: 'zuvi.mobile.wifiOublie',
  route: 'zuvi.mobile.chemin',
  language: 'zuviMobile_langue',
} as const;

/** Whether the server computer will recognise a repeated send by this key. */
export function isValidIdempotencyKey(key: unknown): key is string {
  return typeof key === 'string' && /^[A-Za-z0-9-]{16,64}$/.test(key);
}

/** A UUID version 4, also on web views without a generator of their own. */
export function nouvelUuid(): string {
  if (platform.uuid) return platform.uuid();
  const bytes = randomBytes(16);
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  const hex = hexadecimal(bytes);
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20)].join('-');
}

/** An id for a new record: the prefix, the time in ms, and so many random digits. */
export const nouvelIdPrefixe = (prefix: string, randomDigits = 4): string =>
  `${prefix}${platform.now()}${randomText(randomDigits)}`;

export const randomText = (digits: number): string => String(randomBelow(10 ** digits)).padStart(digits, '0');

export function randomBelow(limit: number): number {
  const [high = 0, middle = 0, low = 0] = randomBytes(3);
  return ((high << 16) | (middle << 8) | low) % limit;
}

/** A short fingerprint of a text (32 bits, base 36). */
export function empreinteTexte(text: string): string {
  let hash = 5381;
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 33) ^ text.charCodeAt(i)) >>> 0;
  return hash.toString(36);
}

/** An idempotency key from a caller's own text. A short text gets a new key at each call: keep the result. */
export function cleDepuisTexte(value: unknown): string {
  const clean = String(value ?? '')
    .replace(/[^A-Za-z0-9-]/g, '-')
    .replace(/-{2,}/g, '-')
    .replace(/^-+|-+$/g, '');
  return (clean.length < 16 ? `${clean}-${nouvelUuid()}` : clean).slice(0, 64);
}

/** The key of one part of a write, never longer than a key may be. */
export function cleEtape(base: string, suffix: unknown): string {
  const ending =
    String(suffix ?? '')
      .replace(/[^A-Za-z0-9]/g, '')
      .slice(0, 12) || '0';
  return `${base.slice(0, 63 - ending.length)}-${ending}`;
}

export function hexadecimal(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** Random bytes for ids: a web view without a cryptographic source still gets some. */
export function randomBytes(count: number): Uint8Array {
  try {
    return platform.randomBytes(count);
  } catch {
    return Uint8Array.from({ length: count }, () => Math.floor(256 * Math.random()));
  }
}
