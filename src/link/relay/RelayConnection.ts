import { RELAY_URL } from '../buildSettings';
import { type ApiAnswer, EtagCache, type HeaderMap, type Send, withEtag } from '../envelope';
import { messageOf } from '../errors';
import { platform, SOCKET_OPEN, type SocketLike, type Stop } from '../platform';
import { safely } from '../safely';
import { getPairingToken } from '../session';
import { type RelayLife, watchLife } from './relayLife';
import { carryRequests, type RelayRequests } from './relayRequests';
import { codeRefusal, joinRoom, MSG_CLOSED, relayAddress, UnsentError } from './relayRoom';

const RECONNECTIONS_WITHOUT_ROOM = 5;

/** What lies over a joined socket: it hears each of its frames, and ends with it. */
interface Layer {
  receive(data: unknown): void;
  end(message: string): void;
}

/** The live socket: joined and usable. */
interface LiveLink {
  ws: SocketLike;
  life: RelayLife & Layer;
  requests: RelayRequests & Layer;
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
  private link?: LiveLink;
  /** The attempt to join that is under way. */
  private attempt?: { socket: Promise<SocketLike>; giveUp: (message: string) => void };
  private readonly listeners = new Set<(connected: boolean) => void>();

  /** The link is to be kept up: after a cut it is opened again. */
  private shouldReconnect = false;
  private reconnectAttempt = 0;
  private reconnectTimer?: Stop;
  /** A phone that never joined a room may hold a mistyped code: it is told so, and gives up in the end. */
  private hasEverConnected = false;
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
    return this.link?.ws.readyState === SOCKET_OPEN;
  }

  /** Whether a request still waits for its answer. */
  awaitsAnswer(): boolean {
    return this.link?.requests.awaitsAnswer() ?? false;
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

    if (this.link && this.isConnected()) return this.link.ws;
    // A socket that is closing brings no answer any more.
    this.drop(MSG_CLOSED);
    return this.attempt?.socket ?? this.join(room);
  }

  /** Closes the link and keeps it closed. The code stays. */
  disconnect(): void {
    this.shouldReconnect = false;
    this.leaveRoom();
  }

  /** Sleeps while the phone works over the Wi-Fi, once an attempt under way and the last request have ended. */
  veille(): void {
    this.veilleApresAttente = this.awaitsAnswer() || this.attempt !== undefined;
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

  private join(room: string): Promise<SocketLike> {
    let ws: SocketLike;
    try {
      ws = platform.openSocket(relayAddress(this.relayUrl, platform.page));
    } catch (error) {
      this.afterConnectFailure(false);
      return Promise.reject(new UnsentError(`Impossible d'ouvrir la connexion: ${messageOf(error)}`));
    }

    let giveUp = (_message: string) => {};
    const socket = new Promise<SocketLike>((resolve, reject) => {
      const fail = (message: string) => {
        this.attempt = undefined;
        reject(new UnsentError(message));
      };
      const leave = joinRoom(ws, room, () => this.hasEverConnected, {
        joined: () => {
          this.attempt = undefined;
          this.adopt(ws);
          resolve(ws);
        },
        failed: (message, unknownRoom) => {
          fail(message);
          this.afterConnectFailure(unknownRoom);
        },
      });
      giveUp = (message) => {
        leave();
        fail(message);
      };
    });
    this.attempt = { socket, giveUp };
    return socket;
  }

  /** The socket has joined its room: it becomes the live one. */
  private adopt(ws: SocketLike): void {
    const isLive = () => this.link?.ws === ws;
    const cut = () => {
      if (!isLive()) return;
      this.drop(MSG_CLOSED);
      this.scheduleReconnect();
    };
    const requests = carryRequests(ws, {
      ended: () => this.veilleSiLibre(),
      late: () => void life.checkAlive(),
      refused: cut,
    });
    const life = watchLife(ws, requests, () => {
      this.drop('Connexion perdue, reconnexion…', 4000, 'stale');
      this.reconnect();
    });
    this.link = { ws, life, requests };
    ws.onclose = cut;
    ws.onmessage = ({ data }) => {
      if (!isLive()) return;
      for (const layer of [life, requests]) layer.receive(data);
    };
    this.hasEverConnected = true;
    this.reconnectAttempt = 0;
    this.cancelReconnect();
    this.notifyListeners();
    // Whoever waited for this link sends first.
    if (this.veilleApresAttente) platform.after(0, () => this.veilleSiLibre());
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
    this.attempt?.giveUp('Connexion interrompue');
    this.drop(MSG_CLOSED, 1000, 'Disconnect requested');
  }

  /** The live link, if there is one, is given up: whatever still waits on it gets no answer. */
  private drop(message: string, code?: number, reason?: string): void {
    const { link } = this;
    if (!link) return;
    this.link = undefined;
    safely(() => link.ws.close(code, reason));
    for (const layer of [link.life, link.requests]) layer.end(message);
    this.notifyListeners();
  }

  private notifyListeners(): void {
    for (const listener of [...this.listeners]) safely(() => listener(this.isConnected()));
  }

  private veilleSiLibre(): void {
    if (this.veilleApresAttente && !this.awaitsAnswer()) this.veille();
  }

  // Using the link

  /** The network or the user is back: is the link still there? */
  private resume(mayOpen?: boolean): void {
    if (this.link && this.isConnected()) void this.link.life.checkAlive();
    else this.reconnect(mayOpen);
  }

  private async send(method: string, path: string, body?: unknown, headers: HeaderMap = {}): Promise<ApiAnswer> {
    while (this.link?.life.checking()) await this.link.life.checking();
    await this.connect();
    if (!this.link || !this.isConnected()) throw new UnsentError(MSG_CLOSED);
    return this.link.requests.send(method, path, body, headers);
  }
}

const cleanCode = (code: string) => code.trim().toUpperCase();
