import { hexadecimal, octetsAuHasard } from './cles';
import { type Annuler, plateforme } from './plateforme';
import { sansEchec } from './session';
import { normaliserEmpreinte } from './wifiLocal';

/**
 * The phone's side of the native bridge that reaches the server computer over the Wi-Fi: a page cannot accept a
 * certificate by its fingerprint, the native part can. Calls are started here and end by a window event.
 */
interface PontLan {
  version(): unknown;
  request(callId: string, requete: string): void;
  probe(callId: string, host: string, port: number, timeoutMs: number): void;
  take(callId: string, index: number): unknown;
  release(callId: string): void;
  cancel(callId: string): void;
  etat(callId: string): unknown;
  wifi(): unknown;
}

export interface RequeteLan {
  host: string;
  port: number;
  method: 'GET' | 'POST';
  path: string;
  /** The only certificate to talk to. */
  empreinte: string;
  headers?: Record<string, string>;
  body?: string;
  connectTimeoutMs: number;
  timeoutMs: number;
}

/** What the bridge reports. PONT_INDISPONIBLE is the phone's own: there is no bridge. */
const CODES_PONT = [
  'REQUETE_INVALIDE',
  'ADRESSE_REFUSEE',
  'CHEMIN_REFUSE',
  'EMPREINTE_INVALIDE',
  'PAS_DE_WIFI',
  'INJOIGNABLE',
  'PORT_FERME',
  'EMPREINTE_DIFFERENTE',
  'ERREUR_TLS',
  'TROP_GROS',
  'DELAI',
  'COUPE',
  'ANNULE',
  'ERREUR_INTERNE',
] as const;
export type CodePont = (typeof CODES_PONT)[number] | 'PONT_INDISPONIBLE';

export interface EchecAppelLan {
  ok: false;
  code: CodePont;
  /** False only when the request certainly never left the phone. */
  envoye: boolean;
  /** The certificate presented, where the bridge gave it. */
  empreinte?: string;
}

export type ResultatAppelLan = { ok: true; status: number; texte: string; empreinte: string } | EchecAppelLan;

/** A bridge that stays silent is asked one last time this long after the call's own time limit. */
const MARGE_GARDE_MS = 5000;

interface AppelLanEnCours {
  pont: PontLan;
  callId: string;
  regler(resultat: ResultatAppelLan): void;
  arreterGarde: Annuler;
}

/** A call leaves this table before it is settled: whatever arrives for it later is ignored. */
const appelsLanEnCours = new Map<string, AppelLanEnCours>();
let arreterEcoute: Annuler | undefined;

export function pontLan(): PontLan | null {
  try {
    const pont = plateforme.pont('ZuviLan') as PontLan | undefined;
    return pont && typeof pont.version === 'function' && Number(pont.version()) >= 1 ? pont : null;
  } catch {
    return null;
  }
}

export const pontLanPresent = (): boolean => pontLan() !== null;

/** Null where nobody can tell. */
export function telephoneSurWifi(): boolean | null {
  const pont = pontLan();
  if (!pont) return null;
  return sansEchec(() => lireObjet(pont.wifi()))?.wifi === true;
}

/** The phone changed its network: `surWifi` says whether it is on a Wi-Fi now. */
export function onReseauWifi(action: (surWifi: boolean) => void): Annuler {
  return plateforme.ecouter('zuvi-lan-reseau', (detail) => sansEchec(() => action(lireObjet(detail)?.wifi === true)));
}

/** One HTTPS request to the server computer that holds this certificate. Never fails: read the result. */
export function lanRequest(requete: RequeteLan, surAnnulation?: (annuler: Annuler) => void): Promise<ResultatAppelLan> {
  const delai = borner(requete.timeoutMs, 75_000);
  return appelLan(delai, (pont, callId) => pont.request(callId, JSON.stringify(requete)), surAnnulation);
}

/** The ping of an address whose certificate is not known yet: the result carries its fingerprint. */
export function lanProbe(host: string, port: number, timeoutMs: number): Promise<ResultatAppelLan> {
  const delai = borner(timeoutMs, 4000);
  return appelLan(delai, (pont, callId) => pont.probe(callId, host, port, delai));
}

function appelLan(
  delai: number,
  demarrer: (pont: PontLan, callId: string) => void,
  surAnnulation?: (annuler: Annuler) => void,
): Promise<ResultatAppelLan> {
  const pont = pontLan();
  if (!pont) return Promise.resolve({ ok: false, code: 'PONT_INDISPONIBLE', envoye: false });
  return new Promise((regler) => {
    const callId = `lan-${hexadecimal(octetsAuHasard(8))}`;
    const arreterGarde = plateforme.apres(delai + MARGE_GARDE_MS, () => verifierAppelLan(appel, true));
    const appel: AppelLanEnCours = { pont, callId, regler, arreterGarde };
    appelsLanEnCours.set(callId, appel);
    arreterEcoute ??= ecouterPont();
    try {
      demarrer(pont, callId);
    } catch {
      if (retirer(appel)) regler({ ok: false, code: 'ERREUR_INTERNE', envoye: false });
    }
    surAnnulation?.(() => {
      if (appelsLanEnCours.has(callId)) sansEchec(() => pont.cancel(callId));
    });
  });
}

function ecouterPont(): Annuler {
  const arrets = [
    plateforme.ecouter('zuvi-lan', (detail) => {
      const reponse = lireObjet(detail);
      const appel = appelsLanEnCours.get(reponse?.callId as string);
      if (appel) void terminerAppelLan(appel, reponse!);
    }),
    // While the page slept, answers may have come without reaching it.
    plateforme.ecouter('zuvi-resume', () => {
      for (const appel of [...appelsLanEnCours.values()]) verifierAppelLan(appel, false);
    }),
  ];
  return () => {
    for (const arreter of arrets) arreter();
  };
}

/** False when the call was settled already. */
function retirer({ callId, arreterGarde }: AppelLanEnCours): boolean {
  if (!appelsLanEnCours.delete(callId)) return false;
  arreterGarde();
  if (appelsLanEnCours.size === 0) {
    arreterEcoute?.();
    arreterEcoute = undefined;
  }
  return true;
}

function verifierAppelLan(appel: AppelLanEnCours, gardeEchue: boolean): void {
  const { pont, callId, regler } = appel;
  const reponse = sansEchec(() => lireObjet(pont.etat(callId)));
  if (reponse && reponse.enCours !== true && typeof reponse.ok === 'boolean') {
    void terminerAppelLan(appel, reponse);
  } else if (gardeEchue && retirer(appel)) {
    sansEchec(() => pont.cancel(callId));
    sansEchec(() => pont.release(callId));
    regler({ ok: false, code: 'DELAI', envoye: true });
  }
}

async function terminerAppelLan(appel: AppelLanEnCours, reponse: Record<string, unknown>): Promise<void> {
  if (!retirer(appel)) return;
  const { pont, callId, regler } = appel;
  // The server computer may have acted on a request whose answer cannot be read.
  const illisible: EchecAppelLan = { ok: false, code: 'ERREUR_INTERNE', envoye: true };
  const resultat = reponse.ok === true ? await lireSucces(appel, reponse).catch(() => null) : lireEchec(reponse);
  sansEchec(() => pont.release(callId));
  regler(resultat ?? illisible);
}

/** Long answers wait in the bridge, cut into chunks. Null when they do not add up to what was announced. */
async function lireSucces(
  { pont, callId }: AppelLanEnCours,
  reponse: Record<string, unknown>,
): Promise<ResultatAppelLan | null> {
  const morceaux: string[] = [];
  for (let i = 0; i < entier(reponse.parts); i++) {
    // The screen gets its turn between two chunks.
    if (i > 0) await new Promise<void>((suite) => void plateforme.apres(0, suite));
    morceaux.push(String(pont.take(callId, i) ?? ''));
  }
  const texte = morceaux.join('');
  const empreinte = normaliserEmpreinte(reponse.empreinte);
  if (texte.length !== entier(reponse.length) || !empreinte) return null;
  return { ok: true, status: entier(reponse.status), texte, empreinte };
}

function lireEchec(reponse: Record<string, unknown>): EchecAppelLan {
  const empreinte = normaliserEmpreinte(reponse.empreinte);
  return {
    ok: false,
    code: CODES_PONT.find((code) => code === reponse.code) ?? 'ERREUR_INTERNE',
    envoye: reponse.sent !== false,
    ...(empreinte && { empreinte }),
  };
}

/** A record that came as such or as JSON text; null for anything else. */
export function lireObjet(valeur: unknown): Record<string, unknown> | null {
  try {
    const lu = typeof valeur === 'string' ? JSON.parse(valeur) : valeur;
    return typeof lu === 'object' && lu !== null ? lu : null;
  } catch {
    return null;
  }
}

const entier = (valeur: unknown): number => (Number.isFinite(valeur) ? Math.max(0, Math.trunc(valeur as number)) : 0);

const borner = (ms: number, defaut: number): number =>
  Number.isFinite(ms) ? Math.min(120_000, Math.max(1000, Math.trunc(ms))) : defaut;
