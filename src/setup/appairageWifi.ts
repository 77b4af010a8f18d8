import { platform } from '../link/platform';
import { lireCodeServeur, oublierCodeServeur } from '../link/relay/relay';
import { messageErreurApi } from '../link/serverTexts';
import { getMachineId, modeleTelephone, setPairingToken } from '../link/session';
import { marquerWifiOk } from '../link/wifi/etatWifi';
import { type BridgeCode, lanProbe, lanRequest, parseObject } from '../link/wifi/pontLan';
import {
  codeDeControle,
  enregistrerWifiLocal,
  lireChemin,
  lireWifiLocal,
  parseAdresseWifi,
} from '../link/wifi/wifiLocal';
import { reglerChemin } from '../link/wifi/wifiProbes';
import {
  messageCertificatCourt,
  messageErreurWifi,
  msgAdresseIntrouvable,
  msgErreurTls,
  msgServeurAncien,
  msgTelephonesWifiDesactives,
} from '../link/wifi/wifiTexts';

/** A server computer on the Wi-Fi, recognised by its certificate. */
export interface WifiServer {
  /** Its private IPv4 address. */
  host: string;
  port: number;
  /** SHA-256 of its certificate: 64 lower-case hexadecimal digits. */
  empreinte: string;
}

/** `code`: the digits that the user compares with those on the server computer before typing the PIN. */
export type ResultatSondeWifi = ({ ok: true; code: string } & WifiServer) | { ok: false; erreur: string };

export class ErreurAppairageWifi extends Error {
  constructor(
    message: string,
    /** Why the request failed on its way; absent when the server computer answered and refused. */
    readonly code: BridgeCode | undefined,
    /** False only when the server computer certainly received nothing. */
    readonly envoye: boolean,
  ) {
    super(message);
    this.name = 'ErreurAppairageWifi';
  }
}

export const msgDoNotPair =
  "N'appariez pas ce téléphone : un autre appareil se fait peut-être passer pour le poste serveur. Prévenez le responsable.";
const msgNotInNetworkMode =
  'Le poste serveur n’est pas en mode réseau : activez-le dans Paramètres › Préférences › Mode réseau';

/** Looks who answers at an address, as the user typed it or already known. Stores nothing and never fails. */
export async function sonderServeurWifi(
  address: string | Pick<WifiServer, 'host' | 'port'>,
): Promise<ResultatSondeWifi> {
  const target = typeof address === 'string' ? parseAdresseWifi(address) : ({ ok: true, ...address } as const);
  if (!target.ok) return target;
  const { host, port } = target;
  const answer = await lanProbe(host, port, 4000);
  if (!answer.ok) return { ok: false, erreur: messageErreurWifi(answer.code) };
  const refusal = pingRefusal(answer.status, parseObject(answer.texte));
  if (refusal) return { ok: false, erreur: refusal };
  try {
    const { empreinte } = answer;
    return { ok: true, host, port, empreinte, code: await codeDeControle(empreinte) };
  } catch {
    return { ok: false, erreur: msgErreurTls };
  }
}

/** Why whoever answered is no server computer for phones, or nothing. */
function pingRefusal(status: number, ping: Record<string, unknown> | null): string | undefined {
  if (status !== 200 || !ping) {
    const standalone = status === 403 && /standalone/i.test(String(ping?.error));
    return standalone ? msgTelephonesWifiDesactives : msgAdresseIntrouvable;
  }
  if (ping.mode !== 'server') return msgNotInNetworkMode;
  if (typeof ping.lanMobileEnabled !== 'boolean') return msgServeurAncien;
  return ping.lanMobileEnabled ? undefined : msgTelephonesWifiDesactives;
}

/**
 * Makes this phone known to the server computer with exactly this certificate. `memePoste`: it is surely the one that
 * the phone already works with. Fails with an `ErreurAppairageWifi`, and has then stored nothing.
 */
export async function appairerWifi(server: WifiServer, pin: string, { memePoste = false } = {}): Promise<void> {
  const { host, port, empreinte } = server;
  const answer = await lanRequest({
    host,
    port,
    method: 'POST',
    path: '/api/_network/pair',
    empreinte,
    body: JSON.stringify({ machineId: getMachineId(), pin, clientName: 'ZUVI Mobile', ...modeleTelephone() }),
    connectTimeoutMs: 4000,
    timeoutMs: 20_000,
  });
  if (!answer.ok) {
    const { code, envoye } = answer;
    throw new ErreurAppairageWifi(messageCertificatCourt(messageErreurWifi(code)), code, envoye);
  }
  const body = parseObject(answer.texte);
  if (answer.status !== 200 || body?.success !== true || typeof body.token !== 'string' || !body.token) {
    throw new ErreurAppairageWifi(messageErreurApi(answer.status, body?.error), undefined, true);
  }
  setPairingToken(body.token);
  keepServer(server, memePoste);
}

function keepServer({ host, port, empreinte }: WifiServer, memePoste: boolean): void {
  const config = lireWifiLocal();
  const known = memePoste || (config?.source === 'serveur' && config.empreinte === empreinte);
  // The code may lead to another server computer. Once a user has signed in, this one tells its own.
  if (!known && lireCodeServeur()) oublierCodeServeur();

  const majLe = platform.now();
  const alreadyListed =
    config?.empreinte === empreinte && config.port === port && [config.adresse, ...config.adresses].includes(host);
  enregistrerWifiLocal(
    alreadyListed
      ? { ...config, adresse: host, majLe }
      : { v: 1, adresses: [host], adresse: host, port, empreinte, source: 'saisie', majLe },
  );
  if (lireChemin() === 'internet') reglerChemin('auto');
  marquerWifiOk();
}
