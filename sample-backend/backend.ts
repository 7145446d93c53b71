import type { IncomingMessage, ServerResponse } from 'node:http';
import { accountAddress } from './accountPage';
import type { Answer, Call } from './call';
import { changeCart } from './cartPage';
import { configuration } from './configuration';
import { consentService } from './consentService';
import { faultOf, misbehave, setFaults } from './faults';
import { decideFlags } from './flags';
import { changeGifts } from './gifts';
import { identify } from './identity/identity';
import { adopt, visitorOf } from './identity/visitor';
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
  'GET /api/faults': setFaults,
  'GET /api/shop/': shopPage,
  'GET /api/search': search,
  'GET /api/menu': followMenu,
  'GET /api/sample/': samplePage,
  'GET /api/address': accountAddress,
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
  if (await misbehave(faultOf(path), response)) return;
  if (path.startsWith('/api/consent/')) return consentService(path.replace('/api/consent', ''), request, response);
  if (path.startsWith('/api/identity/')) return identify({ url, request, body }, response);
  const fields = Object.fromEntries([...url.searchParams, ...new URLSearchParams(await body(request))]);
  if (await misbehave(fields.answer, response)) return;

  const asked = `${request.method} ${path}`;
  const start = Object.keys(handlers).find((beginning) => asked.startsWith(beginning));
  const name = start ? decodeURIComponent(asked.slice(start.length)) : '';
  const phone = String(request.headers['x-device-id'] ?? '');
  const token = request.headers['x-token'];
  const visitor = token ? await visitorOf(String(token)) : undefined;
  // The app renews its token, or signs the shopper out.
  if (token && !visitor) return void response.writeHead(401, { 'content-type': 'application/json' }).end();
  if (visitor && phone) adopt(phone, visitor.id);
  const device = visitor?.id ?? phone;
  const origin = language ? `${url.origin}/${language}` : url.origin;
  const found =
    start && handlers[start]?.({ origin, language: language ?? 'en-US', name, fields, device, visitor, pages });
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
