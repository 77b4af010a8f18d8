import {
  etagCache,
  type HeaderMap,
  newRequestId,
  openEnvelope,
  type ReponseTransport,
  type RequestEnvelope,
  withEtag,
} from '../envelope';
import { ErreurLiaison } from '../errors';
import { STORAGE_KEYS } from '../keys';
import { platform } from '../platform';
import { refusesPhone } from '../serverTexts';
import { storedMachineId } from '../session';
import { marquerWifiOk } from './etatWifi';
import { type LanCallFailure, lanRequest, parseObject } from './pontLan';
import { estEmpreinteEtrangere, noterEmpreinteSuspecte } from './wifiCertificates';
import { lireWifiLocal } from './wifiLocal';
import {
  messageErreurWifi,
  msgAdresseIntrouvable,
  msgAutreAppareil,
  msgReponseIllisible,
  msgTelephonesWifiDesactives,
} from './wifiTexts';

/** One request by the Wi-Fi. As the relay does: compressed answers, and the same memory of unchanged lists. */
export const envoyerParWifiAvecEtag = withEtag<ReponseTransport>(etagCache, envoyerParWifi);

/** The request envelope, handed in at the server computer's door for phones. */
async function envoyerParWifi(
  method: string,
  path: string,
  body?: unknown,
  headers: HeaderMap = {},
): Promise<ReponseTransport> {
  const config = lireWifiLocal();
  const host = config?.adresse ?? config?.adresses[0];
  if (!config || !host) throw wifiError(msgAdresseIntrouvable, 'INJOIGNABLE', false);
  const { port, empreinte } = config;
  const requestId = newRequestId();
  const envelope: RequestEnvelope = { type: 'request', requestId, method, path, headers, body: body ?? null };
  const result = await lanRequest({
    host,
    port,
    method: 'POST',
    path: '/api/_lan/request',
    empreinte,
    headers: {
      'X-Pairing-Token': headers['X-Pairing-Token'] ?? platform.local.read(STORAGE_KEYS.pairing) ?? '',
      'X-Machine-Id': headers['X-Machine-Id'] ?? storedMachineId() ?? '',
    },
    body: JSON.stringify(envelope),
    connectTimeoutMs: 4000,
    timeoutMs: 75_000,
  });
  if (!result.ok) throw bridgeFailure(result, empreinte);
  if (result.status !== 200) return readDoorRefusal(result.status, result.texte);

  const answer = parseObject(result.texte);
  const unreadable = wifiError(msgReponseIllisible, 'TRAME_ILLISIBLE', true);
  if (answer?.type !== 'response' || answer.requestId !== requestId) throw unreadable;
  const content = await openEnvelope(answer).catch(() => {
    throw unreadable;
  });
  marquerWifiOk();
  return { ...content, chemin: 'wifi' };
}

function bridgeFailure({ code, envoye, empreinte }: LanCallFailure, expected: string): ErreurLiaison {
  if (code === 'EMPREINTE_DIFFERENTE') {
    if (estEmpreinteEtrangere(expected, empreinte)) return wifiError(msgAutreAppareil, 'AUTRE_APPAREIL', false);
    noterEmpreinteSuspecte(empreinte);
  }
  return wifiError(messageErreurWifi(code), code, envoye);
}

/**
 * The door itself answered: below 500 it let nothing through, from 500 on nobody knows. A withdrawn pairing is an answer
 * like the relay's, for `apiRequest` to act on.
 */
function readDoorRefusal(status: number, text: string): ReponseTransport {
  const refusal = parseObject(text);
  const error = typeof refusal?.error === 'string' ? refusal.error : '';
  const code = typeof refusal?.code === 'string' ? refusal.code : '';
  if (status === 401 && refusesPhone(error)) {
    marquerWifiOk();
    return { status, body: { error }, headers: {}, chemin: 'wifi' };
  }
  const message = `Erreur du serveur (code ${status})`;
  if (status < 400 || status > 499) throw wifiError(message, 'ERREUR_PORTE', true);
  if (code === 'LAN_TELEPHONES_DESACTIVES' || code === 'LAN_HTTPS_SEUL') {
    throw wifiError(msgTelephonesWifiDesactives, code, false);
  }
  if (status === 403 && /^access denied: standalone mode/i.test(error.trim())) {
    throw wifiError(msgTelephonesWifiDesactives, 'MODE_AUTONOME', false);
  }
  throw wifiError((status === 429 && error) || message, code || 'REFUS_PORTE', false);
}

export const wifiError = (message: string, code: string, envoye: boolean) =>
  new ErreurLiaison(message, { envoye, chemin: 'wifi', code });
