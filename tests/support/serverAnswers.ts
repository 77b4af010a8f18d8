import { vi } from 'vitest';
import type { ApiRequestOptions } from '../../src/link/apiRequest';
import type { RouteOptions } from '../../src/link/choisirChemin';
import { createPhone } from './phone';

export interface SentRequest {
  method: string;
  path: string;
  body: ApiRequestOptions['body'];
  headers: Record<string, string>;
  options: RouteOptions;
}

export interface Answer {
  status: unknown;
  body?: unknown;
}

/** What a paired phone stores while the user "awa" is signed in. */
export const SIGNED_IN = {
  'zuvi.mobile.roomCode': 'ERP-ABCDE-FGHJK',
  'zuvi.mobile.machineId': 'a1'.repeat(16),
  'zuvi.mobile.pairingToken': 'pairing-1',
  'zuvi.mobile.authToken': 'access-awa',
  'zuvi.mobile.refreshToken': 'refresh-awa',
  'zuvi.mobile.user': JSON.stringify({ id: 'awa', username: 'awa', role: 'cashier', warehouseIds: [], modules: null }),
};

/** A freshly started application whose requests end at `answer` instead of a route. Import what is tested after it. */
export async function startWithAnswers(stored: Record<string, string> = SIGNED_IN) {
  vi.resetModules();
  const phone = createPhone({ local: new Map(Object.entries(stored)) });
  const server = {
    phone,
    sent: [] as SentRequest[],
    /** Throw in it to play a transport failure. */
    answer: (_request: SentRequest): Answer | Promise<Answer> => ({ status: 200, body: null }),
    paths: () => server.sent.map(({ path }) => path),
  };
  vi.doMock('../../src/link/choisirChemin', () => ({
    async choisirChemin(
      ...[method, path, body, headers, options]: [string, string, unknown, SentRequest['headers'], RouteOptions]
    ) {
      const request = { method, path, body, headers, options };
      server.sent.push(request);
      return { headers: {}, chemin: 'internet', ...(await server.answer(request)) };
    },
  }));
  const { installPlatform } = await import('../../src/link/platform');
  installPlatform(phone.platform);
  return server;
}

/** An answer that travels until the test lets it arrive. */
export function late<T>() {
  let arrive!: (value: T) => void;
  const answer = new Promise<T>((resolve) => {
    arrive = resolve;
  });
  return { answer, arrive };
}
