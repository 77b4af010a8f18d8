import { createScreenState } from '../kit/screenState';
import { age, platform, type Stop } from '../link/platform';
import {
  demanderDeverrouillage,
  fermerEcranProtege,
  messageDeverrouillage,
  ouvrirEcranProtege,
  pontEcranPresent,
} from './pontEcran';
import { raisonPresence } from './reasons';
import { voirCodePresence } from './requests';
import { getPresenceWatcher } from './watcher';

/** How long a code stays visible after the owner unlocked the phone. */
const VALIDITE_DEVERROUILLAGE_MS = 60_000;
/** The phone's own lock screen sends the page to the background too: its return comes with the unlocking. */
const LOCK_RETURN_MS = 3_000;

const msgRelocked = 'Écran reverrouillé : déverrouillez de nouveau pour voir le code.';

export interface RevealState {
  /** The screen refuses captures. */
  protege: boolean;
  /** The one code that is visible. It never leaves this memory. */
  vu: { id: string; code: string } | null;
  /** The code whose reveal runs. */
  enCours: string | null;
  message: string | null;
  /** Good news is green. */
  tone: 'warning' | 'success';
}

export type Reveal = ReturnType<typeof createReveal>;

/** Shows one presence code at a time, each after its own check of the phone's owner, and hides it again. */
export function createReveal() {
  const state = createScreenState<RevealState>({
    protege: pontEcranPresent(),
    vu: null,
    enCours: null,
    message: null,
    tone: 'warning',
  });
  const { read, change } = state;
  let unlockedAt: number | null = null;
  /** Raised by every reveal and every re-lock: what an older reveal still brings is dropped. */
  let generation = 0;
  let stopTimer: Stop = () => {};

  const say = (message: string, tone: RevealState['tone'] = 'warning') => change({ message, tone });

  function relock(message?: string): void {
    if (unlockedAt === null) return;
    unlockedAt = null;
    generation++;
    stopTimer();
    change({ vu: null });
    if (message) say(message);
  }

  async function revealCode(id: string): Promise<void> {
    const mine = ++generation;
    const lock = await demanderDeverrouillage();
    if (mine !== generation) return;
    if (!lock.ok) return say(messageDeverrouillage(lock.code));

    unlockedAt = platform.now();
    stopTimer = platform.after(VALIDITE_DEVERROUILLAGE_MS, () => relock(msgRelocked));
    const parsed = await voirCodePresence(id);
    if (mine !== generation) return;
    if (parsed.ok) return change({ vu: { id, code: parsed.code } });
    relock();
    say(raisonPresence(parsed.raison));
    getPresenceWatcher().relire();
  }

  return {
    ...state,
    say,
    relock,
    async show(id: string): Promise<void> {
      if (!read().protege || read().enCours !== null) return;
      relock();
      change({ enCours: id, message: null });
      await revealCode(id);
      change({ enCours: null });
    },
    /** Protects the screen and watches over the code until the page is left. */
    open(): Stop {
      change({ protege: ouvrirEcranProtege() });
      const stops = [
        platform.onVisibility(() => {
          if (!platform.visible()) relock(msgRelocked);
        }),
        platform.on('zuvi-resume', () => {
          if (unlockedAt !== null && age(unlockedAt) > LOCK_RETURN_MS) relock(msgRelocked);
        }),
      ];
      return () => {
        for (const stop of stops) stop();
        relock();
        generation++;
        fermerEcranProtege();
      };
    },
  };
}
