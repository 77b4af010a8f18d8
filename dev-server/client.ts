import { readFile } from 'node:fs/promises';
import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import { extname, join, normalize } from 'node:path';
import { createServer as createVite } from 'vite';

const PAGE = 'index-mobile.html';

/** The components on one page, for people who build screens of them. */
export const GALLERY = '/kit/gallery.html';

/** Puts the native bridges of a phone into the page, before the client's own script. */
const BRIDGES = `<script type="module">
import { installBridges } from '/practice/browser/bridges';
installBridges();
</script>`;

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
};

export interface Client {
  answer(request: IncomingMessage, response: ServerResponse): Promise<void>;
  stop(): Promise<void>;
}

/** The client from its sources: a change in a file shows at once. */
export async function clientFromSources(root: string, server: Server): Promise<Client> {
  const vite = await createVite({
    configFile: join(root, 'vite.config.ts'),
    root: join(root, 'src'),
    mode: 'practice',
    appType: 'custom',
    server: { middlewareMode: true, hmr: { server } },
  });
  const read = (page: string) => readFile(join(root, 'src', page), 'utf8');
  return {
    async answer(request, response) {
      const { pathname } = new URL(request.url!, 'http://client');
      if (isPage(request)) sendPage(response, await vite.transformIndexHtml(`/${PAGE}`, await read(PAGE)));
      else if (pathname === GALLERY) sendHtml(response, await vite.transformIndexHtml(GALLERY, await read(GALLERY)));
      else vite.middlewares(request, response, () => notFound(response));
    },
    stop: () => vite.close(),
  };
}

/** The built client of a folder. */
export function clientFromBuild(folder: string): Client {
  return {
    async answer(request, response) {
      const path = isPage(request) ? PAGE : decodeURIComponent(new URL(request.url!, 'http://client').pathname);
      const file = join(folder, normalize(join('/', path)));
      const content = await readFile(file).catch(() => undefined);
      if (content === undefined) notFound(response);
      else if (path === PAGE) sendPage(response, content.toString('utf8'));
      else response.writeHead(200, headersOf(path)).end(content);
    },
    stop: async () => {},
  };
}

function headersOf(path: string): Record<string, string> {
  const type = { 'content-type': TYPES[extname(path)] ?? 'application/octet-stream' };
  // The names of assets change with their content: the browser keeps them, compiled code included.
  return path.startsWith('/assets/') ? { ...type, 'cache-control': 'max-age=31536000, immutable' } : type;
}

const isPage = ({ url = '' }: IncomingMessage) => /^\/(index-mobile\.html)?([?#]|$)/.test(url);

const sendPage = (response: ServerResponse, html: string) =>
  sendHtml(response, html.replace('<head>', `<head>${BRIDGES}`));

function sendHtml(response: ServerResponse, html: string): void {
  response.writeHead(200, { 'content-type': 'text/html' }).end(html);
}

function notFound(response: ServerResponse): void {
  response.writeHead(404, { 'content-type': 'text/plain' }).end('The client has no such file.');
}
