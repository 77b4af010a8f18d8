import { CLES } from './cles';
import { plateforme } from './plateforme';
import { SEL_CODE_CONTROLE, TOURS_CODE_CONTROLE } from './reglages';
import { msgAdresseInvalide, msgAdressePublique } from './textesWifi';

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
export type ReglageChemin = 'auto' | 'wifi' | 'internet';

export const DEFAULT_LAN_PORT = 3443;
export const MAX_ADRESSES_WIFI = 8;

/** The port that the server computer shows for its own stations; phones are served on the secure one. */
const PORT_DES_POSTES = 3001;

export function lireWifiLocal(): WifiLocalConfig | null {
  try {
    return validerWifiLocal(JSON.parse(lire(CLES.wifi) ?? 'null'));
  } catch {
    return null;
  }
}

/** An invalid configuration is not stored: the one in place stays. */
export function enregistrerWifiLocal(config: WifiLocalConfig): void {
  const valide = validerWifiLocal(config);
  if (!valide) return;
  ecrire(CLES.wifi, JSON.stringify(valide));
  if (valide.source === 'saisie') effacerWifiOublie();
}

export const wifiLocalConfigure = (): boolean => lireWifiLocal() !== null;

export const effacerWifiLocal = (): void => ecrire(CLES.wifi, null);

/** The certificate of a configuration that the user chose to forget: it is not set up again by itself. */
export function lireWifiOublie(): string | null {
  const empreinte = lire(CLES.wifiOublie);
  return estEmpreinte(empreinte) ? empreinte : null;
}

export const retenirWifiOublie = (empreinte: string): void => ecrire(CLES.wifiOublie, empreinte);
export const effacerWifiOublie = (): void => ecrire(CLES.wifiOublie, null);

export function lireChemin(): ReglageChemin {
  const reglage = lire(CLES.chemin);
  return reglage === 'wifi' || reglage === 'internet' ? reglage : 'auto';
}

/** Stores the setting only: screens call `reglerChemin`, which also acts on it. */
export function ecrireChemin(reglage: ReglageChemin): void {
  ecrire(CLES.chemin, reglage === 'auto' ? null : reglage);
}

/** A copy with exactly the known fields, or null when any of them breaks its rule. */
export function validerWifiLocal(valeur: unknown): WifiLocalConfig | null {
  if (typeof valeur !== 'object' || valeur === null) return null;
  const { v, adresses, adresse, port, empreinte, source, majLe } = valeur as Record<string, unknown>;
  const valide =
    v === 1 &&
    Array.isArray(adresses) &&
    adresses.length >= 1 &&
    adresses.length <= MAX_ADRESSES_WIFI &&
    adresses.every(estIpv4Privee) &&
    (adresse === null || estIpv4Privee(adresse)) &&
    estPort(port) &&
    estEmpreinte(empreinte) &&
    (source === 'saisie' || source === 'serveur') &&
    Number.isFinite(majLe);
  return valide ? ({ v, adresses: [...adresses], adresse, port, empreinte, source, majLe } as WifiLocalConfig) : null;
}

/** Loopback and self-assigned addresses do not count: no server computer is reached there. */
export function estIpv4Privee(texte: unknown): texte is string {
  if (typeof texte !== 'string') return false;
  const nombres = texte.split('.');
  if (nombres.length !== 4 || !nombres.every((n) => /^(0|[1-9]\d{0,2})$/.test(n) && Number(n) <= 255)) return false;
  return estReseauPrive(Number(nombres[0]), Number(nombres[1]));
}

export const estPort = (valeur: unknown): valeur is number =>
  Number.isInteger(valeur) && (valeur as number) >= 1 && (valeur as number) <= 65535;

export const estEmpreinte = (valeur: unknown): valeur is string =>
  typeof valeur === 'string' && /^[0-9a-f]{64}$/.test(valeur);

/** A certificate's fingerprint as servers and people write it, in the one form that is stored and compared. */
export function normaliserEmpreinte(valeur: unknown): string | null {
  if (typeof valeur !== 'string') return null;
  const empreinte = valeur.replace(/[\s:]/g, '').toLowerCase();
  return estEmpreinte(empreinte) ? empreinte : null;
}

export type AdresseSaisie = { ok: true; host: string; port: number } | { ok: false; erreur: string };

/** The server computer's address as the user typed it. */
export function parseAdresseWifi(texte?: string | null): AdresseSaisie {
  let host = (texte ?? '')
    .trim()
    .replace(/^https:\/\//i, '')
    .replace(/\/+$/, '');
  let port = DEFAULT_LAN_PORT;
  const avecPort = /^([^:]*):(\d{1,5})$/.exec(host);
  if (avecPort) {
    host = avecPort[1]!;
    port = Number(avecPort[2]);
    if (!estPort(port)) return { ok: false, erreur: msgAdresseInvalide };
    if (port === PORT_DES_POSTES) port = DEFAULT_LAN_PORT;
  }
  if (estIpv4Privee(host)) return { ok: true, host, port };
  return { ok: false, erreur: estIpv4Publique(host) ? msgAdressePublique : msgAdresseInvalide };
}

/**
 * The 12 digits that the user compares with those on the server computer, to pair with the right machine. They are
 * made slowly on purpose: nobody can search a certificate that gives the same digits.
 */
export async function codeDeControle(empreinte: unknown): Promise<string> {
  const hex = normaliserEmpreinte(empreinte);
  if (!hex) throw new Error('Empreinte invalide');
  if (!plateforme.pbkdf2) throw new Error('PBKDF2 indisponible');
  const secret = Uint8Array.from(hex.match(/../g)!, (octet) => Number.parseInt(octet, 16));
  const derive = await plateforme.pbkdf2(secret, SEL_CODE_CONTROLE, TOURS_CODE_CONTROLE);
  const nombre = derive.reduce((reste, octet) => (reste * 256 + octet) % 1e12, 0);
  return String(nombre)
    .padStart(12, '0')
    .replace(/(\d{4})(?=\d)/g, '$1 ');
}

function estIpv4Publique(host: string): boolean {
  if (!/^\d{1,3}(\.\d{1,3}){3}$/.test(host)) return false;
  const nombres = host.split('.').map(Number);
  return nombres.every((n) => n <= 255) && nombres[0] !== 127 && !estReseauPrive(nombres[0]!, nombres[1]!);
}

function estReseauPrive(premier: number, second: number): boolean {
  return premier === 10 || (premier === 172 && second >= 16 && second <= 31) || (premier === 192 && second === 168);
}

/** Storage that refuses counts as empty: the phone then works over the Internet. */
function lire(cle: string): string | null {
  try {
    return plateforme.local.lire(cle);
  } catch {
    return null;
  }
}

function ecrire(cle: string, valeur: string | null): void {
  try {
    if (valeur === null) plateforme.local.oublier(cle);
    else plateforme.local.ecrire(cle, valeur);
  } catch {
    // The phone keeps what it had.
  }
}
