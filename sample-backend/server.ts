import { existsSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { extname, join, normalize } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { ViteDevServer } from 'vite';
import * as backend from './backend';

interface Options {
  readonly port: number;
  /** A folder of page documents that are served besides the shop: NAME.json answers the route /NAME. */
  readonly pages: string | undefined;
  /** The folder of the built app, or the development server that builds it as it goes. */
  readonly app: string | ViteDevServer;
  /** The one through which the development server tells pages of changes. */
  readonly server?: Server;
}

/** Serves the app and its sample backend on one port. */
export function serve({ port, pages, app, server = createServer() }: Options): Promise<Server> {
  server.on('request', async (request, response) => {
    try {
      const url = new URL(request.url ?? '/', `http://${request.headers.host ?? 'localhost'}`);
      if (backend.isForBackend(url)) {
        // In development each request meets the backend as its code is by then.
        const { handleRequest } =
          typeof app === 'string' ? backend : await app.ssrLoadModule('/sample-backend/backend.ts');
        await handleRequest({ url, request, pages }, response);
      } else if (typeof app === 'string') await sendFile(app, url.pathname, response);
      else sendDevelopment(app, url.pathname, request, response);
    } catch (error) {
      // "/%" is no address. What is said about broken JSON quotes it, and there may be names and keys in it.
      const isCallersFault = error instanceof URIError || error instanceof SyntaxError;
      if (!isCallersFault) console.error(error);
      if (!response.headersSent) response.writeHead(isCallersFault ? 400 : 500);
      response.end();
    }
  });
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, () => resolve(server));
  });
}

const contentTypes: Readonly<Record<string, string>> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
};

/** "/icons/beer.svg" is a file, and missing when it isn't there. Every other address is a page. */
function isFile(path: string): boolean {
  return /\.[a-z]{2,}\d?$/i.test(path);
}

/** The pages of the app all begin with one document, those of the gallery with another. */
function documentFor(path: string): string {
  return /^\/gallery(\/|$)/.test(path) ? 'gallery/index.html' : 'index.html';
}

async function sendFile(folder: string, path: string, response: ServerResponse): Promise<void> {
  const wanted = join(folder, normalize(decodeURIComponent(path)));
  const found = wanted.startsWith(folder) && existsSync(wanted) && statSync(wanted).isFile();
  if (!found && isFile(path)) {
    response.writeHead(404).end();
    return;
  }
  const file = found ? wanted : join(folder, documentFor(path));
  const type = contentTypes[extname(file)] ?? 'application/octet-stream';
  // While the app is built anew it may be missing.
  const content = await readFile(file);
  const isPacked = /text|json|svg/.test(type) && backend.acceptsGzip(response.req);
  response.writeHead(200, {
    'content-type': type,
    // What else a page may do, it says itself. Others can't put it into a frame of theirs.
    'content-security-policy': "frame-ancestors 'self'",
    'x-content-type-options': 'nosniff',
    ...(isPacked && { 'content-encoding': 'gzip' }),
    'cache-control': found && path.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache',
  });
  response.end(isPacked ? gzipSync(content) : content);
}

function sendDevelopment(vite: ViteDevServer, path: string, request: IncomingMessage, response: ServerResponse): void {
  vite.middlewares(request, response, async () => {
    try {
      if (isFile(path)) return void response.writeHead(404).end();
      const page = await readFile(join(vite.config.root, documentFor(path)), 'utf8');
      const transformed = await vite.transformIndexHtml(request.url ?? '/', page);
      response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(transformed);
    } catch (error) {
      // A slip in the code must not end the server.
      response.writeHead(500, { 'content-type': 'text/plain' }).end(String(error));
    }
  });
}
