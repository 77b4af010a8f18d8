import { cleEtape, isValidIdempotencyKey, nouvelUuid } from './cles';
import { ErreurApi } from './erreurs';
import {
  DUREE_MARQUE_ECRITURE,
  effacerMarqueEcriture,
  lireMarqueEcriture,
  PREFIXE_MARQUE_ECRITURE,
  poserMarqueEcriture,
} from './marques';
import { type Annuler, plateforme } from './plateforme';
import { numeroConnexion } from './session';
import type { RepereCompte, ResultatVerification } from './verifierEnregistrement';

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
  if (formeOuverte(type, id) === forme) oublierEcriture(type, id);
}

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

const cleDeRangement = (type: string, id: string) => `${PREFIXE_MARQUE_ECRITURE}${nettoyer(type)}.${nettoyer(id)}`;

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

// ---------- Checking an earlier send ----------

export const MSG_VERIFICATION_IMPOSSIBLE =
  'Impossible de vérifier si la saisie précédente a été enregistrée (serveur injoignable). Rien n’est renvoyé, pour ne pas l’enregistrer deux fois : réessayez quand la connexion revient.';
export const MSG_ETAT_SERVEUR_ILLISIBLE =
  'Impossible de lire l’état du serveur avant l’envoi (serveur injoignable). Rien n’a été envoyé : réessayez quand la connexion revient.';
export const MSG_DEJA_ENREGISTREE =
  'Cette saisie était déjà enregistrée (l’envoi précédent avait abouti, seule la réponse s’était perdue) : rien n’a été renvoyé.';
const MSG_ETAPE_INVERIFIABLE =
  'Impossible de vérifier ce qui a été enregistré (serveur injoignable). Rien n’est renvoyé : réessayez quand la connexion revient.';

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
  if (constat !== false) return constat ?? null;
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

export type SuiteVerification<C> =
  | { suite: 'envoyer'; precedenteEcrite?: undefined }
  /** The earlier entry was recorded and the current one is another: it waits for a press of its own. */
  | { suite: 'envoyer'; precedenteEcrite: true; contenu?: C; envoyeLe: string }
  | { suite: 'impossible'; message: string }
  | { suite: 'deja-ecrite'; message: string; contenu?: C; envoyeLe: string };

interface OptionsVerification<C> {
  /** What is about to be sent. */
  courant: C;
  /** Whether two contents are the same entry. */
  identique?: (precedent: C, courant: C) => boolean;
  verifier: (contenu: C, marque: MarqueEcriture) => Promise<ResultatVerification>;
}

/** Whether a new send may go out, given what became of an earlier one. */
export async function verifierEnvoiPrecedent<C>(
  type: string,
  id: string,
  { courant, identique = memeJson, verifier }: OptionsVerification<C>,
): Promise<SuiteVerification<C>> {
  const forme = formeOuverte(type, id);
  const marque = lireEcriture(type, id);
  if (!marque?.envoye) return { suite: 'envoyer' };

  const contenu = (marque.extra?.contenu ?? undefined) as C | undefined;
  const enregistree = await verifierMarque(type, id, marque, () => verifier(contenu ?? courant, marque));
  if (enregistree === null) return { suite: 'impossible', message: MSG_VERIFICATION_IMPOSSIBLE };
  if (!enregistree) {
    reinitialiserEcriture(type, id);
    return { suite: 'envoyer' };
  }
  if (estInchangee(type, id, marque)) conclureEcriture(type, id, forme);
  const precedent = { contenu, envoyeLe: marque.date };
  if (contenu === undefined || identique(contenu, courant)) {
    return { suite: 'deja-ecrite', message: MSG_DEJA_ENREGISTREE, ...precedent };
  }
  ecritureAEnvoyer(type, id);
  return { suite: 'envoyer', precedenteEcrite: true, ...precedent };
}

/** For documents: a `signature` says whether two contents are the same entry. */
export const verifierEnvoiPrecedentSigne = <C extends { signature?: string }>(
  type: string,
  id: string,
  { courant, verifier }: { courant: C; verifier: (marque: MarqueEcriture) => Promise<ResultatVerification> },
): Promise<SuiteVerification<C>> =>
  verifierEnvoiPrecedent(type, id, {
    courant,
    identique: (precedent, actuel) => precedent.signature === actuel?.signature,
    verifier: (_contenu, marque) => verifier(marque),
  });

// ---------- One request, once ----------

export type IssueEnvoi<C> =
  | { issue: 'envoye' }
  | { issue: 'impossible'; message: string }
  | { issue: 'deja-ecrite'; message: string; contenu?: C; envoyeLe: string }
  /** Nothing was sent; the next press sends the current entry. */
  | { issue: 'precedente-ecrite'; contenu?: C; envoyeLe: string };

interface OptionsEnvoi<C> extends Omit<OptionsVerification<C>, 'courant'> {
  contenu: C;
  /** Counts the matching records just before the send; null when it cannot. */
  repere?: () => Promise<RepereCompte | null>;
  envoyer: (cle: string) => Promise<unknown>;
}

/** The forms whose entry waits for its count; the marker's name stands for a form that holds none. */
const enPreparation = new Set<FormeEcriture | string>();

/** Its failure is that of `envoyer`; the marker then stays, and the next press checks first. */
export async function envoyerUneFois<C extends object>(
  type: string,
  id: string,
  { contenu: saisie, identique, verifier, repere: compter, envoyer }: OptionsEnvoi<C>,
): Promise<IssueEnvoi<C>> {
  const forme = formeOuverte(type, id);
  const contenu = { ...saisie };
  const precedent = await verifierEnvoiPrecedent(type, id, { courant: contenu, identique, verifier });
  if (precedent.suite === 'impossible') return { issue: 'impossible', message: precedent.message };
  if (precedent.suite === 'deja-ecrite') {
    const { suite: issue, ...faits } = precedent;
    return { issue, ...faits };
  }
  if (precedent.precedenteEcrite) {
    return { issue: 'precedente-ecrite', contenu: precedent.contenu, envoyeLe: precedent.envoyeLe };
  }

  let repere: RepereCompte | null | undefined;
  if (compter) {
    const ouverte = majEcriture(type, id, {});
    const presse = forme ?? cleDeRangement(type, id);
    // An earlier press still counts, and sends as soon as it can: this one could not say that nothing leaves.
    if (enPreparation.has(presse)) return { issue: 'impossible', message: MSG_VERIFICATION_IMPOSSIBLE };
    enPreparation.add(presse);
    try {
      repere = await compter();
    } finally {
      enPreparation.delete(presse);
    }
    if (!repere) return { issue: 'impossible', message: MSG_ETAT_SERVEUR_ILLISIBLE };
    // The user closed the form meanwhile.
    if (!estInchangee(type, id, ouverte)) return { issue: 'impossible', message: MSG_VERIFICATION_IMPOSSIBLE };
  }

  const { extra } = marquerEnvoyee(type, id);
  const marque = majEcriture(type, id, { extra: { ...extra, contenu, ...(repere ? { repere } : {}) } });
  await suivreEnvoi(type, id, () => envoyer(marque.cle));
  if (estInchangee(type, id, marque)) conclureEcriture(type, id, forme);
  return { issue: 'envoye' };
}

// ---------- Several requests, each once ----------

export interface EtapeEcriture {
  /** Unique within the write. */
  nom: string;
  /** Sends the step's request with this key; done when the server recorded it. */
  executer: (cle: string) => Promise<unknown>;
  /** Asks whether the step was recorded. Without it, an uncertain step is sent again under the same key. */
  verifier?: () => Promise<ResultatVerification>;
}

export class ErreurEtapes extends Error {
  readonly peutEtreEnregistre: boolean;

  constructor(
    readonly causeOriginale: unknown,
    /** Steps recorded so far. */
    readonly faites: number,
    readonly total: number,
  ) {
    const progres = faites > 0 && faites < total ? ` — ${texteEtapesFaites(faites, total)}.` : '';
    super(messageErreurEcriture(causeOriginale) + progres);
    this.name = 'ErreurEtapes';
    this.peutEtreEnregistre = erreurPeutEtreEnregistree(causeOriginale);
  }
}

/** Sends the steps in order and resumes after an interruption; fails with `ErreurEtapes`. */
export async function envoyerEtapes(
  type: string,
  id: string,
  etapes: EtapeEcriture[],
  empreinte?: string,
): Promise<{ dejaEcrites: string[]; envoyees: string[] }> {
  const forme = formeOuverte(type, id);
  const connexion = numeroConnexion();
  const depart = marquerEnvoyee(type, id, empreinte);
  const plan = [...new Set([...(depart.plan ?? []), ...etapes.map(({ nom }) => nom)])];
  majEcriture(type, id, { plan });
  const total = plan.filter((nom) => depart.etapes.includes(nom) || etapes.some((etape) => etape.nom === nom)).length;

  const dejaEcrites: string[] = [];
  const envoyees: string[] = [];
  for (const [index, nom] of plan.entries()) {
    const etape = etapes.find((candidate) => candidate.nom === nom);
    if (!etape || lireEcriture(type, id)?.etapes.includes(nom)) continue;
    try {
      // Another user may have signed in while an answer travelled: the rest is not recorded in his name.
      if (numeroConnexion() !== connexion) throw etapeInverifiable();
      const trouvee = await passerEtape(type, id, depart.cle, etape, index + 1);
      (trouvee ? dejaEcrites : envoyees).push(nom);
    } catch (erreur) {
      throw new ErreurEtapes(erreur, lireEcriture(type, id)?.etapes.length ?? 0, total);
    }
  }
  const marque = lireEcriture(type, id);
  if (marque?.cle === depart.cle) {
    // A marker whose steps are all recorded would pass the next entry off as sent: the next form asks about the last one.
    const [derniere] = marque.etapes.slice(-1);
    const verifiable = etapes.some(({ nom, verifier }) => nom === derniere && verifier);
    if (formeOuverte(type, id) !== forme && verifiable) {
      majEcriture(type, id, { etapes: marque.etapes.slice(0, -1), incertaine: derniere });
    } else {
      oublierEcriture(type, id);
    }
  }
  return { dejaEcrites, envoyees };
}

/** Gives true when the step was found recorded, and not sent. `cle` tells whose run this is. */
async function passerEtape(
  type: string,
  id: string,
  cle: string,
  { nom, executer, verifier }: EtapeEcriture,
  position: number,
): Promise<boolean> {
  // The marker may be another one by the time an answer comes: the user gave the entry up, or another press settled it.
  const conclure = (issue: (marque: MarqueEcriture) => Partial<MarqueEcriture>) => {
    const marque = lireEcriture(type, id);
    if (marque?.cle !== cle) return;
    const incertaine = marque.incertaine === nom ? undefined : marque.incertaine;
    majEcriture(type, id, { incertaine, ...issue(marque) });
  };

  const marque = lireEcriture(type, id);
  if (marque?.cle !== cle) throw etapeInverifiable();
  const enDoute = marque.incertaine === nom && verifier !== undefined;
  const trouvee = enDoute && (await verifierMarque(type, id, marque, verifier));
  if (trouvee === null) throw etapeInverifiable();

  if (!trouvee) {
    const refus = marque.refusNets?.[nom] ?? 0;
    let suffixe = String(position);
    // The server computer answers a key that it knows with its first answer: a new attempt needs a new key.
    if (enDoute) suffixe += `r${plateforme.maintenant().toString(36)}`;
    else if (refus > 0) suffixe += `f${refus}`;
    majEcriture(type, id, { incertaine: nom });
    try {
      await suivreEnvoi(type, id, () => executer(cleEtape(cle, suffixe)));
    } catch (erreur) {
      if (!erreurPeutEtreEnregistree(erreur)) {
        conclure(({ refusNets }) => ({ refusNets: { ...refusNets, [nom]: refus + 1 } }));
      }
      throw erreur;
    }
  }
  conclure(({ etapes }) => ({ etapes: [...new Set([...etapes, nom])] }));
  return trouvee;
}

const etapeInverifiable = () => new ErreurApi(0, MSG_ETAPE_INVERIFIABLE, { peutEtreEnregistre: true });

/** After a failed write: the next one starts anew, unless something was or may have been recorded. */
export function apresEchecEtapes(type: string, id: string, erreur: unknown): void {
  // A failure before the first step says nothing about the step that an earlier press left in doubt.
  if (lireEcriture(type, id)?.incertaine || erreurPeutEtreEnregistree(erreur)) return;
  reinitialiserEcriture(type, id);
}

/** The marker of a write of several steps that waits to be resumed. */
export function repriseEnAttente(type: string, id: string): MarqueEcriture | null {
  const marque = lireEcriture(type, id);
  return marque?.envoye && (marque.etapes.length > 0 || marque.incertaine) ? marque : null;
}

export function texteEtapesFaites(faites: number, total: number): string {
  return faites > 1
    ? `${faites} étapes sur ${total} enregistrées : appuyez sur Reprendre pour finir`
    : `${faites} étape sur ${total} enregistrée : appuyez sur Reprendre pour finir`;
}

/** Closes a sheet, as after a success when a check found the earlier send. Gives false while the sheet has to stay. */
export function fermerApresVerification({
  busy,
  trouve,
  onSuccess,
  onClose,
}: {
  busy: boolean;
  trouve: boolean;
  onSuccess: () => void;
  onClose: () => void;
}): boolean {
  if (busy) return false;
  if (trouve) onSuccess();
  else onClose();
  return true;
}

const memeJson = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);

function lireJson(texte: string | null): unknown {
  try {
    return JSON.parse(texte ?? 'null');
  } catch {
    return null;
  }
}
