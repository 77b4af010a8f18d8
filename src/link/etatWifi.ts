import { CLES } from './cles';
import type { Chemin } from './erreurs';
import { type Annuler, age, plateforme } from './plateforme';
import { pontLanPresent } from './pontLan';
import { isRelayConnected, lireCodeServeur, relais } from './relais';
import { type EtatWifi, etatSelonCode } from './sonde';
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
} from './textesWifi';
import {
  ecrireChemin,
  effacerWifiLocal,
  effacerWifiOublie,
  lireChemin,
  lireWifiLocal,
  type ReglageChemin,
  retenirWifiOublie,
} from './wifiLocal';

/** Whether the server computer can be reached now, and by which road. */
export interface EtatLiaison {
  enLigne: boolean;
  chemin: Chemin | null;
  reglage: ReglageChemin;
  /** "absent": the phone could use the Wi-Fi but is not set up for it. */
  wifi: EtatWifi | 'absent' | 'pont_absent';
}

const ECHEC_RELAI_RECENT_MS = 30_000;
const MAX_EMPREINTES = 8;

/** What the phone knows of the Wi-Fi. Nothing of it is stored: each start of the page finds out anew. */
export const transport = {
  etat: 'inconnu' as EtatWifi,
  /** When the state last became ok. */
  dernierOk: 0,
  /** When the Wi-Fi last told something, good or bad. */
  dernierContact: 0,
  echecsVerification: 0,
  dernierCode: null as string | null,
  /** The last probe failed because the server computer answered too late. */
  serveurLent: false,
  sondeEnCours: null as { cle: string; resultat: Promise<EtatWifi> } | null,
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
  dernierChemin: null as Chemin | null,
  derniereNotification: '',
};

// Reading the state

export const etatWifi = (): EtatWifi => transport.etat;
export const wifiEnDelai = (): boolean => transport.etat === 'injoignable' && transport.dernierCode === 'DELAI';
export const serveurTropAncien = (): boolean =>
  transport.etat === 'desactive' && transport.dernierCode === 'SERVEUR_ANCIEN';

export function codeErreurWifi(): string | null {
  const { etat, dernierCode, infoWifiActif } = transport;
  // The server computer says that its port is open: the phone is on another network.
  const ailleurs =
    dernierCode === 'PORT_FERME' && etat === 'injoignable' && infoWifiActif && relaiAutorise(lireChemin());
  return ailleurs ? 'INJOIGNABLE' : dernierCode;
}

/** The phone has all it needs to try the Wi-Fi. */
export function wifiUtilisable(reglage: ReglageChemin): boolean {
  return (
    reglage !== 'internet' &&
    pontLanPresent() &&
    lireWifiLocal() !== null &&
    /^[0-9a-f]{64}$/.test(plateforme.local.lire(CLES.appairage) ?? '') &&
    /^[A-Za-z0-9-]{1,128}$/.test(plateforme.local.lire(CLES.machine) ?? '')
  );
}

export const relaiAutorise = (reglage: ReglageChemin): boolean => reglage !== 'wifi' && lireCodeServeur() !== '';

export const relaiEnDifficulte = (): boolean =>
  !isRelayConnected() && (!plateforme.enLigne() || age(transport.dernierEchecRelai) < ECHEC_RELAI_RECENT_MS);

/** A slow server computer on the Wi-Fi is still the best road when the Internet is none. */
export function lenteurToleree(reglage: ReglageChemin, utilisable: boolean): boolean {
  const relaiPret = relaiAutorise(reglage) && plateforme.enLigne() && isRelayConnected();
  return utilisable && transport.etat === 'injoignable' && transport.serveurLent && !relaiPret;
}

/** The sentence that says why the Wi-Fi cannot serve now. */
export function raisonWifi(reglage: ReglageChemin): string {
  const { etat, dernierCode } = transport;
  if (reglage === 'wifi' && (etat === 'injoignable' || etat === 'inconnu')) return msgWifiSeulInjoignable;
  if (etat === 'empreinte') return msgCertificatChange;
  if (etat === 'desactive') return serveurTropAncien() ? msgServeurAncien : msgTelephonesWifiDesactives;
  if (etat === 'pas_de_wifi') return msgPasDeWifi;
  if (dernierCode === 'AUTRE_APPAREIL') return msgAutreAppareil;
  if (dernierCode === 'PORT_FERME') return msgPortFerme;
  if (dernierCode === 'ERREUR_TLS') return msgErreurTls;
  if (dernierCode === 'DELAI') return msgDelaiServeur;
  return reglage === 'wifi' ? msgWifiSeulInjoignable : msgAdresseIntrouvable;
}

export function etatLiaison(): EtatLiaison {
  const reglage = lireChemin();
  const utilisable = wifiUtilisable(reglage);
  const wifiSert = utilisable && (transport.etat === 'ok' || lenteurToleree(reglage, utilisable));
  const sansRelai = reglage === 'wifi' || (utilisable && !relaiAutorise(reglage));
  const chemin = wifiSert || (sansRelai && utilisable) ? 'wifi' : sansRelai ? null : 'internet';
  return {
    enLigne: chemin === 'internet' ? plateforme.enLigne() && isRelayConnected() : wifiSert,
    chemin,
    reglage,
    wifi: utilisable ? transport.etat : pontLanPresent() ? 'absent' : 'pont_absent',
  };
}

const abonnes = new Set<(etat: EtatLiaison) => void>();

export function onEtatLiaison(abonne: (etat: EtatLiaison) => void): Annuler {
  abonnes.add(abonne);
  return () => void abonnes.delete(abonne);
}

// Changing the state

/** After every change of state, setting, network or relay: lets the relay sleep or wakes it, and tells the screens. */
export function notifierLiaison(): void {
  try {
    accorderRelai(etatLiaison());
    const etat = etatLiaison();
    const cle = [etat.enLigne, etat.chemin, etat.reglage, etat.wifi, codeErreurWifi()].join('|');
    if (cle === transport.derniereNotification) return;
    transport.derniereNotification = cle;
    for (const abonne of [...abonnes]) {
      // A listener changed the state: everybody has been told the newer one.
      if (cle !== transport.derniereNotification) return;
      prevenir(abonne, etat);
    }
  } catch {
    // Storage that refuses: the screens keep what they show.
  }
}

/** The relay calls `notifierLiaison` in its turn: the new route is noted before it is asked for anything. */
function accorderRelai({ chemin, wifi, reglage }: EtatLiaison): void {
  const { dernierChemin } = transport;
  transport.dernierChemin = chemin;
  if (chemin === 'wifi' && dernierChemin !== 'wifi') {
    transport.relaiEnVeille = true;
    relais.veille();
  } else if (chemin === 'internet' && transport.relaiEnVeille && wifi !== 'inconnu' && relaiAutorise(reglage)) {
    transport.relaiEnVeille = false;
    relais.connect().catch(() => {});
  }
}

function prevenir(abonne: (etat: EtatLiaison) => void, etat: EtatLiaison): void {
  try {
    abonne(etat);
  } catch {
    // One failing screen does not keep the others in the dark.
  }
}

export function changerEtatWifi(etat: EtatWifi, code: string | null = transport.dernierCode): void {
  transport.etat = etat;
  transport.dernierCode = code;
  if (etat === 'ok') {
    transport.dernierOk = plateforme.maintenant();
    transport.dernierCode = null;
    transport.echecsVerification = 0;
    transport.serveurLent = false;
    transport.empreintesSuspectes = [];
  }
  notifierLiaison();
}

/** The server computer answered over the Wi-Fi. */
export function marquerWifiOk(): void {
  transport.dernierContact = plateforme.maintenant();
  changerEtatWifi('ok');
}

/** False when the failure only concerns its own request and says nothing about the Wi-Fi. */
export function noterEchecWifi(code: string): boolean {
  const etaitLent = transport.serveurLent;
  transport.serveurLent = false;
  const etat = etatSelonCode(code);
  if (etat) {
    transport.dernierContact = plateforme.maintenant();
    changerEtatWifi(etat, code);
  } else if (etaitLent) {
    notifierLiaison();
  }
  return etat !== undefined;
}

/** Everything known of the Wi-Fi is to be found out anew. The caller tells the screens. */
export function recommencerWifi(): void {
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
  effacerWifiLocal();
  if (parLaPersonne && config) retenirWifiOublie(config.empreinte);
  else effacerWifiOublie();
  if (lireChemin() === 'wifi') ecrireChemin('auto');
  recommencerWifi();
  transport.empreintesEtrangeres = { pour: '', empreintes: [] };
  transport.infoWifiActif = null;
  transport.codeInfoWifi = null;
  notifierLiaison();
}

// Certificates met at the server computer's addresses

export function noterEmpreinteSuspecte(empreinte: string | undefined): void {
  if (empreinte) transport.empreintesSuspectes = dernieres([...transport.empreintesSuspectes, empreinte]);
}

export const estEmpreinteEtrangere = (reference: string, empreinte: string | undefined): boolean =>
  transport.empreintesEtrangeres.pour === reference &&
  transport.empreintesEtrangeres.empreintes.includes(empreinte ?? '');

export function retenirEmpreintesEtrangeres(reference: string, empreintes: string[]): void {
  const { pour, empreintes: connues } = transport.empreintesEtrangeres;
  const nouvelles = empreintes.filter((empreinte) => empreinte && empreinte !== reference);
  const gardees = pour === reference ? connues : [];
  transport.empreintesEtrangeres = { pour: reference, empreintes: dernieres([...gardees, ...nouvelles]) };
}

/** The server computer still has the certificate `reference`: the others belong to other devices. */
export function confirmerEmpreintesEtrangeres(reference: string): void {
  const suspectes = transport.empreintesSuspectes.filter((empreinte) => empreinte !== reference);
  transport.empreintesSuspectes = [];
  if (suspectes.length === 0) return;
  retenirEmpreintesEtrangeres(reference, suspectes);
  transport.serveurLent = false;
  changerEtatWifi('injoignable', 'AUTRE_APPAREIL');
}

const dernieres = (empreintes: string[]) => [...new Set(empreintes)].slice(-MAX_EMPREINTES);
