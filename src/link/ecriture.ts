import { isValidIdempotencyKey, nouvelUuid } from './cles';
import type { ErreurApi } from './erreurs';
import {
  DUREE_MARQUE_ECRITURE,
  effacerMarqueEcriture,
  lireMarqueEcriture,
  PREFIXE_MARQUE_ECRITURE,
  poserMarqueEcriture,
} from './marques';
import { type Annuler, plateforme } from './plateforme';
import { numeroConnexion } from './session';

/**
 * The write journal: each guarded write of a page has a marker, keyed by a kind and an id of the page's choice. It
 * outlives lost answers, reloads and the end of the application, so that the write takes effect at most once: what may
 * have reached the server computer is checked there, or sent again under the same key, never sent again blindly.
 */
export interface MarqueEcriture {
  /** The idempotency key sent with the write. */
  cle: string;
  /** Stays when the key is renewed. The ids of the records are made from it: the server refuses a second copy. */
  id: string;
  /** ISO time of the first send; before it, of the creation. */
  date: string;
  /** In ms; the marker's life counts from here. */
  creeLe: number;
  /** Sent at least once, outcome not settled. */
  envoye: boolean;
  /** The recorded steps of a write that takes several requests. */
  etapes: string[];
  /** All its steps, in order. */
  plan?: string[];
  /** The step whose outcome is unknown. */
  incertaine?: string;
  /** How often the server refused each step outright. */
  refusNets?: Record<string, number>;
  /** The page's fingerprint of what was sent. */
  empreinte?: string;
  extra?: ExtraEcriture;
}

/** What a page keeps with its write, besides the fields that the journal knows. */
export interface ExtraEcriture {
  /** What was entered. Banners show its `libelle`; a `signature` identifies it. */
  contenu?: unknown;
  /** The count taken just before the send. */
  repere?: unknown;
  /** The requests of a write that takes several. */
  requetes?: unknown;
  /** Whether the latest request is still under way, and when it was last known to be, in ms. */
  dernierEnvoi?: { depart: number; vu?: number; enCours: boolean };
  [champ: string]: unknown;
}

/** After this time a plain write is sent again under a new key; its record ids stay. */
export const AGE_MAX_ENVOI_SIMPLE = 1_800_000;

/** A request that its sender was last known to wait for this long ago is over: the longest time limit is 95 s. */
const DUREE_MAX_ENVOI = 100_000;
const TEMOIN_ENVOI_MS = 5_000;

// ---------- One marker ----------

export function lireEcriture(type: string, id: string): MarqueEcriture | null {
  const rangement = cleDeRangement(type, id);
  const marque = lireJson(lireMarqueEcriture(rangement)) as MarqueEcriture | null;
  if (!isValidIdempotencyKey(marque?.cle) || typeof marque.id !== 'string' || typeof marque.date !== 'string') {
    return null;
  }
  if (plateforme.maintenant() - marque.creeLe > DUREE_MARQUE_ECRITURE) {
    effacerMarqueEcriture(rangement);
    return null;
  }
  return Array.isArray(marque.etapes) ? marque : { ...marque, etapes: [] };
}

/** The marker of a write that is still in doubt, else a fresh one. */
export function ecritureAEnvoyer(type: string, id: string): MarqueEcriture {
  const marque = lireEcriture(type, id);
  return marque?.envoye ? marque : poser(type, id, nouvelleMarque());
}

export const majEcriture = (type: string, id: string, champs: Partial<MarqueEcriture>): MarqueEcriture =>
  poser(type, id, { ...(lireEcriture(type, id) ?? nouvelleMarque()), ...champs });

/** One opening of a form that holds a marker. */
export interface FormeEcriture {
  readonly type: string;
  readonly id: string;
}

const formesOuvertes = new Map<string, FormeEcriture>();

/** The form holds its marker until the result is called. One that was never sent goes with the form. */
export function tenirEcriture(forme: FormeEcriture): Annuler {
  const { type, id } = forme;
  formesOuvertes.set(cleDeRangement(type, id), forme);
  ecritureAEnvoyer(type, id);
  return () => {
    if (formeOuverte(type, id) === forme) formesOuvertes.delete(cleDeRangement(type, id));
    if (!lireEcriture(type, id)?.envoye) oublierEcriture(type, id);
  };
}

export const formeOuverte = (type: string, id: string): FormeEcriture | undefined =>
  formesOuvertes.get(cleDeRangement(type, id));

/**
 * The write is recorded, and `forme`, in which it began, tells its user. Where that form has gone meanwhile, nobody hears
 * of it: the marker stays for the next form, or the user would enter the same again.
 */
export function conclureEcriture(type: string, id: string, forme: FormeEcriture | undefined): void {
  const marque = lireEcriture(type, id);
  if (marque) enregistrees.add(marque.cle);
  if (formeOuverte(type, id) === forme) oublierEcriture(type, id);
}

/** The keys of the sends that this application knows to be recorded, for checks that are still asking about them. */
const enregistrees = new Set<string>();

/** To call before the write leaves. `ageMax` is for plain writes: a marker sent longer ago gets a new key and date. */
export function marquerEnvoyee(type: string, id: string, empreinte?: string, ageMax?: number): MarqueEcriture {
  const marque = lireEcriture(type, id) ?? nouvelleMarque();
  const maintenant = plateforme.maintenant();
  const simple = !marque.plan && marque.etapes.length === 0 && !marque.extra?.requetes;
  const ageEnvoi = maintenant - (Date.parse(marque.date) || 0);
  const ancienne = marque.envoye && simple && ageMax !== undefined && ageEnvoi > ageMax;
  return poser(type, id, {
    ...marque,
    envoye: true,
    ...(!marque.envoye || ancienne ? { date: new Date(maintenant).toISOString() } : {}),
    ...(ancienne ? { cle: nouvelUuid(), incertaine: undefined } : {}),
    ...(empreinte === undefined ? {} : { empreinte }),
    // The steps of a longer write are noted one by one, as they leave.
    ...(simple ? { extra: { ...marque.extra, dernierEnvoi: { depart: maintenant, enCours: true } } } : {}),
  });
}

export function noterExtra(type: string, id: string, champ: string, valeur: unknown): void {
  const marque = lireEcriture(type, id);
  if (marque && !memeJson(marque.extra?.[champ], valeur)) {
    poser(type, id, { ...marque, extra: { ...marque.extra, [champ]: valeur } });
  }
}

export const noterContenu = (type: string, id: string, contenu: unknown) => noterExtra(type, id, 'contenu', contenu);

/** The write is settled, or given up. */
export const oublierEcriture = (type: string, id: string) => effacerMarqueEcriture(cleDeRangement(type, id));

/** Nothing was recorded: the next send is a new one, for the same records. */
export function reinitialiserEcriture(type: string, id: string): void {
  const marque = lireEcriture(type, id);
  if (!marque || marque.etapes.length > 0) return;
  const { id: stable, date, creeLe } = marque;
  poser(type, id, { ...nouvelleMarque(), id: stable, date, creeLe });
}

function nouvelleMarque(): MarqueEcriture {
  const maintenant = plateforme.maintenant();
  return {
    cle: nouvelUuid(),
    id: nouvelUuid().replace(/-/g, '').slice(0, 20),
    date: new Date(maintenant).toISOString(),
    creeLe: maintenant,
    envoye: false,
    etapes: [],
  };
}

function poser(type: string, id: string, marque: MarqueEcriture): MarqueEcriture {
  poserMarqueEcriture(cleDeRangement(type, id), JSON.stringify(marque));
  return marque;
}

export const cleDeRangement = (type: string, id: string) =>
  `${PREFIXE_MARQUE_ECRITURE}${nettoyer(type)}.${nettoyer(id)}`;

const nettoyer = (valeur: unknown) =>
  String(valeur ?? '')
    .replace(/[^A-Za-z0-9_.:-]/g, '_')
    .slice(0, 80);

// ---------- Failures ----------

export function erreurPeutEtreEnregistree(erreur: unknown): boolean {
  const { peutEtreEnregistre, dejaEnregistre } = (erreur ?? {}) as Partial<ErreurApi>;
  return peutEtreEnregistre === true || dejaEnregistre === true;
}

export function messageErreurEcriture(erreur: unknown, parDefaut = 'Erreur lors de l’enregistrement'): string {
  const { message } = (erreur ?? {}) as Partial<Error>;
  return String(message ?? '').trim() || parDefaut;
}

// ---------- A send under way, and checking what became of it ----------

/**
 * Runs a request of the write. Its marker tells whoever comes meanwhile, even after a reload, that it is under way: again
 * and again, because a request may have to wait for a link or a new sign-in, and leave long after it was made.
 */
export async function suivreEnvoi<T>(type: string, id: string, envoyer: () => Promise<T>): Promise<T> {
  const depart = plateforme.maintenant();
  const noter = (enCours: boolean) => {
    if (lireEcriture(type, id)?.extra?.dernierEnvoi?.depart !== depart) return;
    noterExtra(type, id, 'dernierEnvoi', { depart, vu: plateforme.maintenant(), enCours });
  };
  noterExtra(type, id, 'dernierEnvoi', { depart, enCours: true });
  const arreter = plateforme.chaque(TEMOIN_ENVOI_MS, () => noter(true));
  try {
    return await envoyer();
  } finally {
    arreter();
    noter(false);
  }
}

/**
 * Asks the server computer about the earlier send that `marque` stands for. Use it for every such question: "absent"
 * proves nothing while a request is still under way (perhaps since before a reload), nor after another press touched the
 * marker, and counts as "cannot tell" then. So it does once another user has signed in: the entry is not his to send.
 * "Recorded" speaks of this send only while the marker stands for it, or when another press settled it as recorded: the
 * check may have met a later entry, which was sent under the same record id or counts like this one.
 */
export async function verifierMarque<T>(
  type: string,
  id: string,
  marque: MarqueEcriture,
  verifier: (marque: MarqueEcriture) => Promise<T | false | null>,
): Promise<T | false | null> {
  const connexion = numeroConnexion();
  // As of the question: its answer may travel longer than the request that it knows nothing about.
  const enRoute = envoiEnRoute(marque);
  let constat: T | false | null;
  try {
    constat = await verifier(marque);
  } catch {
    return null;
  }
  if (constat) return estInchangee(type, id, marque) || enregistrees.has(marque.cle) ? constat : null;
  if (constat !== false) return null;
  const autreConnexion = numeroConnexion() !== connexion;
  return autreConnexion || enRoute || !memeJson(marque, lireEcriture(type, id)) ? null : false;
}

function envoiEnRoute({ extra }: MarqueEcriture): boolean {
  if (!extra?.dernierEnvoi?.enCours) return false;
  const { depart, vu = depart } = extra.dernierEnvoi;
  // A clock set back a little is no reason to trust the check, one set back by a day no reason to wait that long.
  return Math.abs(plateforme.maintenant() - vu) < DUREE_MAX_ENVOI;
}

/** Whether the marker still stands for the same send, or for the same entry when it was not sent. */
export function estInchangee(type: string, id: string, { cle, envoye }: MarqueEcriture): boolean {
  const marque = lireEcriture(type, id);
  return marque?.cle === cle && marque.envoye === envoye;
}

export const memeJson = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);

function lireJson(texte: string | null): unknown {
  try {
    return JSON.parse(texte ?? 'null');
  } catch {
    return null;
  }
}
