import { relancerApplication } from '../kit/caches';
import { derniereLecture } from '../kit/derniereLecture';
import { creerEtat } from '../kit/etatEcran';
import { apiRequest } from '../link/apiRequest';
import { oublierWifiLocal } from '../link/etatWifi';
import { verifierEmpreinte } from '../link/infoReseau';
import { plateforme } from '../link/plateforme';
import { lireObjet } from '../link/pontLan';
import { reverifierWifi } from '../link/sondesWifi';
import { msgAutreAppareil } from '../link/textesWifi';
import { enregistrerWifiLocal, lireWifiLocal, MAX_ADRESSES_WIFI } from '../link/wifiLocal';
import { auPlusTard } from '../shell/auPlusTard';
import { appairerWifi, msgNePasApparier, type ServeurWifi, sonderServeurWifi } from './appairageWifi';
import { estAutreServeur, serveurConnu } from './autreServeur';
import { type Resultat, SUCCES_VISIBLE_MS } from './resultat';

/** A server computer that answered and whose control code the user is to compare. */
interface CandidatSection extends ServeurWifi {
  code: string;
  /** The server computer that the phone works with told that this certificate is its own. */
  confirme: boolean;
}

export interface EtatSection {
  /** The field for an address is open. */
  formulaire: boolean;
  adresse: string;
  pin: string;
  candidat: CandidatSection | null;
  occupe: boolean;
  resultat: Resultat | null;
}

/** Nothing is being typed or compared. */
const REPOS = { formulaire: false, adresse: '', pin: '', candidat: null };

const CONFIGURE: Resultat = { ok: true, msg: 'Configuré' };

/** The server computer is asked about a certificate no longer than this. */
const ATTENTE_INFO_MS = 15_000;

interface OptionsCommandes {
  /** Nobody is signed in: the server computer cannot be asked whether a new certificate is its own. */
  sansSession: boolean;
  /** The Wi-Fi set-up has changed: whoever shows the link reads it again. */
  apresChangement: () => void;
}

export type CommandesWifi = ReturnType<typeof creerCommandesWifi>;

/** Sets up the Wi-Fi of a phone that is already paired: another address, a renewed certificate, a new pairing. */
export function creerCommandesWifi({ sansSession, apresChangement }: OptionsCommandes) {
  const etat = creerEtat<EtatSection>({ ...REPOS, occupe: false, resultat: null });
  const { lire, changer } = etat;
  const recherches = derniereLecture();

  /** "Continuer" under the address field. */
  async function chercher(): Promise<void> {
    const { adresse, occupe } = lire();
    if (occupe || !adresse.trim()) return;
    await examiner(adresse);
  }

  /** "Vérifier le nouveau code": who answers at the known address now? */
  async function verifierNouveauCode(): Promise<void> {
    const config = lireWifiLocal();
    if (!config || lire().occupe) return;
    await examiner({ host: config.adresse ?? config.adresses[0]!, port: config.port });
  }

  async function examiner(cible: Parameters<typeof sonderServeurWifi>[0]): Promise<void> {
    changer({ occupe: true, resultat: null });
    const recherche = recherches.demarrer();
    const sonde = await sonderServeurWifi(cible);
    if (!recherches.estLaDerniere(recherche)) return;
    if (!sonde.ok) return changer({ occupe: false, resultat: { ok: false, msg: sonde.erreur } });
    const connu = sonde.empreinte === lireWifiLocal()?.empreinte;
    const meme = connu || sansSession ? null : await memeServeur(sonde.empreinte);
    if (!recherches.estLaDerniere(recherche)) return;
    changer({ occupe: false });
    if (connu && typeof cible === 'string') return memoriser(sonde);
    if (meme === false) {
      changer({ candidat: null, pin: '', resultat: { ok: false, msg: msgAutreAppareil } });
      apresChangement();
    } else {
      changer({ candidat: { ...sonde, confirme: meme === true }, pin: '' });
    }
  }

  /** "Le code est le même — Apparier". */
  async function accepter(): Promise<void> {
    const { candidat, pin, occupe } = lire();
    if (candidat && !pinNecessaire(candidat)) return memoriser(candidat);
    if (!candidat || occupe || !pin.trim()) return;
    changer({ occupe: true, resultat: null });
    const serveurAvant = serveurConnu();
    try {
      await appairerWifi(candidat, pin, { memePoste: candidat.confirme });
    } catch (erreur) {
      const msg = (erreur instanceof Error && erreur.message) || 'PIN incorrect';
      return changer({ occupe: false, resultat: { ok: false, msg } });
    }
    const autreServeur = estAutreServeur(serveurAvant);
    changer({ ...REPOS, occupe: autreServeur, resultat: CONFIGURE });
    apresChangement();
    if (autreServeur) plateforme.apres(SUCCES_VISIBLE_MS, relancerApplication);
  }

  function memoriser(serveur: ServeurWifi): void {
    if (!memoriserAdresse(serveur)) return;
    changer({ ...REPOS, resultat: CONFIGURE });
    apresChangement();
    reverifierWifi().then(apresChangement, apresChangement);
  }

  /** Back to the buttons. The answer of a search that still runs changes nothing any more. */
  function fermer(): void {
    recherches.demarrer();
    changer({ ...REPOS, occupe: false, resultat: null });
  }

  return {
    etat,
    chercher,
    verifierNouveauCode,
    accepter,
    /** "Le code est différent". */
    refuser: () => changer({ candidat: null, pin: '', resultat: { ok: false, msg: msgNePasApparier } }),
    ouvrir: () => changer({ formulaire: true, resultat: null }),
    annuler: fermer,
    oublier() {
      oublierWifiLocal({ parLaPersonne: true });
      fermer();
      apresChangement();
    },
  };
}

/** A server computer with the certificate that the phone knows is only reached at another address. */
export const pinNecessaire = ({ empreinte }: ServeurWifi): boolean => empreinte !== lireWifiLocal()?.empreinte;

/**
 * Whether the server computer that the phone works with says that this certificate is its own; null when it cannot be
 * asked.
 */
export async function memeServeur(empreinte: string): Promise<boolean | null> {
  let info: unknown;
  const lecture = apiRequest('/_network/info').then((recue) => {
    info = recue;
  });
  await auPlusTard(ATTENTE_INFO_MS, lecture);
  return lireObjet(info) && verifierEmpreinte(info, empreinte);
}

/** The known server computer also answers at this address, the first to be tried from now on. False for any other. */
export function memoriserAdresse({ host, port, empreinte }: ServeurWifi): boolean {
  const config = lireWifiLocal();
  if (config?.empreinte !== empreinte) return false;
  const adresses = [host, ...config.adresses.filter((adresse) => adresse !== host)].slice(0, MAX_ADRESSES_WIFI);
  enregistrerWifiLocal({ ...config, adresses, adresse: host, port, source: 'saisie', majLe: plateforme.maintenant() });
  return true;
}
