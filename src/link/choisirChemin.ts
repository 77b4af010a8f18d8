import type { HeaderMap, ReponseTransport } from './envelope';
import { ErreurLiaison, messageOf } from './errors';
import { age } from './platform';
import { relay } from './relay/relay';
import { UnsentError } from './relay/relayRoom';
import {
  etatWifi,
  noteRelayFailure,
  noterEchecWifi,
  raisonWifi,
  relaiAutorise,
  relaiEnDifficulte,
  wifiKnowledge,
  wifiUtilisable,
} from './wifi/etatWifi';
import { pontLanPresent } from './wifi/pontLan';
import { type WifiState, wifiBloque } from './wifi/probe';
import { envoyerParWifiAvecEtag, wifiError } from './wifi/sendByWifi';
import { lireChemin, type RouteSetting } from './wifi/wifiLocal';
import { demarrerSondesPeriodiques, probeRunning, sonderAdresses } from './wifi/wifiProbes';
import { msgMettreAJourApp, msgWifiCoupe, msgWifiSeulInjoignable } from './wifi/wifiTexts';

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
