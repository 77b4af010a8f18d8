import { gzipSync } from 'node:zlib';
import type { Answer, Levers } from './levers';

const SMALLEST_GZIP = 1_000;

/** The response frame, the same on both routes. The phone reads the id from the first members as written here. */
export function responseFrame(
  requestId: unknown,
  { status, headers, body }: Answer,
  requestHeaders: Record<string, string> | undefined,
  levers: Pick<Levers, 'gzip' | 'otherOrder'>,
): string {
  const packed = pack(body, requestHeaders, levers.gzip);
  return levers.otherOrder
    ? JSON.stringify({ status, headers, ...packed, requestId, type: 'response' })
    : JSON.stringify({ type: 'response', requestId, status, headers, ...packed });
}

function pack(body: unknown, headers: Record<string, string> | undefined, gzip: Levers['gzip']) {
  const wanted = Object.entries(headers ?? {}).some(
    ([name, value]) => name.toLowerCase() === 'x-accept-compression' && value === 'gzip-b64',
  );
  if (!wanted || gzip === 'never') return { body };
  const text = JSON.stringify(body);
  if (gzip === 'asked' && text.length < SMALLEST_GZIP) return { body };
  const zipped = gzipSync(text).toString('base64');
  return { body: gzip === 'spoiled' ? zipped.slice(8) : zipped, bodyEncoding: 'gzip-b64' };
}
