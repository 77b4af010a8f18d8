import { CONTROL_CODE_ROUNDS, CONTROL_CODE_SALT } from '../buildSettings';
import { STORAGE_KEYS } from '../keys';
import { platform } from '../platform';
import { safely } from '../safely';
import { msgInvalidAddress, msgPublicAddress } from './wifiTexts';

/** Which server computer to reach over the Wi-Fi, where, and by which certificate it is recognised. */
export interface WifiLocalConfig {
  v: 1;
  /** Private IPv4 addresses of the server computer, the preferred ones first. */
  adresses: string[];
  /** The address that answered last. */
  adresse: string | null;
  port: number;
  /** SHA-256 of its certificate: 64 lower-case hexadecimal digits. */
  empreinte: string;
  /** Set up on this phone, or built from the server computer's own network information. */
  source: 'saisie' | 'serveur';
  majLe: number;
}

/** Which roads to the server computer the user allows. */
export type RouteSetting = 'auto' | 'wifi' | 'internet';

export const DEFAULT_LAN_PORT = 3443;
export const MAX_ADRESSES_WIFI = 8;

/** The port that the server computer shows for its own stations; phones are served on the secure one. */
const STATIONS_PORT = 3001;

export function lireWifiLocal(): WifiLocalConfig | null {
  return validerWifiLocal(safely(() => JSON.parse(read(STORAGE_KEYS.wifi) ?? 'null')));
}

/** An invalid configuration is not stored: the one in place stays. */
export function enregistrerWifiLocal(config: WifiLocalConfig): void {
  const valid = validerWifiLocal(config);
  if (!valid) return;
  write(STORAGE_KEYS.wifi, JSON.stringify(valid));
  if (valid.source === 'saisie') effacerWifiOublie();
}

export const wifiLocalConfigure = (): boolean => lireWifiLocal() !== null;

export const clearWifiLocal = (): void => write(STORAGE_KEYS.wifi, null);

/** The certificate of a configuration that the user chose to forget: it is not set up again by itself. */
export function readForgottenWifi(): string | null {
  const fingerprint = read(STORAGE_KEYS.forgottenWifi);
  return isFingerprint(fingerprint) ? fingerprint : null;
}

export const keepForgottenWifi = (fingerprint: string): void => write(STORAGE_KEYS.forgottenWifi, fingerprint);
export const effacerWifiOublie = (): void => write(STORAGE_KEYS.forgottenWifi, null);

export function lireChemin(): RouteSetting {
  const setting = read(STORAGE_KEYS.route);
  return setting === 'wifi' || setting === 'internet' ? setting : 'auto';
}

/** Stores the setting only: screens call `reglerChemin`, which also acts on it. */
export function ecrireChemin(setting: RouteSetting): void {
  write(STORAGE_KEYS.route, setting === 'auto' ? null : setting);
}

/** A copy with exactly the known fields, or null when any of them breaks its rule. */
function validerWifiLocal(value: unknown): WifiLocalConfig | null {
  if (typeof value !== 'object' || value === null) return null;
  const { v, adresses, adresse, port, empreinte, source, majLe } = value as Record<string, unknown>;
  const valid =
    v === 1 &&
    Array.isArray(adresses) &&
    adresses.length >= 1 &&
    adresses.length <= MAX_ADRESSES_WIFI &&
    adresses.every(estIpv4Privee) &&
    (adresse === null || estIpv4Privee(adresse)) &&
    isPort(port) &&
    isFingerprint(empreinte) &&
    (source === 'saisie' || source === 'serveur') &&
    Number.isFinite(majLe);
  return valid ? ({ v, adresses: [...adresses], adresse, port, empreinte, source, majLe } as WifiLocalConfig) : null;
}

/** Loopback and self-assigned addresses do not count: no server computer is reached there. */
export function estIpv4Privee(text: unknown): text is string {
  if (typeof text !== 'string') return false;
  const numbers = text.split('.');
  if (numbers.length !== 4 || !numbers.every((n) => /^(0|[1-9]\d{0,2})$/.test(n) && Number(n) <= 255)) return false;
  return isPrivateNetwork(Number(numbers[0]), Number(numbers[1]));
}

export const isPort = (value: unknown): value is number =>
  Number.isInteger(value) && (value as number) >= 1 && (value as number) <= 65535;

const isFingerprint = (value: unknown): value is string => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);

/** A certificate's fingerprint as servers and people write it, in the one form that is stored and compared. */
export function normaliserEmpreinte(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const fingerprint = value.replace(/[\s:]/g, '').toLowerCase();
  return isFingerprint(fingerprint) ? fingerprint : null;
}

export type TypedAddress = { ok: true; host: string; port: number } | { ok: false; erreur: string };

/** The server computer's address as the user typed it. */
export function parseAdresseWifi(text?: string | null): TypedAddress {
  let host = (text ?? '')
    .trim()
    .replace(/^https:\/\//i, '')
    .replace(/\/+$/, '');
  let port = DEFAULT_LAN_PORT;
  const withPort = /^([^:]*):(\d{1,5})$/.exec(host);
  if (withPort) {
    host = withPort[1]!;
    port = Number(withPort[2]);
    if (!isPort(port)) return { ok: false, erreur: msgInvalidAddress };
    if (port === STATIONS_PORT) port = DEFAULT_LAN_PORT;
  }
  if (estIpv4Privee(host)) return { ok: true, host, port };
  return { ok: false, erreur: isPublicIpv4(host) ? msgPublicAddress : msgInvalidAddress };
}

/**
 * The 12 digits that the user compares with those on the server computer, to pair with the right machine. They are
 * made slowly on purpose: nobody can search a certificate that gives the same digits.
 */
export async function codeDeControle(fingerprint: unknown): Promise<string> {
  const hex = normaliserEmpreinte(fingerprint);
  if (!hex) throw new Error('Empreinte invalide');
  if (!platform.pbkdf2) throw new Error('PBKDF2 indisponible');
  const secret = Uint8Array.from(hex.match(/../g)!, (byte) => Number.parseInt(byte, 16));
  const derived = await platform.pbkdf2(secret, CONTROL_CODE_SALT, CONTROL_CODE_ROUNDS);
  const digits = derived.reduce((rest, byte) => (rest * 256 + byte) % 1e12, 0);
  return String(digits)
    .padStart(12, '0')
    .replace(/(\d{4})(?=\d)/g, '$1 ');
}

function isPublicIpv4(host: string): boolean {
  if (!/^\d{1,3}(\.\d{1,3}){3}$/.test(host)) return false;
  const numbers = host.split('.').map(Number);
  return numbers.every((n) => n <= 255) && numbers[0] !== 127 && !isPrivateNetwork(numbers[0]!, numbers[1]!);
}

function isPrivateNetwork(first: number, second: number): boolean {
  return first === 10 || (first === 172 && second >= 16 && second <= 31) || (first === 192 && second === 168);
}

/** Storage that refuses counts as empty: the phone then works over the Internet. */
const read = (key: string): string | null => safely(() => platform.local.read(key)) ?? null;

/** What cannot be stored leaves the phone with what it had. */
const write = (key: string, value: string | null): void =>
  safely(() => (value === null ? platform.local.remove(key) : platform.local.write(key, value)));
