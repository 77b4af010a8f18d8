import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Size } from './area';
import { createLanCaller } from './bridges';
import { clientFromBuild, clientFromSources } from './client';
import { createControlPage, isOwn, type Print } from './controlPage';
import { type Business, createBusiness, systemClock } from './core';
import { createRelay } from './relay';
import { fingerprintOf, loadCertificates, openDoors, openTlsLine } from './tls';

const ROOT = fileURLToPath(new URL('..', import.meta.url));

export interface PracticeOptions {
  /** 0 takes any free port. */
  port?: number;
  /** "vite": the client's sources, through the bundler's own server. Else the folder of a build. */
  client: string;
  size?: Size;
}

/**
 * The practice business behind one address of this machine: the client, the relay, what a phone's native bridges do
 * outside the page, and /practice with the levers. The Wi-Fi doors are real HTTPS on ports of their own.
 */
export async function startPracticeBusiness({ port = 0, client, size }: PracticeOptions) {
  const [first, second] = await loadCertificates(join(ROOT, '.cache', 'practice-certificates.json'));
  const fingerprints = [fingerprintOf(first), fingerprintOf(second)] as const;
  const business = createBusiness({ size, fingerprints });
  /** Another business, to change the server code to. */
  const branch = createBusiness({ room: 'ERP-ZUV2K-ANNEX', fingerprints: [fingerprints[1], fingerprints[0]] });
  branch.levers.addresses = ['192.168.1.20'];

  const doors = new Map([
    [business, [await openDoors(business, first), await openDoors(business, second)]],
    [branch, [await openDoors(branch, second), await openDoors(branch, first)]],
  ]);
  const businesses = [...doors.keys()];
  const openLine = (to: Business) => openTlsLine(doors.get(to)![to.levers.certificate]!.port);
  const callLan = createLanCaller(businesses, openLine, systemClock);

  const prints: Print[] = [];
  const control = createControlPage(business, callLan, prints);
  const server = createServer((request, response) => {
    const answer = /^\/practice(\/|$)/.test(request.url ?? '') ? control : host.answer;
    answer(request, response).catch((error) => {
      console.error(error);
      response.writeHead(500).end();
    });
  });
  const host = client === 'vite' ? await clientFromSources(ROOT, server) : clientFromBuild(resolve(ROOT, client));
  const phones = joinPhones(server, createRelay(businesses, systemClock));
  await new Promise<void>((done, fail) => server.once('error', fail).listen(port, '127.0.0.1', done));

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    business,
    branch,
    /** What phones have printed, the newest last. */
    prints,
    async stop() {
      for (const door of [...doors.values()].flat()) door.stop();
      for (const phone of phones) phone.terminate();
      server.close();
      server.closeAllConnections();
      await host.stop();
    },
  };
}

/** Opens the relay at /v2/join; other sockets are the bundler's own. */
function joinPhones(server: ReturnType<typeof createServer>, accept: ReturnType<typeof createRelay>): Set<WebSocket> {
  const sockets = new WebSocketServer({ noServer: true });
  server.on('upgrade', (request, socket, head) => {
    if (request.url !== '/v2/join') return;
    if (!isOwn(request)) return void socket.destroy();
    sockets.handleUpgrade(request, socket, head, (phone: WebSocket) => {
      const end = accept({
        send: (text) => phone.send(text),
        close: (code, reason) => phone.close(code, reason),
        cut: () => phone.terminate(),
      });
      phone.on('message', (data) => end.receive(String(data)));
      phone.on('close', (code, reason) => end.closed(code, String(reason)));
      phone.on('error', () => phone.terminate());
    });
  });
  return sockets.clients;
}
