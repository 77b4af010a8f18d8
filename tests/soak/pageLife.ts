import type { KeyValueStore, Platform, SocketLike, Stop } from '../../src/link/platform';
import type { TestPhone } from '../support/phone';

interface Surroundings {
  /** How far the phone's clock is off; timers do not feel it. */
  clockError(): number;
  /** One of the page's links has ended, and not with the page. */
  onLinkEnd(): void;
}

/**
 * One life of the page on a phone. What it has started ends with it, whatever is under way. While it sleeps nothing
 * reaches it, and what came meanwhile waits for it.
 */
export function startPageLife(phone: TestPhone, { clockError, onLinkEnd }: Surroundings) {
  const { platform } = phone;
  const sockets: SocketLike[] = [];
  const timers: Stop[] = [];
  let isAlive = true;
  let inbox: (() => void)[] | undefined;

  const reach = (run: () => void) => {
    if (!isAlive) return;
    if (inbox) inbox.push(run);
    else run();
  };
  const timer = (start: Platform['after'], ms: number, run: () => void): Stop => {
    let isDue = false;
    let isCancelled = false;
    const stop = start(ms, () => {
      // A sleeping page gets one tick for all that it missed.
      if (isDue) return;
      isDue = true;
      reach(() => {
        isDue = false;
        if (!isCancelled) run();
      });
    });
    timers.push(stop);
    return () => {
      isCancelled = true;
      stop();
    };
  };

  const storage = (stored: KeyValueStore): KeyValueStore => ({
    ...stored,
    write: (key, value) => void (isAlive && stored.write(key, value)),
    remove: (key) => void (isAlive && stored.remove(key)),
  });

  const own: Platform = {
    ...platform,
    local: storage(platform.local),
    session: storage(platform.session),
    now: () => phone.now() + clockError(),
    after: (ms, run) => timer(platform.after, ms, run),
    every: (ms, run) => timer(platform.every, ms, run),
    on: (event, run) => platform.on(event, (detail) => reach(() => run(detail))),
    onVisibility: (run) => platform.onVisibility(() => reach(run)),
    onConnection: (run) => platform.onConnection(() => reach(run)),
    openSocket(url) {
      const wire = platform.openSocket(url);
      const socket: SocketLike = {
        get readyState() {
          return wire.readyState;
        },
        send: (text) => wire.send(text),
        close: (code, reason) => wire.close(code, reason),
        onopen: null,
        onmessage: null,
        onerror: null,
        onclose: null,
      };
      wire.onopen = () => reach(() => socket.onopen?.());
      wire.onmessage = (event) => reach(() => socket.onmessage?.(event));
      wire.onerror = () => reach(() => socket.onerror?.());
      wire.onclose = (event) => {
        if (isAlive) onLinkEnd();
        reach(() => socket.onclose?.(event));
      };
      sockets.push(socket);
      return socket;
    },
  };

  return {
    platform: own,
    async sleep(ms: number) {
      phone.visible = false;
      phone.emit('visibilitychange');
      inbox = [];
      await phone.advance(ms);
      const waiting = inbox;
      inbox = undefined;
      phone.visible = true;
      phone.emit('visibilitychange');
      for (const run of waiting) {
        await phone.settle();
        reach(run);
      }
    },
    end() {
      isAlive = false;
      for (const stop of timers) stop();
      for (const socket of sockets) socket.close();
    },
  };
}
