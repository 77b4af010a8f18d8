import { gunzipSync } from 'node:zlib';
import type { KeyValueStore, Platform, SocketLike, Stop } from '../../src/link/platform';
import { createDatabase } from './database';

/**
 * A phone for tests: a hand-driven clock, storages that survive a "reload", sockets that the test answers.
 * Install it before the modules under test are used:
 *
 *   const phone = createPhone();
 *   installPlatform(phone.platform);
 *
 * For a fresh start of the application: `vi.resetModules()`, import again, install the same phone.
 */
export function createPhone(
  options: { now?: number; local?: Map<string, string>; session?: Map<string, string> } = {},
) {
  let now = options.now ?? Date.UTC(2027, 0, 4, 8, 0, 0);
  let order = 0;
  const timers = new Map<number, { at: number; every?: number; run: () => void }>();
  const listeners = new Map<string, Set<(detail: unknown) => void>>();
  const sockets: TestSocket[] = [];
  const local = options.local ?? new Map<string, string>();
  const session = options.session ?? new Map<string, string>();

  const schedule = (ms: number, run: () => void, every?: number): Stop => {
    const id = order++;
    timers.set(id, { at: now + Math.max(0, ms), every, run });
    return () => void timers.delete(id);
  };
  const listen = (name: string, run: (detail: unknown) => void): Stop => {
    if (!listeners.has(name)) listeners.set(name, new Set());
    listeners.get(name)!.add(run);
    return () => void listeners.get(name)!.delete(run);
  };
  const emit = (name: string, detail?: unknown) => {
    for (const run of [...(listeners.get(name) ?? [])]) run(detail);
  };

  const disk = createDisk(local, () => now);
  const database = createDatabase((ms, run) => schedule(ms, run));

  const phone = {
    local,
    session,
    database,
    sockets,
    bridges: {} as Record<string, unknown>,
    visible: true,
    online: true,
    /** What the page last wrote on its root element. */
    root: undefined as { lang: string; dir: string } | undefined,
    /** Set it to answer the phone's sockets; without it the test opens them by hand. */
    onSocket: undefined as ((socket: TestSocket) => void) | undefined,
    emit,
    now: () => now,
    /** Lets all promises settle that need no clock. */
    settle: () => new Promise<void>((done) => setImmediate(done)),
    /** Moves the clock, running every timer at its own time and all that follows from it. */
    async advance(ms: number) {
      const end = now + ms;
      await phone.settle();
      for (;;) {
        let next: number | undefined;
        for (const [id, timer] of timers) {
          if (timer.at <= end && (next === undefined || timer.at < timers.get(next)!.at)) next = id;
        }
        if (next === undefined) break;
        const timer = timers.get(next)!;
        now = Math.max(now, timer.at);
        if (timer.every === undefined) timers.delete(next);
        else timer.at += timer.every;
        timer.run();
        await phone.settle();
      }
      now = end;
    },
    /** The clock of the phone is changed by hand; no timer runs. */
    jump(ms: number) {
      now += ms;
    },
    /** The phone ends the application, and with it all that was to happen. */
    kill(options?: { lostMs?: number; landing?: boolean }) {
      timers.clear();
      listeners.clear();
      for (const socket of sockets.splice(0)) {
        Object.assign(socket, { onopen: null, onmessage: null, onerror: null, onclose: null });
        socket.close();
      }
      phone.forgetLast(options);
    },
    /**
     * What an application that is ended leaves behind. What local storage was given in the last `lostMs` had not reached the
     * disk; a write of the database that was under way has, or has not.
     */
    forgetLast({ lostMs = 5_000, landing = false } = {}) {
      session.clear();
      disk.lose(lostMs);
      database.kill(landing);
    },
    timers: () => timers.size,
    listeners: () => [...listeners.values()].reduce((count, running) => count + running.size, 0),
    async setVisible(visible: boolean) {
      phone.visible = visible;
      emit('visibilitychange');
      await phone.settle();
    },
    async setOnline(online: boolean) {
      phone.online = online;
      emit(online ? 'online' : 'offline');
      await phone.settle();
    },
    platform: undefined as unknown as Platform,
  };

  phone.platform = {
    now: () => now,
    after: (ms, run) => schedule(ms, run),
    every: (ms, run) => schedule(ms, run, ms),
    local: disk.storage,
    session: storage(session),
    database: database.factory,
    randomBytes: (count) => crypto.getRandomValues(new Uint8Array(count)),
    uuid: () => crypto.randomUUID(),
    openSocket(url) {
      const socket = new TestSocket(url);
      sockets.push(socket);
      phone.onSocket?.(socket);
      return socket;
    },
    bridge: (name) => phone.bridges[name],
    on: listen,
    emit,
    onVisibility: (run) => listen('visibilitychange', run),
    onConnection: (run) => listen('connectionchange', run),
    visible: () => phone.visible,
    online: () => phone.online,
    orientDocument(lang, dir) {
      phone.root = { lang, dir };
    },
    page: 'http://localhost:5173/index-mobile.html',
    agent: 'Mozilla/5.0 (Linux; Android 11; SM-A107F Build/RP1A) ZUVIMobile',
    languages: ['fr-FR'],
    gunzip: async (bytes) => gunzipSync(bytes).toString('utf8'),
    pbkdf2: async (secret) => secret.slice(0, 8),
  };
  return phone;
}

export type TestPhone = ReturnType<typeof createPhone>;

/** The phone's end of a socket, with the other end in the test's hands. */
export class TestSocket implements SocketLike {
  readyState = 0;
  readonly sent: string[] = [];
  closed?: { code?: number; reason?: string };
  onopen: (() => void) | null = null;
  onmessage: ((event: { data: unknown }) => void) | null = null;
  onerror: (() => void) | null = null;
  onclose: ((event: { code: number; reason: string }) => void) | null = null;
  /** Called with each text that the phone sends, and when it closes. */
  peer?: { receive(text: string): void; close?(code?: number, reason?: string): void };

  constructor(readonly url: string) {}

  // The phone's side.
  send(text: string) {
    if (this.readyState !== 1) throw new Error('The socket is not open');
    this.sent.push(text);
    this.peer?.receive(text);
  }
  close(code?: number, reason?: string) {
    if (this.readyState >= 2) return;
    this.readyState = 2;
    this.closed = { code, reason };
    this.peer?.close?.(code, reason);
  }

  // The test's side.
  open() {
    this.readyState = 1;
    this.onopen?.();
  }
  deliver(frame: unknown) {
    if (this.readyState === 1) this.onmessage?.({ data: typeof frame === 'string' ? frame : JSON.stringify(frame) });
  }
  fail() {
    this.onerror?.();
    this.drop(1006, '');
  }
  /** The link ends from outside, or the phone's own close is confirmed. */
  drop(code = 1006, reason = '') {
    if (this.readyState === 3) return;
    this.readyState = 3;
    this.onclose?.({ code, reason });
  }
}

function storage(map: Map<string, string>): KeyValueStore {
  return {
    read: (key) => map.get(key) ?? null,
    write: (key, value) => void map.set(key, value),
    remove: (key) => void map.delete(key),
    keys: () => [...map.keys()],
  };
}

/** A storage that can take its last writes back: they were made, and the disk never saw them. */
function createDisk(map: Map<string, string>, now: () => number) {
  const writes: { at: number; undo(): void }[] = [];
  const { read, keys, ...changes } = storage(map);
  const remember = (key: string) => {
    const before = map.get(key);
    writes.push({
      at: now(),
      undo: () => void (before === undefined ? map.delete(key) : map.set(key, before)),
    });
  };
  return {
    storage: {
      read,
      keys,
      write(key, value) {
        remember(key);
        changes.write(key, value);
      },
      remove(key) {
        remember(key);
        changes.remove(key);
      },
    } satisfies KeyValueStore,
    lose(ms: number) {
      while (writes.length > 0 && writes.at(-1)!.at > now() - ms) writes.pop()!.undo();
      writes.length = 0;
    },
  };
}
