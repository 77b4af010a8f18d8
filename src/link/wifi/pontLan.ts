/**
 * The phone's side of the native bridge that reaches the server computer over the Wi-Fi: a page cannot accept a
 * certificate by its fingerprint, the native part can. Calls are started here and end by a window event.
 */
import { hexadecimal, randomBytes } from '../keys';
import { platform, type Stop } from '../platform';
import { safely } from '../safely';
import { normaliserEmpreinte } from './wifiLocal';

interface LanBridge {
  version(): unknown;
  request(callId: string, request: string): void;
  probe(callId: string, host: string, port: number, timeoutMs: number): void;
  take(callId: string, index: number): unknown;
  release(callId: string): void;
  cancel(callId: string): void;
  etat(callId: string): unknown;
  wifi(): unknown;
}

export interface RequeteLan {
  host: string;
  port: number;
  method: 'GET' | 'POST';
  path: string;
  /** The only certificate to talk to. */
  empreinte: string;
  headers?: Record<string, string>;
  body?: string;
  connectTimeoutMs: number;
  timeoutMs: number;
}

/** What the bridge reports. PONT_INDISPONIBLE is the phone's own: there is no bridge. */
const CODES_PONT = [
  'REQUETE_INVALIDE',
  'ADRESSE_REFUSEE',
  'CHEMIN_REFUSE',
  'EMPREINTE_INVALIDE',
  'PAS_DE_WIFI',
  'INJOIGNABLE',
  'PORT_FERME',
  'EMPREINTE_DIFFERENTE',
  'ERREUR_TLS',
  'TROP_GROS',
  'DELAI',
  'COUPE',
  'ANNULE',
  'ERREUR_INTERNE',
] as const;
export type BridgeCode = (typeof CODES_PONT)[number] | 'PONT_INDISPONIBLE';

export interface LanCallFailure {
  ok: false;
  code: BridgeCode;
  /** False only when the request certainly never left the phone. */
  envoye: boolean;
  /** The certificate presented, where the bridge gave it. */
  empreinte?: string;
}

export type ResultatAppelLan = { ok: true; status: number; texte: string; empreinte: string } | LanCallFailure;

/** A bridge that stays silent is asked one last time this long after the call's own time limit. */
const GUARD_MARGIN_MS = 5000;

interface AppelLanEnCours {
  pont: LanBridge;
  callId: string;
  regler(result: ResultatAppelLan): void;
  stopGuard: Stop;
}

/** A call leaves this table before it is settled: whatever arrives for it later is ignored. */
const appelsLanEnCours = new Map<string, AppelLanEnCours>();
let stopListening: Stop | undefined;

export function pontLan(): LanBridge | null {
  try {
    const bridge = platform.bridge('ZuviLan') as LanBridge | undefined;
    return bridge && typeof bridge.version === 'function' && Number(bridge.version()) >= 1 ? bridge : null;
  } catch {
    return null;
  }
}

export const pontLanPresent = (): boolean => pontLan() !== null;

/** Null where nobody can tell. */
export function telephoneSurWifi(): boolean | null {
  const bridge = pontLan();
  if (!bridge) return null;
  return safely(() => parseObject(bridge.wifi()))?.wifi === true;
}

/** The phone changed its network: `onWifi` says whether it is on a Wi-Fi now. */
export function onReseauWifi(action: (onWifi: boolean) => void): Stop {
  return platform.on('zuvi-lan-reseau', (detail) => safely(() => action(parseObject(detail)?.wifi === true)));
}

/** One HTTPS request to the server computer that holds this certificate. Never fails: read the result. */
export function lanRequest(request: RequeteLan, onCancellation?: (cancel: Stop) => void): Promise<ResultatAppelLan> {
  const delay = clamp(request.timeoutMs, 75_000);
  return appelLan(delay, (bridge, callId) => bridge.request(callId, JSON.stringify(request)), onCancellation);
}

/** The ping of an address whose certificate is not known yet: the result carries its fingerprint. */
export function lanProbe(host: string, port: number, timeoutMs: number): Promise<ResultatAppelLan> {
  const delay = clamp(timeoutMs, 4000);
  return appelLan(delay, (bridge, callId) => bridge.probe(callId, host, port, delay));
}

function appelLan(
  delay: number,
  start: (bridge: LanBridge, callId: string) => void,
  onCancellation?: (cancel: Stop) => void,
): Promise<ResultatAppelLan> {
  const pont = pontLan();
  if (!pont) return Promise.resolve({ ok: false, code: 'PONT_INDISPONIBLE', envoye: false });
  return new Promise((regler) => {
    const callId = `lan-${hexadecimal(randomBytes(8))}`;
    const stopGuard = platform.after(delay + GUARD_MARGIN_MS, () => verifierAppelLan(call, true));
    const call: AppelLanEnCours = { pont, callId, regler, stopGuard };
    appelsLanEnCours.set(callId, call);
    stopListening ??= watchBridge();
    try {
      start(pont, callId);
    } catch {
      if (remove(call)) regler({ ok: false, code: 'ERREUR_INTERNE', envoye: false });
    }
    onCancellation?.(() => {
      if (appelsLanEnCours.has(callId)) safely(() => pont.cancel(callId));
    });
  });
}

function watchBridge(): Stop {
  const stops = [
    platform.on('zuvi-lan', (detail) => {
      const answer = parseObject(detail);
      const call = appelsLanEnCours.get(answer?.callId as string);
      if (call) void terminerAppelLan(call, answer!);
    }),
    // While the page slept, answers may have come without reaching it.
    platform.on('zuvi-resume', () => {
      for (const call of [...appelsLanEnCours.values()]) verifierAppelLan(call, false);
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** False when the call was settled already. */
function remove({ callId, stopGuard }: AppelLanEnCours): boolean {
  if (!appelsLanEnCours.delete(callId)) return false;
  stopGuard();
  if (appelsLanEnCours.size === 0) {
    stopListening?.();
    stopListening = undefined;
  }
  return true;
}

function verifierAppelLan(call: AppelLanEnCours, guardElapsed: boolean): void {
  const { pont, callId, regler } = call;
  const answer = safely(() => parseObject(pont.etat(callId)));
  if (answer && answer.enCours !== true && typeof answer.ok === 'boolean') {
    void terminerAppelLan(call, answer);
  } else if (guardElapsed && remove(call)) {
    safely(() => pont.cancel(callId));
    safely(() => pont.release(callId));
    regler({ ok: false, code: 'DELAI', envoye: true });
  }
}

async function terminerAppelLan(call: AppelLanEnCours, answer: Record<string, unknown>): Promise<void> {
  if (!remove(call)) return;
  const { pont, callId, regler } = call;
  // The server computer may have acted on a request whose answer cannot be read.
  const unreadable: LanCallFailure = { ok: false, code: 'ERREUR_INTERNE', envoye: true };
  const result = answer.ok === true ? await readSuccess(call, answer).catch(() => null) : readFailure(answer);
  safely(() => pont.release(callId));
  regler(result ?? unreadable);
}

/** Long answers wait in the bridge, cut into chunks. Null when they do not add up to what was announced. */
async function readSuccess(
  { pont, callId }: AppelLanEnCours,
  answer: Record<string, unknown>,
): Promise<ResultatAppelLan | null> {
  const chunks: string[] = [];
  for (let i = 0; i < wholeNumber(answer.parts); i++) {
    // The screen gets its turn between two chunks.
    if (i > 0) await new Promise<void>((next) => void platform.after(0, next));
    chunks.push(String(pont.take(callId, i) ?? ''));
  }
  const texte = chunks.join('');
  const empreinte = normaliserEmpreinte(answer.empreinte);
  if (texte.length !== wholeNumber(answer.length) || !empreinte) return null;
  return { ok: true, status: wholeNumber(answer.status), texte, empreinte };
}

function readFailure(answer: Record<string, unknown>): LanCallFailure {
  const empreinte = normaliserEmpreinte(answer.empreinte);
  return {
    ok: false,
    code: CODES_PONT.find((code) => code === answer.code) ?? 'ERREUR_INTERNE',
    envoye: answer.sent !== false,
    ...(empreinte && { empreinte }),
  };
}

/** A record that came as such or as JSON text; null for anything else. */
export function parseObject(value: unknown): Record<string, unknown> | null {
  try {
    const parsed = typeof value === 'string' ? JSON.parse(value) : value;
    return typeof parsed === 'object' && parsed !== null ? parsed : null;
  } catch {
    return null;
  }
}

const wholeNumber = (value: unknown): number => (Number.isFinite(value) ? Math.max(0, Math.trunc(value as number)) : 0);

const clamp = (ms: number, fallback: number): number =>
  Number.isFinite(ms) ? Math.min(120_000, Math.max(1000, Math.trunc(ms))) : fallback;
