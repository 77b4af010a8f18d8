/**
 * What the phone knows of the Wi-Fi, and what follows from it: the link state that the screens show, and whether the
 * relay sleeps. Whoever learns something tells it here, by one of the functions under "What happened"; nothing else
 * changes this knowledge. None of it is stored: each start of the page finds out anew.
 */
import type { Route } from '../errors';
import { STORAGE_KEYS } from '../keys';
import { age, platform, type Stop } from '../platform';
import { isRelayConnected, lireCodeServeur, relay } from '../relay/relay';
import { safely } from '../safely';
import { storedMachineId } from '../session';
import { pontLanPresent } from './pontLan';
import { stateFromCode, type WifiState } from './probe';
import { clearSuspicion, forgetCertificates, forgetSuspects } from './wifiCertificates';
import {
  clearWifiLocal,
  ecrireChemin,
  effacerWifiOublie,
  keepForgottenWifi,
  lireChemin,
  lireWifiLocal,
  type RouteSetting,
} from './wifiLocal';
import {
  msgAdresseIntrouvable,
  msgAutreAppareil,
  msgCertificatChange,
  msgDelaiServeur,
  msgErreurTls,
  msgPasDeWifi,
  msgPortFerme,
  msgServeurAncien,
  msgTelephonesWifiDesactives,
  msgWifiSeulInjoignable,
} from './wifiTexts';

/** Whether the server computer can be reached now, and by which road. */
export interface EtatLiaison {
  enLigne: boolean;
  chemin: Route | null;
  reglage: RouteSetting;
  /** "absent": the phone could use the Wi-Fi but is not set up for it. */
  wifi: WifiState | 'absent' | 'pont_absent';
}

/** How the server computer says that its door for phones on the Wi-Fi stands. */
export type DoorCode = 'OK' | 'PORT_FERME' | 'DESACTIVE' | 'SERVEUR_ANCIEN';

interface WifiKnowledge {
  readonly etat: WifiState;
  /** When the Wi-Fi was last found working. */
  readonly dernierOk: number;
  /** When it last told something, good or bad. */
  readonly dernierContact: number;
  /** Why it last failed. */
  readonly dernierCode: string | null;
  /** The last probe failed because the server computer answered too late. */
  readonly serveurLent: boolean;
}

const NOTHING_KNOWN: WifiKnowledge = {
  etat: 'inconnu',
  dernierOk: 0,
  dernierContact: 0,
  dernierCode: null,
  serveurLent: false,
};
const RELAY_FAILURE_RECENT_MS = 30_000;

let known = NOTHING_KNOWN;
let doorCode: DoorCode | null = null;
/** When the relay last did not open; 0 once it has. */
let relayFailedAt = 0;

// Reading the state

export const wifiKnowledge = (): WifiKnowledge => known;
export const etatWifi = (): WifiState => known.etat;
export const wifiEnDelai = (): boolean => known.etat === 'injoignable' && known.dernierCode === 'DELAI';
export const serveurTropAncien = (): boolean => known.etat === 'desactive' && known.dernierCode === 'SERVEUR_ANCIEN';
export const codeInfoWifi = (): DoorCode | null => doorCode;

export function codeErreurWifi(): string | null {
  const { etat, dernierCode } = known;
  // The server computer says that its port is open: the phone is on another network.
  const elsewhere =
    dernierCode === 'PORT_FERME' && etat === 'injoignable' && doorCode === 'OK' && relaiAutorise(lireChemin());
  return elsewhere ? 'INJOIGNABLE' : dernierCode;
}

/** The phone has all it needs to try the Wi-Fi. */
export const wifiUtilisable = (setting: RouteSetting): boolean =>
  setting !== 'internet' &&
  pontLanPresent() &&
  lireWifiLocal() !== null &&
  /^[0-9a-f]{64}$/.test(platform.local.read(STORAGE_KEYS.pairing) ?? '') &&
  storedMachineId() !== null;

export const relaiAutorise = (setting: RouteSetting): boolean => setting !== 'wifi' && lireCodeServeur() !== '';

/** Trying the relay now would most likely cost its time limit. */
export const relaiEnDifficulte = (recentMs = RELAY_FAILURE_RECENT_MS): boolean =>
  !isRelayConnected() && (!platform.online() || age(relayFailedAt) < recentMs);

/** A slow server computer on the Wi-Fi is still the best road when the Internet is none. */
export function lenteurToleree(setting: RouteSetting, usable: boolean): boolean {
  const relayReady = relaiAutorise(setting) && platform.online() && isRelayConnected();
  return usable && known.etat === 'injoignable' && known.serveurLent && !relayReady;
}

/** The sentence that says why the Wi-Fi cannot serve now. */
export function raisonWifi(setting: RouteSetting): string {
  const { etat, dernierCode } = known;
  if (setting === 'wifi' && (etat === 'injoignable' || etat === 'inconnu')) return msgWifiSeulInjoignable;
  if (etat === 'empreinte') return msgCertificatChange;
  if (etat === 'desactive') return serveurTropAncien() ? msgServeurAncien : msgTelephonesWifiDesactives;
  if (etat === 'pas_de_wifi') return msgPasDeWifi;
  if (dernierCode === 'AUTRE_APPAREIL') return msgAutreAppareil;
  if (dernierCode === 'PORT_FERME') return msgPortFerme;
  if (dernierCode === 'ERREUR_TLS') return msgErreurTls;
  if (dernierCode === 'DELAI') return msgDelaiServeur;
  return setting === 'wifi' ? msgWifiSeulInjoignable : msgAdresseIntrouvable;
}

export function etatLiaison(): EtatLiaison {
  const reglage = lireChemin();
  const usable = wifiUtilisable(reglage);
  const wifiServes = usable && (known.etat === 'ok' || lenteurToleree(reglage, usable));
  const withoutRelay = reglage === 'wifi' || (usable && !relaiAutorise(reglage));
  const chemin = wifiServes || (withoutRelay && usable) ? 'wifi' : withoutRelay ? null : 'internet';
  return {
    enLigne: chemin === 'internet' ? platform.online() && isRelayConnected() : wifiServes,
    chemin,
    reglage,
    wifi: usable ? known.etat : pontLanPresent() ? 'absent' : 'pont_absent',
  };
}

// What happened

/** The server computer answered over the Wi-Fi. */
export function marquerWifiOk(): void {
  known = { ...known, dernierContact: platform.now() };
  changerEtatWifi('ok');
}

/** A request failed over the Wi-Fi. False when that only concerns the request and says nothing about the Wi-Fi. */
export function noterEchecWifi(code: string): boolean {
  const wasSlow = known.serveurLent;
  const state = stateFromCode(code);
  known = { ...known, serveurLent: false, dernierContact: state ? platform.now() : known.dernierContact };
  if (state) changerEtatWifi(state, code);
  else if (wasSlow) notifierLiaison();
  return state !== undefined;
}

/** No address answered a probe as it should. Without a conclusion, the state stays as it was. */
export function noteLostProbe(conclusion?: { state: WifiState; code: string }): void {
  known = { ...known, dernierContact: platform.now() };
  if (!conclusion) return;
  known = { ...known, serveurLent: conclusion.code === 'DELAI' };
  changerEtatWifi(conclusion.state, conclusion.code);
}

/** The server computer told how its door for phones stands. */
export function noteWifiInfo(code: DoorCode): void {
  doorCode = code;
  const refusesPhones = code === 'DESACTIVE' || code === 'SERVEUR_ANCIEN';
  if (refusesPhones && lireWifiLocal()) changerEtatWifi('desactive', code);
  else notifierLiaison();
}

/** The server computer still has the certificate `reference`: the others met at its addresses are other devices'. */
export function confirmerEmpreintesEtrangeres(reference: string): void {
  if (!clearSuspicion(reference)) return;
  known = { ...known, serveurLent: false };
  changerEtatWifi('injoignable', 'AUTRE_APPAREIL');
}

/** A request found the relay closed and could not open it. */
export function noteRelayFailure(): void {
  relayFailedAt = platform.now();
}

export function noteRelay(connected: boolean): void {
  if (connected) relayFailedAt = 0;
  notifierLiaison();
}

/** Everything known of the Wi-Fi is to be found out anew. */
export function resetWifi(): void {
  known = NOTHING_KNOWN;
  forgetSuspects();
  notifierLiaison();
}

/** The phone is no longer set up for the Wi-Fi. `parLaPersonne`: nor is it set up again by itself for that certificate. */
export function oublierWifiLocal({ parLaPersonne = false } = {}): void {
  const config = lireWifiLocal();
  clearWifiLocal();
  if (parLaPersonne && config) keepForgottenWifi(config.empreinte);
  else effacerWifiOublie();
  if (lireChemin() === 'wifi') ecrireChemin('auto');
  forgetCertificates();
  doorCode = null;
  resetWifi();
}

export function changerEtatWifi(etat: WifiState, code: string | null = known.dernierCode): void {
  known = { ...known, etat, dernierCode: code };
  if (etat === 'ok') {
    known = { ...known, dernierOk: platform.now(), dernierCode: null, serveurLent: false };
    forgetSuspects();
  }
  notifierLiaison();
}

// Telling it

const subscribers = new Set<(state: EtatLiaison) => void>();
let lastTold = '';

export function onEtatLiaison(subscriber: (state: EtatLiaison) => void): Stop {
  subscribers.add(subscriber);
  return () => void subscribers.delete(subscriber);
}

/** After every change of state, setting, network or relay: lets the relay sleep or wakes it, and tells the screens. */
export function notifierLiaison(): void {
  // Storage that refuses: the screens keep what they show.
  safely(() => {
    adaptRelay();
    const state = etatLiaison();
    const key = [state.enLigne, state.chemin, state.reglage, state.wifi, codeErreurWifi()].join('|');
    if (key === lastTold) return;
    lastTold = key;
    for (const subscriber of [...subscribers]) {
      // A listener changed the state: everybody has been told the newer one.
      if (key !== lastTold) return;
      safely(() => subscriber(state));
    }
  });
}

let relayAsleep = false;

/**
 * | the Wi-Fi | the relay |
 * | --- | --- |
 * | serves, or is the only road allowed | sleeps |
 * | is not known yet | stays as it is |
 * | does not serve, or slowly | is open, so that it can take over |
 *
 * Only a change counts: a request that falls back on the relay keeps it open while the Wi-Fi serves.
 */
function adaptRelay(): void {
  const { wifi, reglage } = etatLiaison();
  if (wifi === 'inconnu' && relaiAutorise(reglage)) return;
  const maySleep = wifi === 'ok' || !relaiAutorise(reglage);
  if (maySleep === relayAsleep) return;
  // The relay calls `notifierLiaison` in its turn: noted before it is asked for anything.
  relayAsleep = maySleep;
  if (maySleep) relay.veille();
  else relay.connect().catch(() => {});
}
