import type { Clock } from './area';
import type { Business } from './core';
import type { DoorRequest } from './doors';
import { LAN_PORT } from './network';

/** What the phone's page hands to its bridge, as JSON text. */
export interface LanCall extends DoorRequest {
  host: string;
  port: number;
  /** The only certificate to talk to; a first look at an address has none yet. */
  empreinte?: string;
  connectTimeoutMs: number;
  timeoutMs: number;
}

export type LanResult =
  | { ok: true; status: number; text: string; empreinte: string }
  | { ok: false; code: string; sent: boolean; empreinte?: string };

/** A secure connection to a server computer, before anything was sent over it. */
export interface LanLine {
  empreinte: string;
  exchange(request: DoorRequest): Promise<{ status: number; text: string }>;
  end(): void;
}

export class LanFailure extends Error {
  constructor(readonly code: string) {
    super(code);
  }
}

const DOORS = ['/api/_network/ping', '/api/_network/pair', '/api/_lan/request'];
const LARGEST_ANSWER = 32_000_000;

/**
 * The native part of the phone: carries one call to the server computer at a private address, and only to the
 * certificate that the page named. `openLine` leads to a business's doors: through TLS, or inside a test.
 */
export function createLanCaller(
  businesses: readonly Business[],
  openLine: (business: Business) => Promise<LanLine>,
  clock: Clock,
) {
  return async function call(json: string, signal?: AbortSignal): Promise<LanResult> {
    let sent = false;
    let line: LanLine | undefined;
    try {
      const request = checked(json);
      const business = businesses.find(({ levers }) => levers.addresses.includes(request.host));
      if (!business) throw new LanFailure('INJOIGNABLE');
      if (business.levers.wifiFailure) return { ok: false, ...business.levers.wifiFailure };
      if (request.port !== LAN_PORT) throw new LanFailure('PORT_FERME');

      line = await within(request.connectTimeoutMs, openLine(business));
      const { empreinte } = line;
      if (request.empreinte && request.empreinte !== empreinte) {
        return { ok: false, code: 'EMPREINTE_DIFFERENTE', sent, empreinte };
      }
      sent = true;
      const { status, text } = await within(request.timeoutMs, line.exchange(request));
      if (text.length > LARGEST_ANSWER) throw new LanFailure('TROP_GROS');
      return { ok: true, status, text, empreinte };
    } catch (error) {
      if (error instanceof LanFailure) return { ok: false, code: error.code, sent };
      console.error(error);
      return { ok: false, code: 'ERREUR_INTERNE', sent };
    } finally {
      line?.end();
    }

    function within<T>(ms: number, work: Promise<T>): Promise<T> {
      return new Promise((resolve, reject) => {
        const forget = clock.after(ms, () => reject(new LanFailure('DELAI')));
        signal?.addEventListener('abort', () => reject(new LanFailure('ANNULE')));
        work.then(resolve, reject).finally(forget);
      });
    }
  };
}

function checked(json: string): LanCall {
  const call = read(json);
  if (typeof call?.host !== 'string' || !call.port || !call.method || !call.path)
    throw new LanFailure('REQUETE_INVALIDE');
  if (!/^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./.test(call.host)) throw new LanFailure('ADRESSE_REFUSEE');
  if (!DOORS.includes(call.path)) throw new LanFailure('CHEMIN_REFUSE');
  if (call.empreinte !== undefined && !/^[0-9a-f]{64}$/.test(call.empreinte))
    throw new LanFailure('EMPREINTE_INVALIDE');
  return call as LanCall;
}

function read(json: string): Partial<LanCall> | undefined {
  try {
    return JSON.parse(json) ?? undefined;
  } catch {
    return undefined;
  }
}
