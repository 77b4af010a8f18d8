/** What the server computer says of itself: how phones reach it, by which certificate, and its server code. */
import { apiRequest } from './apiRequest';
import { age, platform, type Stop } from './platform';
import { enregistrerCodeServeur, lireCodeServeur, relay } from './relay/relay';
import { FORMAT_CODE_SERVEUR } from './relay/relayRoom';
import { getAuthToken, getPairingToken } from './session';
import { shareRunning } from './shareRunning';
import {
  codeErreurWifi,
  codeInfoWifi,
  confirmerEmpreintesEtrangeres,
  type DoorCode,
  type EtatLiaison,
  etatLiaison,
  etatWifi,
  noteWifiInfo,
  onEtatLiaison,
  raisonWifi,
  resetWifi,
  wifiUtilisable,
} from './wifi/etatWifi';
import { parseObject, pontLanPresent } from './wifi/pontLan';
import { retenirEmpreintesEtrangeres } from './wifi/wifiCertificates';
import {
  effacerWifiOublie,
  enregistrerWifiLocal,
  estIpv4Privee,
  isPort,
  lireChemin,
  lireWifiLocal,
  MAX_ADRESSES_WIFI,
  normaliserEmpreinte,
  readForgottenWifi,
} from './wifi/wifiLocal';
import { sonderSiUtile } from './wifi/wifiProbes';
import { messageErreurWifi, msgInternetOnly, msgWifiNotSetUp } from './wifi/wifiTexts';

const INTERVALLE_INFO_RESEAU = 600_000;

/** When the information last arrived. */
let derniereInfoReseau = 0;
/** By pairing: what was asked of another server computer, before this pairing, is left to end by itself. */
const share = shareRunning<void>();

/**
 * Asks the server computer how phones reach it, and follows: a new address, port or certificate needs no user. Never
 * fails. Callers at the same time share one request.
 */
export async function refreshNetworkInfo(force = false): Promise<void> {
  const pairing = getPairingToken();
  if (!pontLanPresent() || !getAuthToken() || !pairing) return;
  if (!force && age(derniereInfoReseau) < INTERVALLE_INFO_RESEAU) return;
  return share(pairing, () => readNetworkInfo(pairing));
}

async function readNetworkInfo(pairing: string): Promise<void> {
  // The phone may be reset, or paired with another server computer, before the answers arrive.
  const sameServer = () => getPairingToken() === pairing;
  try {
    const info = await apiRequest('/_network/info');
    derniereInfoReseau = platform.now();
    if (sameServer()) appliquerInfoReseau(info);
  } catch {
    derniereInfoReseau = 0;
  }
  if (!sameServer() || etatLiaison().chemin !== 'wifi') return;
  try {
    const status = await apiRequest('/_network/relay-status');
    if (sameServer()) learnServerCode(parseObject(status));
  } catch {
    // The relay's name can wait for the next time.
  }
}

/** On the Wi-Fi the phone learns its server code, so that the relay can take over outside. */
function learnServerCode(status: Record<string, unknown> | null): void {
  const code = typeof status?.roomCode === 'string' ? status.roomCode.trim().toUpperCase() : '';
  const known = lireCodeServeur();
  if (!FORMAT_CODE_SERVEUR.test(code) || code === known) return;
  if (!known && status?.connected !== true) return;
  // A new code closes the relay link, and with it the road of the answers still on their way.
  if (!relay.awaitsAnswer()) enregistrerCodeServeur(code);
}

/** Follows what the server computer says of its own Wi-Fi door. */
export function appliquerInfoReseau(received: unknown): void {
  const info = parseObject(received);
  if (!info || !pontLanPresent()) return;
  const config = lireWifiLocal();
  const door = doorCodeOf(info);
  noteWifiInfo(door);
  // Its door is closed: whoever shows another certificate there is another device.
  if (door === 'PORT_FERME' && config && etatWifi() === 'empreinte') confirmerEmpreintesEtrangeres(config.empreinte);
  if (door !== 'OK') return;

  const empreinte = normaliserEmpreinte(info.lanTlsSha256);
  const port = info.lanHttpsPort;
  const ips = Array.isArray(info.ips) ? [...new Set(info.ips.filter(estIpv4Privee))] : [];
  if (!empreinte || !isPort(port) || ips.length === 0) return;
  if (!config && readForgottenWifi() === empreinte) return;
  effacerWifiOublie();
  const adresse = ips.find((ip) => ip === config?.adresse) ?? null;
  const first = ips.slice(0, MAX_ADRESSES_WIFI);
  const adresses = adresse && !first.includes(adresse) ? [adresse, ...ips.slice(0, MAX_ADRESSES_WIFI - 1)] : first;
  enregistrerWifiLocal({
    v: 1,
    adresses,
    adresse,
    port,
    empreinte,
    source: 'serveur',
    majLe: platform.now(),
  });

  if (config?.empreinte !== empreinte || config.port !== port) resetWifi();
  else if (etatWifi() === 'empreinte') confirmerEmpreintesEtrangeres(empreinte);
  if (etatWifi() !== 'ok') sonderSiUtile();
}

function doorCodeOf({ lanMobileEnabled, lanHttpsEtat }: Record<string, unknown>): DoorCode {
  if (lanMobileEnabled === true) return lanHttpsEtat === 'actif' ? 'OK' : 'PORT_FERME';
  return lanMobileEnabled === false ? 'DESACTIVE' : 'SERVEUR_ANCIEN';
}

/**
 * Whether this certificate, met at a typed address, is the server computer's by its own account; true when it cannot
 * tell. If not, the certificate is remembered as another device's.
 */
export function verifierEmpreinte(received: unknown, fingerprint: string): boolean {
  const info = parseObject(received);
  if (!info) return true;
  const serverOwn = doorCodeOf(info) === 'OK' ? normaliserEmpreinte(info.lanTlsSha256) : null;
  if (serverOwn === fingerprint) return true;
  const reference = serverOwn ?? lireWifiLocal()?.empreinte;
  if (reference) retenirEmpreintesEtrangeres(reference, [fingerprint]);
  appliquerInfoReseau(info);
  return false;
}

export interface DiagnosticWifi {
  texte: string;
  /** The server computer does not answer on the network that the phone is on. */
  ailleurs: boolean;
}

/** Tells the user why the Wi-Fi is not used, or null when there is nothing to say. */
export function diagnosticWifi(): DiagnosticWifi | null {
  if (!pontLanPresent()) return null;
  const setting = lireChemin();
  const here = (texte: string) => ({ texte, ailleurs: false });
  if (setting === 'internet') return here(msgInternetOnly);
  if (!wifiUtilisable(setting)) {
    const code = codeInfoWifi() ?? 'PORT_FERME';
    return here(code === 'OK' ? msgWifiNotSetUp : messageErreurWifi(code));
  }
  if (etatWifi() === 'desactive' || etatWifi() === 'empreinte') return here(raisonWifi(setting));
  if (etatWifi() !== 'injoignable') return null;
  const code = codeErreurWifi() ?? '';
  if (['PORT_FERME', 'ERREUR_TLS'].includes(code)) return here(messageErreurWifi(code));
  if (!['INJOIGNABLE', 'ADRESSE_REFUSEE', 'AUTRE_APPAREIL'].includes(code)) return null;
  return { texte: messageErreurWifi(code), ailleurs: true };
}

/** Asks again when the application comes back to the foreground, and as soon as a certificate raises a doubt. */
export function watchNetworkInfo(): Stop {
  let before: EtatLiaison['wifi'] | undefined;
  const stops = [
    platform.on('zuvi-resume', () => void refreshNetworkInfo()),
    platform.onVisibility(() => {
      if (platform.visible()) void refreshNetworkInfo();
    }),
    onEtatLiaison(({ wifi, reglage }) => {
      const doubt = wifi === 'empreinte' && before !== 'empreinte';
      before = wifi;
      if (doubt && reglage !== 'wifi' && lireCodeServeur()) void refreshNetworkInfo(true);
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
