import type { IncomingMessage, ServerResponse } from 'node:http';

import { saveAddressId } from './accountPage';
import { saveStreetFromMap } from './addressForm';
import { handleCartRequest } from './cartPage';
import { configuration } from './configuration';
import { handleConsentServiceRequest } from './consentService';
import { echoFields } from './examples';
import { findFaultToSimulate, setFaults, simulateFault } from './faults';
import { findFlagSettings } from './flags';
import { sendFontFile } from './fonts';
import { setGiftCountsIfPointsSuffice } from './gifts';
import { handleIdentityRequest } from './identity/identity';
import { findAccountByAccessToken, moveDataToAccount } from './identity/visitor';
import { createInvoicePdf } from './invoicePdf';
import { translate, translateHtmlAndSetDirection } from './languages/translate';
import { drawAndSendMapTile } from './map/tiles';
import { openMenuEntry } from './menu';
import { saveComplaint, saveComplaintPhoto } from './orderHelp';
import { storeServiceCallsAndPushSubscriptions } from './outsideServices';
import { sendStaticFile } from './pictures';
import { lastAccountByPhone } from './push';
import { samplePage } from './samplePages';
import { searchProducts } from './search';
import { sendCompressedIfAccepted } from './sendText';
import { answerPageRequest } from './shop';
import type { ShopRequest, ShopResponse } from './shopRequest';

/**
 * The functions that create the responses, by the method and the start of the path. If a function returns undefined,
 * the response has the status 404.
 */
const handlers: Readonly<Record<string, (request: ShopRequest) => ShopResponse | string | undefined>> = {
  'GET /api/daz-uvuzudiz/config/core': configuration,
  'POST /api/flags': findFlagSettings,
  'GET /api/faults': setFaults,
  'GET /api/shop/': answerPageRequest,
  'POST /api/place': saveStreetFromMap,
  'GET /api/search': searchProducts,
  'GET /api/menu': openMenuEntry,
  'GET /api/sample/': samplePage,
  'GET /api/address': saveAddressId,
  'POST /api/cart/': handleCartRequest,
  'POST /api/gifts': setGiftCountsIfPointsSuffice,
  'POST /api/photos': saveComplaintPhoto,
  'POST /api/complaints': saveComplaint,
  'GET /api/example': echoFields,
  'POST /api/example': echoFields,
};

interface BackendRequest {
  readonly url: URL;
  readonly request: IncomingMessage;
  readonly pagesFolder: string | undefined;
}

/** Matches the paths of the backend: "/api/...", or "/es-CO/api/..." for a response in Spanish. */
const backendPathPattern = /^(?:\/([a-z]{2}-[A-Z]{2}))?(\/api\/.*)$/;

export function isForBackend({ pathname }: URL): boolean {
  return backendPathPattern.test(pathname);
}

/** Answers all requests for the backend. The response is a file, or comes from a simulated service or from the shop. */
export async function handleRequest(
  { url, request, pagesFolder }: BackendRequest,
  response: ServerResponse,
): Promise<void> {
  const [, languageInUrl, path = ''] = backendPathPattern.exec(url.pathname) ?? [];
  const language = languageInUrl ?? 'en-US';
  if (await sendFile(path, language, response)) return;
  if (await simulateFault(findFaultToSimulate(path), response)) return;
  if (await handleServiceRequest(path, { url, request }, response)) return;
  const baseUrl = languageInUrl ? `${url.origin}/${languageInUrl}` : url.origin;
  const fields = { ...Object.fromEntries(url.searchParams), ...(await readFormFields(request)) };
  await handleShopRequest(path, request, { baseUrl, language, fields, pagesFolder }, response);
}

async function handleShopRequest(
  path: string,
  request: IncomingMessage,
  details: Pick<ShopRequest, 'baseUrl' | 'language' | 'fields' | 'pagesFolder'>,
  response: ServerResponse,
): Promise<void> {
  const { fields, language } = details;
  // Developers can add the parameter "answer" to the URL of a page, such as "answer=slow", to see how the page copes
  // with a bad backend.
  if (await simulateFault(fields.answer, response)) return;
  const sender = await identifySender(request);
  // After the status 401, the app requests a new access token. If it doesn't get one, it signs the shopper out.
  if (!sender) return void response.writeHead(401, { 'content-type': 'text/plain' }).end();
  if (sender.visitor && sender.phoneId) assignPhoneToAccount(sender.phoneId, sender.visitor.id);
  if (path === '/api/invoice') return sendInvoice({ ownerId: sender.ownerId, fields }, response);
  const document = runHandler(`${request.method} ${path}`, { ...sender, ...details }) || { responseCode: 404 };
  sendDocument(translate(document, language), response);
}

/** Returns who has sent a request, or undefined if the access token is invalid. */
async function identifySender({
  headers,
}: IncomingMessage): Promise<Pick<ShopRequest, 'ownerId' | 'phoneId' | 'visitor'> | undefined> {
  const phoneId = String(headers['x-device-id'] ?? '');
  const accessToken = headers['x-token'];
  // Without an access token, nobody is signed in. In this case, the cart and the orders belong to the phone.
  if (!accessToken) return { ownerId: phoneId, phoneId };
  const visitor = await findAccountByAccessToken(String(accessToken));
  return visitor && { ownerId: visitor.id, phoneId, visitor };
}

/**
 * Moves the cart and orders of a phone to the account that is signed in on this phone. From now on, the phone gets the
 * push messages of the account.
 */
function assignPhoneToAccount(phoneId: string, accountId: string): void {
  moveDataToAccount(phoneId, accountId);
  lastAccountByPhone.set(phoneId, accountId);
}

/** Sends a picture, web page, font or map tile. Returns false for all other paths. */
async function sendFile(path: string, language: string, response: ServerResponse): Promise<boolean> {
  if (/^\/api\/(pictures|web)\//.test(path)) {
    await sendStaticFile(path.slice(4), response, (html) => translateHtmlAndSetDirection(html, language));
    return true;
  }
  if (path.startsWith('/api/fonts/')) {
    await sendFontFile(path, response);
    return true;
  }
  if (path.startsWith('/api/map/')) {
    drawAndSendMapTile(path, response);
    return true;
  }
  return false;
}

/**
 * Handles requests to the simulated outside services and the authorization server. Returns false for all other
 * requests.
 */
async function handleServiceRequest(
  path: string,
  { url, request }: Pick<BackendRequest, 'url' | 'request'>,
  response: ServerResponse,
): Promise<boolean> {
  if (path.startsWith('/api/consent/')) {
    await handleConsentServiceRequest(path.replace('/api/consent', ''), request, response);
    return true;
  }
  if (path.startsWith('/api/others/')) {
    await storeServiceCallsAndPushSubscriptions(path.replace('/api/others/', ''), request, response);
    return true;
  }
  if (path.startsWith('/api/identity/')) {
    await handleIdentityRequest({ url, request, body: async (from) => String(await readBody(from)) }, response);
    return true;
  }
  return false;
}

/**
 * Runs the handler for a request such as "GET /api/shop/home". The rest of the path, "home", becomes the `name` of the
 * request.
 */
function runHandler(methodAndPath: string, request: Omit<ShopRequest, 'name'>): ShopResponse | string | undefined {
  const start = Object.keys(handlers).find((handlerPath) => methodAndPath.startsWith(handlerPath));
  if (!start) return undefined;
  return handlers[start]?.({ ...request, name: decodeURIComponent(methodAndPath.slice(start.length)) });
}

function sendInvoice(request: Pick<ShopRequest, 'ownerId' | 'fields'>, response: ServerResponse): void {
  const file = createInvoicePdf(request);
  response.writeHead(file ? 200 : 404, { 'content-type': 'application/pdf' }).end(file);
}

/** Sends a document. A string is sent unchanged. An object is sent as JSON, and its `responseCode` is the HTTP status. */
function sendDocument(document: ShopResponse | string, response: ServerResponse): void {
  const status = (typeof document === 'object' && document.responseCode) || 200;
  const text = typeof document === 'string' ? document : JSON.stringify({ ...document, responseCode: status });
  const headers = { 'content-type': 'application/json', 'cache-control': 'no-store' };
  sendCompressedIfAccepted(response, status, headers, text);
}

/** Returns the fields of a form. An uploaded file is represented by its name and size. */
async function readFormFields(request: IncomingMessage): Promise<Record<string, string>> {
  const type = request.headers['content-type'] ?? '';
  const content = await readBody(request);
  if (!type.startsWith('multipart/')) return Object.fromEntries(new URLSearchParams(String(content)));
  const form = await new Response(content, { headers: { 'content-type': type } }).formData();
  const describeValue = (value: FormDataEntryValue) =>
    typeof value === 'string' ? value : `${value.name}, ${Math.ceil(value.size / 1000)} KB`;
  return Object.fromEntries([...form].map(([name, value]) => [name, describeValue(value)]));
}

async function readBody(request: IncomingMessage): Promise<Buffer<ArrayBuffer>> {
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of request) {
    parts.push(part);
    length += part.length;
    if (length > 10_000_000) throw new Error('A request body is too long.');
  }
  return Buffer.concat(parts);
}
