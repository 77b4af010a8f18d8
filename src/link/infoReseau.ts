import { apiRequest } from './apiRequest';
import {
  changerEtatWifi,
  codeErreurWifi,
  confirmerEmpreintesEtrangeres,
  type EtatLiaison,
  etatLiaison,
  notifierLiaison,
  onEtatLiaison,
  raisonWifi,
  recommencerWifi,
  retenirEmpreintesEtrangeres,
  transport,
  wifiUtilisable,
} from './etatWifi';
import { type Annuler, age, plateforme } from './plateforme';
import { lireObjet, pontLanPresent } from './pontLan';
import { FORMAT_CODE_SERVEUR } from './RelayConnection';
import { enregistrerCodeServeur, lireCodeServeur, relais } from './relais';
import { getAuthToken, getPairingToken } from './session';
import { sonderSiUtile } from './sondesWifi';
import { messageErreurWifi, msgInternetSeulement, msgWifiNonConfigure } from './textesWifi';
import {
  effacerWifiOublie,
  enregistrerWifiLocal,
  estIpv4Privee,
  estPort,
  lireChemin,
  lireWifiLocal,
  lireWifiOublie,
  MAX_ADRESSES_WIFI,
  normaliserEmpreinte,
} from './wifiLocal';

const INTERVALLE_INFO_RESEAU = 600_000;

let derniereInfoReseau = 0;
let infoReseauEnCours: { appairage: string; fin: Promise<void> } | null = null;

/**
 * Asks the server computer how phones reach it, and follows: a new address, port or certificate needs no user. Never
 * fails. Callers at the same time share one request.
 */
export async function refreshNetworkInfo(force = false): Promise<void> {
  const appairage = getPairingToken();
  if (!pontLanPresent() || !getAuthToken() || !appairage) return;
  // One that was asked of another server computer, before this pairing, is left to end by itself.
  if (infoReseauEnCours?.appairage === appairage) return infoReseauEnCours.fin;
  if (!force && age(derniereInfoReseau) < INTERVALLE_INFO_RESEAU) return;
  derniereInfoReseau = plateforme.maintenant();
  const enCours = {
    appairage,
    fin: lireInfoReseau(appairage).finally(() => {
      if (infoReseauEnCours === enCours) infoReseauEnCours = null;
    }),
  };
  infoReseauEnCours = enCours;
  return enCours.fin;
}

async function lireInfoReseau(appairage: string): Promise<void> {
  // The phone may be reset, or paired with another server computer, before the answers arrive.
  const memeServeur = () => getPairingToken() === appairage;
  try {
    const info = await apiRequest('/_network/info');
    if (memeServeur()) appliquerInfoReseau(info);
  } catch {
    derniereInfoReseau = 0;
  }
  if (!memeServeur() || etatLiaison().chemin !== 'wifi') return;
  try {
    const statut = await apiRequest('/_network/relay-status');
    if (memeServeur()) apprendreCodeServeur(lireObjet(statut));
  } catch {
    // The relay's name can wait for the next time.
  }
}

/** On the Wi-Fi the phone learns its server code, so that the relay can take over outside. */
function apprendreCodeServeur(statut: Record<string, unknown> | null): void {
  const code = typeof statut?.roomCode === 'string' ? statut.roomCode.trim().toUpperCase() : '';
  const connu = lireCodeServeur();
  if (!FORMAT_CODE_SERVEUR.test(code) || code === connu) return;
  if (!connu && statut?.connected !== true) return;
  // A new code closes the relay link, and with it the road of the answers still on their way.
  if (!relais.attendReponse()) enregistrerCodeServeur(code);
}

/** Follows what the server computer says of its own Wi-Fi door. */
export function appliquerInfoReseau(recue: unknown): void {
  const info = lireObjet(recue);
  if (!info || !pontLanPresent()) return;
  const config = lireWifiLocal();
  const { lanMobileEnabled } = info;
  const actif = lanMobileEnabled === true && info.lanHttpsEtat === 'actif';
  transport.infoWifiActif = actif;

  if (lanMobileEnabled !== true) {
    const code = typeof lanMobileEnabled === 'boolean' ? 'DESACTIVE' : 'SERVEUR_ANCIEN';
    transport.codeInfoWifi = code;
    if (config) changerEtatWifi('desactive', code);
    else notifierLiaison();
    return;
  }
  transport.codeInfoWifi = actif ? 'OK' : 'PORT_FERME';
  if (!actif) {
    // Its door is closed: whoever shows another certificate there is another device.
    if (config && transport.etat === 'empreinte') confirmerEmpreintesEtrangeres(config.empreinte);
    notifierLiaison();
    return;
  }

  const empreinte = normaliserEmpreinte(info.lanTlsSha256);
  const port = info.lanHttpsPort;
  const ips = Array.isArray(info.ips) ? [...new Set(info.ips.filter(estIpv4Privee))] : [];
  if (!empreinte || !estPort(port) || ips.length === 0) return;
  if (!config && lireWifiOublie() === empreinte) return;
  effacerWifiOublie();
  const adresse = ips.find((ip) => ip === config?.adresse) ?? null;
  const premieres = ips.slice(0, MAX_ADRESSES_WIFI);
  const adresses =
    adresse && !premieres.includes(adresse) ? [adresse, ...ips.slice(0, MAX_ADRESSES_WIFI - 1)] : premieres;
  enregistrerWifiLocal({
    v: 1,
    adresses,
    adresse,
    port,
    empreinte,
    source: 'serveur',
    majLe: plateforme.maintenant(),
  });

  if (config?.empreinte !== empreinte || config.port !== port) recommencerWifi();
  else if (transport.etat === 'empreinte') confirmerEmpreintesEtrangeres(empreinte);
  if (transport.etat === 'ok') {
    notifierLiaison();
  } else {
    transport.dernierContact = 0;
    sonderSiUtile();
  }
}

/**
 * Whether this certificate, met at a typed address, is the server computer's by its own account; true when it cannot
 * tell. If not, the certificate is remembered as another device's.
 */
export function verifierEmpreinte(recue: unknown, empreinte: string): boolean {
  const info = lireObjet(recue);
  if (!info) return true;
  const actif = info.lanMobileEnabled === true && info.lanHttpsEtat === 'actif';
  const duServeur = actif ? normaliserEmpreinte(info.lanTlsSha256) : null;
  if (duServeur === empreinte) return true;
  const reference = duServeur ?? lireWifiLocal()?.empreinte;
  if (reference) retenirEmpreintesEtrangeres(reference, [empreinte]);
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
  const reglage = lireChemin();
  const ici = (texte: string) => ({ texte, ailleurs: false });
  if (reglage === 'internet') return ici(msgInternetSeulement);
  if (!wifiUtilisable(reglage)) {
    const code = transport.codeInfoWifi ?? 'PORT_FERME';
    return ici(code === 'OK' ? msgWifiNonConfigure : messageErreurWifi(code));
  }
  if (transport.etat === 'desactive' || transport.etat === 'empreinte') return ici(raisonWifi(reglage));
  if (transport.etat !== 'injoignable') return null;
  const code = codeErreurWifi() ?? '';
  if (['PORT_FERME', 'ERREUR_TLS'].includes(code)) return ici(messageErreurWifi(code));
  if (!['INJOIGNABLE', 'ADRESSE_REFUSEE', 'AUTRE_APPAREIL'].includes(code)) return null;
  return { texte: messageErreurWifi(code), ailleurs: true };
}

/** Asks again when the application comes back to the foreground, and as soon as a certificate raises a doubt. */
export function ecouterInfoReseau(): Annuler {
  let avant: EtatLiaison['wifi'] | undefined;
  const arrets = [
    plateforme.ecouter('zuvi-resume', () => void refreshNetworkInfo()),
    plateforme.surVisibilite(() => {
      if (plateforme.visible()) void refreshNetworkInfo();
    }),
    onEtatLiaison(({ wifi, reglage }) => {
      const doute = wifi === 'empreinte' && avant !== 'empreinte';
      avant = wifi;
      if (doute && reglage !== 'wifi' && lireCodeServeur()) void refreshNetworkInfo(true);
    }),
  ];
  return () => {
    for (const arreter of arrets) arreter();
  };
}
