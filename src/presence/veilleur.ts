import { type Annuler, plateforme } from '../link/plateforme';
import { onReseauWifi, telephoneSurWifi } from '../link/pontLan';
import { sansEchec } from '../link/session';
import { isAdmin } from '../shell/droits';
import { type PresenceCode, type PresenceSerie, parsePresenceState } from './lecture';
import { pontEcranPresent } from './pontEcran';
import { classerEchecPresence, delaiApresEchecPresence, type RaisonPresence } from './raisons';
import { lirePresence } from './requetes';

export interface EtatPresence {
  codes: PresenceCode[];
  series: PresenceSerie[];
  /** -1 before any read. */
  version: number;
  /** Why the last read gave nothing. */
  raison: RaisonPresence | null;
  /** The last read succeeded: no code means that none waits. */
  lu: boolean;
}

const ETAT_PRESENCE_VIDE: EtatPresence = { codes: [], series: [], version: -1, raison: null, lu: false };

/** What a watcher reads from. */
export interface SourcePresence {
  peutLire(): boolean;
  /** Null when nothing but the hidden page is in the way. */
  raisonSiImpossible(): RaisonPresence | null;
  /** Gives the answer as it came; it may be held back until something changes after this version. */
  lire(version: number): Promise<unknown>;
  maintenant(): number;
  /** Calls back whenever a read may work that did not before. */
  ecouter(reveiller: () => void): Annuler;
}

/** One turn of the loop: what to publish, and how long to wait before the next. */
interface Tour {
  lecture?: EtatPresence;
  attenteMs: number;
}

export type PresenceWatcher = ReturnType<typeof createPresenceWatcher>;

const REPOS_MS = 15_000;
const ENTRE_LECTURES_MS = 1_000;
/** While its page is open, the user looks at the failure. */
const ATTENTE_MAX_PAGE_MS = 10_000;
/** The server computer answers sooner; beyond this the phone slept, and its clock no longer goes with the answer. */
const REPONSE_MAX_MS = 30_000;

/** Follows the waiting codes while somebody subscribes: one read after the other, each held by the server computer. */
export function createPresenceWatcher(source: SourcePresence) {
  let etat = ETAT_PRESENCE_VIDE;
  const rappels = new Set<() => void>();
  let abonnes = 0;
  let pages = 0;
  /** Only the newest loop publishes. */
  let generation = 0;
  let reveiller = () => {};
  let arreterEcoute: Annuler | undefined;

  function publier(nouveau: EtatPresence): void {
    etat = nouveau;
    for (const rappel of [...rappels]) sansEchec(rappel);
  }

  async function suivre(): Promise<void> {
    const boucle = ++generation;
    reveiller();
    let version = -1;
    while (boucle === generation) {
      const { lecture, attenteMs } = source.peutLire() ? await lire(version) : sansLecture();
      if (boucle !== generation) return;
      if (lecture) publier(lecture);
      version = lecture?.version ?? -1;
      await attendre(attenteMs);
    }
  }

  async function lire(version: number): Promise<Tour> {
    const depart = source.maintenant();
    try {
      const reponse = await source.lire(version);
      const lu = parsePresenceState(reponse, Math.min(source.maintenant(), depart + REPONSE_MAX_MS));
      if (!lu) return echec('inconnue');
      const ecoule = source.maintenant() - depart;
      return { lecture: { ...lu, raison: null, lu: true }, attenteMs: Math.max(0, ENTRE_LECTURES_MS - ecoule) };
    } catch (erreur) {
      return echec(classerEchecPresence(erreur));
    }
  }

  function echec(raison: RaisonPresence): Tour {
    const delai = delaiApresEchecPresence(raison);
    const attenteMs = pages > 0 ? Math.min(delai, ATTENTE_MAX_PAGE_MS) : delai;
    return { lecture: { ...ETAT_PRESENCE_VIDE, raison }, attenteMs };
  }

  function sansLecture(): Tour {
    const raison = source.raisonSiImpossible();
    const nouvelle = raison !== null && (etat.lu || etat.raison !== raison);
    return { lecture: nouvelle ? { ...ETAT_PRESENCE_VIDE, raison } : undefined, attenteMs: REPOS_MS };
  }

  function attendre(ms: number): Promise<void> {
    return new Promise((reprendre) => {
      const annuler = plateforme.apres(ms, reprendre);
      reveiller = () => {
        annuler();
        reprendre();
      };
    });
  }

  return {
    etat: () => etat,
    abonner(rappel: () => void): Annuler {
      rappels.add(rappel);
      return () => void rappels.delete(rappel);
    },
    /** `page`: somebody looks at the codes themselves, and a failure is tried again sooner. */
    demarrer(page = false): void {
      abonnes++;
      if (page) pages++;
      if (abonnes === 1) {
        arreterEcoute = source.ecouter(() => reveiller());
        void suivre();
      } else if (page && etat.raison) {
        void suivre();
      }
    },
    arreter(page = false): void {
      if (abonnes === 0) return;
      abonnes--;
      if (page && pages > 0) pages--;
      if (abonnes > 0) return;
      generation++;
      reveiller();
      arreterEcoute?.();
      publier(ETAT_PRESENCE_VIDE);
    },
    /** Reads everything again at once. */
    relire(): void {
      if (abonnes > 0) void suivre();
    },
  };
}

const telephone: SourcePresence = {
  peutLire: () => telephone.raisonSiImpossible() === null && plateforme.visible(),
  raisonSiImpossible() {
    if (!pontEcranPresent()) return 'pont';
    if (!isAdmin()) return 'droit';
    return telephoneSurWifi() === true ? null : 'wifi';
  },
  lire: lirePresence,
  maintenant: () => plateforme.maintenant(),
  ecouter(reveiller) {
    const arrets = [
      onReseauWifi(reveiller),
      plateforme.ecouter('zuvi-resume', reveiller),
      plateforme.surVisibilite(reveiller),
    ];
    return () => {
      for (const arreter of arrets) arreter();
    };
  },
};

const veilleur = createPresenceWatcher(telephone);

/** The application's one watcher. It reads nothing until somebody subscribes. */
export const getPresenceWatcher = (): PresenceWatcher => veilleur;
