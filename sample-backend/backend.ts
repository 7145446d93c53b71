import type { IncomingMessage, ServerResponse } from 'node:http';
import { gzipSync } from 'node:zlib';
import { accountAddress } from './accountPage';
import { choosePlace } from './address';
import type { Answer, Call } from './call';
import { changeCart } from './cartPage';
import { configuration } from './configuration';
import { consentService } from './consentService';
import { repeat } from './examples';
import { faultOf, misbehave, setFaults } from './faults';
import { decideFlags } from './flags';
import { sendFont } from './fonts';
import { changeGifts } from './gifts';
import { identify } from './identity/identity';
import { adopt, visitorOf } from './identity/visitor';
import { invoicePdf } from './invoicePdf';
import { translate, translatePage } from './languages/translate';
import { sendTile } from './map/tiles';
import { followMenu } from './menu';
import { takeComplaint, takePhoto } from './orderHelp';
import { outsideService } from './outsideServices';
import { sendFile } from './pictures';
import { lastAccounts } from './push';
import { samplePage } from './samplePages';
import { search } from './search';
import { shopPage } from './shop';

const handlers: Readonly<Record<string, (call: Call) => Answer | string | undefined>> = {
  'GET /api/daz-uvuzudiz/config/core': configuration,
  'POST /api/flags': decideFlags,
  'GET /api/faults': setFaults,
  'GET /api/shop/': shopPage,
  'POST /api/place': choosePlace,
  'GET /api/search': search,
  'GET /api/menu': followMenu,
  'GET /api/sample/': samplePage,
  'GET /api/address': accountAddress,
  'POST /api/cart/': changeCart,
  'POST /api/gifts': changeGifts,
  'POST /api/photos': takePhoto,
  'POST /api/complaints': takeComplaint,
  'GET /api/example': repeat,
  'POST /api/example': repeat,
};

interface Incoming {
  readonly url: URL;
  readonly request: IncomingMessage;
  readonly pages: string | undefined;
}

/** Texts travel packed, at a third of their size. */
export function takesPacked({ headers }: IncomingMessage): boolean {
  return /\bgzip\b/.test(String(headers['accept-encoding']));
}

/** "/api/...", or "/es-CO/api/..." for an answer in Spanish. */
const addresses = /^(?:\/([a-z]{2}-[A-Z]{2}))?(\/api\/.*)$/;

export function isForBackend({ pathname }: URL): boolean {
  return addresses.test(pathname);
}

export async function answer({ url, request, pages }: Incoming, response: ServerResponse): Promise<void> {
  const [, language, path = ''] = addresses.exec(url.pathname) ?? [];
  if (/^\/api\/(pictures|web)\//.test(path)) {
    return sendFile(path.slice(4), response, (html) => translatePage(html, language ?? 'en-US'));
  }
  if (path.startsWith('/api/fonts/')) return sendFont(path, response);
  if (path.startsWith('/api/map/')) return sendTile(path, response);
  if (await misbehave(faultOf(path), response)) return;
  if (path.startsWith('/api/consent/')) return consentService(path.replace('/api/consent', ''), request, response);
  if (path.startsWith('/api/others/')) return outsideService(path.replace('/api/others/', ''), request, response);
  if (path.startsWith('/api/identity/'))
    return identify({ url, request, body: async (from) => String(await body(from)) }, response);
  const fields = { ...Object.fromEntries(url.searchParams), ...(await sentFields(request)) };
  if (await misbehave(fields.answer, response)) return;

  const asked = `${request.method} ${path}`;
  const start = Object.keys(handlers).find((beginning) => asked.startsWith(beginning));
  const name = start ? decodeURIComponent(asked.slice(start.length)) : '';
  const phone = String(request.headers['x-device-id'] ?? '');
  const token = request.headers['x-token'];
  const visitor = token ? await visitorOf(String(token)) : undefined;
  // The app renews its token, and signs the shopper out when it gets none.
  if (token && !visitor) return void response.writeHead(401, { 'content-type': 'text/plain' }).end();
  if (visitor && phone) {
    adopt(phone, visitor.id);
    lastAccounts.set(phone, visitor.id);
  }
  const device = visitor?.id ?? phone;
  if (path === '/api/invoice') {
    const file = invoicePdf({ device, fields });
    return void response.writeHead(file ? 200 : 404, { 'content-type': 'application/pdf' }).end(file);
  }
  const origin = language ? `${url.origin}/${language}` : url.origin;
  const found =
    start && handlers[start]?.({ origin, language: language ?? 'en-US', name, fields, device, phone, visitor, pages });
  const document = translate(found || { responseCode: 404 }, language ?? 'en-US');
  const status = (typeof document === 'object' && document.responseCode) || 200;
  const text = typeof document === 'string' ? document : JSON.stringify({ ...document, responseCode: status });
  const isPacked = takesPacked(request);
  response.writeHead(status, {
    'content-type': 'application/json',
    'cache-control': 'no-store',
    ...(isPacked && { 'content-encoding': 'gzip' }),
  });
  response.end(isPacked ? gzipSync(text) : text);
}

/** A form's fields; of a file only what it is called and how large it is. */
async function sentFields(request: IncomingMessage): Promise<Record<string, string>> {
  const type = request.headers['content-type'] ?? '';
  const content = await body(request);
  if (!type.startsWith('multipart/')) return Object.fromEntries(new URLSearchParams(String(content)));
  const form = await new Response(content, { headers: { 'content-type': type } }).formData();
  const field = (value: FormDataEntryValue) =>
    typeof value === 'string' ? value : `${value.name}, ${Math.ceil(value.size / 1000)} KB`;
  return Object.fromEntries([...form].map(([name, value]) => [name, field(value)]));
}

async function body(request: IncomingMessage): Promise<Buffer<ArrayBuffer>> {
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of request) {
    parts.push(part);
    length += part.length;
    if (length > 10_000_000) throw new Error('A request body is too long.');
  }
  return Buffer.concat(parts);
}
