import type { Office } from './area';
import type { Levers } from './levers';
import { refuse } from './refusal';

/** The port of the server computer on its own network. */
export const LAN_PORT = 3443;

/** What the server computer says of itself: whether it serves phones, where, and what it can do. */
export function registerNetwork(
  { call }: Office,
  levers: Levers,
  { room, fingerprints }: { room: string; fingerprints: readonly [string, string] },
): void {
  call('GET /_network/ping', () => {
    const { mode, lanMobileEnabled } = levers.network;
    if (mode === 'standalone') refuse(403, 'Access denied: standalone mode');
    return { ok: true, mode, lanMobileEnabled };
  });
  call('GET /_network/info', () => ({
    lanMobileEnabled: levers.network.lanMobileEnabled,
    lanHttpsEtat: levers.network.lanHttpsEtat,
    lanTlsSha256: fingerprints[levers.certificate],
    lanHttpsPort: LAN_PORT,
    ips: levers.addresses,
  }));
  call('GET /_network/relay-status', () => ({ roomCode: room, connected: levers.host === 'online' }));
  call('GET /_health', () => ({ ok: true, status: 'ok', ...levers.abilities }));
}
