import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Answer, Call } from './call';
import { changeCart } from './cartPage';
import { configuration } from './configuration';
import { consentService } from './consentService';
import { misbehave } from './faults';
import { decideFlags } from './flags';
import { changeGifts } from './gifts';
import { translate } from './languages/translate';
import { sendTile } from './map/tiles';
import { followMenu } from './menu';
import { sendFile } from './pictures';
import { samplePage } from './samplePages';
import { search } from './search';
import { shopPage } from './shop';

const handlers: Readonly<Record<string, (call: Call) => Answer | string | undefined>> = {
  'GET /api/daz-uvuzudiz/config/core': configuration,
  'POST /api/flags': decideFlags,
  'GET /api/shop/': shopPage,
  'GET /api/search': search,
  'GET /api/menu': followMenu,
  'GET /api/sample/': samplePage,
  'POST /api/cart/': changeCart,
  'POST /api/gifts': changeGifts,
};

interface Incoming {
  readonly url: URL;
  readonly request: IncomingMessage;
  readonly pages: string | undefined;
}

/** "/api/...", or "/es-CO/api/..." for an answer in Spanish. */
const addresses = /^(?:\/([a-z]{2}-[A-Z]{2}))?(\/api\/.*)$/;

export function isForBackend({ pathname }: URL): boolean {
  return addresses.test(pathname);
}

export async function answer({ url, request, pages }: Incoming, response: ServerResponse): Promise<void> {
  const [, language, path = ''] = addresses.exec(url.pathname) ?? [];
  if (/^\/api\/(pictures|web)\//.test(path)) return sendFile(path.slice(4), response);
  if (path.startsWith('/api/map/')) return sendTile(path, response);
  if (path.startsWith('/api/consent/')) return consentService(path.replace('/api/consent', ''), request, response);
  const fields = Object.fromEntries([...url.searchParams, ...new URLSearchParams(await body(request))]);
  if (await misbehave(fields.answer, response)) return;

  const asked = `${request.method} ${path}`;
  const start = Object.keys(handlers).find((beginning) => asked.startsWith(beginning));
  const name = start ? decodeURIComponent(asked.slice(start.length)) : '';
  const device = String(request.headers['x-device-id'] ?? '');
  const origin = language ? `${url.origin}/${language}` : url.origin;
  const found = start && handlers[start]?.({ origin, language: language ?? 'en-US', name, fields, device, pages });
  const document = translate(found || { responseCode: 404 }, language ?? 'en-US');
  const status = (typeof document === 'object' && document.responseCode) || 200;
  response.writeHead(status, { 'content-type': 'application/json', 'cache-control': 'no-store' });
  response.end(typeof document === 'string' ? document : JSON.stringify({ ...document, responseCode: status }));
}

async function body(request: IncomingMessage): Promise<string> {
  let received = '';
  for await (const part of request) {
    received += part;
    if (received.length > 1_000_000) throw new Error('A request body is too long.');
  }
  return received;
}
