import {
  ActionResponse,
  type ActionResult,
  emptyResult,
  endedSessionResult,
  failedResult,
  isUnansweredOrUnreadable,
  isUnreached,
  logoutResult,
  mayHaveSucceeded,
  OverlayMessage,
  toActionResult,
  unansweredResult,
  unreachedResult,
} from '../engine/actions/response';
import { sessionKey } from '../platform/settings';
import { appText } from '../platform/texts/appText';
import { withTimeout } from '../platform/timeLimits';
import { createNestedReport, integer, isMap, type JsonMap, map, readNestedAndReportOrThrow } from '../records/codecs';
import { ReadError } from '../records/errors';
import { formatWithoutQuotes, parseJsonOrThrow } from '../records/values';
import type { NetworkDependencies, OutgoingRequest, Texts } from './dependencies';
import { runResponseInterceptors } from './interceptors';
import { normalizeNodes } from './normalizeNodes';
import { isOwnBackend, isSecureOwnBackend, removeInstructionsForApp } from './ownBackend';
import { fillInParameters, omitSecrets } from './parameters';
import { findRoute } from './routes';
import { type ServerResponse, sendWithLimitedRetriesWithinTimeout, startDownloadWithStallTimeout } from './send';
import { fillLocaleInUrl, fillUrlTemplate } from './urlTemplates';

export interface BackendCall {
  /**
   * The URL. Placeholders are replaced with the parameters of the same name:
   * "https://shop.example/{countryCode}/items/{id}". A relative URL is resolved against the URL of the page that sends
   * the request.
   */
  readonly url: string;
  /** The path of the page that sends the request. */
  readonly fromPath?: string | undefined;
  /** The HTTP method: "get", "post", "put", "patch" or "delete". */
  readonly method: string;
  readonly parameters: Texts;
  /** Whether to ignore a cached response. */
  readonly skipCache: boolean;
  /**
   * Whether to send the request even if a response is cached. The cached response is then only used if the backend is
   * slow or fails.
   */
  readonly preferFresh?: boolean | undefined;
  /**
   * Whether the request loads a new page instead of updating an open one. If the new page requires a sign-in and the
   * shopper is signed out, the app's first page opens instead.
   */
  readonly opensPage?: boolean | undefined;
  /** Whether the app has sent the request by itself. No shopper is waiting for the response then. */
  readonly inBackground?: boolean | undefined;
  /** A file to upload with a "post". */
  readonly file?: File;
  /** The names of the parameters that contain secrets. */
  readonly secretKeys?: readonly string[] | undefined;
  /**
   * If the response clears the cache, only responses that were stored before this time (in milliseconds since 1970) are
   * deleted. Default: the time of the request.
   */
  readonly cacheValidSince?: number | undefined;
  /** A timeout that replaces the default one. */
  readonly timeoutMs?: number | undefined;
}

/**
 * Sends requests to the backend. `request` never rejects: it reports errors, and the result says that the request
 * failed.
 */
export interface Network {
  request(call: BackendCall): Promise<ActionResult>;
  /** Downloads a file. Rejects if there is no file. */
  download(call: Pick<BackendCall, 'url' | 'fromPath'>): Promise<Response>;
}

/** The state that the network keeps between requests. */
interface NetworkState {
  /**
   * Set when a request that changes data gets no response. From then on, only the cached responses with these keys are
   * known to be up to date.
   */
  freshCacheKeys?: Set<string>;
  /** Every resource version that a response has named so far. */
  readonly knownVersions: Set<string>;
}

export function createNetwork(dependencies: NetworkDependencies): Network {
  const version = dependencies.device.store.read('resource_version');
  const state: NetworkState = { knownVersions: new Set(version === undefined ? [] : [version]) };
  return {
    request: (call) => requestWithoutErrors(call, dependencies, state),
    download: async (call) =>
      startDownloadWithStallTimeout(
        { url: new URL(await resolveUrlAgainstPage(call, dependencies)), fromPath: call.fromPath },
        dependencies,
      ),
  };
}

/** Sends a request. Errors are reported, and become a result with a failed outcome. */
async function requestWithoutErrors(
  call: BackendCall,
  dependencies: NetworkDependencies,
  state: NetworkState,
): Promise<ActionResult> {
  let wasSent = false;
  const fetch: typeof dependencies.fetch = async (...request) => {
    wasSent = true;
    const response = await dependencies.fetch(...request);
    // The backend checks the session before it does anything else. So a request that was refused with the status 401
    // has changed nothing, and counts as not sent.
    wasSent = response.status !== 401;
    return response;
  };
  // Error reports contain the URL without its query, because a query can contain what the shopper has entered.
  const report = createNestedReport(call.url.replace(/[?#].*/s, ''), dependencies.report);
  const result = await loadResult(call, { ...dependencies, fetch, report }, state).catch((error) => {
    report(error);
    // After a `ReadError`, the result must not say that the backend was unreachable: the backend has responded, but the
    // app couldn't read the response.
    return wasSent && !(error instanceof ReadError) ? unreachedResult : unansweredResult;
  });
  // If a request that changes data gets no readable response, the backend may or may not have made the change.
  const mayHaveChangedData = wasSent && methodHasBody(call.method) && isUnansweredOrUnreadable(result);
  const finalResult: ActionResult = mayHaveChangedData
    ? { ...result, outcome: isUnreached(result) ? 'lost' : 'garbled' }
    : result;
  if (mayHaveSucceeded(finalResult)) state.freshCacheKeys = new Set();
  return finalResult;
}

/**
 * Loads the response from the backend or the cache, and converts it to a result for the page. A response from the
 * backend can also change the app, for example its settings.
 */
async function loadResult(
  given: BackendCall,
  dependencies: NetworkDependencies,
  { freshCacheKeys, knownVersions }: NetworkState,
): Promise<ActionResult> {
  const cacheValidSince = methodHasBody(given.method) ? undefined : (given.cacheValidSince ?? Date.now());
  const call = { ...given, url: await resolveUrlAgainstPage(given, dependencies) };
  const cacheKey = createCacheKey(call, dependencies);
  const mayBeOutdated = freshCacheKeys?.has(cacheKey) === false;
  const preferFresh = call.preferFresh || mayBeOutdated;
  const wasSignedIn = isSignedIn(dependencies);
  const { document, cacheState } = await loadDocument({ ...call, preferFresh }, cacheKey, dependencies);
  if (hasFailed(document)) return createResultOfFailure(call, document, wasSignedIn, dependencies);

  const response = ActionResponse.read(document, dependencies.report);
  const result = { ...toActionResult(response), cacheKey };
  // If the shopper has signed out since the request was sent, keep only the page or message in the response. Everything
  // else belongs to the old session, so it must not be stored or reach the next page.
  const hasSignedOut = wasSignedIn && !isSignedIn(dependencies);
  if (hasSignedOut) return limitResultAfterSignOut(result, call);
  // Reactions are changes to the state of a page. They ran when the response arrived, and must not run again when the
  // response comes from the cache.
  if (cacheState) return { ...result, outdated: cacheState === 'outdated', reactions: [] };
  await runResponseInterceptors({ document, response, cacheKey, cacheValidSince, knownVersions }, dependencies);
  freshCacheKeys?.add(cacheKey);
  return result;
}

function createCacheKey({ url, parameters }: BackendCall, { device }: NetworkDependencies): string {
  // The key doesn't contain the parameter `reload`, so that a reloaded page replaces the cached one.
  const { reload, ...others } = parameters;
  const store = device.store.read('poc_id') ?? '';
  return `${url}${formatWithoutQuotes(others)}${store}`;
}

function isSignedIn({ device }: NetworkDependencies): boolean {
  return device.store.read(sessionKey) !== undefined;
}

interface LoadedDocument {
  readonly document: JsonMap;
  /**
   * Undefined if the document comes from the backend. "outdated" means that the backend was asked, but hasn't
   * responded.
   */
  readonly cacheState?: 'valid' | 'outdated';
}

/** Loads a document from the cache, or else from the backend. With `preferFresh`, the backend comes first. */
async function loadDocument(
  call: BackendCall,
  cacheKey: string,
  dependencies: NetworkDependencies,
): Promise<LoadedDocument> {
  if (call.preferFresh) return loadNetworkFirst(call, cacheKey, dependencies);
  const cached = await findCachedDocument(call, cacheKey, dependencies);
  return cached ? { document: cached, cacheState: 'valid' } : { document: await fetchDocument(call, dependencies) };
}

/** Loads a document from the backend. If the backend is slow or fails, uses the cache. */
async function loadNetworkFirst(
  call: BackendCall,
  cacheKey: string,
  dependencies: NetworkDependencies,
): Promise<LoadedDocument> {
  const request = fetchDocument(call, dependencies);
  const usefulDocument = await waitForUsefulDocument(request);
  if (usefulDocument) return { document: usefulDocument };
  const cached = await findCachedDocument(call, cacheKey, dependencies);
  if (!cached) return { document: await request };
  // Nobody waits for the response any more, so its errors are reported here.
  request.catch(dependencies.report);
  return { document: cached, cacheState: 'outdated' };
}

/** How long to wait for the backend before a cached response is used. */
const cacheFallbackMs = 3000;

/**
 * Returns the document if it arrives in time. Returns undefined if the document only reports an error, because a cached
 * page is more useful than an error.
 */
async function waitForUsefulDocument(request: Promise<JsonMap>): Promise<JsonMap | undefined> {
  const document = await withTimeout(
    request.catch(() => undefined),
    cacheFallbackMs,
  );
  if (!document) return undefined;
  // The backend has refused the session, so the shopper must be signed out instead of seeing a cached page.
  if (isUnauthorized(document)) return document;
  const { responseCode, render, action } = document;
  const isServerErrorWithoutPage = Number(responseCode) >= 500 && !render && !action;
  return hasFailed(document) || isServerErrorWithoutPage ? undefined : document;
}

async function findCachedDocument(
  { method, skipCache }: BackendCall,
  cacheKey: string,
  { device, report }: NetworkDependencies,
): Promise<JsonMap | undefined> {
  if (method !== 'get' || skipCache) return undefined;
  try {
    const text = await device.fileCache.readUnlessExpired(cacheKey);
    return text ? map.read(parseJsonOrThrow(text)) : undefined;
  } catch (error) {
    report(error);
    return undefined;
  }
}

/** Returns the result of a request that was refused or has failed. */
function createResultOfFailure(
  call: BackendCall,
  document: JsonMap,
  wasSignedIn: boolean,
  dependencies: NetworkDependencies,
): ActionResult {
  if (isUnauthorized(document))
    return isSignedIn(dependencies) ? createResultOfEndedSession(call) : createResultForGuest(call, wasSignedIn);
  const { responseCode } = document;
  const isChange = methodHasBody(call.method);
  // After an error status, a change must not be sent again, even if the body of the response can't be read.
  if (isChange && Number(responseCode) >= 500) return { ...emptyResult, outcome: 'givenUp' };
  if (isChange && Number(responseCode) >= 400) return failedResult;
  return responseCode === undefined ? unreachedResult : unansweredResult;
}

/**
 * Returns a result that signs the shopper out. With an ordinary failure, a part of a page would show an error, and the
 * shopper would stay signed in with an invalid session.
 */
function createResultOfEndedSession({ method, inBackground }: BackendCall): ActionResult {
  const isAwaitedChange = methodHasBody(method) && !inBackground;
  return isAwaitedChange ? { ...endedSessionResult, outcome: 'refused' } : endedSessionResult;
}

/**
 * Returns the result of a request that requires a sign-in when nobody is signed in. A guest who tried to open a page is
 * sent to the first page. In all other cases, the request fails.
 */
function createResultForGuest({ opensPage }: BackendCall, wasSignedIn: boolean): ActionResult {
  return opensPage && !wasSignedIn ? logoutResult : failedResult;
}

/**
 * Reduces a result to what is still safe to use after the shopper has signed out. For a request that loads a page, that
 * is the page. For a request that changes data, such as placing an order, it is the message.
 */
function limitResultAfterSignOut(result: ActionResult, { method }: BackendCall): ActionResult {
  const { outcome, message, overlayMessage, goTo, render } = result;
  const resultWithoutEffects = outcome === 'done' ? emptyResult : failedResult;
  const isChange = methodHasBody(method);
  if (!isChange) return { ...resultWithoutEffects, render };
  const hasMessage = Boolean(message || overlayMessage);
  const isConfirmedByPage = outcome === 'done' && !hasMessage && Boolean(goTo ?? render);
  if (!isConfirmedByPage) return { ...resultWithoutEffects, message, overlayMessage };
  // The order's confirmation page is part of the old session and can't be shown any more, so a dialog confirms the
  // order instead.
  const confirmation = OverlayMessage.read({ type: 'dialog', message: appText('arrivedMessage') });
  return { ...resultWithoutEffects, overlayMessage: confirmation };
}

/** Sends a request and returns the document in the response. If the request fails, returns a document that says so. */
async function fetchDocument(call: BackendCall, dependencies: NetworkDependencies): Promise<JsonMap> {
  if (!dependencies.device.isOnline()) return createFailureDocument();
  const outgoing = await createOutgoingRequest(call, dependencies);
  const response = await sendWithLimitedRetriesWithinTimeout(outgoing, 'internalClientWithRetry', dependencies);
  // If nobody is signed in, the response itself is used. It may contain a page that explains how to sign in.
  if (response.isSessionLost && isSignedIn(dependencies)) return createFailureDocument(401);
  return readDocument(response, call, dependencies);
}

async function readDocument(
  response: ServerResponse,
  call: BackendCall,
  dependencies: NetworkDependencies,
): Promise<JsonMap> {
  const { url, status, mediaType } = response;
  const isOwn = await isOwnBackend(url, dependencies);
  // A response with the status 204 has no content, so it needs no content type.
  const hasDocument = mediaType === 'application/json' || status === 204;
  if (!hasDocument) {
    dependencies.report(new Error(`Error on content type: ${url.origin}${url.pathname}`));
    // The status of another host says nothing about what the backend has done.
    return createFailureDocument(isOwn ? status : undefined);
  }
  const document = parseDocument(response, call, dependencies);
  return isOwn ? document : removeInstructionsForApp(document);
}

/**
 * Creates a document for a failed request. It has the key "exception", like the error responses of the backend, so that
 * the app handles both kinds of failure in the same way.
 */
function createFailureDocument(responseCode?: number): JsonMap {
  return { exception: true, responseCode };
}

function hasFailed(document: JsonMap): boolean {
  return Object.hasOwn(document, 'exception');
}

/** Returns the document in a response, with the status as its `responseCode` if the document doesn't give one. */
function parseDocument(
  { status, text }: ServerResponse,
  { method }: BackendCall,
  { report }: NetworkDependencies,
): JsonMap {
  const document = text === '' ? {} : normalizeNodes(map.read(parseJsonOrThrow(text)));
  const responseCode =
    readNestedAndReportOrThrow(integer, document.responseCode ?? status, 'responseCode', report) ?? status;
  // If a gateway reports a failure, the backend may still have made the change. The status is only reliable if the
  // document has one of the backend's own keys.
  const isFromBackend = backendKeys.some((key) => Object.hasOwn(document, key));
  const isGivenUp = methodHasBody(method) && status >= 500 && !isFromBackend;
  return { ...document, responseCode, ...(isGivenUp && createFailureDocument(responseCode)) };
}

const backendKeys = ['responseCode', 'render', 'action'];

/** Whether the backend has refused the session, and has sent no page that explains the refusal. */
function isUnauthorized({ responseCode, render }: JsonMap): boolean {
  const page = Array.isArray(render) ? render[0] : undefined;
  return responseCode === 401 && !(isMap(page) && Object.keys(page).length > 0);
}

/** Resolves a relative URL against the URL of the page that sends the request. */
async function resolveUrlAgainstPage(
  { url, fromPath = '' }: Pick<BackendCall, 'url' | 'fromPath'>,
  dependencies: NetworkDependencies,
) {
  // Absolute URLs start with a scheme ("https://…"), or with a placeholder for scheme and host ("{server}/home").
  const isAbsolute = /^([a-z][a-z\d+.-]*:|\{)/i.test(url);
  if (isAbsolute || url === '') return url;
  const route = await findRoute(dependencies.device.documents.routes, fromPath);
  const page = new URL(
    fillLocaleInUrl(route?.url ?? '', dependencies.device.store),
    dependencies.settings().configurationUrl,
  );
  // Placeholders are replaced later, so their braces must not be escaped.
  return new URL(url, page).href.replaceAll('%7B', '{').replaceAll('%7D', '}');
}

const bodyMethods = ['POST', 'PUT', 'PATCH', 'DELETE'] as const;

/** Whether requests with this method send their parameters in the body. Other requests send them in the URL. */
export function methodHasBody(method: string): boolean {
  return bodyMethods.some((name) => name === method.toUpperCase());
}

/**
 * Creates the HTTP request for a call. Parameters first replace the placeholders of the URL, as in "/items/{id}". The
 * other parameters go into the query of a GET request, or into the form of any other request.
 *
 * Secrets, such as a password, are only sent in a form, and only to the shop's own backend. They never become a part of
 * the URL, which appears in the logs of proxies and servers.
 */
async function createOutgoingRequest(call: BackendCall, dependencies: NetworkDependencies): Promise<OutgoingRequest> {
  const { file, fromPath, secretKeys, timeoutMs } = call;
  const { filledUrl, parameters } = await fillUrlPlaceholders(call, dependencies);
  const publicParameters = omitSecrets({ parameters, secretKeys });
  // Undefined if the request has no body. Such a request is always sent as GET.
  const method = bodyMethods.find((name) => name === call.method.toUpperCase());
  const fullUrl = method ? filledUrl : addToQuery(filledUrl, publicParameters);
  const url = await fillPhoneDataIntoQuery(fullUrl, publicParameters, dependencies);
  if (!method) return { method: 'GET', url, fromPath, timeoutMs };
  const form = createFormFields((await isSecureOwnBackend(url, dependencies)) ? parameters : publicParameters);
  return { method, url, form, fromPath, file, secretKeys, timeoutMs };
}

/** Fills in the placeholders of the URL. Returns the URL, and the parameters that weren't used for a placeholder. */
async function fillUrlPlaceholders(call: BackendCall, dependencies: NetworkDependencies) {
  const parameters = await fillInParameters(call.parameters, dependencies);
  const template = fillLocaleInUrl(call.url, dependencies.device.store);
  // URLs appear in the logs of proxies and servers, so they must not contain secrets.
  const publicParameters = omitSecrets({ parameters, secretKeys: call.secretKeys });
  const { url: filledUrl, usedKeys } = fillUrlTemplate(template, publicParameters);
  const others = Object.entries(parameters).filter(([key]) => !usedKeys.has(key));
  return { filledUrl, parameters: Object.fromEntries(others) };
}

/**
 * Returns the form fields for these parameters. `agregated` (the backend's spelling) contains several sets of
 * parameters as JSON. If it is there, it becomes the only field, because the backend expects no other field next to it.
 */
function createFormFields(parameters: Texts): Texts {
  const { agregated } = parameters;
  return agregated === undefined ? parameters : { agregated };
}

function addToQuery(url: string, parameters: Texts): string {
  const extended = new URL(url);
  for (const [name, value] of Object.entries(parameters)) extended.searchParams.set(name, value);
  return extended.href;
}

/**
 * Fills in the query parameters that only the phone knows. The URL in a document can contain them with any method:
 * "?user:city=" becomes "?city=" with the stored city. If no city is stored, uses the one in `defaults`.
 */
async function fillPhoneDataIntoQuery(
  urlText: string,
  defaults: Texts,
  dependencies: NetworkDependencies,
): Promise<URL> {
  const { protocol, host, pathname, searchParams } = new URL(urlText);
  if (!/^https?:$/.test(protocol)) throw new Error(`A URL of the backend can't begin with "${protocol}".`);
  const url = new URL(`${protocol}//${host}${pathname}`);
  const query = await fillInParameters(Object.fromEntries(searchParams), dependencies, defaults);
  url.search = String(new URLSearchParams(query));
  return url;
}
