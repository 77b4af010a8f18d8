import type { Route } from './errors';
import { STORAGE_KEYS } from './keys';
import { age, platform, type Stop } from './platform';
import { pontLanPresent } from './pontLan';
import { stateFromCode, type WifiState } from './probe';
import { isRelayConnected, lireCodeServeur, relay } from './relay';
import {
  clearWifiLocal,
  ecrireChemin,
  effacerWifiOublie,
  keepWifiOublie,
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

const RELAY_FAILURE_RECENT_MS = 30_000;
const MAX_FINGERPRINTS = 8;

/** What the phone knows of the Wi-Fi. Nothing of it is stored: each start of the page finds out anew. */
export const transport = {
  etat: 'inconnu' as WifiState,
  /** When the state last became ok. */
  dernierOk: 0,
  /** When the Wi-Fi last told something, good or bad. */
  dernierContact: 0,
  echecsVerification: 0,
  dernierCode: null as string | null,
  /** The last probe failed because the server computer answered too late. */
  serveurLent: false,
  sondeEnCours: null as { cle: string; resultat: Promise<WifiState> } | null,
  rotation: 0,
  /** Certificates met at the server computer's addresses and not judged yet. */
  empreintesSuspectes: [] as string[],
  /** Certificates known to belong to other devices than the server computer with the certificate `pour`. */
  empreintesEtrangeres: { pour: '', empreintes: [] as string[] },
  /** What the server computer itself last said about phones on its Wi-Fi. */
  infoWifiActif: null as boolean | null,
  codeInfoWifi: null as 'OK' | 'PORT_FERME' | 'DESACTIVE' | 'SERVEUR_ANCIEN' | null,
  dernierEchecRelai: 0,
  relaiEnVeille: false,
  dernierChemin: null as Route | null,
  derniereNotification: '',
};

// Reading the state

export const etatWifi = (): WifiState => transport.etat;
export const wifiEnDelai = (): boolean => transport.etat === 'injoignable' && transport.dernierCode === 'DELAI';
export const serveurTropAncien = (): boolean =>
  transport.etat === 'desactive' && transport.dernierCode === 'SERVEUR_ANCIEN';

export function codeErreurWifi(): string | null {
  const { etat, dernierCode, infoWifiActif } = transport;
  // The server computer says that its port is open: the phone is on another network.
  const elsewhere =
    dernierCode === 'PORT_FERME' && etat === 'injoignable' && infoWifiActif && relaiAutorise(lireChemin());
  return elsewhere ? 'INJOIGNABLE' : dernierCode;
}

/** The phone has all it needs to try the Wi-Fi. */
export function wifiUtilisable(setting: RouteSetting): boolean {
  return (
    setting !== 'internet' &&
    pontLanPresent() &&
    lireWifiLocal() !== null &&
    /^[0-9a-f]{64}$/.test(platform.local.read(STORAGE_KEYS.pairing) ?? '') &&
    /^[A-Za-z0-9-]{1,128}$/.test(platform.local.read(STORAGE_KEYS.machine) ?? '')
  );
}

export const relaiAutorise = (setting: RouteSetting): boolean => setting !== 'wifi' && lireCodeServeur() !== '';

export const relaiEnDifficulte = (): boolean =>
  !isRelayConnected() && (!platform.online() || age(transport.dernierEchecRelai) < RELAY_FAILURE_RECENT_MS);

/** A slow server computer on the Wi-Fi is still the best road when the Internet is none. */
export function lenteurToleree(setting: RouteSetting, usable: boolean): boolean {
  const relayReady = relaiAutorise(setting) && platform.online() && isRelayConnected();
  return usable && transport.etat === 'injoignable' && transport.serveurLent && !relayReady;
}

/** The sentence that says why the Wi-Fi cannot serve now. */
export function raisonWifi(setting: RouteSetting): string {
  const { etat, dernierCode } = transport;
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
  const wifiServes = usable && (transport.etat === 'ok' || lenteurToleree(reglage, usable));
  const withoutRelay = reglage === 'wifi' || (usable && !relaiAutorise(reglage));
  const chemin = wifiServes || (withoutRelay && usable) ? 'wifi' : withoutRelay ? null : 'internet';
  return {
    enLigne: chemin === 'internet' ? platform.online() && isRelayConnected() : wifiServes,
    chemin,
    reglage,
    wifi: usable ? transport.etat : pontLanPresent() ? 'absent' : 'pont_absent',
  };
}

const subscribers = new Set<(state: EtatLiaison) => void>();

export function onEtatLiaison(subscriber: (state: EtatLiaison) => void): Stop {
  subscribers.add(subscriber);
  return () => void subscribers.delete(subscriber);
}

// Changing the state

/** After every change of state, setting, network or relay: lets the relay sleep or wakes it, and tells the screens. */
export function notifierLiaison(): void {
  try {
    adaptRelay(etatLiaison());
    const state = etatLiaison();
    const key = [state.enLigne, state.chemin, state.reglage, state.wifi, codeErreurWifi()].join('|');
    if (key === transport.derniereNotification) return;
    transport.derniereNotification = key;
    for (const subscriber of [...subscribers]) {
      // A listener changed the state: everybody has been told the newer one.
      if (key !== transport.derniereNotification) return;
      tell(subscriber, state);
    }
  } catch {
    // Storage that refuses: the screens keep what they show.
  }
}

/** The relay calls `notifierLiaison` in its turn: the new route is noted before it is asked for anything. */
function adaptRelay({ chemin, wifi, reglage }: EtatLiaison): void {
  const { dernierChemin } = transport;
  transport.dernierChemin = chemin;
  if (chemin === 'wifi' && dernierChemin !== 'wifi') {
    transport.relaiEnVeille = true;
    relay.veille();
  } else if (chemin === 'internet' && transport.relaiEnVeille && wifi !== 'inconnu' && relaiAutorise(reglage)) {
    transport.relaiEnVeille = false;
    relay.connect().catch(() => {});
  }
}

function tell(subscriber: (state: EtatLiaison) => void, state: EtatLiaison): void {
  try {
    subscriber(state);
  } catch {
    // One failing screen does not keep the others in the dark.
  }
}

export function changerEtatWifi(state: WifiState, code: string | null = transport.dernierCode): void {
  transport.etat = state;
  transport.dernierCode = code;
  if (state === 'ok') {
    transport.dernierOk = platform.now();
    transport.dernierCode = null;
    transport.echecsVerification = 0;
    transport.serveurLent = false;
    transport.empreintesSuspectes = [];
  }
  notifierLiaison();
}

/** The server computer answered over the Wi-Fi. */
export function marquerWifiOk(): void {
  transport.dernierContact = platform.now();
  changerEtatWifi('ok');
}

/** False when the failure only concerns its own request and says nothing about the Wi-Fi. */
export function noterEchecWifi(code: string): boolean {
  const wasSlow = transport.serveurLent;
  transport.serveurLent = false;
  const state = stateFromCode(code);
  if (state) {
    transport.dernierContact = platform.now();
    changerEtatWifi(state, code);
  } else if (wasSlow) {
    notifierLiaison();
  }
  return state !== undefined;
}

/** Everything known of the Wi-Fi is to be found out anew. The caller tells the screens. */
export function resetWifi(): void {
  transport.etat = 'inconnu';
  transport.dernierOk = 0;
  transport.dernierContact = 0;
  transport.echecsVerification = 0;
  transport.dernierCode = null;
  transport.serveurLent = false;
  transport.empreintesSuspectes = [];
}

/** The phone is no longer set up for the Wi-Fi. `parLaPersonne`: nor is it set up again by itself for that certificate. */
export function oublierWifiLocal({ parLaPersonne = false } = {}): void {
  const config = lireWifiLocal();
  clearWifiLocal();
  if (parLaPersonne && config) keepWifiOublie(config.empreinte);
  else effacerWifiOublie();
  if (lireChemin() === 'wifi') ecrireChemin('auto');
  resetWifi();
  transport.empreintesEtrangeres = { pour: '', empreintes: [] };
  transport.infoWifiActif = null;
  transport.codeInfoWifi = null;
  notifierLiaison();
}

// Certificates met at the server computer's addresses

export function noterEmpreinteSuspecte(fingerprint: string | undefined): void {
  if (fingerprint) transport.empreintesSuspectes = latest([...transport.empreintesSuspectes, fingerprint]);
}

export const estEmpreinteEtrangere = (reference: string, fingerprint: string | undefined): boolean =>
  transport.empreintesEtrangeres.pour === reference &&
  transport.empreintesEtrangeres.empreintes.includes(fingerprint ?? '');

export function retenirEmpreintesEtrangeres(reference: string, fingerprints: string[]): void {
  const { pour, empreintes: known } = transport.empreintesEtrangeres;
  const added = fingerprints.filter((fingerprint) => fingerprint && fingerprint !== reference);
  const kept = pour === reference ? known : [];
  transport.empreintesEtrangeres = { pour: reference, empreintes: latest([...kept, ...added]) };
}

/** The server computer still has the certificate `reference`: the others belong to other devices. */
export function confirmerEmpreintesEtrangeres(reference: string): void {
  const suspects = transport.empreintesSuspectes.filter((fingerprint) => fingerprint !== reference);
  transport.empreintesSuspectes = [];
  if (suspects.length === 0) return;
  retenirEmpreintesEtrangeres(reference, suspects);
  transport.serveurLent = false;
  changerEtatWifi('injoignable', 'AUTRE_APPAREIL');
}

const latest = (fingerprints: string[]) => [...new Set(fingerprints)].slice(-MAX_FINGERPRINTS);
