import { relancerApplication } from '../kit/caches';
import { creerEtat } from '../kit/etatEcran';
import { vibrer } from '../kit/gestes';
import { pairPhone, pingServer } from '../link/compte';
import { etatWifi, oublierWifiLocal } from '../link/etatWifi';
import { plateforme } from '../link/plateforme';
import { type CodePont, pontLanPresent } from '../link/pontLan';
import { enregistrerCodeServeur, lireCodeServeur } from '../link/relais';
import { clearLogoutReason, getLogoutReason } from '../link/session';
import { reglerChemin } from '../link/sondesWifi';
import { msgCertificatChangeCourt } from '../link/textesWifi';
import { DEFAULT_LAN_PORT, lireChemin, lireWifiLocal, wifiLocalConfigure } from '../link/wifiLocal';
import {
  appairerWifi,
  ErreurAppairageWifi,
  msgNePasApparier,
  type ServeurWifi,
  sonderServeurWifi,
} from './appairageWifi';
import { estAutreServeur, serveurConnu } from './autreServeur';
import { formaterCodeServeur } from './codeServeur';
import { type Resultat, SUCCES_VISIBLE_MS } from './resultat';

export type Route = 'internet' | 'wifi';

/** Two steps by Internet, two by the Wi-Fi. Each asks for one text. */
export type Etape = 'roomCode' | 'pin' | 'adresse' | 'code';

/** A server computer on the Wi-Fi whose control code the user is to compare. */
export interface CandidatWifi extends ServeurWifi {
  /** Absent until it is computed. */
  code?: string;
  /** Found at the typed address, or known from the pairing that was withdrawn. */
  source: 'probe' | 'garde';
}

export interface EtatAppairage {
  route: Route;
  /** Each road keeps its own step and texts while the user looks at the other. */
  etapeInternet: 'roomCode' | 'pin';
  etapeWifi: 'adresse' | 'code';
  textes: Record<Etape, string>;
  candidat: CandidatWifi | null;
  occupe: boolean;
  /** It belongs to its step: an answer that comes late does not show on another one. */
  resultat: (Resultat & { etape: Etape }) | null;
}

export const etapeAffichee = ({ route, etapeWifi, etapeInternet }: EtatAppairage): Etape =>
  route === 'wifi' ? etapeWifi : etapeInternet;

export const estPremiere = (etape: Etape): boolean => etape === 'roomCode' || etape === 'adresse';

/** The server computer withdrew this phone's pairing. */
export const appairageRetire = (): boolean => getLogoutReason() === 'pairingRevoked';

/** With these the kept address leads nowhere: the user may type another one. */
const CODES_RETOUR_ADRESSE: (CodePont | undefined)[] = [
  'INJOIGNABLE',
  'PORT_FERME',
  'PAS_DE_WIFI',
  'ERREUR_TLS',
  'ADRESSE_REFUSEE',
];

export type ParcoursAppairage = ReturnType<typeof ouvrirParcours>;

/** The way of a phone to its server computer, as the setup screen shows it. */
export function ouvrirParcours(onConfigured: () => void) {
  const serveurAvant = serveurConnu();
  const garde = candidatGarde();
  const codeRetire = appairageRetire() ? lireCodeServeur() : '';
  const etat = creerEtat<EtatAppairage>({
    route: garde ? 'wifi' : 'internet',
    etapeInternet: codeRetire ? 'pin' : 'roomCode',
    etapeWifi: garde ? 'code' : 'adresse',
    textes: {
      roomCode: formaterCodeServeur(lireCodeServeur()),
      pin: '',
      adresse: garde ? adresseSaisissable(garde) : '',
      code: '',
    },
    candidat: garde,
    occupe: false,
    resultat: null,
  });
  const { lire, changer } = etat;

  const avecTexte = (etape: Etape, texte: string) => ({ ...lire().textes, [etape]: texte });
  const annoncer = (etape: Etape, ok: boolean, msg: string) => changer({ resultat: { etape, ok, msg } });
  const laisserVoir = () => new Promise<void>((suite) => void plateforme.apres(SUCCES_VISIBLE_MS, suite));

  /** What each step does with its text. Gives true once the phone is paired; fails with the sentence to show. */
  const actions: Record<Etape, (texte: string) => Promise<boolean>> = {
    async roomCode(code) {
      quitterWifiSeulement();
      const ancien = lireCodeServeur();
      enregistrerCodeServeur(code);
      const reponse = await pingServer();
      if (!reponse.ok) {
        // A mistyped code never takes the place of one that works.
        enregistrerCodeServeur(ancien);
        throw new Error(reponse.error || 'Code introuvable ou serveur hors ligne');
      }
      vibrer(20);
      annoncer('roomCode', true, 'Serveur trouvé');
      await laisserVoir();
      changer({ etapeInternet: 'pin', resultat: null });
      return false;
    },
    async pin(pin) {
      quitterWifiSeulement();
      await pairPhone(pin);
      // It belonged to the earlier pairing. After the sign-in the server computer tells its own.
      if (wifiLocalConfigure()) oublierWifiLocal();
      return true;
    },
    async adresse(adresse) {
      const sonde = await sonderServeurWifi(adresse);
      if (!sonde.ok) throw new Error(sonde.erreur);
      vibrer(20);
      comparer(sonde);
      return false;
    },
    async code(pin) {
      const { candidat } = lire();
      if (!candidat) return false;
      await appairerWifi(candidat, pin);
      return true;
    },
  };

  /** Sends what was typed on the step that shows. */
  async function valider(): Promise<void> {
    const { occupe, textes } = lire();
    const etape = etapeAffichee(lire());
    if (occupe || !textes[etape].trim()) return;
    changer({ occupe: true, resultat: null });
    let appaire = false;
    try {
      appaire = await actions[etape](textes[etape]);
    } catch (erreur) {
      vibrer(estPremiere(etape) ? 50 : 60);
      await expliquer(etape, erreur);
    }
    if (appaire) await terminer(etape);
    else changer({ occupe: false });
  }

  /** The screen stays busy until it goes: a second press would pair the phone twice. */
  async function terminer(etape: Etape): Promise<void> {
    vibrer(40);
    clearLogoutReason();
    annoncer(etape, true, 'Téléphone appairé');
    await laisserVoir();
    if (estAutreServeur(serveurAvant)) relancerApplication();
    else onConfigured();
  }

  async function expliquer(etape: Etape, erreur: unknown): Promise<void> {
    const message = (erreur instanceof Error && erreur.message) || 'PIN incorrect';
    const { candidat } = lire();
    if (candidat && erreur instanceof ErreurAppairageWifi) {
      if (erreur.code === 'EMPREINTE_DIFFERENTE' && (await reverifierCandidat(candidat))) return;
      if (candidat.source === 'garde' && CODES_RETOUR_ADRESSE.includes(erreur.code)) return revenirAdresse(message);
    }
    annoncer(etape, false, message);
  }

  /** "Le code est différent": whoever answers there is not trusted, unless the certificate was only renewed. */
  async function refuserCode(): Promise<void> {
    const { candidat, occupe } = lire();
    if (!candidat || occupe) return;
    vibrer(50);
    if (candidat.source === 'garde') {
      changer({ occupe: true, resultat: null });
      const traite = await reverifierCandidat(candidat);
      changer({ occupe: false });
      if (traite) return;
    }
    revenirAdresse(msgNePasApparier);
  }

  /** Looks at the address again. False when the same certificate still answers: nothing new to tell the user. */
  async function reverifierCandidat({ host, port, empreinte }: CandidatWifi): Promise<boolean> {
    const sonde = await sonderServeurWifi({ host, port });
    // The user went back meanwhile.
    if (!lire().candidat) return true;
    if (sonde.ok && sonde.empreinte === empreinte) return false;
    if (sonde.ok) {
      comparer(sonde);
      annoncer('code', false, msgCertificatChangeCourt);
    } else {
      revenirAdresse(sonde.erreur);
    }
    return true;
  }

  function comparer({ host, port, empreinte, code }: ServeurWifi & { code: string }): void {
    changer({
      candidat: { host, port, empreinte, code, source: 'probe' },
      textes: avecTexte('code', ''),
      etapeWifi: 'code',
    });
  }

  function revenirAdresse(message?: string): void {
    changer({
      candidat: null,
      textes: avecTexte('code', ''),
      etapeWifi: 'adresse',
      resultat: message ? { etape: 'adresse', ok: false, msg: message } : null,
    });
  }

  return {
    etat,
    /** The steps that tell the user why the phone asks for a PIN again. */
    avisDeRetrait: { roomCode: false, pin: codeRetire !== '', adresse: false, code: garde !== null },
    valider,
    refuserCode,
    saisir: (etape: Etape, texte: string) => changer({ textes: avecTexte(etape, texte) }),
    choisirRoute(route: Route) {
      if (route === lire().route) return;
      vibrer(8);
      changer({ route, resultat: null });
    },
    /** From a second step to the first one of its road. */
    reculer() {
      if (lire().route === 'wifi') revenirAdresse();
      else changer({ etapeInternet: 'roomCode', textes: avecTexte('pin', ''), resultat: null });
    },
  };
}

/** Setting a phone up by Internet means that it may use it. */
function quitterWifiSeulement(): void {
  if (lireChemin() === 'wifi') reglerChemin('auto');
}

/** The server computer of the withdrawn pairing, when the Wi-Fi is the way to reach it. */
function candidatGarde(): CandidatWifi | null {
  const config = pontLanPresent() && appairageRetire() ? lireWifiLocal() : null;
  if (!config) return null;
  if (lireCodeServeur() && lireChemin() !== 'wifi' && etatWifi() !== 'ok') return null;
  const { adresse, adresses, port, empreinte } = config;
  return { host: adresse ?? adresses[0]!, port, empreinte, source: 'garde' };
}

const adresseSaisissable = ({ host, port }: ServeurWifi) => (port === DEFAULT_LAN_PORT ? host : `${host}:${port}`);
