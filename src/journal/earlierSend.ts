import type { Stop } from '../link/platform';
import { watchSignIn } from '../link/session';
import {
  hasLeft,
  isComplete,
  isOwn,
  lireEcriture,
  type MarqueEcriture,
  majEcriture,
  oublierEcriture,
  owesAnswer,
} from './marker';
import { answered, ask, type Find, settleEarlier } from './sendRequest';

/** What a sheet finds out about an earlier send whose user was not told what became of it. */
export interface EarlierSend {
  state: 'checking' | 'recorded' | 'partly' | 'absent' | 'unknown';
  /** As it was when the question was asked. */
  marker: MarqueEcriture;
}

/**
 * What became of the earlier send of an open sheet: `show` is told, with null when there is nothing to say. It gives true for
 * news that its user closes with `hide`; where he has not, the next sheet tells again.
 */
export function watchEarlierSend(type: string, id: string, find: Find, show: (earlier: EarlierSend | null) => unknown) {
  /** Only the latest question may speak: a later one, or the closing of the sheet, drops it. */
  let latest = 0;
  let unread: MarqueEcriture | undefined;
  async function check(): Promise<void> {
    const question = ++latest;
    const isSameUser = watchSignIn();
    const press = { type, id, isOpen: () => question === latest && isSameUser() };
    const marker = lireEcriture(type, id);
    if (!marker || !owesAnswer(marker)) return void show(null);
    show({ state: 'checking', marker });
    const held = await ask(press, marker, find);
    if (question !== latest) return;
    if (!held) return void show({ state: 'unknown', marker });
    // That another user's entry is missing is news for him, as long as nobody sends anything in its place.
    if (held.length > 0 || isOwn(marker)) settleEarlier(press, marker, held);
    const rest = held.some((name) => !marker.etapes.includes(name)) ? 'partly' : 'absent';
    const state = isComplete({ requests: answered(marker, held) }) ? 'recorded' : rest;
    if (show({ state, marker }) === true) unread = marker;
  }
  function hide(): void {
    latest++;
    unread = undefined;
    show(null);
  }
  return {
    /** The sheet shows, until the result is called. It asks at once. */
    open(): Stop {
      void check();
      return () => {
        latest++;
        const kept = lireEcriture(type, id);
        // Another station's lock can take the sheet away from under the message.
        if (unread && !(kept && hasLeft(kept))) majEcriture(type, id, unread);
      };
    },
    check,
    hide,
    /** The user says that the new entry is another one: it gets ids and a key of its own. */
    startAnew(): void {
      oublierEcriture(type, id);
      hide();
    },
  };
}
