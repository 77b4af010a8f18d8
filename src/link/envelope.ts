import type { Route } from './errors';
import { nouvelUuid } from './keys';
import { platform } from './platform';

/** A request as it travels to the server computer, by either route. */
export interface RequestEnvelope {
  type: 'request';
  requestId: string;
  method: string;
  /** Full path, with "/api" and any query. */
  path: string;
  headers: HeaderMap;
  body: unknown;
}

/** The answer as a peer sends it: nothing in it is certain. */
export interface ResponseEnvelope {
  type: 'response';
  requestId: string;
  status?: unknown;
  headers?: unknown;
  body?: unknown;
  /** "gzip-b64": `body` is the base64 text of its gzipped JSON. */
  bodyEncoding?: unknown;
}

export type HeaderMap = Record<string, string>;

export interface ApiAnswer {
  /** As the peer sent it: `apiRequest` refuses what is no real status. */
  status: number;
  body: unknown;
  headers: Record<string, unknown>;
}

/** The same, with the road by which it came. */
export interface ReponseTransport extends ApiAnswer {
  chemin: Route;
}

/** Sends one request to the server computer and gives its answer. */
export type Send<R extends ApiAnswer = ApiAnswer> = (
  method: string,
  path: string,
  body?: unknown,
  headers?: HeaderMap,
) => Promise<R>;

/** Long lists that the server computer tags, so that an unchanged one does not travel again. */
const CHEMINS_ETAG: ReadonlySet<string> = new Set(['/api/settlementSlips/list', '/api/clients', '/api/delivery_zones']);

/** Reads that the server computer takes long to work out. */
export const CHEMINS_LONGS: ReadonlySet<string> = new Set(['/api/settlementSlips/list']);

export const withoutQuery = (path: string) => path.split('?', 1)[0]!;

export const newRequestId = nouvelUuid;

/** The last tagged answer of each path, query included. */
export class EtagCache {
  /** Raised when the cache is emptied: an answer asked before then belongs to another session or server. */
  generation = 0;
  private readonly entries = new Map<string, { etag: string; body: unknown }>();

  get(path: string) {
    return this.entries.get(path);
  }
  set(path: string, etag: string, body: unknown): void {
    this.entries.set(path, { etag, body });
  }
  delete(path: string): void {
    this.entries.delete(path);
  }
  clear(): void {
    this.generation++;
    this.entries.clear();
  }
}

/** Shared by both routes: what one has read spares the other. */
export const etagCache = new EtagCache();

/**
 * Adds to a plain sender what both routes ask of the server computer: compressed answers, and no unchanged list twice.
 * An unchanged list is given as the very same object again: pages recognise it by that.
 */
export function withEtag<R extends ApiAnswer>(cache: EtagCache, send: Send<R>): Send<R> {
  return async (method, path, body, headers = {}) => {
    const verb = method.toUpperCase();
    const headerFields = { ...headers };
    if (platform.gunzip && readHeader(headerFields, 'X-Accept-Compression') === undefined) {
      headerFields['X-Accept-Compression'] = 'gzip-b64';
    }
    if (verb !== 'GET' || !CHEMINS_ETAG.has(withoutQuery(path))) return send(verb, path, body, headerFields);

    const generation = cache.generation;
    const cached = () => (cache.generation === generation ? cache.get(path) : undefined);
    const callerHasTag = readHeader(headerFields, 'If-None-Match') !== undefined;
    const known = cached();
    if (known && !callerHasTag) headerFields['If-None-Match'] = known.etag;

    let answer = await send(verb, path, body, headerFields);
    if (answer.status === 304) {
      const unchanged = callerHasTag ? undefined : cached();
      if (unchanged) return { ...answer, status: 200, body: unchanged.body };
      answer = await send(verb, path, body, withoutHeader(headerFields, 'If-None-Match'));
    }
    if (answer.status === 200 && cache.generation === generation) {
      const etag = readHeader(answer.headers, 'ETag');
      if (etag) cache.set(path, String(etag), answer.body);
      else cache.delete(path);
    }
    return answer;
  };
}

/** What an answer's envelope holds, its body unpacked. Fails when the body cannot be read. */
export async function openEnvelope(envelope: Partial<ResponseEnvelope>): Promise<ApiAnswer> {
  const { status, headers, body, bodyEncoding } = envelope;
  const compressed = bodyEncoding === 'gzip-b64' && typeof body === 'string';
  return {
    status: status as number,
    body: compressed ? await gunzipBase64Json(body) : body,
    headers: typeof headers === 'object' && headers !== null ? { ...headers } : {},
  };
}

/** The JSON value of a "gzip-b64" body; null when it holds no text. */
export async function gunzipBase64Json(text: string): Promise<unknown> {
  if (!platform.gunzip) throw new Error('gzip');
  const json = await platform.gunzip(bytesOfBase64(text));
  return json === '' ? null : JSON.parse(json);
}

const BASE64_DIGITS = new Uint8Array(256);
for (const [value, digit] of [...'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'].entries()) {
  BASE64_DIGITS[digit.charCodeAt(0)] = value;
}

const BASE64_BREAKS = ['\n', '\r', ' ', '\t', '\f'];

/**
 * Reads what `atob` reads, line breaks and a missing "=" included. By hand, since megabytes pass here: three times as
 * fast as `atob` and a copy of its text. A wrong character counts as a zero: the checksum of the gzip finds it.
 */
function bytesOfBase64(received: string): Uint8Array<ArrayBuffer> {
  // Looking for each is much faster than replacing, and hardly any answer has one.
  const text = BASE64_BREAKS.some((one) => received.includes(one)) ? received.replace(/[\n\r \t\f]+/g, '') : received;
  const bytes = new Uint8Array(Math.ceil(text.length / 4) * 3);
  for (let i = 0, j = 0; i < text.length; i += 4) {
    const bits =
      (BASE64_DIGITS[text.charCodeAt(i)]! << 18) |
      (BASE64_DIGITS[text.charCodeAt(i + 1)]! << 12) |
      (BASE64_DIGITS[text.charCodeAt(i + 2)]! << 6) |
      BASE64_DIGITS[text.charCodeAt(i + 3)]!;
    bytes[j++] = bits >> 16;
    bytes[j++] = bits >> 8;
    bytes[j++] = bits;
  }
  const padding = text.endsWith('==') ? 2 : text.endsWith('=') ? 1 : 0;
  return bytes.subarray(0, Math.floor(((text.length - padding) * 3) / 4));
}

function readHeader(headerFields: Record<string, unknown>, name: string): unknown {
  const wanted = name.toLowerCase();
  return Object.entries(headerFields).find(([key]) => key.toLowerCase() === wanted)?.[1];
}

function withoutHeader(headerFields: HeaderMap, name: string): HeaderMap {
  const retire = name.toLowerCase();
  return Object.fromEntries(Object.entries(headerFields).filter(([key]) => key.toLowerCase() !== retire));
}
