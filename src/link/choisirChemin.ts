import {
  type ApiAnswer,
  etagCache,
  type HeaderMap,
  newRequestId,
  openEnvelope,
  type RequestEnvelope,
  withEtag,
} from './envelope';
import { ErreurLiaison, messageOf, type Route } from './errors';
import {
  etatWifi,
  marquerWifiOk,
  noteRelayFailure,
  noterEchecWifi,
  raisonWifi,
  relaiAutorise,
  relaiEnDifficulte,
  wifiKnowledge,
  wifiUtilisable,
} from './etatWifi';
import { STORAGE_KEYS } from './keys';
import { age, platform } from './platform';
import { type LanCallFailure, lanRequest, parseObject, pontLanPresent } from './pontLan';
import { type WifiState, wifiBloque } from './probe';
import { relay } from './relay';
import { UnsentError } from './relayRoom';
import { refusesPhone } from './serverTexts';
import { storedMachineId } from './session';
import { estEmpreinteEtrangere, noterEmpreinteSuspecte } from './wifiCertificates';
import { lireChemin, lireWifiLocal, type RouteSetting } from './wifiLocal';
import { demarrerSondesPeriodiques, probeRunning, sonderAdresses } from './wifiProbes';
import {
  messageErreurWifi,
  msgAdresseIntrouvable,
  msgAutreAppareil,
  msgMettreAJourApp,
  msgReponseIllisible,
  msgTelephonesWifiDesactives,
  msgWifiCoupe,
  msgWifiSeulInjoignable,
} from './wifiTexts';

export interface ReponseTransport extends ApiAnswer {
  chemin: Route;
}

export interface RouteOptions {
  /** The request can change something in the user's name. */
  ecriture?: boolean;
  /** Once it may have reached the server computer, it must not travel again: all writes, sign-in and pairing included. */
  sansRenvoi?: boolean;
  wifiSeulement?: boolean;
}

type RequestParts = [method: string, path: string, body: unknown, headers: HeaderMap];

const OK_RECENT_MS = 30_000;
const CONTACT_RECENT_MS = 10_000;
/**
 * A Wi-Fi whose probe is answered too late may swallow every request: the relay is tried first. Where the relay does not
 * open, the slow Wi-Fi is all there is, and requests go there at once for this long.
 */
const RELAY_PAUSE_WHEN_SLOW_MS = 300_000;

/**
 * Sends one request by the Wi-Fi or by the Internet relay. A write that may have reached the server computer by one
 * road never travels by the other: it would be recorded twice. Fails with an `ErreurLiaison` only.
 */
export async function choisirChemin(
  method: string,
  path: string,
  body: unknown,
  headers: HeaderMap,
  { ecriture = false, sansRenvoi = false, wifiSeulement = false }: RouteOptions = {},
): Promise<ReponseTransport> {
  const request: RequestParts = [method, path, body, headers];
  const setting = lireChemin();
  if (!wifiUtilisable(setting)) {
    if (setting !== 'wifi' && !wifiSeulement) return envoyerParRelai(...request, ecriture);
    const message = pontLanPresent() ? msgWifiSeulInjoignable : msgMettreAJourApp;
    throw new ErreurLiaison(message, { envoye: false, chemin: null, code: 'WIFI_INUTILISABLE' });
  }

  demarrerSondesPeriodiques();
  const relaiPossible = !wifiSeulement && relaiAutorise(setting);
  let route = chooseRoute(currentFacts(relaiPossible));
  if (route === 'sonder') {
    const probeResult = await sonderAdresses('requete');
    route = chooseRoute({ ...currentFacts(relaiPossible), probeResult });
  }
  if (route === 'relai') return byRelayElseWifi(request, setting);
  if (route === 'wifi' && relaiPossible) return byWifiElseRelay(request, ecriture, ecriture || sansRenvoi);
  if (route === 'wifi') return byWifiOnly(request, setting);
  throw noRoute(setting, 'INJOIGNABLE');
}

/** Everything that the route of a request depends on. */
export interface RouteFacts {
  etat: WifiState;
  /** The Wi-Fi worked a moment ago. */
  okRecent: boolean;
  /** The Wi-Fi told something a moment ago, good or bad. */
  contactRecent: boolean;
  sondeEnCours: boolean;
  /** The result of the probe that this very request waited for. */
  probeResult?: WifiState;
  relaiPossible: boolean;
  relaiEnDifficulte: boolean;
}

/** "sonder": nobody knows yet; ask again with the result of a probe. */
export function chooseRoute(facts: RouteFacts): 'wifi' | 'relai' | 'sonder' | 'aucune' {
  if (facts.probeResult === undefined) {
    if (facts.etat === 'ok' && facts.okRecent) return 'wifi';
    if (facts.etat === 'inconnu' || !facts.contactRecent || facts.sondeEnCours) return 'sonder';
  }
  if (facts.probeResult === 'ok') return 'wifi';
  if (wifiBloque(facts.etat)) return facts.relaiPossible ? 'relai' : 'aucune';
  return facts.relaiPossible && !facts.relaiEnDifficulte ? 'relai' : 'wifi';
}

function currentFacts(relaiPossible: boolean): RouteFacts {
  const { etat, dernierOk, dernierContact, serveurLent } = wifiKnowledge();
  return {
    etat,
    okRecent: age(dernierOk) < OK_RECENT_MS,
    contactRecent: age(dernierContact) <= CONTACT_RECENT_MS,
    sondeEnCours: probeRunning(),
    relaiPossible,
    relaiEnDifficulte: relaiEnDifficulte(serveurLent ? RELAY_PAUSE_WHEN_SLOW_MS : undefined),
  };
}

// The three ways to go

/** The relay must be open before the request leaves: while it is not, the Wi-Fi may carry any request. */
async function byRelayElseWifi(request: RequestParts, setting: RouteSetting): Promise<ReponseTransport> {
  try {
    return await envoyerParRelai(...request, true);
  } catch (error) {
    const relayFailure = error as ErreurLiaison;
    if (relayFailure.code !== 'RELAI_CONNEXION') throw relayFailure;
    if (wifiBloque(etatWifi())) {
      const relayIsPrecise = etatWifi() === 'pas_de_wifi' && !ECHECS_RELAI_GENERIQUES.test(relayFailure.message);
      throw relayIsPrecise ? relayFailure : noRoute(setting, 'RELAI_CONNEXION');
    }
    return envoyerParWifiAvecEtag(...request).catch((cause) => {
      const wifiFailure = wifiFailureOf(cause);
      noterEchecWifi(wifiFailure.code);
      throw wifiFailure.envoye ? wifiFailure : preciserEchecRelai(wifiFailure, relayFailure);
    });
  }
}

async function byWifiElseRelay(request: RequestParts, isWrite: boolean, onlyOnce: boolean): Promise<ReponseTransport> {
  try {
    return await envoyerParWifiAvecEtag(...request);
  } catch (error) {
    const wifiFailure = wifiFailureOf(error);
    noterEchecWifi(wifiFailure.code);
    if (onlyOnce && wifiFailure.envoye) throw wifiFailure;
    return envoyerParRelai(...request, isWrite).catch((relayFailure: ErreurLiaison) => {
      throw isWrite && relayFailure.envoye ? relayFailure : preciserEchecRelai(wifiFailure, relayFailure);
    });
  }
}

async function byWifiOnly(request: RequestParts, setting: RouteSetting): Promise<ReponseTransport> {
  const doubtful = etatWifi() !== 'ok';
  try {
    return await envoyerParWifiAvecEtag(...request);
  } catch (error) {
    const failure = wifiFailureOf(error);
    const { envoye, code } = failure;
    const classified = noterEchecWifi(code);
    if (!doubtful || !classified || envoye) throw failure;
    throw new ErreurLiaison(raisonWifi(setting), { envoye, chemin: 'wifi', code });
  }
}

const noRoute = (setting: RouteSetting, code: string) =>
  new ErreurLiaison(raisonWifi(setting), { envoye: false, chemin: null, code: wifiKnowledge().dernierCode ?? code });

/** What the relay says when it could not be reached, without saying why. */
const ECHECS_RELAI_GENERIQUES =
  /^(?:Erreur WebSocket|Délai de connexion dépassé|Connexion relay fermée|Connexion relay échouée|Connexion interrompue|Erreur relay|Impossible d'ouvrir la connexion\b)/;

/** Both roads failed: the user reads the reason that helps, the Wi-Fi's unless the relay said something definite. */
function preciserEchecRelai(reason: ErreurLiaison, failure: ErreurLiaison): ErreurLiaison {
  if (!ECHECS_RELAI_GENERIQUES.test(failure.message)) return failure;
  return new ErreurLiaison(reason.message, { envoye: failure.envoye, chemin: null, code: reason.code });
}

function wifiFailureOf(error: unknown): ErreurLiaison {
  if (error instanceof ErreurLiaison) return error;
  return wifiError(msgWifiCoupe, 'ERREUR_INTERNE', true);
}

const wifiError = (message: string, code: string, envoye: boolean) =>
  new ErreurLiaison(message, { envoye, chemin: 'wifi', code });

// By the relay

/** `connecterDabord`: a write that did not even find the relay is known not to be recorded. */
async function envoyerParRelai(
  method: string,
  path: string,
  body: unknown,
  headers: HeaderMap,
  connecterDabord: boolean,
): Promise<ReponseTransport> {
  if (connecterDabord) {
    try {
      await relay.connect();
    } catch (error) {
      noteRelayFailure();
      throw relayError(error, 'RELAI_CONNEXION', false);
    }
  }
  try {
    return { ...(await relay.request(method, path, body, headers)), chemin: 'internet' };
  } catch (error) {
    throw relayError(error, 'RELAI', !(error instanceof UnsentError));
  }
}

const relayError = (error: unknown, code: string, envoye: boolean) =>
  new ErreurLiaison(messageOf(error) || 'Connexion relay échouée', {
    envoye,
    chemin: 'internet',
    code,
  });

// By the Wi-Fi

/** As the relay does: compressed answers, and the same memory of unchanged lists. */
const envoyerParWifiAvecEtag = withEtag<ReponseTransport>(etagCache, envoyerParWifi);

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
