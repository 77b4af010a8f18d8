import { useCallback, useEffect, useRef, useState } from 'react';
import { apiRequest } from '../link/apiRequest';
import { type Annuler, age, plateforme } from '../link/plateforme';
import { currentUser } from '../link/session';
import { useDernier } from './useDernier';

/** The lock on a stored record while a sheet edits it: taken and renewed by this phone, ruled by the server computer. */

export interface LockHolder {
  userName?: string;
  stationName?: string;
  lockedAt?: string;
}

export interface DocumentLock {
  /** A lock exists, this phone's or another station's. */
  locked: boolean;
  /** This phone holds it. */
  acquired: boolean;
  /** Another station holds it. */
  readOnly: boolean;
  lockedBy?: LockHolder;
  /** This phone held the lock during this opening, and another station has taken it since. */
  perdu?: boolean;
  /** The last request did not reach the server computer: editing goes on without a lock. */
  sansVerrou?: boolean;
}

export type ReponseVerrou = { etat: 'acquis' | 'injoignable' } | { etat: 'occupe'; lockedBy?: LockHolder };

// --- States ---

/** A lock as one opening of an editor has known it. */
export interface SuiviVerrou extends DocumentLock {
  /** This phone held the lock at some moment. */
  tenu?: boolean;
  /** The user has touched the form: what stands in it must not go away. */
  entame?: boolean;
  /** The record was changed elsewhere under the form. Only closing it leads out. */
  depasse?: boolean;
}

/** What can happen to a lock: an answer, the first touch in the form, a record read again and found changed. */
export type FaitVerrou = ReponseVerrou | { etat: 'entame' | 'change' };

export const SANS_VERROU: SuiviVerrou = { locked: false, acquired: false, readOnly: false };

export function verrouSuivant(avant: SuiviVerrou, fait: FaitVerrou): SuiviVerrou {
  if (avant.depasse) return avant;
  const { tenu, entame } = avant;
  switch (fait.etat) {
    case 'acquis':
      return { locked: true, acquired: true, readOnly: false, tenu: true, entame };
    case 'occupe':
      return { locked: true, acquired: false, readOnly: true, lockedBy: fait.lockedBy, perdu: tenu, tenu, entame };
    case 'injoignable':
      return { ...avant, sansVerrou: true };
    case 'entame':
      return entame ? avant : { ...avant, entame: true };
    case 'change':
      return { ...avant, readOnly: true, lockedBy: avant.lockedBy ?? {}, perdu: true, depasse: true };
  }
}

export const estBloque = (verrou: DocumentLock): boolean => verrou.readOnly && verrou.lockedBy !== undefined;

/**
 * What becomes of the form. Under a lost lock it stays in view; a form that was begun is kept aside, so that nothing
 * typed is lost; an untouched one goes away and later opens anew.
 */
export function placeDuFormulaire(suivi: SuiviVerrou): 'visible' | 'masque' | 'absent' {
  if (!estBloque(suivi) || suivi.perdu) return 'visible';
  return suivi.entame ? 'masque' : 'absent';
}

/** Reads the record again into the page, and says whether it is no longer the one that the form was opened with. */
export type Relire = () => Promise<boolean>;

/**
 * The lock comes to a form whose record another station held, or may have held. `change` is null when the record
 * could not be read again; without an outcome the next renewal asks once more.
 */
export function apresRelecture(suivi: SuiviVerrou, change: boolean | null): FaitVerrou | undefined {
  const absent = placeDuFormulaire(suivi) === 'absent';
  if (change === null && (absent || !suivi.readOnly)) return undefined;
  return { etat: change === false || absent ? 'acquis' : 'change' };
}

// --- Holding a lock ---

const RENOUVELLEMENT_MS = 30_000;
/** The server computer lets a lock lapse after some 90 s: another station may have held the record since. */
const SILENCE_SUSPECT_MS = 80_000;

/** Takes the lock, renews it, and releases it in the end. */
export function tenirVerrou(
  docType: string,
  docId: string,
  surSuivi: (suivi: SuiviVerrou) => void,
  relire: () => Relire | undefined = () => undefined,
): { entamer: () => void; liberer: Annuler } {
  let suivi = SANS_VERROU;
  let dernierAccord = plateforme.maintenant();
  let relecture: object | undefined;
  let libere = false;

  const noter = (fait: FaitVerrou) => {
    if (libere) return;
    if (fait.etat === 'acquis') dernierAccord = plateforme.maintenant();
    suivi = verrouSuivant(suivi, fait);
    surSuivi(suivi);
  };

  const demander = async () => {
    const reponse = await acquireLock(docType, docId);
    if (reponse.etat === 'occupe') relecture = undefined; // What is being read is already old.
    const douteux = reponse.etat === 'acquis' && (suivi.readOnly || age(dernierAccord) > SILENCE_SUSPECT_MS);
    const aRelire = douteux ? relire() : undefined;
    if (aRelire) await verifier(aRelire);
    else noter(reponse);
  };

  const verifier = async (aRelire: Relire) => {
    if (relecture || libere) return;
    const celleCi = {};
    relecture = celleCi;
    const change = await aRelire().catch(() => null);
    if (relecture !== celleCi) return;
    relecture = undefined;
    const fait = apresRelecture(suivi, change);
    if (fait) noter(fait);
  };

  const renouveler = () => {
    if (plateforme.visible()) void demander();
  };
  void demander();
  const arrets = [plateforme.chaque(RENOUVELLEMENT_MS, renouveler), plateforme.surVisibilite(renouveler)];
  return {
    entamer: () => noter({ etat: 'entame' }),
    liberer() {
      libere = true;
      for (const arreter of arrets) arreter();
      void releaseLock(docType, docId);
    },
  };
}

/** The lock of a record for as long as the component shows. Without an id nothing is locked. */
export function useDocumentLock(
  docType: string,
  docId: string | null | undefined,
  relire?: Relire,
): SuiviVerrou & { entamer: () => void } {
  const [suivi, setSuivi] = useState(SANS_VERROU);
  const derniereRelire = useDernier(relire);
  const entamer = useRef<() => void>(() => {});
  useEffect(() => {
    setSuivi(SANS_VERROU);
    if (!docId) return;
    const verrou = tenirVerrou(docType, docId, setSuivi, () => derniereRelire.current);
    entamer.current = verrou.entamer;
    return () => {
      entamer.current = () => {};
      verrou.liberer();
    };
  }, [docType, docId, derniereRelire]);
  return { ...suivi, entamer: useCallback(() => entamer.current(), []) };
}

// --- Requests ---

/** The calls under way for one record. They must reach the server computer in the order in which they were made. */
interface Appels {
  prises: Set<Promise<unknown>>;
  liberation?: Promise<unknown>;
  /** Rises with each call: a release that is overtaken by a new opening does not leave. */
  dernier: number;
}

const appels = new Map<string, Appels>();

type Requete = (path: string, options: { method: string; body: unknown }) => Promise<unknown>;

/** Takes or renews a lock. Never fails: a request that fails is an answer of its own. */
export function acquireLock(
  docType: string,
  docId: string,
  stationId = getStationId(),
  stationName = getStationName(),
  requete: Requete = apiRequest,
): Promise<ReponseVerrou> {
  const enCours = appelsDe(docType, docId);
  enCours.dernier += 1;
  const prendre = async (): Promise<ReponseVerrou> => {
    // A release still on its way would free the new lock.
    await enCours.liberation;
    try {
      const body = { docType, docId, stationId, stationName };
      const reponse = await requete('/_locks/acquire', { method: 'POST', body });
      const { acquired, lockedBy } = (reponse ?? {}) as { acquired?: unknown; lockedBy?: LockHolder | null };
      return acquired === true ? { etat: 'acquis' } : { etat: 'occupe', lockedBy: lockedBy ?? undefined };
    } catch {
      return { etat: 'injoignable' };
    }
  };
  const prise = prendre();
  enCours.prises.add(prise);
  void prise.then(() => enCours.prises.delete(prise));
  return prise;
}

/** Releases a lock once the calls before it are answered. When it fails, the lock ends by itself. */
export async function releaseLock(
  docType: string,
  docId: string,
  stationId = getStationId(),
  requete: Requete = apiRequest,
): Promise<void> {
  const enCours = appelsDe(docType, docId);
  enCours.dernier += 1;
  const appel = enCours.dernier;
  await Promise.all(enCours.prises);
  if (appel !== enCours.dernier) return;
  const body = { docType, docId, stationId };
  enCours.liberation = requete('/_locks/release', { method: 'POST', body }).catch(() => undefined);
  await enCours.liberation;
}

function appelsDe(docType: string, docId: string): Appels {
  const cle = `${docType}/${docId}`;
  const connus = appels.get(cle) ?? { prises: new Set(), dernier: 0 };
  appels.set(cle, connus);
  return connus;
}

// --- This station ---

const CLE_STATION = 'zuvi.mobile.stationId';

/** This phone's name among the stations that lock records, made on first use. */
export function getStationId(): string {
  const connu = sansEchec(() => plateforme.local.lire(CLE_STATION));
  if (connu) return connu;
  station ??= `mobile-${plateforme.maintenant()}-${Math.random().toString(36).slice(2, 8)}`;
  const nouvelle = station;
  sansEchec(() => plateforme.local.ecrire(CLE_STATION, nouvelle));
  return nouvelle;
}

/** For a phone whose storage refuses: the lock must be released under the name that took it. */
let station: string | undefined;

/** What the other stations read: whose phone holds the record. */
export function getStationName(): string {
  const user = currentUser();
  const nom = user?.fullName || user?.username;
  return nom ? `Mobile · ${nom}` : 'Mobile';
}

function sansEchec<T>(action: () => T): T | undefined {
  try {
    return action();
  } catch {
    return undefined;
  }
}
