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
import { integer, isMap, type JsonMap, map, readNested, reportAt } from '../records/codecs';
import { ReadError } from '../records/errors';
import { parseJson, toPlainText } from '../records/values';
import type { NetworkDependencies, OutgoingRequest, Texts } from './dependencies';
import { runInterceptors } from './interceptors';
import { normalizeAnswer } from './normalizeAnswer';
import { isOwnBackend, mayReceiveSecrets, removeAppInstructions } from './ownBackend';
import { fillParameters, omitSecrets } from './parameters';
import { findRoute } from './routes';
import { download, type ServerResponse, sendWithRetries } from './send';
import { fillLocaleInUrl, fillUrlTemplate } from './urlTemplates';

export interface BackendCall {
  /**
   * Placeholders in it take the parameters of their names: "https://shop.example/{countryCode}/items/{id}". One that is
   * only a path is read against the address that the page came from.
   */
  readonly url: string;
  /** The route of the page that asks. */
  readonly fromPath?: string | undefined;
  /** "get", "post", "put", "patch" or "delete". */
  readonly method: string;
  readonly parameters: Texts;
  /** Asks the backend even when the cache has an answer. */
  readonly skipCache: boolean;
  /** Asks the backend at once: what the cache has is for when that takes long or has no answer. */
  readonly preferFresh?: boolean | undefined;
  /** For a page that isn't there yet: whoever may not see it gets the first one. */
  readonly opensPage?: boolean | undefined;
  /** Nobody waits for its answer. */
  readonly inBackground?: boolean | undefined;
  /** To send along with a "post". */
  readonly file?: File;
  /** The parameters that hold hidden text. */
  readonly secretKeys?: readonly string[] | undefined;
  /** Answers that the cache has since then are as new as this one, where that is not since now. In milliseconds since 1970. */
  readonly cacheValidSince?: number | undefined;
  /** How long it may take, in milliseconds, where that is not as long as anything else. */
  readonly timeoutMs?: number | undefined;
}

/** The way to the backend. It always answers: whatever goes wrong is reported, and the result says that it failed. */
export interface Network {
  request(call: BackendCall): Promise<ActionResult>;
  /** A file, as it arrives. Unlike a request it fails when there is none. */
  download(call: Pick<BackendCall, 'url' | 'fromPath'>): Promise<Response>;
}

/** What answers have taught. */
interface NetworkState {
  /** Once a change has had no answer, only these of the answers in the cache are surely newer than it, by their keys. */
  freshCacheKeys?: Set<string>;
  /** Those of the app's resources that have been named. */
  readonly knownVersions: Set<string>;
}

export function createNetwork(dependencies: NetworkDependencies): Network {
  const version = dependencies.device.store.read('resource_version');
  const known: NetworkState = { knownVersions: new Set(version === undefined ? [] : [version]) };
  return {
    async request(call) {
      let hasLeft = false;
      const fetch: typeof dependencies.fetch = async (...request) => {
        hasLeft = true;
        const answer = await dependencies.fetch(...request);
        // What is refused for its session has done nothing.
        hasLeft = answer.status !== 401;
        return answer;
      };
      // Of all that a page asks for, this is to be looked at. What shoppers enter stands behind the question mark.
      const report = reportAt(call.url.replace(/[?#].*/s, ''), dependencies.report);
      const answer = await request(call, { ...dependencies, fetch, report }, known).catch((error) => {
        report(error);
        return hasLeft && !(error instanceof ReadError) ? unreachedResult : unansweredResult;
      });
      const mayBeMade = isUnansweredOrUnreadable(answer) && hasLeft && methodHasBody(call.method);
      const result: ActionResult = mayBeMade
        ? { ...answer, outcome: isUnreached(answer) ? 'lost' : 'garbled' }
        : answer;
      if (mayHaveSucceeded(result)) known.freshCacheKeys = new Set();
      return result;
    },
    download: async (call) =>
      download({ url: new URL(await resolveUrl(call, dependencies)), fromPath: call.fromPath }, dependencies),
  };
}

async function request(
  given: BackendCall,
  dependencies: NetworkDependencies,
  { freshCacheKeys, knownVersions }: NetworkState,
): Promise<ActionResult> {
  const cacheValidSince = methodHasBody(given.method) ? undefined : (given.cacheValidSince ?? Date.now());
  const call = { ...given, url: await resolveUrl(given, dependencies) };
  // What is loaded again takes the place of what was there.
  const { reload, ...own } = call.parameters;
  const cacheKey = `${call.url}${toPlainText(own)}${dependencies.device.store.read('poc_id') ?? ''}`;
  const asking =
    call.preferFresh || freshCacheKeys?.has(cacheKey) === false ? askBackend(call, dependencies) : undefined;
  // It is waited for below.
  asking?.catch(() => {});
  const wasSignedIn = isSignedIn(dependencies);
  const newest = asking && (await freshAnswerInTime(asking));
  const cached =
    !newest && call.method === 'get' && !call.skipCache ? await readCachedAnswer(cacheKey, dependencies) : undefined;
  if (cached) asking?.catch(dependencies.report);
  const fresh = cached ? undefined : (newest ?? (await (asking ?? askBackend(call, dependencies))));
  const document = fresh ?? (cached as JsonMap);
  if (Object.hasOwn(document, 'exception')) {
    if (isUnauthorized(document)) {
      // A part of a page that failed would say so in its place, and the shopper stay signed in.
      if (isSignedIn(dependencies))
        return methodHasBody(call.method) && !call.inBackground
          ? { ...endedSessionResult, outcome: 'refused' }
          : endedSessionResult;
      return call.opensPage && !wasSignedIn ? logoutResult : failedResult;
    }
    // An error is an answer in whatever words it comes: to tell the change once more leads nowhere.
    const code = methodHasBody(call.method) ? Number(document.responseCode) : 0;
    if (code >= 400) return { ...emptyResult, outcome: code >= 500 ? 'givenUp' : 'refused' };
    return document.responseCode === undefined ? unreachedResult : unansweredResult;
  }

  const response = ActionResponse.read(document, dependencies.report);
  // Whoever has signed out meanwhile leaves nothing on the phone, and sees nothing of theirs on the next page.
  const isOver = wasSignedIn && !isSignedIn(dependencies);
  if (fresh && !isOver)
    await runInterceptors({ document, response, cacheKey, cacheValidSince, knownVersions }, dependencies);
  if (fresh) freshCacheKeys?.add(cacheKey);
  const result = { ...toActionResult(response), cacheKey };
  if (isOver) {
    const rest = result.outcome === 'done' ? emptyResult : failedResult;
    return { ...rest, ...(methodHasBody(call.method) ? outcomeForSignedOut(result) : { render: result.render }) };
  }
  // What a state was told to do is done once.
  return fresh ? result : { ...result, outdated: asking !== undefined, reactions: [] };
}

function isSignedIn({ device }: NetworkDependencies): boolean {
  return device.store.read(sessionKey) !== undefined;
}

/** Of an order they still want to know, also where the shop would have said so on a page that is no longer for them. */
function outcomeForSignedOut({ outcome, message, overlayMessage, goTo, render }: ActionResult): Partial<ActionResult> {
  const isSaidThere = outcome === 'done' && !message && !overlayMessage && (goTo ?? render);
  const arrival = isSaidThere ? OverlayMessage.read({ type: 'dialog', message: appText('arrivedMessage') }) : undefined;
  return { message, overlayMessage: overlayMessage ?? arrival };
}

/** So many milliseconds the backend has until the cache's answer will do. */
const cacheFallbackMs = 3000;

async function freshAnswerInTime(asking: Promise<JsonMap>): Promise<JsonMap | undefined> {
  const document = await withTimeout(
    asking.catch(() => undefined),
    cacheFallbackMs,
  );
  if (!document || isUnauthorized(document)) return document;
  const { responseCode, render, action } = document;
  const saysNothing = Number(responseCode) >= 500 && !render && !action;
  return saysNothing || Object.hasOwn(document, 'exception') ? undefined : document;
}

async function readCachedAnswer(key: string, { device, report }: NetworkDependencies): Promise<JsonMap | undefined> {
  try {
    const text = await device.fileCache.read(key);
    return text ? map.read(parseJson(text)) : undefined;
  } catch (error) {
    report(error);
    return undefined;
  }
}

/** The backend's document. One with the key "exception", its own or one made here, is of no use. */
async function askBackend(call: BackendCall, dependencies: NetworkDependencies): Promise<JsonMap> {
  if (!dependencies.device.isOnline()) return { exception: true };
  const outgoing = await createOutgoingRequest(call, dependencies);
  const answer = await sendWithRetries(outgoing, 'internalClientWithRetry', dependencies);
  // Strangers may find a page there that says what they can do.
  if (answer.isSessionLost && isSignedIn(dependencies)) return { exception: true, responseCode: 401 };
  const isOwn = await isOwnBackend(answer.url, dependencies);
  // A 204 has no content, and so needs no type.
  if (answer.mediaType !== 'application/json' && answer.status !== 204) {
    const { origin, pathname } = answer.url;
    dependencies.report(new Error(`Error on content type: ${origin}${pathname}`));
    return { exception: true, responseCode: isOwn ? answer.status : undefined };
  }
  const document = parseAnswer(answer, call, dependencies);
  return isOwn ? document : removeAppInstructions(document);
}

function parseAnswer(
  { status, text }: ServerResponse,
  { method }: BackendCall,
  { report }: NetworkDependencies,
): JsonMap {
  const document = text === '' ? {} : normalizeAnswer(map.read(parseJson(text)));
  const own = readNested(integer, document.responseCode ?? status, 'responseCode', report);
  // Whoever gives up on a change, a gateway for example, can't tell what has become of it. Only the backend's words do.
  const isGivenUp = methodHasBody(method) && status >= 500 && !backendKeys.some((key) => Object.hasOwn(document, key));
  return { ...document, responseCode: own ?? status, ...(isGivenUp && { exception: true }) };
}

const backendKeys = ['responseCode', 'render', 'action'];

/** The shopper is no longer signed in, and the backend has no page that says so. */
function isUnauthorized({ responseCode, render }: JsonMap): boolean {
  const page = Array.isArray(render) ? render[0] : undefined;
  return responseCode === 401 && !(isMap(page) && Object.keys(page).length > 0);
}

async function resolveUrl(
  { url, fromPath = '' }: Pick<BackendCall, 'url' | 'fromPath'>,
  dependencies: NetworkDependencies,
) {
  if (/^([a-z][a-z\d+.-]*:|\{|$)/i.test(url)) return url;
  const route = await findRoute(dependencies.device.documents.routes, fromPath);
  const page = new URL(
    fillLocaleInUrl(route?.url ?? '', dependencies.device.store),
    dependencies.settings().configurationUrl,
  );
  // Placeholders get their values later.
  return new URL(url, page).href.replaceAll('%7B', '{').replaceAll('%7D', '}');
}

const bodyMethods = ['POST', 'PUT', 'PATCH', 'DELETE'] as const;

/** Whether such a request carries its parameters in a body. Those of any other stand in its address. */
export function methodHasBody(method: string): boolean {
  return bodyMethods.some((name) => name === method.toUpperCase());
}

/** Parameters that the address has no place for go into the query of a GET, and into the form of anything else. */
async function createOutgoingRequest(call: BackendCall, dependencies: NetworkDependencies): Promise<OutgoingRequest> {
  const template = fillLocaleInUrl(call.url, dependencies.device.store);
  const filled = await fillParameters(call.parameters, dependencies);
  // Addresses are written down by everybody on the way.
  const shown = omitSecrets({ ...call, parameters: filled });
  const { url: text, unusedValues } = fillUrlTemplate(template, shown);
  const { protocol, host, pathname, searchParams } = new URL(text);
  if (!/^https?:$/.test(protocol)) throw new Error(`A URL of the backend can't begin with "${protocol}".`);

  const method = bodyMethods.find((name) => name === call.method.toUpperCase());
  const query = { ...Object.fromEntries(searchParams), ...(method ? {} : unusedValues) };
  const url = new URL(`${protocol}//${host}${pathname}`);
  url.search = String(new URLSearchParams(await fillParameters(query, dependencies, unusedValues)));
  const { file, fromPath, secretKeys, timeoutMs } = call;
  if (!method) return { method: 'GET', url, fromPath, timeoutMs };
  const sent = Object.entries((await mayReceiveSecrets(url, dependencies)) ? filled : shown);
  const form = Object.fromEntries(
    sent.filter(([key]) => !Object.hasOwn(shown, key) || Object.hasOwn(unusedValues, key)),
  );
  // A form with several sets of parameters holds nothing else.
  const { agregated } = form;
  return { method, url, form: agregated === undefined ? form : { agregated }, fromPath, file, secretKeys, timeoutMs };
}
