import type { Clock, Route } from '../../dev-server/area';
import { createLanCaller, LanFailure } from '../../dev-server/bridges';
import { createLanBridge, lanSwitches } from '../../dev-server/browser/lanBridge';
import { type Business, type BusinessOptions, createBusiness } from '../../dev-server/core';
import { answerAtDoor } from '../../dev-server/doors';
import { createRelay } from '../../dev-server/relay';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import { STORAGE_KEYS } from '../../src/link/keys';
import type { TestPhone, TestSocket } from './phone';

/** A practice business that lives on the phone's hand-driven clock; its relay answers the phone's sockets. */
export function businessOf(phone: TestPhone, options: BusinessOptions = {}): Business {
  const business = createBusiness({ clock: clockOf(phone), ...options });
  connectPhone(phone, business);
  return business;
}

/** The relay answers the phone's sockets from now on; it knows these businesses by their server codes. */
export function connectPhone(phone: TestPhone, ...businesses: Business[]): void {
  const accept = createRelay(businesses, clockOf(phone));
  phone.onSocket = (socket: TestSocket) => {
    // A network hands nothing over within the call that sends it.
    const end = accept({
      send: (text) => queueMicrotask(() => socket.deliver(text)),
      close: (code, reason) => queueMicrotask(() => socket.drop(code, reason)),
      cut: () => queueMicrotask(() => socket.drop()),
    });
    socket.peer = {
      receive: (text) => queueMicrotask(() => end.receive(text)),
      close(code = 1005, reason = '') {
        end.closed(code, reason);
        queueMicrotask(() => socket.drop(code, reason));
      },
    };
    queueMicrotask(() => {
      if (socket.readyState !== 0) return;
      if (phone.online) socket.open();
      else socket.fail();
    });
  };
}

/** The phone keeps what it would after a pairing with this business. */
export async function pairPhone({ local }: Pick<TestPhone, 'local'>, business: Business): Promise<void> {
  const machineId = 'a1'.repeat(16);
  const body = { machineId, pin: PRACTICE_SECRET };
  const paired = await business.handle({ method: 'POST', path: '/api/_network/pair', body });
  local.set(STORAGE_KEYS.machine, machineId);
  local.set(STORAGE_KEYS.pairing, (paired.body as { token: string }).token);
  local.set(STORAGE_KEYS.serverCode, business.room);
}

/** Gives the phone its native `ZuviLan`, on the network of these businesses. The switches may change at any time. */
export function connectBridge(phone: TestPhone, ...businesses: Business[]) {
  const clock = clockOf(phone);
  const openLine = async (business: Business) => ({
    empreinte: business.fingerprints[business.levers.certificate],
    async exchange(request: Parameters<typeof answerAtDoor>[1]) {
      const answer = await answerAtDoor(business, request);
      if (answer === 'cut') throw new LanFailure('COUPE');
      return answer === 'silence' ? new Promise<never>(() => {}) : answer;
    },
    end() {},
  });
  const switches = lanSwitches();
  phone.bridges.ZuviLan = createLanBridge(createLanCaller(businesses, openLine, clock), phone.emit, switches);
  return switches;
}

const clockOf = (phone: TestPhone): Clock => ({ now: phone.now, after: phone.platform.after });

/** A signed-in station of the business: asks it directly, for tests of what the business itself answers. */
export async function signIn(business: Business, username = 'admin', secret = PRACTICE_SECRET, route: Route = 'relay') {
  const headers: Record<string, string> = { 'X-Machine-Id': `station-of-${username}` };
  const ask = (method: string, path: string, body?: unknown, extra?: Record<string, string>) =>
    business.handle({ method, path: `/api${path}`, body, headers: { ...headers, ...extra } }, route);

  const pairing = await ask('POST', '/_network/pair', { machineId: headers['X-Machine-Id'], pin: secret });
  headers['X-Pairing-Token'] = (pairing.body as { token: string }).token;
  const session = await ask('POST', '/auth/login', { username, password: secret });
  headers.Authorization = `Bearer ${(session.body as { token: string }).token}`;
  return ask;
}
