/**
 * The one door to the phone: clock, timers, storage, sockets, native bridges and page events.
 * Everything in `link/` goes through `platform`, so that a test replaces this single value.
 */
export interface Platform {
  /** Wall clock, in ms since 1970. It can jump: see `age`. */
  now(): number;
  after(ms: number, action: () => void): Stop;
  every(ms: number, action: () => void): Stop;
  /** Storage that survives the application, but for its last seconds when the phone ends it. Every access may throw. */
  readonly local: KeyValueStore;
  /** Storage that survives a reload of the page only. Every access may throw. */
  readonly session: KeyValueStore;
  /** The web view's database: what it has confirmed is on the disk. Absent where there is none; the look may throw. */
  readonly database?: IDBFactory;
  randomBytes(count: number): Uint8Array;
  /** Absent where the web view has no generator of its own. */
  uuid?: () => string;
  openSocket(url: string): SocketLike;
  /** A native bridge object of the window, by name, or undefined. */
  bridge(name: 'ZuviLan' | 'ZuviEcran' | 'ZuviPrint' | 'ZuviUpdater'): unknown;
  /** Window events: `online`, `offline`, and the system's own `zuvi…` events. */
  on(event: string, action: (detail: unknown) => void): Stop;
  emit(event: string, detail?: unknown): void;
  /** The page became visible or hidden. */
  onVisibility(action: () => void): Stop;
  /** The phone's network connection changed; never called where the web view cannot tell. */
  onConnection(action: () => void): Stop;
  visible(): boolean;
  online(): boolean;
  /** Writes `lang` and `dir` on the document's root element. */
  orientDocument(language: string, direction: 'ltr' | 'rtl'): void;
  /** Address of the page: the practice business serves it and the relay from one place. */
  readonly page: string;
  readonly agent: string;
  readonly languages: readonly string[];
  /** Absent where the web view cannot decompress. */
  gunzip?: (bytes: Uint8Array<ArrayBuffer>) => Promise<string>;
  /** 64 bits derived with PBKDF2, HMAC and SHA-256; absent where the web view has no such service. */
  pbkdf2?: (secret: Uint8Array<ArrayBuffer>, salt: string, rounds: number) => Promise<Uint8Array>;
}

export type Stop = () => void;

export interface KeyValueStore {
  read(key: string): string | null;
  write(key: string, value: string): void;
  remove(key: string): void;
  keys(): string[];
}

/** What the link uses of a WebSocket. */
export interface SocketLike {
  readonly readyState: number;
  send(text: string): void;
  close(code?: number, reason?: string): void;
  onopen: (() => void) | null;
  onmessage: ((event: { data: unknown }) => void) | null;
  onerror: (() => void) | null;
  onclose: ((event: { code: number; reason: string }) => void) | null;
}

export const SOCKET_OPEN = 1;

export let platform: Platform = browserPlatform();

/** For tests: everything that `link/` does from now on happens on this phone. */
export function installPlatform(other: Platform): void {
  platform = other;
}

/** Time since `instant`; a clock that was set back counts as "long ago". */
export function age(instant: number): number {
  const elapsed = platform.now() - instant;
  return elapsed < 0 ? Number.POSITIVE_INFINITY : elapsed;
}

function browserPlatform(): Platform {
  const canDerive = typeof crypto !== 'undefined' && Boolean(crypto.subtle);
  return {
    now: () => Date.now(),
    after(ms, action) {
      const timer = setTimeout(action, ms);
      return () => clearTimeout(timer);
    },
    every(ms, action) {
      const timer = setInterval(action, ms);
      return () => clearInterval(timer);
    },
    local: webStore(() => localStorage),
    session: webStore(() => sessionStorage),
    get database() {
      return typeof indexedDB === 'undefined' ? undefined : indexedDB;
    },
    randomBytes: (count) => crypto.getRandomValues(new Uint8Array(count)),
    uuid: typeof crypto !== 'undefined' && crypto.randomUUID ? () => crypto.randomUUID() : undefined,
    openSocket: (url) => new WebSocket(url) as unknown as SocketLike,
    bridge: (name) => (window as unknown as Record<string, unknown>)[name],
    on(event, action) {
      const receive = (e: Event) => action((e as CustomEvent).detail);
      window.addEventListener(event, receive);
      return () => window.removeEventListener(event, receive);
    },
    emit: (event, detail) => void window.dispatchEvent(new CustomEvent(event, { detail })),
    onVisibility(action) {
      document.addEventListener('visibilitychange', action);
      return () => document.removeEventListener('visibilitychange', action);
    },
    onConnection(action) {
      const connection = (navigator as { connection?: EventTarget }).connection;
      connection?.addEventListener?.('change', action);
      return () => connection?.removeEventListener?.('change', action);
    },
    visible: () => document.visibilityState !== 'hidden',
    online: () => navigator.onLine !== false,
    orientDocument: (language, direction) =>
      void Object.assign(document.documentElement, { lang: language, dir: direction }),
    get page() {
      return location.href;
    },
    get agent() {
      return navigator.userAgent;
    },
    get languages() {
      return [...(navigator.languages ?? []), navigator.language].filter(Boolean);
    },
    gunzip: typeof DecompressionStream === 'function' ? decompress : undefined,
    pbkdf2: canDerive
      ? async (secret, salt, rounds) => {
          const key = await crypto.subtle.importKey('raw', secret, 'PBKDF2', false, ['deriveBits']);
          const algorithm = {
            name: 'PBKDF2',
            hash: 'SHA-256',
            salt: new TextEncoder().encode(salt),
            iterations: rounds,
          };
          return new Uint8Array(await crypto.subtle.deriveBits(algorithm, key, 64));
        }
      : undefined,
  };
}

/** Read piece by piece, an answer of 8 MB takes a fifth of the time that it takes through a `Response`. */
async function decompress(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const gzip = new DecompressionStream('gzip');
  const input = gzip.writable.getWriter();
  // What fails here fails the reading below as well.
  input.write(bytes).catch(() => {});
  input.close().catch(() => {});
  const output = gzip.readable.getReader();
  const decoder = new TextDecoder();
  let text = '';
  for (;;) {
    const { done, value } = await output.read();
    if (done) return text + decoder.decode();
    text += decoder.decode(value, { stream: true });
  }
}

/** The web view may refuse its storage at any access, even the first: it is looked up each time. */
function webStore(access: () => Storage): KeyValueStore {
  return {
    read: (key) => access().getItem(key),
    write: (key, value) => access().setItem(key, value),
    remove: (key) => access().removeItem(key),
    keys: () => Object.keys(access()),
  };
}
