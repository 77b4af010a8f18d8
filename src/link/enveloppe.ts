import { nouvelUuid } from './cles';
import { plateforme } from './plateforme';

/** A request as it travels to the server computer, by either route. */
export interface RequestEnvelope {
  type: 'request';
  requestId: string;
  method: string;
  /** Full path, with "/api" and any query. */
  path: string;
  headers: Entetes;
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

export type Entetes = Record<string, string>;

export interface ReponseApi {
  /** As the peer sent it: `apiRequest` refuses what is no real status. */
  status: number;
  body: unknown;
  headers: Record<string, unknown>;
}

/** Sends one request to the server computer and gives its answer. */
export type Envoyer<R extends ReponseApi = ReponseApi> = (
  method: string,
  path: string,
  body?: unknown,
  headers?: Entetes,
) => Promise<R>;

/** Long lists that the server computer tags, so that an unchanged one does not travel again. */
export const CHEMINS_ETAG: ReadonlySet<string> = new Set([
  '/api/settlementSlips/list',
  '/api/clients',
  '/api/delivery_zones',
]);

/** Reads that the server computer takes long to work out. */
export const CHEMINS_LONGS: ReadonlySet<string> = new Set(['/api/settlementSlips/list']);

export const sansRequete = (path: string) => path.split('?', 1)[0]!;

export const nouvelIdRequete = nouvelUuid;

/** The last tagged answer of each path, query included. */
export class EtagCache {
  /** Raised when the cache is emptied: an answer asked before then belongs to another session or server. */
  generation = 0;
  private readonly entrees = new Map<string, { etag: string; body: unknown }>();

  get(path: string) {
    return this.entrees.get(path);
  }
  set(path: string, etag: string, body: unknown): void {
    this.entrees.set(path, { etag, body });
  }
  delete(path: string): void {
    this.entrees.delete(path);
  }
  clear(): void {
    this.generation++;
    this.entrees.clear();
  }
}

/** Shared by both routes: what one has read spares the other. */
export const etagCache = new EtagCache();

/**
 * Adds to a plain sender what both routes ask of the server computer: compressed answers, and no unchanged list twice.
 * An unchanged list is given as the very same object again: pages recognise it by that.
 */
export function avecEtag<R extends ReponseApi>(cache: EtagCache, envoyer: Envoyer<R>): Envoyer<R> {
  return async (method, path, body, headers = {}) => {
    const methode = method.toUpperCase();
    const entetes = { ...headers };
    if (plateforme.gunzip && lireEntete(entetes, 'X-Accept-Compression') === undefined) {
      entetes['X-Accept-Compression'] = 'gzip-b64';
    }
    if (methode !== 'GET' || !CHEMINS_ETAG.has(sansRequete(path))) return envoyer(methode, path, body, entetes);

    const generation = cache.generation;
    const enCache = () => (cache.generation === generation ? cache.get(path) : undefined);
    const etiquetteAppelant = lireEntete(entetes, 'If-None-Match') !== undefined;
    const connu = enCache();
    if (connu && !etiquetteAppelant) entetes['If-None-Match'] = connu.etag;

    let reponse = await envoyer(methode, path, body, entetes);
    if (reponse.status === 304) {
      const inchange = etiquetteAppelant ? undefined : enCache();
      if (inchange) return { ...reponse, status: 200, body: inchange.body };
      reponse = await envoyer(methode, path, body, sansEntete(entetes, 'If-None-Match'));
    }
    if (reponse.status === 200 && cache.generation === generation) {
      const etag = lireEntete(reponse.headers, 'ETag');
      if (etag) cache.set(path, String(etag), reponse.body);
      else cache.delete(path);
    }
    return reponse;
  };
}

/** What an answer's envelope holds, its body unpacked. Fails when the body cannot be read. */
export async function ouvrirEnveloppe(enveloppe: Partial<ResponseEnvelope>): Promise<ReponseApi> {
  const { status, headers, body, bodyEncoding } = enveloppe;
  const comprime = bodyEncoding === 'gzip-b64' && typeof body === 'string';
  return {
    status: status as number,
    body: comprime ? await gunzipBase64Json(body) : body,
    headers: typeof headers === 'object' && headers !== null ? { ...headers } : {},
  };
}

/** The JSON value of a "gzip-b64" body; null when it holds no text. */
export async function gunzipBase64Json(texte: string): Promise<unknown> {
  if (!plateforme.gunzip) throw new Error('gzip');
  const json = await plateforme.gunzip(octetsDeBase64(texte));
  return json === '' ? null : JSON.parse(json);
}

const CHIFFRES_BASE64 = new Uint8Array(256);
for (const [valeur, chiffre] of [...'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'].entries()) {
  CHIFFRES_BASE64[chiffre.charCodeAt(0)] = valeur;
}

/**
 * By hand, since megabytes pass here: three times as fast as `atob` and a copy of its text. A wrong character counts as
 * a zero: the checksum of the gzip finds it.
 */
function octetsDeBase64(texte: string): Uint8Array<ArrayBuffer> {
  const octets = new Uint8Array(Math.ceil(texte.length / 4) * 3);
  for (let i = 0, j = 0; i < texte.length; i += 4) {
    const bits =
      (CHIFFRES_BASE64[texte.charCodeAt(i)]! << 18) |
      (CHIFFRES_BASE64[texte.charCodeAt(i + 1)]! << 12) |
      (CHIFFRES_BASE64[texte.charCodeAt(i + 2)]! << 6) |
      CHIFFRES_BASE64[texte.charCodeAt(i + 3)]!;
    octets[j++] = bits >> 16;
    octets[j++] = bits >> 8;
    octets[j++] = bits;
  }
  const remplissage = texte.endsWith('==') ? 2 : texte.endsWith('=') ? 1 : 0;
  return octets.subarray(0, octets.length - remplissage);
}

function lireEntete(entetes: Record<string, unknown>, nom: string): unknown {
  const cherche = nom.toLowerCase();
  return Object.entries(entetes).find(([cle]) => cle.toLowerCase() === cherche)?.[1];
}

function sansEntete(entetes: Entetes, nom: string): Entetes {
  const retire = nom.toLowerCase();
  return Object.fromEntries(Object.entries(entetes).filter(([cle]) => cle.toLowerCase() !== retire));
}
