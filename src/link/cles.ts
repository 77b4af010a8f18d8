import { plateforme } from './plateforme';

/** Local storage keys of the session and of the link settings. Other stations and older versions rely on these names. */
export const CLES = {
  codeServeur: 'zuvi.mobile.roomCode',
  machine: 'zuvi.mobile.machineId',
  appairage: 'zuvi.mobile.pairingToken',
  jeton: 'zuvi.mobile.authToken',
  heureJeton: 'zuvi.mobile.authTokenAt',
  renouvellement: 'zuvi.mobile.refreshToken',
  utilisateur: 'zuvi.mobile.user',
  entrepot: 'zuvi.mobile.warehouseId',
  dernierEntrepot: 'zuvi.mobile.lastWarehouse',
  raisonDeconnexion: 'zuvi.mobile.logoutReason',
  wifi: 'zuvi.mobile.wifiLocal',
  wifiOublie: 'zuvi.mobile.wifiOublie',
  chemin: 'zuvi.mobile.chemin',
  langue: 'zuviMobile_langue',
} as const;

/** Whether the server computer will recognise a repeated send by this key. */
export function isValidIdempotencyKey(cle: unknown): cle is string {
  return typeof cle === 'string' && /^[A-Za-z0-9-]{16,64}$/.test(cle);
}

/** A UUID version 4, also on web views without a generator of their own. */
export function nouvelUuid(): string {
  if (plateforme.uuid) return plateforme.uuid();
  const octets = octetsAuHasard(16);
  octets[6] = (octets[6]! & 0x0f) | 0x40;
  octets[8] = (octets[8]! & 0x3f) | 0x80;
  const hex = hexadecimal(octets);
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20)].join('-');
}

/** A short fingerprint of a text (32 bits, base 36). */
export function empreinteTexte(texte: string): string {
  let hachage = 5381;
  for (let i = 0; i < texte.length; i++) hachage = (Math.imul(hachage, 33) ^ texte.charCodeAt(i)) >>> 0;
  return hachage.toString(36);
}

/** An idempotency key from a caller's own text. A short text gets a new key at each call: keep the result. */
export function cleDepuisTexte(valeur: unknown): string {
  const propre = String(valeur ?? '')
    .replace(/[^A-Za-z0-9-]/g, '-')
    .replace(/-{2,}/g, '-')
    .replace(/^-+|-+$/g, '');
  return (propre.length < 16 ? `${propre}-${nouvelUuid()}` : propre).slice(0, 64);
}

/** The key of one part of a write, never longer than a key may be. */
export function cleEtape(base: string, suffixe: unknown): string {
  const fin =
    String(suffixe ?? '')
      .replace(/[^A-Za-z0-9]/g, '')
      .slice(0, 12) || '0';
  return `${base.slice(0, 63 - fin.length)}-${fin}`;
}

export function hexadecimal(octets: Uint8Array): string {
  return Array.from(octets, (octet) => octet.toString(16).padStart(2, '0')).join('');
}

/** Random bytes for ids: a web view without a cryptographic source still gets some. */
export function octetsAuHasard(nombre: number): Uint8Array {
  try {
    return plateforme.octetsAleatoires(nombre);
  } catch {
    return Uint8Array.from({ length: nombre }, () => Math.floor(256 * Math.random()));
  }
}
