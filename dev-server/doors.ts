import type { Business, Envelope } from './core';
import { responseFrame } from './frames';
import { Refusal, refuse } from './refusal';

export interface DoorRequest {
  method: string;
  path: string;
  headers?: Record<string, string>;
  body?: string;
}

/** What comes back through a door; "cut" and "silence" instead of an answer that the levers lost. */
export type DoorAnswer = { status: number; text: string } | 'cut' | 'silence';

/** The server computer's doors on its own network: two for a phone that is not paired yet, one for all the rest. */
export async function answerAtDoor(business: Business, request: DoorRequest): Promise<DoorAnswer> {
  const door = `${request.method} ${request.path}`;
  if (door === 'GET /api/_network/ping' || door === 'POST /api/_network/pair') {
    const { status, body, lost } = await business.handle({ ...request, body: read(request.body) }, 'wifi');
    return lost ?? { status, text: JSON.stringify(body) };
  }
  try {
    if (door !== 'POST /api/_lan/request') refuse(404, `Cannot ${door}`);
    return await passGate(business, request);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { status: error.status, text: JSON.stringify({ error: error.error, ...error.extra }) };
  }
}

async function passGate(business: Business, { headers = {}, body }: DoorRequest): Promise<DoorAnswer> {
  const { levers, checkPairing } = business;
  if (levers.gate) return { status: levers.gate.status, text: JSON.stringify(levers.gate.body) };
  if (levers.network.mode === 'standalone') refuse(403, 'Access denied: standalone mode');
  if (levers.network.lanMobileEnabled === false) {
    refuse(403, 'Phones are not allowed on the local network', { code: 'LAN_TELEPHONES_DESACTIVES' });
  }
  checkPairing(Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value])));

  const envelope = read(body) as (Envelope & { requestId: unknown }) | undefined;
  if (typeof envelope?.path !== 'string') refuse(400, 'Unreadable envelope');
  const answer = await business.handle(envelope, 'wifi');
  return answer.lost ?? { status: 200, text: responseFrame(envelope.requestId, answer, envelope.headers, levers) };
}

function read(text = ''): unknown {
  try {
    return JSON.parse(text) ?? undefined;
  } catch {
    return undefined;
  }
}
