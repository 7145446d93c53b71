import { existsSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { extname, join, normalize } from 'node:path';

import type { ViteDevServer } from 'vite';
import * as backend from './backend';
import { sendCompressedIfAccepted } from './sendText';

interface Options {
  readonly port: number;
  /** A folder with additional page documents. The app shows NAME.json under the route /NAME. */
  readonly pagesFolder: string | undefined;
  /** The folder of the built app, or a development server that compiles the app on request. */
  readonly app: string | ViteDevServer;
  /**
   * An existing HTTP server to use. In development, this server also handles the WebSocket connection that reloads the
   * app.
   */
  readonly server?: Server;
}

/** Serves the app and its sample backend on one port. */
export function startServer({ port, pagesFolder, app, server = createServer() }: Options): Promise<Server> {
  server.on('request', async (request, response) => {
    try {
      await answerRequest(request, response, { app, pagesFolder });
    } catch (error) {
      sendErrorStatus(error, response);
    }
  });
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, () => resolve(server));
  });
}

async function answerRequest(
  request: IncomingMessage,
  response: ServerResponse,
  { app, pagesFolder }: Pick<Options, 'app' | 'pagesFolder'>,
): Promise<void> {
  const url = new URL(request.url ?? '/', `http://${request.headers.host ?? 'localhost'}`);
  if (backend.isForBackend(url)) {
    const { handleRequest } = await loadBackend(app);
    return handleRequest({ url, request, pagesFolder }, response);
  }
  if (typeof app === 'string') return sendAppFile(app, url.pathname, response);
  sendFromDevelopmentServer(app, url.pathname, request, response);
}

/** Returns the code of the backend. In development, this is always the latest version. */
async function loadBackend(app: Options['app']): Promise<Pick<typeof backend, 'handleRequest'>> {
  if (typeof app === 'string') return backend;
  return (await app.ssrLoadModule('/sample-backend/backend.ts')) as typeof backend;
}

function sendErrorStatus(error: unknown, response: ServerResponse): void {
  // A URL such as "/%" or invalid JSON is the client's fault. The error isn't logged, because its message quotes the
  // request, which may contain names and keys.
  const isClientError = error instanceof URIError || error instanceof SyntaxError;
  if (!isClientError) console.error(error);
  if (!response.headersSent) response.writeHead(isClientError ? 400 : 500);
  response.end();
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

/** Whether a path names a file, such as "/icons/beer.svg". All other paths, such as "/cart", are pages of the app. */
function hasFileExtension(path: string): boolean {
  return /\.[a-z]{2,}\d?$/i.test(path);
}

/** Returns the HTML file for a path. All pages of the gallery share one file, and all pages of the app another. */
function htmlFileFor(path: string): string {
  return /^\/gallery(\/|$)/.test(path) ? 'gallery/index.html' : 'index.html';
}

/** Returns undefined if the folder has no such file, or if the path leads out of the folder, such as "/../secret". */
function findFile(folder: string, path: string): string | undefined {
  const file = join(folder, normalize(decodeURIComponent(path)));
  return file.startsWith(folder) && existsSync(file) && statSync(file).isFile() ? file : undefined;
}

/** Sends a file of the built app. If the path is a page of the app, sends the HTML file that all pages share. */
async function sendAppFile(folder: string, path: string, response: ServerResponse): Promise<void> {
  const requestedFile = findFile(folder, path);
  if (!requestedFile && hasFileExtension(path)) return void response.writeHead(404).end();
  const file = requestedFile ?? join(folder, htmlFileFor(path));
  // Reads the file before the response starts, because the file may be missing while the app is being rebuilt.
  const content = await readFile(file);
  const headers = headersForFile(folder, file);
  const isText = /text|json|svg/.test(headers['content-type']);
  if (isText) sendCompressedIfAccepted(response, 200, headers, content);
  else response.writeHead(200, headers).end(content);
}

function headersForFile(folder: string, file: string) {
  // Vite puts a hash of the content into the names of the files in this folder, so their content never changes.
  const isImmutable = file.startsWith(join(folder, 'assets/'));
  return {
    'content-type': contentTypes[extname(file)] ?? 'application/octet-stream',
    // Other websites can't show the app in a frame. The rest of the security policy is in the HTML file.
    'content-security-policy': "frame-ancestors 'self'",
    'x-content-type-options': 'nosniff',
    'cache-control': isImmutable ? 'public, max-age=31536000, immutable' : 'no-cache',
  };
}

function sendFromDevelopmentServer(
  vite: ViteDevServer,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): void {
  vite.middlewares(request, response, async () => {
    try {
      if (hasFileExtension(path)) return void response.writeHead(404).end();
      const page = await readFile(join(vite.config.root, htmlFileFor(path)), 'utf8');
      const transformed = await vite.transformIndexHtml(request.url ?? '/', page);
      response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(transformed);
    } catch (error) {
      // Sends the error to the browser, so that a mistake in the code under development doesn't stop the server.
      response.writeHead(500, { 'content-type': 'text/plain' }).end(String(error));
    }
  });
}
