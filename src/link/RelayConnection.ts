import {
  avecEtag,
  CHEMINS_LONGS,
  type Entetes,
  type Envoyer,
  EtagCache,
  nouvelIdRequete,
  ouvrirEnveloppe,
  type ReponseApi,
  type RequestEnvelope,
  type ResponseEnvelope,
  sansRequete,
} from './enveloppe';
import { type Annuler, age, PRISE_OUVERTE, type PriseReseau, plateforme } from './plateforme';
import { RELAIS_URL } from './reglages';
import { getPairingToken, sansEchec } from './session';
import { estSalleInconnue, MESSAGES_RELAI, messageErreurRelai } from './textesRelai';

/** The failure of a request that certainly never left the phone. */
export class EchecAvantEnvoi extends Error {}

/** "ERP-" and two groups of 5 characters, none of which can be taken for another (no I, O, 0 or 1). */
export const FORMAT_CODE_SERVEUR = /^ERP-[A-HJ-NP-Z2-9]{5}-[A-HJ-NP-Z2-9]{5}$/;
const FORMAT_CODE_V1 = /^ERP-[A-Z0-9]{4}-[A-Z0-9]{4}$/;

const DELAI_CONNEXION_MS = 10_000;
const DELAI_REQUETE_MS = 95_000;
const SILENCE_MS = 45_000;
const TOUR_DE_VEILLE_MS = 5_000;
const PING_APRES_MS = 25_000;
const REPONSE_AU_PING_MS = 10_000;
const SIGNE_DE_VIE_MS = 4_000;
/** A timer that is later than this was held back: the page was frozen, or the clock jumped. */
const RETARD_DE_GEL_MS = 10_000;
const RECONNEXIONS_SANS_SALLE = 5;
/** Close code of the relay for a room that does not exist. */
const SALLE_INCONNUE = 4004;

const PING = '{"type":"ping"}';
const MSG_FERMEE = 'Connexion relay fermée';

/** Reads the id of an answer without parsing the answer, which can be megabytes long. */
const DEBUT_REPONSE = /^\{"type":"response","requestId":"([^"\\]+)"/;
const LONGUEUR_DEBUT = 120;

interface RequeteEnAttente {
  resolve: (reponse: ReponseApi | Promise<ReponseApi>) => void;
  reject: (erreur: Error) => void;
  timer: Annuler;
  sentAt: number;
  /** The server computer takes long to work out this answer: it may stay silent for longer. */
  grosse: boolean;
}

interface VerificationDeVie {
  promise: Promise<boolean>;
  done: (vivant: boolean) => void;
}

/**
 * The road through the Internet relay: one socket, joined to the room of the server code, that carries all requests.
 * It comes back by itself after a cut, but never sends a write twice: what a lost answer means is for the callers.
 */
export class RelayConnection {
  /** Sends one request and gives its answer; unchanged lists come from the cache. */
  readonly request: Envoyer;

  private readonly relayUrl: string;
  private roomCode = '';
  /** The live socket: joined and usable. */
  private ws?: PriseReseau;
  private connectingPromise?: Promise<PriseReseau>;
  private abortConnecting?: (message: string) => void;
  private readonly pending = new Map<string, RequeteEnAttente>();
  private readonly listeners = new Set<(connecte: boolean) => void>();

  /** The link is to be kept up: after a cut it is opened again. */
  private shouldReconnect = false;
  private reconnectAttempt = 0;
  private reconnectTimer?: Annuler;
  /** A phone that never joined a room may hold a mistyped code: it is told so, and gives up in the end. */
  private hasEverConnected: boolean;

  private watchTimer?: Annuler;
  private dernierTour = 0;
  private lastRx = 0;
  private lastPingAt = 0;
  private aliveCheck?: VerificationDeVie;
  private veilleApresAttente = false;

  constructor(
    relayUrl = RELAIS_URL,
    private readonly etagCache = new EtagCache(),
  ) {
    this.relayUrl = relayUrl.replace(/\/$/, '');
    this.request = avecEtag(etagCache, (...requete) => this.send(...requete));
    this.hasEverConnected = Boolean(sansEchec(getPairingToken));
  }

  /** Follows the network, the page and the session until the result is called. */
  ecouter(): Annuler {
    const reprendre = () => this.reprendre();
    const arrets = [
      plateforme.ecouter('online', reprendre),
      plateforme.surConnexion(reprendre),
      plateforme.ecouter('zuvi-resume', reprendre),
      plateforme.surVisibilite(() => {
        if (plateforme.visible()) reprendre();
      }),
      plateforme.ecouter('zuvi.session.cleared', () => this.etagCache.clear()),
    ];
    return () => {
      for (const arreter of arrets) arreter();
    };
  }

  getRoomCode(): string {
    return this.roomCode;
  }

  /** Another code leaves the old room at once: a check or a PIN meant for the new server must not reach the old one. */
  setRoomCode(code: string): void {
    const nouveau = code.trim().toUpperCase();
    if (nouveau === this.roomCode) return;
    this.roomCode = nouveau;
    this.quitterLaSalle();
  }

  isConnected(): boolean {
    return this.ws?.readyState === PRISE_OUVERTE;
  }

  /** Whether a request still waits for its answer. */
  attendReponse(): boolean {
    return this.pending.size > 0;
  }

  onConnectionChange(listener: (connecte: boolean) => void): Annuler {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  /** Gives the live socket, joining the room first if needed. All callers share one attempt. */
  async connect(): Promise<PriseReseau> {
    if (!this.roomCode) throw new EchecAvantEnvoi('Code serveur non configuré');
    this.veilleApresAttente = false;
    const salle = this.roomCode.replace(/\s/g, '');
    const refus = refusDuCode(salle);
    this.shouldReconnect = !refus;
    if (refus) throw new EchecAvantEnvoi(refus);

    if (this.ws && this.isConnected()) return this.ws;
    // A socket that is closing brings no answer any more.
    this.lacher(MSG_FERMEE);
    return this.connectingPromise ?? this.joindre(salle);
  }

  /** Closes the link and keeps it closed. The code stays. */
  disconnect(): void {
    this.shouldReconnect = false;
    this.quitterLaSalle();
  }

  /** Sleeps while the phone works over the Wi-Fi, once the last request has ended. */
  veille(): void {
    this.veilleApresAttente = this.attendReponse();
    if (this.veilleApresAttente) return;
    this.shouldReconnect = false;
    this.annulerReconnexion();
    this.lacher(MSG_FERMEE, 1000, 'veille');
  }

  /** Delay before the n-th reconnection in a row. */
  static reconnectDelay(n: number): number {
    if (n <= 5) return 500 * 2 ** (n - 1);
    return n === 6 ? 15_000 : 30_000;
  }

  // Joining

  private joindre(salle: string): Promise<PriseReseau> {
    let ws: PriseReseau;
    try {
      ws = plateforme.ouvrirSocket(adresseRelai(this.relayUrl, plateforme.page));
    } catch (erreur) {
      this.afterConnectFailure(false);
      return Promise.reject(new EchecAvantEnvoi(`Impossible d'ouvrir la connexion: ${texteErreur(erreur)}`));
    }

    this.connectingPromise = new Promise((resolve, reject) => {
      const terminer = () => {
        annulerDelai();
        ws.onopen = ws.onmessage = ws.onerror = ws.onclose = null;
        this.connectingPromise = undefined;
        this.abortConnecting = undefined;
      };
      const abandonner = (message: string) => {
        terminer();
        fermer(ws);
        reject(new EchecAvantEnvoi(message));
      };
      const echouer = (message: string, salleInconnue = false) => {
        abandonner(message);
        this.afterConnectFailure(salleInconnue);
      };
      const annulerDelai = plateforme.apres(DELAI_CONNEXION_MS, () => echouer('Délai de connexion dépassé'));
      this.abortConnecting = abandonner;

      ws.onopen = () => sansEchec(() => ws.send(JSON.stringify({ type: 'join', protocol: 'zuvi2', room: salle })));
      ws.onmessage = ({ data }) => {
        const trame = lireTrame(data);
        if (trame?.type === 'connected') {
          terminer();
          this.adopter(ws);
          resolve(ws);
        } else if (trame?.type === 'error') {
          const refus = { code: texteOuVide(trame.code), error: texteOuVide(trame.error) };
          const message = messageErreurRelai(refus, this.hasEverConnected);
          echouer(message ?? (refus.error || 'Erreur relay'), estSalleInconnue(refus));
        }
      };
      ws.onerror = () => echouer('Erreur WebSocket');
      ws.onclose = ({ code, reason }) => {
        const salleInconnue = code === SALLE_INCONNUE;
        const refus = { code: salleInconnue ? 'room_not_found' : '', reason };
        echouer(messageErreurRelai(refus, this.hasEverConnected) ?? MSG_FERMEE, salleInconnue);
      };
    });
    return this.connectingPromise;
  }

  /** The socket has joined its room: it becomes the live one. */
  private adopter(ws: PriseReseau): void {
    this.ws = ws;
    ws.onmessage = ({ data }) => this.recevoir(ws, data);
    ws.onclose = () => this.surCoupure(ws);
    this.hasEverConnected = true;
    this.reconnectAttempt = 0;
    this.annulerReconnexion();
    this.lastRx = this.lastPingAt = plateforme.maintenant();
    this.startWatch();
    this.notifyListeners();
  }

  private surCoupure(ws: PriseReseau): void {
    if (this.ws !== ws) return;
    this.lacher(MSG_FERMEE);
    this.scheduleReconnect();
  }

  private afterConnectFailure(salleInconnue: boolean): void {
    if (salleInconnue && !this.hasEverConnected && this.reconnectAttempt >= RECONNEXIONS_SANS_SALLE) {
      this.shouldReconnect = false;
      this.annulerReconnexion();
    }
    this.scheduleReconnect();
  }

  private scheduleReconnect(): void {
    if (!this.shouldReconnect || this.reconnectTimer) return;
    this.reconnectAttempt++;
    const delai = RelayConnection.reconnectDelay(this.reconnectAttempt);
    this.reconnectTimer = plateforme.apres(delai, () => this.reconnecter());
  }

  private annulerReconnexion(): void {
    this.reconnectTimer?.();
    this.reconnectTimer = undefined;
  }

  /** A hidden page opens nothing: it reconnects when it is looked at again. */
  private reconnecter(): void {
    this.annulerReconnexion();
    if (this.shouldReconnect && plateforme.visible()) this.connect().catch(() => {});
  }

  // Leaving

  private quitterLaSalle(): void {
    this.etagCache.clear();
    this.annulerReconnexion();
    this.reconnectAttempt = 0;
    this.abortConnecting?.('Connexion interrompue');
    this.lacher(MSG_FERMEE, 1000, 'Disconnect requested');
  }

  /** The live socket, if there is one, is given up: whatever still waits on it gets no answer. */
  private lacher(message: string, code?: number, raison?: string): void {
    const { ws } = this;
    if (!ws) return;
    this.ws = undefined;
    this.stopWatch();
    this.aliveCheck?.done(false);
    fermer(ws, code, raison);
    for (const id of [...this.pending.keys()]) this.terminerRequete(id)?.reject(new Error(message));
    this.notifyListeners();
  }

  private notifyListeners(): void {
    for (const listener of [...this.listeners]) sansEchec(() => listener(this.isConnected()));
  }

  // Watching the link

  /** The network or the user is back: is the link still there? */
  private reprendre(): void {
    if (this.isConnected()) void this.checkAlive();
    else this.reconnecter();
  }

  private startWatch(): void {
    this.stopWatch();
    this.dernierTour = plateforme.maintenant();
    this.watchTimer = plateforme.chaque(TOUR_DE_VEILLE_MS, () => this.watchTick());
  }

  private stopWatch(): void {
    this.watchTimer?.();
    this.watchTimer = undefined;
  }

  private watchTick(): void {
    const maintenant = plateforme.maintenant();
    const enRetard = maintenant - this.dernierTour > TOUR_DE_VEILLE_MS + RETARD_DE_GEL_MS;
    this.dernierTour = maintenant;
    if (!this.isConnected() || !plateforme.visible() || this.aliveCheck) return;
    if (this.silenceDepasse()) {
      if (enRetard) void this.checkAlive();
      else this.declareDead();
    } else if (age(this.lastPingAt) >= PING_APRES_MS) {
      void this.checkAlive(REPONSE_AU_PING_MS);
    }
  }

  /** Whether every waiting request has met more silence than it may. */
  private silenceDepasse(): boolean {
    const maintenant = plateforme.maintenant();
    // The clock was set back.
    if (this.lastRx > maintenant) this.lastRx = maintenant;
    const limites = [...this.pending.values()].map(({ grosse, sentAt }) =>
      grosse ? Math.max(this.lastRx, sentAt) + DELAI_REQUETE_MS : this.lastRx + SILENCE_MS,
    );
    return limites.length > 0 && maintenant > Math.max(...limites);
  }

  /**
   * Pings the live link and tells whether it shows life. Requests that wait within their silence are trusted without
   * a wait. A silence that is exceeded may be the phone's own (no ping leaves a hidden page), and the answer may
   * already lie on the phone: closing the socket would throw it away.
   */
  private async checkAlive(limiteMs = SIGNE_DE_VIE_MS): Promise<boolean> {
    const { ws } = this;
    if (!ws || !this.isConnected()) return false;
    if (this.aliveCheck) return this.aliveCheck.promise;
    const annuler = delaiSansGel(limiteMs, () => {
      if (this.attendDansLesDelais()) this.aliveCheck?.done(true);
      else this.declareDead();
    });
    let resoudre!: (vivant: boolean) => void;
    const promise = new Promise<boolean>((resolve) => {
      resoudre = resolve;
    });
    const done = (vivant: boolean) => {
      annuler();
      this.aliveCheck = undefined;
      resoudre(vivant);
    };
    this.aliveCheck = { promise, done };
    sansEchec(() => ws.send(PING));
    this.lastPingAt = plateforme.maintenant();
    if (this.attendDansLesDelais()) done(true);
    return promise;
  }

  private attendDansLesDelais(): boolean {
    return this.attendReponse() && !this.silenceDepasse();
  }

  private declareDead(): void {
    this.lacher('Connexion perdue, reconnexion…', 4000, 'stale');
    this.reconnecter();
  }

  // Requests

  private async send(method: string, path: string, body?: unknown, headers: Entetes = {}): Promise<ReponseApi> {
    while (this.aliveCheck) await this.aliveCheck.promise;
    const ws = await this.connect();
    if (ws.readyState !== PRISE_OUVERTE) throw new EchecAvantEnvoi(MSG_FERMEE);

    return new Promise((resolve, reject) => {
      const requestId = nouvelIdRequete();
      const timer = delaiSansGel(DELAI_REQUETE_MS, () => {
        this.terminerRequete(requestId);
        reject(new Error('Délai de requête dépassé'));
        void this.checkAlive();
      });
      const grosse = CHEMINS_LONGS.has(sansRequete(path));
      this.pending.set(requestId, { resolve, reject, timer, sentAt: plateforme.maintenant(), grosse });
      try {
        const trame: RequestEnvelope = { type: 'request', requestId, method, path, headers, body: body ?? null };
        ws.send(JSON.stringify(trame));
      } catch (erreur) {
        this.terminerRequete(requestId);
        reject(new Error(`Échec d'envoi: ${texteErreur(erreur)}`));
      }
    });
  }

  private recevoir(ws: PriseReseau, data: unknown): void {
    if (this.ws !== ws) return;
    this.lastRx = plateforme.maintenant();
    this.aliveCheck?.done(true);

    const id = typeof data === 'string' && DEBUT_REPONSE.exec(data.slice(0, LONGUEUR_DEBUT))?.[1];
    if (id) {
      this.deliverResponse(id, () => JSON.parse(data));
      return;
    }
    const trame = lireTrame(data);
    if (trame?.type === 'response') this.deliverResponse(texteOuVide(trame.requestId), () => trame);
    if (trame?.type === 'error') this.surCoupure(ws);
  }

  /** Settles a waiting request. An answer that nobody waits for any more is dropped unread. */
  private deliverResponse(id: string, lire: () => Partial<ResponseEnvelope>): void {
    this.terminerRequete(id)?.resolve(lireReponse(lire));
  }

  /** The request waits no more, whatever its outcome. */
  private terminerRequete(id: string): RequeteEnAttente | undefined {
    const requete = this.pending.get(id);
    requete?.timer();
    this.pending.delete(id);
    this.veilleSiLibre();
    return requete;
  }

  private veilleSiLibre(): void {
    if (this.veilleApresAttente && !this.attendReponse()) this.veille();
  }
}

async function lireReponse(lire: () => Partial<ResponseEnvelope>): Promise<ReponseApi> {
  try {
    return await ouvrirEnveloppe(lire());
  } catch {
    throw new Error('Réponse du serveur illisible');
  }
}

function lireTrame(data: unknown): Record<string, unknown> | undefined {
  try {
    const trame = JSON.parse(String(data));
    return typeof trame === 'object' && trame !== null ? trame : undefined;
  } catch {
    return undefined;
  }
}

/** Why no room can have this code, or nothing when it is well formed. */
function refusDuCode(code: string): string | undefined {
  if (FORMAT_CODE_SERVEUR.test(code)) return undefined;
  if (!FORMAT_CODE_V1.test(code)) return MESSAGES_RELAI.bad_room;
  return `Le code ${code} vient d’un serveur ZUVI V1 : mettez le poste serveur à jour en ZUVI V2, puis demandez son nouveau code (format ERP-XXXXX-XXXXX, dans Paramètres › Préférences › Mode réseau du poste serveur).`;
}

/**
 * Where to open the socket. A relay without an address of its own is at the page's. Tokens travel on this link: it is
 * encrypted, unless it stays on this machine or goes where the page itself came from.
 */
export function adresseRelai(relayUrl: string, page: string): string {
  const url = new URL(`${relayUrl}/v2/join`, page);
  const adresse = url.href.replace(/^http/, 'ws');
  const sure = adresse.startsWith('wss:') || /^(localhost|127\.[\d.]+|\[::1\])$/.test(url.hostname);
  if (!sure && url.host !== new URL(page).host) throw new Error('adresse de relai non chiffrée');
  return adresse;
}

/**
 * A time limit that does not count the time in which the page was frozen: frames that reached the phone meanwhile are
 * read first.
 */
function delaiSansGel(ms: number, action: () => void): Annuler {
  const fin = plateforme.maintenant() + ms;
  let annuler = plateforme.apres(ms, () => {
    if (plateforme.maintenant() - fin > RETARD_DE_GEL_MS) annuler = plateforme.apres(SIGNE_DE_VIE_MS, action);
    else action();
  });
  return () => annuler();
}

const fermer = (ws: PriseReseau, code?: number, raison?: string) => sansEchec(() => ws.close(code, raison));
const texteOuVide = (valeur: unknown) => (typeof valeur === 'string' ? valeur : '');
const texteErreur = (erreur: unknown) => (erreur instanceof Error ? erreur.message : String(erreur));
