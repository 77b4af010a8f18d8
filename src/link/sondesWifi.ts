import {
  changerEtatWifi,
  estEmpreinteEtrangere,
  lenteurToleree,
  marquerWifiOk,
  notifierLiaison,
  recommencerWifi,
  relaiAutorise,
  transport,
  wifiUtilisable,
} from './etatWifi';
import { type Annuler, age, plateforme } from './plateforme';
import { lanRequest, onReseauWifi, pontLanPresent } from './pontLan';
import { onRelayConnectionChange, relais } from './relais';
import {
  adressesLentes,
  certificatsInconnus,
  choisirAdresses,
  classerIssues,
  type EtatWifi,
  type IssueSonde,
  repondPresent,
} from './sonde';
import {
  ecrireChemin,
  enregistrerWifiLocal,
  lireChemin,
  lireWifiLocal,
  type ReglageChemin,
  type WifiLocalConfig,
} from './wifiLocal';

/** Who asks: the timer while all is well, an event, or a request that waits for the result. */
export type RaisonSonde = 'verification' | 'declencheur' | 'requete';

const PERIODE_SONDES_MS = 30_000;
const OK_RECENT_MS = 25_000;
const DELAI_SONDE_MS = 1500;

/** Probes the Wi-Fi whenever the phone's network may have changed, and keeps the link state current. */
export function ecouterWifi(): Annuler {
  const arrets = [
    plateforme.ecouter('zuvi-resume', sonderSiUtile),
    plateforme.ecouter('online', sonderSiUtile),
    plateforme.ecouter('offline', notifierLiaison),
    plateforme.surVisibilite(() => {
      if (plateforme.visible()) sonderSiUtile();
    }),
    plateforme.surConnexion(sonderSiUtile),
    onReseauWifi(sonderSiUtile),
    onRelayConnectionChange((connecte) => {
      if (connecte) transport.dernierEchecRelai = 0;
      notifierLiaison();
    }),
  ];
  sonderSiUtile();
  return () => {
    for (const arreter of arrets) arreter();
    arreterSondes?.();
    arreterSondes = undefined;
  };
}

let arreterSondes: Annuler | undefined;

export function demarrerSondesPeriodiques(): void {
  arreterSondes ??= plateforme.chaque(PERIODE_SONDES_MS, () => {
    if (!plateforme.visible() || transport.sondeEnCours || !wifiUtilisable(lireChemin())) return;
    if (transport.etat !== 'ok') void sonderAdresses('declencheur');
    else if (age(transport.dernierOk) >= OK_RECENT_MS) void sonderAdresses('verification');
  });
}

export function sonderSiUtile(): void {
  notifierLiaison();
  if (!wifiUtilisable(lireChemin())) return;
  demarrerSondesPeriodiques();
  void sonderAdresses('declencheur');
}

export function reglerChemin(reglage: ReglageChemin): void {
  ecrireChemin(reglage);
  sonderSiUtile();
}

/** The user asks for a new look at the Wi-Fi. */
export async function reverifierWifi(): Promise<EtatWifi> {
  recommencerWifi();
  notifierLiaison();
  if (!pontLanPresent() || !lireWifiLocal() || lireChemin() === 'internet') return transport.etat;
  demarrerSondesPeriodiques();
  return sonderAdresses('declencheur');
}

/** The user asks for the link, by whichever road. Fails when the Internet relay was tried and did not answer. */
export async function reconnecterMaintenant(): Promise<void> {
  const reglage = lireChemin();
  const utilisable = wifiUtilisable(reglage);
  if (utilisable) {
    demarrerSondesPeriodiques();
    if ((await sonderAdresses('declencheur')) === 'ok') return;
  }
  notifierLiaison();
  if (lenteurToleree(reglage, utilisable) || reglage === 'wifi' || (utilisable && !relaiAutorise(reglage))) return;
  await relais.connect();
}

/** Asks the server computer's addresses for a sign of life. Callers at the same time share one probe and its result. */
export async function sonderAdresses(raison: RaisonSonde): Promise<EtatWifi> {
  for (;;) {
    const config = lireWifiLocal();
    const enCours = transport.sondeEnCours;
    if (enCours?.cle === cleConfigWifi(config)) return enCours.resultat;
    if (!enCours) {
      if (!config || !pontLanPresent()) return transport.etat;
      const resultat = sonder(config, raison).finally(() => {
        transport.sondeEnCours = null;
      });
      transport.sondeEnCours = { cle: cleConfigWifi(config), resultat };
      return resultat;
    }
    await enCours.resultat;
  }
}

async function sonder(sondee: WifiLocalConfig, raison: RaisonSonde): Promise<EtatWifi> {
  const { adresses, tournees } = choisirAdresses(sondee, transport.rotation);
  const { gagnante, issues } = await interroger(sondee, adresses);
  const config = lireWifiLocal();
  // Another configuration is in place: what was learnt about the old one no longer counts.
  if (!config || cleConfigWifi(config) !== cleConfigWifi(sondee)) return transport.etat;
  transport.dernierContact = plateforme.maintenant();
  if (gagnante) {
    preferer(config, [gagnante]);
    marquerWifiOk();
    return 'ok';
  }

  transport.rotation += tournees;
  const estEtrangere = (empreinte: string) => estEmpreinteEtrangere(config.empreinte, empreinte);
  const conclusion = classerIssues(issues, estEtrangere);
  if (!conclusion) return transport.etat;
  const { etat, code } = conclusion;
  // One lost ping does not take a working Wi-Fi away.
  if (raison === 'verification' && transport.etat === 'ok' && ++transport.echecsVerification < 2) return etat;
  transport.serveurLent = code === 'DELAI';
  if (transport.serveurLent) preferer(config, adressesLentes(issues));
  if (etat === 'empreinte') transport.empreintesSuspectes = certificatsInconnus(issues, estEtrangere);
  changerEtatWifi(etat, code);
  return etat;
}

/** All addresses at once: the first good answer ends the race and stops the other calls. */
function interroger(
  { port, empreinte }: WifiLocalConfig,
  adresses: string[],
): Promise<{ gagnante?: string; issues: IssueSonde[] }> {
  return new Promise((terminer) => {
    const issues: IssueSonde[] = [];
    const annulations: Annuler[] = [];
    const recevoir = (issue: IssueSonde) => {
      issues.push(issue);
      if (repondPresent(issue)) {
        terminer({ gagnante: issue.adresse, issues });
        for (const annuler of annulations) annuler();
      } else if (issues.length === adresses.length) {
        terminer({ issues });
      }
    };
    for (const host of adresses) {
      const requete = { host, port, method: 'GET', path: '/api/_network/ping', empreinte } as const;
      const delais = { connectTimeoutMs: DELAI_SONDE_MS, timeoutMs: DELAI_SONDE_MS };
      void lanRequest({ ...requete, ...delais }, (annuler) => annulations.push(annuler)).then((resultat) =>
        recevoir({ adresse: host, resultat }),
      );
    }
  });
}

/** The next requests go to one of the addresses that answered, however late: to the chosen one if it did. */
function preferer(config: WifiLocalConfig, presentes: string[]): void {
  const adresse = presentes.find((presente) => config.adresses.includes(presente));
  if (!adresse || presentes.includes(config.adresse ?? '')) return;
  enregistrerWifiLocal({ ...config, adresse, majLe: plateforme.maintenant() });
}

/** Changes with everything that a probe depends on. The chosen address is left out: the probe itself changes it. */
const cleConfigWifi = (config: WifiLocalConfig | null): string =>
  config ? `${config.empreinte}|${config.port}|${config.adresses.join(',')}` : '';
