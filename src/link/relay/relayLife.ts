import { age, platform, SOCKET_OPEN, type SocketLike, type Stop } from '../platform';
import { safely } from '../safely';

const WATCH_EVERY_MS = 5_000;
const PING_AFTER_MS = 25_000;
const PING_TIMEOUT_MS = 10_000;
const LIFE_SIGN_MS = 4_000;
/** A timer that is later than this was held back: the page was frozen, or the clock jumped. */
const FREEZE_DELAY_MS = 10_000;

const PING = '{"type":"ping"}';

/** What the link's silence is judged by. */
interface Waiting {
  awaitsAnswer(): boolean;
  /** Until when the requests that wait bear a silence that began then. */
  patience(since: number): number;
}

export type RelayLife = ReturnType<typeof watchLife>;

/** Watches whether a joined socket still reaches the relay. `onDead`: it does not, and has to be given up. */
export function watchLife(ws: SocketLike, requests: Waiting, onDead: () => void) {
  let lastTick = platform.now();
  let lastRx = lastTick;
  let lastPingAt = lastTick;
  let check: { promise: Promise<boolean>; done: (alive: boolean) => void } | undefined;
  const stopWatch = platform.every(WATCH_EVERY_MS, watchTick);

  function watchTick(): void {
    const now = platform.now();
    const late = now - lastTick > WATCH_EVERY_MS + FREEZE_DELAY_MS;
    lastTick = now;
    if (ws.readyState !== SOCKET_OPEN || !platform.visible() || check) return;
    if (isSilentTooLong()) {
      if (late) void checkAlive();
      else onDead();
    } else if (age(lastPingAt) >= PING_AFTER_MS) {
      void checkAlive(PING_TIMEOUT_MS);
    }
  }

  /** Whether every waiting request has met more silence than it may. */
  function isSilentTooLong(): boolean {
    const now = platform.now();
    // The clock was set back.
    if (lastRx > now) lastRx = now;
    return requests.awaitsAnswer() && now > requests.patience(lastRx);
  }

  const awaitsInTime = () => requests.awaitsAnswer() && !isSilentTooLong();

  /**
   * Pings the live link and tells whether it shows life. Requests that wait within their silence are trusted without
   * a wait. A silence that is exceeded may be the phone's own (no ping leaves a hidden page), and the answer may
   * already lie on the phone: closing the socket would throw it away.
   */
  async function checkAlive(limitMs = LIFE_SIGN_MS): Promise<boolean> {
    if (ws.readyState !== SOCKET_OPEN) return false;
    if (check) return check.promise;
    const cancel = unfrozenTimeout(limitMs, () => {
      if (awaitsInTime()) check?.done(true);
      else onDead();
    });
    let settle!: (alive: boolean) => void;
    const promise = new Promise<boolean>((resolve) => {
      settle = resolve;
    });
    const done = (alive: boolean) => {
      cancel();
      check = undefined;
      settle(alive);
    };
    check = { promise, done };
    safely(() => ws.send(PING));
    lastPingAt = platform.now();
    if (awaitsInTime()) done(true);
    return promise;
  }

  return {
    checkAlive,
    /** A check that is under way: nothing is sent before it has ended. */
    checking: () => check?.promise,
    /** Any frame is a sign of life. */
    receive(): void {
      lastRx = platform.now();
      check?.done(true);
    },
    end(): void {
      stopWatch();
      check?.done(false);
    },
  };
}

/**
 * A time limit that does not count the time in which the page was frozen: frames that reached the phone meanwhile are
 * read first.
 */
export function unfrozenTimeout(ms: number, action: () => void): Stop {
  const end = platform.now() + ms;
  let cancel = platform.after(ms, () => {
    if (platform.now() - end > FREEZE_DELAY_MS) cancel = platform.after(LIFE_SIGN_MS, action);
    else action();
  });
  return () => cancel();
}
