import { createScreenState } from '../kit/screenState';
import { platform, type Stop } from '../link/platform';
import { safely } from '../link/safely';
import { onReseauWifi, telephoneSurWifi } from '../link/wifi/pontLan';
import { isAdmin } from '../shell/rights';
import { pontEcranPresent } from './pontEcran';
import { type PresenceCode, type PresenceSerie, parsePresenceState } from './reading';
import { classerEchecPresence, delaiApresEchecPresence, type PresenceReason } from './reasons';
import { readPresence } from './requests';

export interface EtatPresence {
  codes: PresenceCode[];
  series: PresenceSerie[];
  /** -1 before any read. */
  version: number;
  /** Why the last read gave nothing. */
  raison: PresenceReason | null;
  /** The last read succeeded: no code means that none waits. */
  lu: boolean;
}

const ETAT_PRESENCE_VIDE: EtatPresence = { codes: [], series: [], version: -1, raison: null, lu: false };

/** What a watcher reads from. */
interface SourcePresence {
  peutLire(): boolean;
  /** Null when nothing but the hidden page is in the way. */
  raisonSiImpossible(): PresenceReason | null;
  /** Gives the answer as it came; it may be held back until something changes after this version. */
  lire(version: number): Promise<unknown>;
  maintenant(): number;
  /** Calls back whenever a read may work that did not before. */
  ecouter(wake: () => void): Stop;
}

/** One turn of the loop: what to publish, and how long to wait before the next. */
interface Turn {
  lecture?: EtatPresence;
  waitMs: number;
}

export type PresenceWatcher = ReturnType<typeof createPresenceWatcher>;

const IDLE_MS = 15_000;
const BETWEEN_READS_MS = 1_000;
/** While its page is open, the user looks at the failure. */
const PAGE_MAX_WAIT_MS = 10_000;
/** The server computer answers sooner; beyond this the phone slept, and its clock no longer goes with the answer. */
const ANSWER_MAX_MS = 30_000;

/** Follows the waiting codes while somebody subscribes: one read after the other, each held by the server computer. */
export function createPresenceWatcher(source: SourcePresence) {
  const { read: etat, change: publish, subscribe } = createScreenState(ETAT_PRESENCE_VIDE);
  let subscriberCount = 0;
  let pages = 0;
  /** Only the newest loop publishes. */
  let generation = 0;
  let wake = () => {};
  let stopListening: Stop | undefined;

  async function follow(): Promise<void> {
    const loop = ++generation;
    wake();
    let version = -1;
    while (loop === generation) {
      const { lecture, waitMs } = source.peutLire() ? await read(version) : withoutRead();
      if (loop !== generation) return;
      if (lecture) publish(lecture);
      version = lecture?.version ?? -1;
      await wait(waitMs);
    }
  }

  async function read(version: number): Promise<Turn> {
    const start = source.maintenant();
    try {
      const answer = await source.lire(version);
      const parsed = parsePresenceState(answer, Math.min(source.maintenant(), start + ANSWER_MAX_MS));
      if (!parsed) return failure('inconnue');
      const elapsed = source.maintenant() - start;
      return { lecture: { ...parsed, raison: null, lu: true }, waitMs: Math.max(0, BETWEEN_READS_MS - elapsed) };
    } catch (error) {
      return failure(classerEchecPresence(error));
    }
  }

  function failure(raison: PresenceReason): Turn {
    const delay = delaiApresEchecPresence(raison);
    const waitMs = pages > 0 ? Math.min(delay, PAGE_MAX_WAIT_MS) : delay;
    return { lecture: { ...ETAT_PRESENCE_VIDE, raison }, waitMs };
  }

  function withoutRead(): Turn {
    const raison = source.raisonSiImpossible();
    const isNews = raison !== null && (etat().lu || etat().raison !== raison);
    return { lecture: isNews ? { ...ETAT_PRESENCE_VIDE, raison } : undefined, waitMs: IDLE_MS };
  }

  function wait(ms: number): Promise<void> {
    return new Promise((resume) => {
      const cancel = platform.after(ms, resume);
      wake = () => {
        cancel();
        resume();
      };
    });
  }

  return {
    etat,
    /** One subscriber that fails does not stop the others. */
    abonner: (callback: () => void): Stop => subscribe(() => safely(callback)),
    /** `page`: somebody looks at the codes themselves, and a failure is tried again sooner. */
    demarrer(page = false): void {
      subscriberCount++;
      if (page) pages++;
      if (subscriberCount === 1) {
        stopListening = source.ecouter(() => wake());
        void follow();
      } else if (page && etat().raison) {
        void follow();
      }
    },
    arreter(page = false): void {
      if (subscriberCount === 0) return;
      subscriberCount--;
      if (page && pages > 0) pages--;
      if (subscriberCount > 0) return;
      generation++;
      wake();
      stopListening?.();
      publish(ETAT_PRESENCE_VIDE);
    },
    /** Reads everything again at once. */
    relire(): void {
      if (subscriberCount > 0) void follow();
    },
  };
}

const phone: SourcePresence = {
  peutLire: () => phone.raisonSiImpossible() === null && platform.visible(),
  raisonSiImpossible() {
    if (!pontEcranPresent()) return 'pont';
    if (!isAdmin()) return 'droit';
    return telephoneSurWifi() === true ? null : 'wifi';
  },
  lire: readPresence,
  maintenant: () => platform.now(),
  ecouter(wake) {
    const stops = [onReseauWifi(wake), platform.on('zuvi-resume', wake), platform.onVisibility(wake)];
    return () => {
      for (const stop of stops) stop();
    };
  },
};

const watcher = createPresenceWatcher(phone);

/** The application's one watcher. It reads nothing until somebody subscribes. */
export const getPresenceWatcher = (): PresenceWatcher => watcher;
