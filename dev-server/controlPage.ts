import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { transformWithOxc } from 'vite';
import type { createLanCaller } from './bridges';
import type { Business } from './core';
import { readable } from './log';
import { offlineReceipts } from './samples/offlineReceipts';
import { readText } from './tls';

/** Another site open in the same browser must not pull levers, read the log or join as a phone. */
export function isOwn({ headers: { host = '', origin } }: IncomingMessage): boolean {
  return /^(127\.0\.0\.1|localhost):\d+$/.test(host) && (!origin || origin === `http://${host}`);
}

export interface Print {
  title: string;
  paper: string;
  html: string;
}

/**
 * Everything under /practice: the page with the levers, and what the bridges of a browser's phone need from outside
 * it. `prints` collects what the phone prints.
 */
export function createControlPage(business: Business, callLan: ReturnType<typeof createLanCaller>, prints: Print[]) {
  const controls = { levers: business.levers, areas: business.areas, users: { setActive } };

  function setActive(username: string, isActive: boolean) {
    for (const { id } of business.collection('users').query({ where: { username } })) {
      business.collection('users').update(id, { isActive });
    }
  }

  /** Calls the lever at this path ("levers.expireTokens"), or sets it when it is a plain field; false: there is none. */
  function pull(path: string, values: unknown[]): boolean {
    const names = path.split('.');
    const last = names.pop()!;
    let owner = controls as unknown as Record<string, unknown>;
    for (const name of names) owner = (Object.hasOwn(owner, name) ? owner[name] : {}) as typeof owner;
    if (!Object.hasOwn(owner ?? {}, last)) return false;
    const lever = owner[last];
    if (typeof lever === 'function') lever.apply(owner, values);
    else owner[last] = values[0];
    return true;
  }

  return async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method, url = '' } = request;
    const { pathname, searchParams } = new URL(url, 'http://practice');
    const reply = (type: string, body: string, status = 200) =>
      void response
        .writeHead(status, { 'content-type': `${type}; charset=utf-8`, 'cache-control': 'no-store' })
        .end(body);

    if (!isOwn(request)) return reply('text/plain', 'Refused', 403);

    const script = /^\/practice\/browser\/(\w+)$/.exec(pathname)?.[1];
    if (script) {
      const file = new URL(`browser/${script}.ts`, import.meta.url);
      return reply('text/javascript', (await transformWithOxc(await readFile(file, 'utf8'), file.pathname)).code);
    }
    const print = /^\/practice\/prints\/(\d+)$/.exec(pathname)?.[1];
    if (print) {
      response.setHeader('content-security-policy', 'sandbox allow-modals allow-scripts');
      return reply('text/html', prints[Number(print)]?.html ?? '', prints[Number(print)] ? 200 : 404);
    }

    switch (`${method} ${pathname}`) {
      case 'GET /practice':
        return reply('text/html', await readFile(new URL('browser/controls.html', import.meta.url), 'utf8'));
      case 'GET /practice/log': {
        const since = Number(searchParams.get('since'));
        return reply('application/json', readable(business.log.entries.filter(({ at }) => at > since)));
      }
      case 'GET /practice/state': {
        const { links, ...levers } = business.levers;
        const titles = prints.map(({ title, paper }) => `${title} (${paper})`);
        return reply('application/json', JSON.stringify({ levers, phones: links.size, prints: titles }));
      }
      case 'GET /practice/receipts':
        return reply('application/json', JSON.stringify(offlineReceipts(business.clock.now())));
      case 'POST /practice/lever': {
        const { path, values } = JSON.parse(await readText(request));
        return pull(path, values)
          ? reply('application/json', '{}')
          : reply('text/plain', `No such lever: ${path}`, 400);
      }
      case 'POST /practice/print':
        prints.push(JSON.parse(await readText(request)));
        return reply('application/json', '{}');
      case 'POST /practice/lan': {
        const left = new AbortController();
        response.once('close', () => left.abort());
        return reply('application/json', JSON.stringify(await callLan(await readText(request), left.signal)));
      }
      default:
        return reply('text/plain', 'Not found', 404);
    }
  };
}
