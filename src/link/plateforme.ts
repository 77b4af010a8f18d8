/**
 * The one door to the phone: clock, timers, storage, sockets, native bridges and page events.
 * Everything in `link/` goes through `plateforme`, so that a test replaces this single value.
 */
export interface Plateforme {
  /** Wall clock, in ms since 1970. It can jump: see `age`. */
  maintenant(): number;
  apres(ms: number, action: () => void): Annuler;
  chaque(ms: number, action: () => void): Annuler;
  /** Storage that survives the application. Every access may throw. */
  readonly local: Rangement;
  /** Storage that survives a reload of the page only. Every access may throw. */
  readonly session: Rangement;
  octetsAleatoires(nombre: number): Uint8Array;
  /** Absent where the web view has no generator of its own. */
  uuid?: () => string;
  ouvrirSocket(url: string): PriseReseau;
  /** A native bridge object of the window, by name, or undefined. */
  pont(nom: 'ZuviLan' | 'ZuviEcran' | 'ZuviPrint' | 'ZuviUpdater'): unknown;
  /** Window events: `online`, `offline`, and the system's own `zuvi…` events. */
  ecouter(evenement: string, action: (detail: unknown) => void): Annuler;
  emettre(evenement: string, detail?: unknown): void;
  /** The page became visible or hidden. */
  surVisibilite(action: () => void): Annuler;
  /** The phone's network connection changed; never called where the web view cannot tell. */
  surConnexion(action: () => void): Annuler;
  visible(): boolean;
  enLigne(): boolean;
  /** Writes `lang` and `dir` on the document's root element. */
  orienterDocument(langue: string, sens: 'ltr' | 'rtl'): void;
  /** Address of the page: the practice business serves it and the relay from one place. */
  readonly page: string;
  readonly agent: string;
  readonly langues: readonly string[];
  /** Absent where the web view cannot decompress. */
  gunzip?: (octets: Uint8Array<ArrayBuffer>) => Promise<string>;
  /** 64 bits derived with PBKDF2, HMAC and SHA-256; absent where the web view has no such service. */
  pbkdf2?: (secret: Uint8Array<ArrayBuffer>, sel: string, tours: number) => Promise<Uint8Array>;
}

export type Annuler = () => void;

export interface Rangement {
  lire(cle: string): string | null;
  ecrire(cle: string, valeur: string): void;
  oublier(cle: string): void;
  cles(): string[];
}

/** What the link uses of a WebSocket. */
export interface PriseReseau {
  readonly readyState: number;
  send(texte: string): void;
  close(code?: number, raison?: string): void;
  onopen: (() => void) | null;
  onmessage: ((evenement: { data: unknown }) => void) | null;
  onerror: (() => void) | null;
  onclose: ((evenement: { code: number; reason: string }) => void) | null;
}

export const PRISE_OUVERTE = 1;

export let plateforme: Plateforme = plateformeDuNavigateur();

/** For tests: everything that `link/` does from now on happens on this phone. */
export function installerPlateforme(autre: Plateforme): void {
  plateforme = autre;
}

/** Time since `instant`; a clock that was set back counts as "long ago". */
export function age(instant: number): number {
  const ecoule = plateforme.maintenant() - instant;
  return ecoule < 0 ? Number.POSITIVE_INFINITY : ecoule;
}

function plateformeDuNavigateur(): Plateforme {
  const derive = typeof crypto !== 'undefined' && Boolean(crypto.subtle);
  return {
    maintenant: () => Date.now(),
    apres(ms, action) {
      const minuterie = setTimeout(action, ms);
      return () => clearTimeout(minuterie);
    },
    chaque(ms, action) {
      const minuterie = setInterval(action, ms);
      return () => clearInterval(minuterie);
    },
    local: rangementWeb(() => localStorage),
    session: rangementWeb(() => sessionStorage),
    octetsAleatoires: (nombre) => crypto.getRandomValues(new Uint8Array(nombre)),
    uuid: typeof crypto !== 'undefined' && crypto.randomUUID ? () => crypto.randomUUID() : undefined,
    ouvrirSocket: (url) => new WebSocket(url) as unknown as PriseReseau,
    pont: (nom) => (window as unknown as Record<string, unknown>)[nom],
    ecouter(evenement, action) {
      const recevoir = (e: Event) => action((e as CustomEvent).detail);
      window.addEventListener(evenement, recevoir);
      return () => window.removeEventListener(evenement, recevoir);
    },
    emettre: (evenement, detail) => void window.dispatchEvent(new CustomEvent(evenement, { detail })),
    surVisibilite(action) {
      document.addEventListener('visibilitychange', action);
      return () => document.removeEventListener('visibilitychange', action);
    },
    surConnexion(action) {
      const connexion = (navigator as { connection?: EventTarget }).connection;
      connexion?.addEventListener?.('change', action);
      return () => connexion?.removeEventListener?.('change', action);
    },
    visible: () => document.visibilityState !== 'hidden',
    enLigne: () => navigator.onLine !== false,
    orienterDocument: (langue, sens) => void Object.assign(document.documentElement, { lang: langue, dir: sens }),
    get page() {
      return location.href;
    },
    get agent() {
      return navigator.userAgent;
    },
    get langues() {
      return [...(navigator.languages ?? []), navigator.language].filter(Boolean);
    },
    gunzip: typeof DecompressionStream === 'function' ? decompresser : undefined,
    pbkdf2: derive
      ? async (secret, sel, tours) => {
          const cle = await crypto.subtle.importKey('raw', secret, 'PBKDF2', false, ['deriveBits']);
          const algorithme = {
            name: 'PBKDF2',
            hash: 'SHA-256',
            salt: new TextEncoder().encode(sel),
            iterations: tours,
          };
          return new Uint8Array(await crypto.subtle.deriveBits(algorithme, cle, 64));
        }
      : undefined,
  };
}

/** Read piece by piece, an answer of 8 MB takes a fifth of the time that it takes through a `Response`. */
async function decompresser(octets: Uint8Array<ArrayBuffer>): Promise<string> {
  const gzip = new DecompressionStream('gzip');
  const entree = gzip.writable.getWriter();
  // What fails here fails the reading below as well.
  entree.write(octets).catch(() => {});
  entree.close().catch(() => {});
  const sortie = gzip.readable.getReader();
  const decodeur = new TextDecoder();
  let texte = '';
  for (;;) {
    const { done, value } = await sortie.read();
    if (done) return texte + decodeur.decode();
    texte += decodeur.decode(value, { stream: true });
  }
}

/** The web view may refuse its storage at any access, even the first: it is looked up each time. */
function rangementWeb(acces: () => Storage): Rangement {
  return {
    lire: (cle) => acces().getItem(cle),
    ecrire: (cle, valeur) => acces().setItem(cle, valeur),
    oublier: (cle) => acces().removeItem(cle),
    cles: () => Object.keys(acces()),
  };
}
