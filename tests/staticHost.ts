import { readFileSync } from 'node:fs';
import { request as ask, createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { inject } from 'vitest';
import { sha256Integrity } from '../scripts/builtFiles';

/** The files of a release, by path. */
export interface Release extends Pick<ReadonlyMap<string, string>, 'get'> {
  /** When the release was built. If the host returns to an earlier release, the files have their old date again. */
  readonly date?: Date;
}

let builtAt = Date.UTC(2026, 0);

/**
 * Creates a release from the built app. All its files have new names, so that it shares no code with other releases.
 * Each release is a day newer than the previous one.
 */
export function createRelease(name: string, change = (_path: string, content: string) => content) {
  const read = (path: string) => readFileSync(inject('app') + path, 'utf8');
  const rename = (text: string) => text.replaceAll(/-[\w-]{8}(?=\.(js|css)\b)/g, `$&${name}`);
  const list = read('/files.json');
  const built = Object.keys(JSON.parse(list)).map((path) => {
    const content = rename(read(path === '/' ? '/index.html' : path)).replace('<html', `<html class="${name}"`);
    return [rename(path), change(path, content)] as const;
  });
  const newList = JSON.stringify(Object.fromEntries(built.map(([path, content]) => [path, sha256Integrity(content)])));
  const worker = read('/service-worker.js').replace(sha256Integrity(list), sha256Integrity(newList));
  builtAt += 24 * 60 * 60 * 1000;
  const files = new Map([...built, ['/files.json', newList], ['/service-worker.js', worker]]);
  return Object.assign(files, { date: new Date(builtAt) });
}

/**
 * Starts a host for static files, which forwards all other requests to the shop. If `answers` is false, it doesn't
 * respond at all.
 */
export async function startStaticHost(shopUrl: string) {
  const host = { answers: true, files: createRelease('first') as Release };
  const server = createServer((request, response) => {
    if (!host.answers) return;
    const { pathname } = new URL(request.url ?? '', shopUrl);
    const isDocument = request.headers['sec-fetch-dest'] === 'document';
    const path = isDocument ? '/' : pathname;
    const content = pathname.includes('/api/') ? undefined : host.files.get(path);
    if (content !== undefined) return sendUnlessKnown({ path, content, date: host.files.date }, request, response);
    const isMissingCode = /^\/assets\/.*\.(js|css)$/.test(path);
    if (isMissingCode) response.writeHead(404).end();
    else forwardRequest(shopUrl, request, response);
  });
  await new Promise<void>((resolve) => server.listen(0, resolve));
  const { port } = server.address() as AddressInfo;
  return Object.assign(host, {
    address: `http://localhost:${port}`,
    close() {
      server.closeAllConnections();
      server.close();
    },
  });
}

const types: Readonly<Record<string, string>> = { js: 'text/javascript', css: 'text/css', json: 'application/json' };

interface HostedFile {
  readonly path: string;
  readonly content: string;
  readonly date: Date | undefined;
}

/** Sends a file, or status 304 if the browser's copy isn't older than the file. */
function sendUnlessKnown(
  { path, content, date }: HostedFile,
  request: IncomingMessage,
  response: ServerResponse,
): void {
  const isKnown = date && new Date(request.headers['if-modified-since'] ?? 0) >= date;
  if (isKnown) return void response.writeHead(304).end();
  const type = content.startsWith('<') ? 'text/html' : types[path.slice(path.lastIndexOf('.') + 1)];
  response.writeHead(200, {
    'content-type': type,
    'cache-control': path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    ...(date && { 'last-modified': date.toUTCString() }),
  });
  response.end(content);
}

function forwardRequest(shop: string, request: IncomingMessage, response: ServerResponse): void {
  const { method, url, headers } = request;
  const passedOn = ask(shop + url, { method, headers }, (answer) => {
    response.writeHead(answer.statusCode ?? 502, answer.headers);
    answer.pipe(response);
  });
  passedOn.on('error', () => response.destroy());
  request.pipe(passedOn);
}
