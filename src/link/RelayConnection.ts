import { RELAY_URL } from './buildSettings';
import {
  type ApiAnswer,
  CHEMINS_LONGS,
  EtagCache,
  type HeaderMap,
  newRequestId,
  openEnvelope,
  type RequestEnvelope,
  type ResponseEnvelope,
  type Send,
  withEtag,
  withoutQuery,
} from './envelope';
import { messageOf } from './errors';
import { age, platform, SOCKET_OPEN, type SocketLike, type Stop } from './platform';
import { isUnknownRoom, MESSAGES_RELAI, messageErreurRelai } from './relayTexts';
import { safely } from './safely';
import { getPairingToken } from './session';

/** The failure of a request that certainly never left the phone. */
export class UnsentError extends Error {}

/** "ERP-" and two groups of 5 characters, none of which can be taken for another (no I, O, 0 or 1). */
export const FORMAT_CODE_SERVEUR = /^ERP-[A-HJ-NP-Z2-9]{5}-[A-HJ-NP-Z2-9]{5}$/;
const FORMAT_CODE_V1 = /^ERP-[A-Z0-9]{4}-[A-Z0-9]{4}$/;

const CONNECT_TIMEOUT_MS = 10_000;
const REQUEST_TIMEOUT_MS = 95_000;
const SILENCE_MS = 45_000;
const WATCH_EVERY_MS = 5_000;
const PING_AFTER_MS = 25_000;
const PING_TIMEOUT_MS = 10_000;
const LIFE_SIGN_MS = 4_000;
/** A timer that is later than this was held back: the page was frozen, or the clock jumped. */
const FREEZE_DELAY_MS = 10_000;
const RECONNECTIONS_WITHOUT_ROOM = 5;
/** Close code of the relay for a room that does not exist. */
const UNKNOWN_ROOM = 4004;

const PING = '{"type":"ping"}';
const MSG_CLOSED = 'Connexion relay fermée';

/** Reads the id of an answer without parsing the answer, which can be megabytes long. */
const ANSWER_START = /^\{"type":"response","requestId":"([^"\\]+)"/;
const START_LENGTH = 120;

interface PendingRequest {
  resolve: (answer: ApiAnswer | Promise<ApiAnswer>) => void;
  reject: (error: Error) => void;
  timer: Stop;
  sentAt: number;
  /** The server computer takes long to work out this answer: it may stay silent for longer. */
  grosse: boolean;
}

interface LifeCheck {
  promise: Promise<boolean>;
  done: (alive: boolean) => void;
}

/**
 * The road through the Internet relay: one socket, joined to the room of the server code, that carries all requests.
 * It comes back by itself after a cut, but never sends a write twice: what a lost answer means is for the callers.
 */
export class RelayConnection {
  /** Sends one request and gives its answer; unchanged lists come from the cache. */
  readonly request: Send;

  private readonly relayUrl: string;
  /** Read from the phone when it is first needed. */
  private roomCode?: string;
  /** The live socket: joined and usable. */
  private ws?: SocketLike;
  private connectingPromise?: Promise<SocketLike>;
  private abortConnecting?: (message: string) => void;
  private readonly pending = new Map<string, PendingRequest>();
  private readonly listeners = new Set<(connected: boolean) => void>();

  /** The link is to be kept up: after a cut it is opened again. */
  private shouldReconnect = false;
  private reconnectAttempt = 0;
  private reconnectTimer?: Stop;
  /** A phone that never joined a room may hold a mistyped code: it is told so, and gives up in the end. */
  private hasEverConnected = false;

  private watchTimer?: Stop;
  private lastTick = 0;
  private lastRx = 0;
  private lastPingAt = 0;
  private aliveCheck?: LifeCheck;
  private veilleApresAttente = false;

  constructor(
    relayUrl = RELAY_URL,
    private readonly etagCache = new EtagCache(),
    private readonly storedCode = () => '',
  ) {
    this.relayUrl = relayUrl.replace(/\/$/, '');
    this.request = withEtag(etagCache, (...request) => this.send(...request));
  }

  /** Follows the network, the page and the session until the result is called. */
  ecouter(): Stop {
    this.hasEverConnected ||= Boolean(safely(getPairingToken));
    const resume = () => this.resume();
    const stops = [
      platform.on('online', resume),
      platform.onConnection(resume),
      // The native part may tell of the return before the page counts as visible.
      platform.on('zuvi-resume', () => this.resume(true)),
      platform.onVisibility(() => {
        if (platform.visible()) resume();
      }),
      platform.on('zuvi.session.cleared', () => this.etagCache.clear()),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }

  getRoomCode(): string {
    this.roomCode ??= cleanCode(safely(this.storedCode) ?? '');
    return this.roomCode;
  }

  /** Another code leaves the old room at once: a check or a PIN meant for the new server must not reach the old one. */
  setRoomCode(code: string): void {
    const next = cleanCode(code);
    if (next === this.roomCode) return;
    this.roomCode = next;
    this.leaveRoom();
  }

  isConnected(): boolean {
    return this.ws?.readyState === SOCKET_OPEN;
  }

  /** Whether a request still waits for its answer. */
  awaitsAnswer(): boolean {
    return this.pending.size > 0;
  }

  onConnectionChange(listener: (connected: boolean) => void): Stop {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  /** Gives the live socket, joining the room first if needed. All callers share one attempt. */
  async connect(): Promise<SocketLike> {
    const room = this.getRoomCode().replace(/\s/g, '');
    if (!room) throw new UnsentError('Code serveur non configuré');
    this.veilleApresAttente = false;
    const refusal = codeRefusal(room);
    this.shouldReconnect = !refusal;
    if (refusal) throw new UnsentError(refusal);

    if (this.ws && this.isConnected()) return this.ws;
    // A socket that is closing brings no answer any more.
    this.drop(MSG_CLOSED);
    return this.connectingPromise ?? this.joinRoom(room);
  }

  /** Closes the link and keeps it closed. The code stays. */
  disconnect(): void {
    this.shouldReconnect = false;
    this.leaveRoom();
  }

  /** Sleeps while the phone works over the Wi-Fi, once an attempt under way and the last request have ended. */
  veille(): void {
    this.veilleApresAttente = this.awaitsAnswer() || this.connectingPromise !== undefined;
    if (this.awaitsAnswer()) return;
    this.shouldReconnect = false;
    this.cancelReconnect();
    this.drop(MSG_CLOSED, 1000, 'veille');
  }

  /** Delay before the n-th reconnection in a row. */
  static reconnectDelay(n: number): number {
    if (n <= 5) return 500 * 2 ** (n - 1);
    return n === 6 ? 15_000 : 30_000;
  }

  // Joining

  private joinRoom(room: string): Promise<SocketLike> {
    let ws: SocketLike;
    try {
      ws = platform.openSocket(relayAddress(this.relayUrl, platform.page));
    } catch (error) {
      this.afterConnectFailure(false);
      return Promise.reject(new UnsentError(`Impossible d'ouvrir la connexion: ${messageOf(error)}`));
    }

    this.connectingPromise = new Promise((resolve, reject) => {
      const finish = () => {
        cancelTimeout();
        ws.onopen = ws.onmessage = ws.onerror = ws.onclose = null;
        this.connectingPromise = undefined;
        this.abortConnecting = undefined;
      };
      const giveUp = (message: string) => {
        finish();
        close(ws);
        reject(new UnsentError(message));
      };
      const fail = (message: string, unknownRoom = false) => {
        giveUp(message);
        this.afterConnectFailure(unknownRoom);
      };
      const cancelTimeout = platform.after(CONNECT_TIMEOUT_MS, () => fail('Délai de connexion dépassé'));
      this.abortConnecting = giveUp;

      ws.onopen = () => safely(() => ws.send(JSON.stringify({ type: 'join', protocol: 'zuvi2', room })));
      ws.onmessage = ({ data }) => {
        const frame = parseFrame(data);
        if (frame?.type === 'connected') {
          finish();
          this.adopt(ws);
          resolve(ws);
        } else if (frame?.type === 'error') {
          const refusal = { code: textOrEmpty(frame.code), error: textOrEmpty(frame.error) };
          const message = messageErreurRelai(refusal, this.hasEverConnected);
          fail(message ?? (refusal.error || 'Erreur relay'), isUnknownRoom(refusal));
        }
      };
      ws.onerror = () => fail('Erreur WebSocket');
      ws.onclose = ({ code, reason }) => {
        const unknownRoom = code === UNKNOWN_ROOM;
        const refusal = { code: unknownRoom ? 'room_not_found' : '', reason };
        fail(messageErreurRelai(refusal, this.hasEverConnected) ?? MSG_CLOSED, unknownRoom);
      };
    });
    return this.connectingPromise;
  }

  /** The socket has joined its room: it becomes the live one. */
  private adopt(ws: SocketLike): void {
    this.ws = ws;
    ws.onmessage = ({ data }) => this.receive(ws, data);
    ws.onclose = () => this.onCut(ws);
    this.hasEverConnected = true;
    this.reconnectAttempt = 0;
    this.cancelReconnect();
    this.lastRx = this.lastPingAt = platform.now();
    this.startWatch();
    this.notifyListeners();
    // Whoever waited for this link sends first.
    if (this.veilleApresAttente) platform.after(0, () => this.veilleSiLibre());
  }

  private onCut(ws: SocketLike): void {
    if (this.ws !== ws) return;
    this.drop(MSG_CLOSED);
    this.scheduleReconnect();
  }

  private afterConnectFailure(unknownRoom: boolean): void {
    if (unknownRoom && !this.hasEverConnected && this.reconnectAttempt >= RECONNECTIONS_WITHOUT_ROOM) {
      this.shouldReconnect = false;
      this.cancelReconnect();
    }
    this.scheduleReconnect();
  }

  private scheduleReconnect(): void {
    if (!this.shouldReconnect || this.reconnectTimer) return;
    this.reconnectAttempt++;
    const delay = RelayConnection.reconnectDelay(this.reconnectAttempt);
    this.reconnectTimer = platform.after(delay, () => this.reconnect());
  }

  private cancelReconnect(): void {
    this.reconnectTimer?.();
    this.reconnectTimer = undefined;
  }

  /** A hidden page opens nothing: it reconnects when it is looked at again. */
  private reconnect(mayOpen = platform.visible()): void {
    this.cancelReconnect();
    if (this.shouldReconnect && mayOpen) this.connect().catch(() => {});
  }

  // Leaving

  private leaveRoom(): void {
    this.etagCache.clear();
    this.cancelReconnect();
    this.reconnectAttempt = 0;
    this.abortConnecting?.('Connexion interrompue');
    this.drop(MSG_CLOSED, 1000, 'Disconnect requested');
  }

  /** The live socket, if there is one, is given up: whatever still waits on it gets no answer. */
  private drop(message: string, code?: number, reason?: string): void {
    const { ws } = this;
    if (!ws) return;
    this.ws = undefined;
    this.stopWatch();
    this.aliveCheck?.done(false);
    close(ws, code, reason);
    for (const id of [...this.pending.keys()]) this.endRequest(id)?.reject(new Error(message));
    this.notifyListeners();
  }

  private notifyListeners(): void {
    for (const listener of [...this.listeners]) safely(() => listener(this.isConnected()));
  }

  // Watching the link

  /** The network or the user is back: is the link still there? */
  private resume(mayOpen?: boolean): void {
    if (this.isConnected()) void this.checkAlive();
    else this.reconnect(mayOpen);
  }

  private startWatch(): void {
    this.stopWatch();
    this.lastTick = platform.now();
    this.watchTimer = platform.every(WATCH_EVERY_MS, () => this.watchTick());
  }

  private stopWatch(): void {
    this.watchTimer?.();
    this.watchTimer = undefined;
  }

  private watchTick(): void {
    const now = platform.now();
    const late = now - this.lastTick > WATCH_EVERY_MS + FREEZE_DELAY_MS;
    this.lastTick = now;
    if (!this.isConnected() || !platform.visible() || this.aliveCheck) return;
    if (this.silenceDepasse()) {
      if (late) void this.checkAlive();
      else this.declareDead();
    } else if (age(this.lastPingAt) >= PING_AFTER_MS) {
      void this.checkAlive(PING_TIMEOUT_MS);
    }
  }

  /** Whether every waiting request has met more silence than it may. */
  private silenceDepasse(): boolean {
    const now = platform.now();
    // The clock was set back.
    if (this.lastRx > now) this.lastRx = now;
    const limits = [...this.pending.values()].map(({ grosse, sentAt }) =>
      grosse ? Math.max(this.lastRx, sentAt) + REQUEST_TIMEOUT_MS : this.lastRx + SILENCE_MS,
    );
    return limits.length > 0 && now > Math.max(...limits);
  }

  /**
   * Pings the live link and tells whether it shows life. Requests that wait within their silence are trusted without
   * a wait. A silence that is exceeded may be the phone's own (no ping leaves a hidden page), and the answer may
   * already lie on the phone: closing the socket would throw it away.
   */
  private async checkAlive(limitMs = LIFE_SIGN_MS): Promise<boolean> {
    const { ws } = this;
    if (!ws || !this.isConnected()) return false;
    if (this.aliveCheck) return this.aliveCheck.promise;
    const cancel = unfrozenTimeout(limitMs, () => {
      if (this.awaitsInTime()) this.aliveCheck?.done(true);
      else this.declareDead();
    });
    let settle!: (alive: boolean) => void;
    const promise = new Promise<boolean>((resolve) => {
      settle = resolve;
    });
    const done = (alive: boolean) => {
      cancel();
      this.aliveCheck = undefined;
      settle(alive);
    };
    this.aliveCheck = { promise, done };
    safely(() => ws.send(PING));
    this.lastPingAt = platform.now();
    if (this.awaitsInTime()) done(true);
    return promise;
  }

  private awaitsInTime(): boolean {
    return this.awaitsAnswer() && !this.silenceDepasse();
  }

  private declareDead(): void {
    this.drop('Connexion perdue, reconnexion…', 4000, 'stale');
    this.reconnect();
  }

  // Requests

  private async send(method: string, path: string, body?: unknown, headers: HeaderMap = {}): Promise<ApiAnswer> {
    while (this.aliveCheck) await this.aliveCheck.promise;
    const ws = await this.connect();
    if (ws.readyState !== SOCKET_OPEN) throw new UnsentError(MSG_CLOSED);

    return new Promise((resolve, reject) => {
      const requestId = newRequestId();
      const timer = unfrozenTimeout(REQUEST_TIMEOUT_MS, () => {
        this.endRequest(requestId);
        reject(new Error('Délai de requête dépassé'));
        void this.checkAlive();
      });
      const grosse = CHEMINS_LONGS.has(withoutQuery(path));
      this.pending.set(requestId, { resolve, reject, timer, sentAt: platform.now(), grosse });
      try {
        const frame: RequestEnvelope = { type: 'request', requestId, method, path, headers, body: body ?? null };
        ws.send(JSON.stringify(frame));
      } catch (error) {
        this.endRequest(requestId);
        reject(new Error(`Échec d'envoi: ${messageOf(error)}`));
      }
    });
  }

  private receive(ws: SocketLike, data: unknown): void {
    if (this.ws !== ws) return;
    this.lastRx = platform.now();
    this.aliveCheck?.done(true);

    const id = typeof data === 'string' && ANSWER_START.exec(data.slice(0, START_LENGTH))?.[1];
    if (id) {
      this.deliverResponse(id, () => JSON.parse(data));
      return;
    }
    const frame = parseFrame(data);
    if (frame?.type === 'response') this.deliverResponse(textOrEmpty(frame.requestId), () => frame);
    if (frame?.type === 'error') this.onCut(ws);
  }

  /** Settles a waiting request. An answer that nobody waits for any more is dropped unread. */
  private deliverResponse(id: string, read: () => Partial<ResponseEnvelope>): void {
    this.endRequest(id)?.resolve(readAnswer(read));
  }

  /** The request waits no more, whatever its outcome. */
  private endRequest(id: string): PendingRequest | undefined {
    const request = this.pending.get(id);
    request?.timer();
    this.pending.delete(id);
    this.veilleSiLibre();
    return request;
  }

  private veilleSiLibre(): void {
    if (this.veilleApresAttente && !this.awaitsAnswer()) this.veille();
  }
}

async function readAnswer(read: () => Partial<ResponseEnvelope>): Promise<ApiAnswer> {
  try {
    return await openEnvelope(read());
  } catch {
    throw new Error('Réponse du serveur illisible');
  }
}

function parseFrame(data: unknown): Record<string, unknown> | undefined {
  try {
    const frame = JSON.parse(String(data));
    return typeof frame === 'object' && frame !== null ? frame : undefined;
  } catch {
    return undefined;
  }
}

/** Why no room can have this code, or nothing when it is well formed. */
function codeRefusal(code: string): string | undefined {
  if (FORMAT_CODE_SERVEUR.test(code)) return undefined;
  if (!FORMAT_CODE_V1.test(code)) return MESSAGES_RELAI.bad_room;
  return `Le code ${code} vient d’un serveur ZUVI V1 : mettez le poste serveur à jour en ZUVI V2, puis demandez son nouveau code (format ERP-XXXXX-XXXXX, dans Paramètres › Préférences › Mode réseau du poste serveur).`;
}

/**
 * Where to open the socket. A relay without an address of its own is at the page's. Tokens travel on this link: it is
 * encrypted, unless it stays on this machine or goes where the page itself came from.
 */
export function relayAddress(relayUrl: string, page: string): string {
  const url = new URL(`${relayUrl}/v2/join`, page);
  const address = url.href.replace(/^http/, 'ws');
  const isSafe = address.startsWith('wss:') || /^(localhost|127\.[\d.]+|\[::1\])$/.test(url.hostname);
  if (!isSafe && url.host !== new URL(page).host) throw new Error('adresse de relai non chiffrée');
  return address;
}

/**
 * A time limit that does not count the time in which the page was frozen: frames that reached the phone meanwhile are
 * read first.
 */
function unfrozenTimeout(ms: number, action: () => void): Stop {
  const end = platform.now() + ms;
  let cancel = platform.after(ms, () => {
    if (platform.now() - end > FREEZE_DELAY_MS) cancel = platform.after(LIFE_SIGN_MS, action);
    else action();
  });
  return () => cancel();
}

const close = (ws: SocketLike, code?: number, reason?: string) => safely(() => ws.close(code, reason));
const textOrEmpty = (value: unknown) => (typeof value === 'string' ? value : '');
const cleanCode = (code: string) => code.trim().toUpperCase();
