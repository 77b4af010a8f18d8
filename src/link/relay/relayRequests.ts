import {
  type ApiAnswer,
  CHEMINS_LONGS,
  type HeaderMap,
  newRequestId,
  openEnvelope,
  type RequestEnvelope,
  type ResponseEnvelope,
  withoutQuery,
} from '../envelope';
import { messageOf } from '../errors';
import { platform, type SocketLike, type Stop } from '../platform';
import { unfrozenTimeout } from './relayLife';
import { parseFrame, textOrEmpty } from './relayRoom';

const REQUEST_TIMEOUT_MS = 95_000;
const SILENCE_MS = 45_000;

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

interface RequestEvents {
  /** A request waits no more, whatever its outcome. */
  ended(): void;
  /** A request has met its time limit. */
  late(): void;
  /** The relay ends the session. */
  refused(): void;
}

export type RelayRequests = ReturnType<typeof carryRequests>;

/** Carries requests over a joined socket, and finds each its answer. */
export function carryRequests(ws: SocketLike, on: RequestEvents) {
  const pending = new Map<string, PendingRequest>();

  function endRequest(id: string): PendingRequest | undefined {
    const request = pending.get(id);
    request?.timer();
    pending.delete(id);
    on.ended();
    return request;
  }

  /** An answer that nobody waits for any more is dropped unread. */
  const deliver = (id: string, read: () => Partial<ResponseEnvelope>) => endRequest(id)?.resolve(readAnswer(read));

  return {
    awaitsAnswer: () => pending.size > 0,
    patience: (since: number): number =>
      Math.max(
        ...[...pending.values()].map(({ grosse, sentAt }) =>
          grosse ? Math.max(since, sentAt) + REQUEST_TIMEOUT_MS : since + SILENCE_MS,
        ),
      ),

    send: (method: string, path: string, body: unknown, headers: HeaderMap): Promise<ApiAnswer> =>
      new Promise((resolve, reject) => {
        const requestId = newRequestId();
        const timer = unfrozenTimeout(REQUEST_TIMEOUT_MS, () => {
          endRequest(requestId);
          reject(new Error('Délai de requête dépassé'));
          on.late();
        });
        const grosse = CHEMINS_LONGS.has(withoutQuery(path));
        pending.set(requestId, { resolve, reject, timer, sentAt: platform.now(), grosse });
        try {
          const frame: RequestEnvelope = { type: 'request', requestId, method, path, headers, body: body ?? null };
          ws.send(JSON.stringify(frame));
        } catch (error) {
          endRequest(requestId);
          reject(new Error(`Échec d'envoi: ${messageOf(error)}`));
        }
      }),

    receive(data: unknown): void {
      const id = typeof data === 'string' && ANSWER_START.exec(data.slice(0, START_LENGTH))?.[1];
      if (id) {
        deliver(id, () => JSON.parse(data));
        return;
      }
      const frame = parseFrame(data);
      if (frame?.type === 'response') deliver(textOrEmpty(frame.requestId), () => frame);
      if (frame?.type === 'error') on.refused();
    },

    /** Whatever still waits gets no answer. */
    end(message: string): void {
      for (const id of [...pending.keys()]) endRequest(id)?.reject(new Error(message));
    },
  };
}

async function readAnswer(read: () => Partial<ResponseEnvelope>): Promise<ApiAnswer> {
  try {
    return await openEnvelope(read());
  } catch {
    throw new Error('Réponse du serveur illisible');
  }
}
