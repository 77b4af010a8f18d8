import { CLES } from './cles';
import {
  avecEtag,
  type Entetes,
  etagCache,
  nouvelIdRequete,
  ouvrirEnveloppe,
  type ReponseApi,
  type RequestEnvelope,
} from './enveloppe';
import { type Chemin, ErreurLiaison } from './erreurs';
import {
  estEmpreinteEtrangere,
  marquerWifiOk,
  noterEchecWifi,
  noterEmpreinteSuspecte,
  raisonWifi,
  relaiAutorise,
  relaiEnDifficulte,
  transport,
  wifiUtilisable,
} from './etatWifi';
import { age, plateforme } from './plateforme';
import { type EchecAppelLan, lanRequest, lireObjet, pontLanPresent } from './pontLan';
import { EchecAvantEnvoi } from './RelayConnection';
import { relais } from './relais';
import { type EtatWifi, wifiBloque } from './sonde';
import { demarrerSondesPeriodiques, sonderAdresses } from './sondesWifi';
import { refuseTelephone } from './textesServeur';
import {
  messageErreurWifi,
  msgAdresseIntrouvable,
  msgAutreAppareil,
  msgMettreAJourApp,
  msgReponseIllisible,
  msgTelephonesWifiDesactives,
  msgWifiCoupe,
  msgWifiSeulInjoignable,
} from './textesWifi';
import { lireChemin, lireWifiLocal, type ReglageChemin } from './wifiLocal';

export interface ReponseTransport extends ReponseApi {
  chemin: Chemin;
}

export interface OptionsChemin {
  /** The request can change something in the user's name. */
  ecriture?: boolean;
  /** Once it may have reached the server computer, it must not travel again: all writes, sign-in and pairing included. */
  sansRenvoi?: boolean;
  wifiSeulement?: boolean;
}

type Requete = [method: string, path: string, body: unknown, headers: Entetes];

const OK_RECENT_MS = 30_000;
const CONTACT_RECENT_MS = 10_000;

/**
 * Sends one request by the Wi-Fi or by the Internet relay. A write that may have reached the server computer by one
 * road never travels by the other: it would be recorded twice. Fails with an `ErreurLiaison` only.
 */
export async function choisirChemin(
  method: string,
  path: string,
  body: unknown,
  headers: Entetes,
  { ecriture = false, sansRenvoi = false, wifiSeulement = false }: OptionsChemin = {},
): Promise<ReponseTransport> {
  const requete: Requete = [method, path, body, headers];
  const reglage = lireChemin();
  if (!wifiUtilisable(reglage)) {
    if (reglage !== 'wifi' && !wifiSeulement) return envoyerParRelai(...requete, ecriture);
    const message = pontLanPresent() ? msgWifiSeulInjoignable : msgMettreAJourApp;
    throw new ErreurLiaison(message, { envoye: false, chemin: null, code: 'WIFI_INUTILISABLE' });
  }

  demarrerSondesPeriodiques();
  const relaiPossible = !wifiSeulement && relaiAutorise(reglage);
  let route = choisirRoute(vueActuelle(relaiPossible));
  if (route === 'sonder') {
    const resultatSonde = await sonderAdresses('requete');
    route = choisirRoute({ ...vueActuelle(relaiPossible), resultatSonde });
  }
  if (route === 'relai') return parRelaiSinonWifi(requete, reglage);
  if (route === 'wifi' && relaiPossible) return parWifiSinonRelai(requete, ecriture, ecriture || sansRenvoi);
  if (route === 'wifi') return parWifiSeul(requete, reglage);
  throw sansRoute(reglage, 'INJOIGNABLE');
}

/** Everything that the route of a request depends on. */
export interface VueRoute {
  etat: EtatWifi;
  /** The Wi-Fi worked a moment ago. */
  okRecent: boolean;
  /** The Wi-Fi told something a moment ago, good or bad. */
  contactRecent: boolean;
  sondeEnCours: boolean;
  /** The result of the probe that this very request waited for. */
  resultatSonde?: EtatWifi;
  relaiPossible: boolean;
  relaiEnDifficulte: boolean;
  serveurLent: boolean;
}

/** "sonder": nobody knows yet; ask again with the result of a probe. */
export function choisirRoute(vue: VueRoute): 'wifi' | 'relai' | 'sonder' | 'aucune' {
  if (vue.resultatSonde === undefined) {
    if (vue.etat === 'ok' && vue.okRecent) return 'wifi';
    if (vue.etat === 'inconnu' || !vue.contactRecent || vue.sondeEnCours) return 'sonder';
  }
  if (vue.resultatSonde === 'ok') return 'wifi';
  if (wifiBloque(vue.etat)) return vue.relaiPossible ? 'relai' : 'aucune';
  // A slow road is better than one that is down.
  return vue.relaiPossible && !vue.serveurLent && !vue.relaiEnDifficulte ? 'relai' : 'wifi';
}

const vueActuelle = (relaiPossible: boolean): VueRoute => ({
  etat: transport.etat,
  okRecent: age(transport.dernierOk) < OK_RECENT_MS,
  contactRecent: age(transport.dernierContact) <= CONTACT_RECENT_MS,
  sondeEnCours: transport.sondeEnCours !== null,
  relaiPossible,
  relaiEnDifficulte: relaiEnDifficulte(),
  serveurLent: transport.serveurLent,
});

// The three ways to go

/** The relay must be open before the request leaves: while it is not, the Wi-Fi may carry any request. */
async function parRelaiSinonWifi(requete: Requete, reglage: ReglageChemin): Promise<ReponseTransport> {
  try {
    return await envoyerParRelai(...requete, true);
  } catch (erreur) {
    const echecRelai = erreur as ErreurLiaison;
    if (echecRelai.code !== 'RELAI_CONNEXION') throw echecRelai;
    if (wifiBloque(transport.etat)) {
      const relaiPrecis = transport.etat === 'pas_de_wifi' && !ECHECS_RELAI_GENERIQUES.test(echecRelai.message);
      throw relaiPrecis ? echecRelai : sansRoute(reglage, 'RELAI_CONNEXION');
    }
    return envoyerParWifiAvecEtag(...requete).catch((cause) => {
      const echecWifi = echecDuWifi(cause);
      noterEchecWifi(echecWifi.code);
      throw echecWifi.envoye ? echecWifi : preciserEchecRelai(echecWifi, echecRelai);
    });
  }
}

async function parWifiSinonRelai(
  requete: Requete,
  ecriture: boolean,
  uneSeuleFois: boolean,
): Promise<ReponseTransport> {
  try {
    return await envoyerParWifiAvecEtag(...requete);
  } catch (erreur) {
    const echecWifi = echecDuWifi(erreur);
    noterEchecWifi(echecWifi.code);
    if (uneSeuleFois && echecWifi.envoye) throw echecWifi;
    return envoyerParRelai(...requete, ecriture).catch((echecRelai: ErreurLiaison) => {
      throw ecriture && echecRelai.envoye ? echecRelai : preciserEchecRelai(echecWifi, echecRelai);
    });
  }
}

async function parWifiSeul(requete: Requete, reglage: ReglageChemin): Promise<ReponseTransport> {
  const douteux = transport.etat !== 'ok';
  try {
    return await envoyerParWifiAvecEtag(...requete);
  } catch (erreur) {
    const echec = echecDuWifi(erreur);
    const { envoye, code } = echec;
    const classe = noterEchecWifi(code);
    if (!douteux || !classe || envoye) throw echec;
    throw new ErreurLiaison(raisonWifi(reglage), { envoye, chemin: 'wifi', code });
  }
}

const sansRoute = (reglage: ReglageChemin, code: string) =>
  new ErreurLiaison(raisonWifi(reglage), { envoye: false, chemin: null, code: transport.dernierCode ?? code });

/** What the relay says when it could not be reached, without saying why. */
const ECHECS_RELAI_GENERIQUES =
  /^(?:Erreur WebSocket|Délai de connexion dépassé|Connexion relay fermée|Connexion relay échouée|Connexion interrompue|Erreur relay|Impossible d'ouvrir la connexion\b)/;

/** Both roads failed: the user reads the reason that helps, the Wi-Fi's unless the relay said something definite. */
export function preciserEchecRelai(raison: ErreurLiaison, echec: ErreurLiaison): ErreurLiaison {
  if (!ECHECS_RELAI_GENERIQUES.test(echec.message)) return echec;
  return new ErreurLiaison(raison.message, { envoye: echec.envoye, chemin: null, code: raison.code });
}

function echecDuWifi(erreur: unknown): ErreurLiaison {
  if (erreur instanceof ErreurLiaison) return erreur;
  return erreurWifi(msgWifiCoupe, 'ERREUR_INTERNE', true);
}

const erreurWifi = (message: string, code: string, envoye: boolean) =>
  new ErreurLiaison(message, { envoye, chemin: 'wifi', code });

// By the relay

/** `connecterDabord`: a write that did not even find the relay is known not to be recorded. */
export async function envoyerParRelai(
  method: string,
  path: string,
  body: unknown,
  headers: Entetes,
  connecterDabord: boolean,
): Promise<ReponseTransport> {
  if (connecterDabord) {
    try {
      await relais.connect();
    } catch (erreur) {
      transport.dernierEchecRelai = plateforme.maintenant();
      throw erreurRelai(erreur, 'RELAI_CONNEXION', false);
    }
  }
  try {
    return { ...(await relais.request(method, path, body, headers)), chemin: 'internet' };
  } catch (erreur) {
    throw erreurRelai(erreur, 'RELAI', !(erreur instanceof EchecAvantEnvoi));
  }
}

const erreurRelai = (erreur: unknown, code: string, envoye: boolean) =>
  new ErreurLiaison((erreur instanceof Error && erreur.message) || 'Connexion relay échouée', {
    envoye,
    chemin: 'internet',
    code,
  });

// By the Wi-Fi

/** As the relay does: compressed answers, and the same memory of unchanged lists. */
export const envoyerParWifiAvecEtag = avecEtag<ReponseTransport>(etagCache, envoyerParWifi);

/** The request envelope, handed in at the server computer's door for phones. */
export async function envoyerParWifi(
  method: string,
  path: string,
  body?: unknown,
  headers: Entetes = {},
): Promise<ReponseTransport> {
  const config = lireWifiLocal();
  const host = config?.adresse ?? config?.adresses[0];
  if (!config || !host) throw erreurWifi(msgAdresseIntrouvable, 'INJOIGNABLE', false);
  const { port, empreinte } = config;
  const requestId = nouvelIdRequete();
  const enveloppe: RequestEnvelope = { type: 'request', requestId, method, path, headers, body: body ?? null };
  const resultat = await lanRequest({
    host,
    port,
    method: 'POST',
    path: '/api/_lan/request',
    empreinte,
    headers: {
      'X-Pairing-Token': headers['X-Pairing-Token'] ?? plateforme.local.lire(CLES.appairage) ?? '',
      'X-Machine-Id': headers['X-Machine-Id'] ?? plateforme.local.lire(CLES.machine) ?? '',
    },
    body: JSON.stringify(enveloppe),
    connectTimeoutMs: 4000,
    timeoutMs: 75_000,
  });
  if (!resultat.ok) throw echecDuPont(resultat, empreinte);
  if (resultat.status !== 200) return lireRefusDeLaPorte(resultat.status, resultat.texte);

  const reponse = lireObjet(resultat.texte);
  const illisible = erreurWifi(msgReponseIllisible, 'TRAME_ILLISIBLE', true);
  if (reponse?.type !== 'response' || reponse.requestId !== requestId) throw illisible;
  const contenu = await ouvrirEnveloppe(reponse).catch(() => {
    throw illisible;
  });
  marquerWifiOk();
  return { ...contenu, chemin: 'wifi' };
}

function echecDuPont({ code, envoye, empreinte }: EchecAppelLan, attendue: string): ErreurLiaison {
  if (code === 'EMPREINTE_DIFFERENTE') {
    if (estEmpreinteEtrangere(attendue, empreinte)) return erreurWifi(msgAutreAppareil, 'AUTRE_APPAREIL', false);
    noterEmpreinteSuspecte(empreinte);
  }
  return erreurWifi(messageErreurWifi(code), code, envoye);
}

/**
 * The door itself answered: below 500 it let nothing through, from 500 on nobody knows. A withdrawn pairing is an answer
 * like the relay's, for `apiRequest` to act on.
 */
function lireRefusDeLaPorte(status: number, texte: string): ReponseTransport {
  const refus = lireObjet(texte);
  const error = typeof refus?.error === 'string' ? refus.error : '';
  const code = typeof refus?.code === 'string' ? refus.code : '';
  if (status === 401 && refuseTelephone(error)) {
    marquerWifiOk();
    return { status, body: { error }, headers: {}, chemin: 'wifi' };
  }
  const message = `Erreur du serveur (code ${status})`;
  if (status < 400 || status > 499) throw erreurWifi(message, 'ERREUR_PORTE', true);
  if (code === 'LAN_TELEPHONES_DESACTIVES' || code === 'LAN_HTTPS_SEUL') {
    throw erreurWifi(msgTelephonesWifiDesactives, code, false);
  }
  if (status === 403 && /^access denied: standalone mode/i.test(error.trim())) {
    throw erreurWifi(msgTelephonesWifiDesactives, 'MODE_AUTONOME', false);
  }
  throw erreurWifi((status === 429 && error) || message, code || 'REFUS_PORTE', false);
}
