import { createHash } from 'node:crypto';
import { createAccess } from './access';
import type { Call, Clock, Office, Route, Size, User } from './area';
import { areas } from './areas';
import { type Answer, createLevers, type Faults, type Loss, type ReceivedRequest } from './levers';
import { createLog } from './log';
import { registerNetwork } from './network';
import { Refusal, refuse } from './refusal';
import { PRACTICE_SECRET } from './settings';
import { type AnyRow, Journal, type Row, Table } from './table';

/** The server computer forgets a key after 10 minutes: a later repeat has its effect again. */
const KEY_LIFE_MS = 600_000;

/** Lists that are answered with 304 when they have not changed. */
const TAGGED_LISTS = new Set(['/clients', '/delivery_zones', '/settlementSlips/list']);

export interface BusinessOptions {
  clock?: Clock;
  size?: Size;
  /** The server code by which phones find it through the relay. */
  room?: string;
  /** The PIN, and the password of every user. */
  secret?: string;
  /** SHA-256 fingerprints of the server computer's two certificates. */
  fingerprints?: readonly [string, string];
}

/** One request as the phone words it, on either route. */
export interface Envelope {
  method: string;
  path: string;
  headers?: Record<string, string>;
  body?: unknown;
}

/**
 * A whole drinks distributor in memory: records, users, rules, and the levers that make it misbehave. It has no
 * timers, sockets or files of its own, so that it also lives inside a test's phone with a hand-driven clock.
 */
export function createBusiness({
  clock = systemClock,
  size = 'small',
  room = 'ERP-ZUV2K-DEM35',
  secret = PRACTICE_SECRET,
  fingerprints = ['a1'.repeat(32), 'b2'.repeat(32)],
}: BusinessOptions = {}) {
  const journal = new Journal();
  const tables = new Map<string, Table>();
  const calls = new Map<string, (call: Call) => unknown>();
  const log = createLog(clock);
  const known = new Map<string, { at: number; sent: string; answer: Promise<Answer> }>();
  let lastStamp = 0;

  const office: Office = {
    clock,
    size,
    collection<T extends Row = AnyRow>(name: string) {
      if (!tables.has(name)) tables.set(name, new Table(name, journal));
      return tables.get(name) as unknown as Table<T>;
    },
    call: (key, answer) => void calls.set(key, answer as (call: Call) => unknown),
    time: (daysAgo = 0) => new Date(clock.now() - daysAgo * 86_400_000).toISOString(),
    stamp() {
      lastStamp = Math.max(clock.now(), lastStamp + 1);
      return new Date(lastStamp).toISOString();
    },
    random: randomRow(),
    ability: (name) => Number(levers.abilities[name]) || 0,
  };

  const access = createAccess(office, secret);
  const levers = { ...createLevers(), ...access.levers };

  registerNetwork(office, levers, { room, fingerprints });

  const controls = Object.fromEntries(
    Object.entries(areas).map(([name, area]) => [name, area(office)]),
  ) as AreaControls;

  /** Answers one request as the server computer does, or as the levers want it. Never fails. */
  async function handle(envelope: Envelope, route: Route = 'relay'): Promise<Answer> {
    const request = receive(envelope, route);
    log.note('request', request);
    const answer = await answerWith(levers.take(request), request);
    const { status, headers, lost } = answer;
    log.note('answer', { method: request.method, path: request.path, route, status, headers, lost });
    return answer;
  }

  async function answerWith(faults: Faults, request: ReceivedRequest): Promise<Answer> {
    if (faults.loseRequest) return lost(faults.loseRequest);
    let answer = await admitted(request, async (user) => {
      if (faults.delayEffect) await pause(faults.delayEffect);
      if (faults.refuse) return { ...faults.refuse, headers: {} };
      return answerTo(() => dispatch(request, user));
    });
    answer = withTag(request, answer);
    if (faults.change) answer = { ...answer, ...faults.change(answer) };
    if (faults.delayAnswer) await pause(faults.delayAnswer);
    return faults.loseAnswer ? lost(faults.loseAnswer) : answer;
  }

  /** Lets the phone's request in, and gives a repeated key its first answer again, waiting for it where needed. */
  async function admitted(request: ReceivedRequest, run: (user?: User) => Promise<Answer>): Promise<Answer> {
    let user: User | undefined;
    try {
      user = access.check(apiPath(request.path), request.headers);
    } catch (error) {
      return refusalAnswer(error);
    }

    const key = request.headers['x-zuvi-idempotency-key'] ?? '';
    if (request.method === 'GET' || !/^[A-Za-z0-9-]{16,64}$/.test(key)) return run(user);
    for (const [old, { at }] of known) {
      if (clock.now() - at < KEY_LIFE_MS) break;
      known.delete(old);
    }
    const sent = `${request.method} ${request.path} ${JSON.stringify(request.body)}`;
    const first = known.get(key);
    if (first) {
      if (first.sent !== sent) log.note('warning', `Key ${key} came back with another request: ${sent}`);
      return asRepeat(await first.answer);
    }
    const answer = run(user);
    known.set(key, { at: clock.now(), sent, answer });
    const { status } = await answer;
    // Neither says what became of the write: the phone may ask again with the same key.
    if (status === 401 || status >= 500) known.delete(key);
    return answer;
  }

  function dispatch({ method, path, body, route }: ReceivedRequest, user?: User): unknown {
    const place = apiPath(path);
    const parts = place.split('/').slice(1).map(decodeURIComponent);
    const query = new URLSearchParams(path.split('?')[1]);
    const fields = (typeof body === 'object' && body !== null ? body : {}) as Record<string, unknown>;
    const tooNew = levers.unknownCalls.some((part) => place.includes(part));

    const answer = calls.get(`${method} ${place}`) ?? calls.get(`${method} ${place.replace(/[^/]*$/, ':id')}`);
    if (answer && !tooNew) {
      // Only pairing, sign-in and ping come without a user, and they ask for none.
      const call: Call = { id: parts.at(-1)!, body: fields, query, route, user: user as User };
      return journal.attempt(() => answer(call));
    }
    const table = tables.get(parts[0]!);
    if (!table || tooNew || parts.length > 2) refuse(404, `Cannot ${method} /api${place}`);
    return records(table, method, parts[1], fields, query);
  }

  const pause = (ms: number) => new Promise<void>((done) => void clock.after(ms, done));

  return {
    room,
    fingerprints,
    clock,
    levers,
    log,
    checkPairing: access.checkPairing,
    /** The controls of each area. */
    areas: controls,
    collection: office.collection,
    /** All live records of a collection: "exactly once" is then one comparison. */
    records: (name: string): AnyRow[] => office.collection<AnyRow>(name).rows(),
    handle,
  };
}

export type Business = ReturnType<typeof createBusiness>;

type AreaControls = { [Name in keyof typeof areas]: ReturnType<(typeof areas)[Name]> };

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
};

/** What every collection answers by itself. */
function records(
  table: Table,
  method: string,
  id: string | undefined,
  body: Record<string, unknown>,
  query: URLSearchParams,
): unknown {
  switch (`${method} ${id === undefined ? 'list' : method === 'POST' ? id : 'record'}`) {
    case 'GET list':
      return table.rows({ includeDeleted: /^(true|1)$/.test(query.get('includeDeleted') ?? '') });
    case 'POST list':
      return table.insert(body as AnyRow);
    case 'POST query':
      return table.query(body);
    case 'POST count':
      return { count: table.count(body.where as Record<string, unknown>) };
    case 'GET record':
      return table.find(id!);
    case 'PATCH record':
      return table.update(id!, body);
    case 'DELETE record':
      table.remove(id!);
      return {};
    default:
      return refuse(404, `Cannot ${method} /api/${table.name}`);
  }
}

async function answerTo(run: () => unknown): Promise<Answer> {
  try {
    return { status: 200, headers: {}, body: (await run()) ?? {} };
  } catch (error) {
    return refusalAnswer(error);
  }
}

function refusalAnswer(error: unknown): Answer {
  if (error instanceof Refusal)
    return { status: error.status, headers: {}, body: { error: error.error, ...error.extra } };
  console.error(error);
  return { status: 500, headers: {}, body: { error: 'Internal error' } };
}

function withTag(request: ReceivedRequest, answer: Answer): Answer {
  if (request.method !== 'GET' || answer.status !== 200 || !TAGGED_LISTS.has(apiPath(request.path))) return answer;
  const etag = `"${createHash('sha1').update(JSON.stringify(answer.body)).digest('base64url')}"`;
  return request.headers['if-none-match'] === etag
    ? { status: 304, headers: { etag }, body: null }
    : { ...answer, headers: { etag } };
}

/** Operations that tell the phone whether they found their work done say so of a repeat. */
function asRepeat(answer: Answer): Answer {
  const { idempotent } = (answer.body ?? {}) as { idempotent?: boolean };
  return idempotent === false ? { ...answer, body: { ...(answer.body as object), idempotent: true } } : answer;
}

const lost = (by: Loss): Answer =>
  by === 'timeout'
    ? { status: 504, headers: {}, body: { error: 'Gateway timeout' } }
    : { status: 0, headers: {}, body: null, lost: by };

/** "/clients/C1" of "/api/clients/C1?x=1". */
const apiPath = (path: string) => path.split('?')[0]!.replace(/^\/api/, '');

/** Whatever a phone sent is a request; one that makes no sense is refused like any other. */
function receive({ method, path, headers, body = null }: Envelope, route: Route): ReceivedRequest {
  const lowerCase = Object.entries(headers ?? {}).map(([name, value]) => [name.toLowerCase(), String(value)]);
  return { method: String(method).toUpperCase(), path, headers: Object.fromEntries(lowerCase), body, route };
}

/** A small generator with a fixed start: sample data are the same on every machine. */
function randomRow(): () => number {
  let state = 1;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296;
  };
}
