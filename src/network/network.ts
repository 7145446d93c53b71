import {
  ActionResponse,
  type ActionResult,
  emptyResult,
  endedResult,
  failedResult,
  isUnanswered,
  isUnreached,
  isUnsure,
  logoutResult,
  OverlayMessage,
  toActionResult,
  unansweredResult,
  unreachedResult,
} from '../engine/actions/response';
import { sessionMark } from '../platform/settings';
import { ownText } from '../platform/texts/ownText';
import { inTime } from '../platform/timeLimits';
import { integer, isMap, type JsonMap, map, readNested, reportAt } from '../records/codecs';
import { ReadError } from '../records/errors';
import { parseJson, toPlainText } from '../records/values';
import { fillAddress, localAddress } from './address';
import { intercept } from './interceptors';
import { normalize } from './normalize';
import { isOwnBackend, mayKnowShopper, withoutOrders } from './ownBackend';
import { fillParameters, withoutSecrets } from './parameters';
import type { NetworkParts, OutgoingRequest, Texts } from './parts';
import { findRoute } from './routes';
import { download, type ServerAnswer, send } from './send';

export interface BackendCall {
  /**
   * Placeholders in it take the parameters of their names: "https://shop.example/{countryCode}/items/{id}". One that is
   * only a path is read against the address that the page came from.
   */
  readonly url: string;
  /** The route of the page that asks. */
  readonly from?: string | undefined;
  /** "get", "post", "put", "patch" or "delete". */
  readonly method: string;
  readonly parameters: Texts;
  /** Asks the backend even when the cache has an answer. */
  readonly force: boolean;
  /** Asks the backend at once: what the cache has is for when that takes long or has no answer. */
  readonly preferNew?: boolean | undefined;
  /** For a page that isn't there yet: whoever may not see it gets the first one. */
  readonly opensPage?: boolean | undefined;
  /** Nobody waits for its answer. */
  readonly inBackground?: boolean | undefined;
  /** To send along with a "post". */
  readonly file?: File;
  /** The parameters that hold hidden text. */
  readonly secretKeys?: readonly string[] | undefined;
  /** Answers that the cache has since then are as new as this one, where that is not since now. In milliseconds since 1970. */
  readonly since?: number | undefined;
  /** How long it may take, in milliseconds, where that is not as long as anything else. */
  readonly timeLimit?: number | undefined;
}

/** The way to the backend. It always answers: whatever goes wrong is reported, and the result says that it failed. */
export interface Network {
  request(call: BackendCall): Promise<ActionResult>;
  /** A file, as it arrives. Unlike a request it fails when there is none. */
  download(call: Pick<BackendCall, 'url' | 'from'>): Promise<Response>;
}

/** What answers have taught. */
interface Known {
  /** Once a change has had no answer, only these of the answers in the cache are surely newer than it, by their keys. */
  renewed?: Set<string>;
  /** Those of the app's resources that have been named. */
  readonly versions: Set<string>;
}

export function createNetwork(parts: NetworkParts): Network {
  const version = parts.device.store.read('resource_version');
  const known: Known = { versions: new Set(version === undefined ? [] : [version]) };
  return {
    async request(call) {
      let hasLeft = false;
      const fetch: typeof parts.fetch = async (...request) => {
        hasLeft = true;
        const answer = await parts.fetch(...request);
        // What is refused for its session has done nothing.
        hasLeft = answer.status !== 401;
        return answer;
      };
      // Of all that a page asks for, this is to be looked at. What shoppers enter stands behind the question mark.
      const report = reportAt(call.url.replace(/[?#].*/s, ''), parts.report);
      const answer = await request(call, { ...parts, fetch, report }, known).catch((error) => {
        report(error);
        return hasLeft && !(error instanceof ReadError) ? unreachedResult : unansweredResult;
      });
      const mayBeMade = isUnanswered(answer) && hasLeft && hasBody(call.method);
      const result: ActionResult = mayBeMade
        ? { ...answer, outcome: isUnreached(answer) ? 'lost' : 'garbled' }
        : answer;
      if (isUnsure(result)) known.renewed = new Set();
      return result;
    },
    download: async (call) => download({ address: new URL(await wholeAddress(call, parts)), from: call.from }, parts),
  };
}

async function request(given: BackendCall, parts: NetworkParts, { renewed, versions }: Known): Promise<ActionResult> {
  const askedAt = hasBody(given.method) ? undefined : (given.since ?? Date.now());
  const call = { ...given, url: await wholeAddress(given, parts) };
  // What is loaded again takes the place of what was there.
  const { reload, ...own } = call.parameters;
  const cacheKey = `${call.url}${toPlainText(own)}${parts.device.store.read('poc_id') ?? ''}`;
  const asking = call.preferNew || renewed?.has(cacheKey) === false ? askBackend(call, parts) : undefined;
  // It is waited for below.
  asking?.catch(() => {});
  const wasSignedIn = isSignedIn(parts);
  const newest = asking && (await newAnswer(asking));
  const cached = !newest && call.method === 'get' && !call.force ? await cachedAnswer(cacheKey, parts) : undefined;
  if (cached) asking?.catch(parts.report);
  const fresh = cached ? undefined : (newest ?? (await (asking ?? askBackend(call, parts))));
  const document = fresh ?? (cached as JsonMap);
  if (Object.hasOwn(document, 'exception')) {
    if (isRefused(document)) {
      // A part of a page that failed would say so in its place, and the shopper stay signed in.
      if (isSignedIn(parts))
        return hasBody(call.method) && !call.inBackground ? { ...endedResult, outcome: 'refused' } : endedResult;
      return call.opensPage && !wasSignedIn ? logoutResult : failedResult;
    }
    // An error is an answer in whatever words it comes: to tell the change once more leads nowhere.
    const code = hasBody(call.method) ? Number(document.responseCode) : 0;
    if (code >= 400) return { ...emptyResult, outcome: code >= 500 ? 'givenUp' : 'refused' };
    return document.responseCode === undefined ? unreachedResult : unansweredResult;
  }

  const response = ActionResponse.read(document, parts.report);
  // Whoever has signed out meanwhile leaves nothing on the phone, and sees nothing of theirs on the next page.
  const isOver = wasSignedIn && !isSignedIn(parts);
  if (fresh && !isOver) await intercept({ document, response, cacheKey, askedAt, versions }, parts);
  if (fresh) renewed?.add(cacheKey);
  const result = { ...toActionResult(response), cacheKey };
  if (isOver) {
    const rest = result.outcome === 'done' ? emptyResult : failedResult;
    return { ...rest, ...(hasBody(call.method) ? lastWords(result) : { render: result.render }) };
  }
  // What a state was told to do is done once.
  return fresh ? result : { ...result, outdated: asking !== undefined, reactions: [] };
}

function isSignedIn({ device }: NetworkParts): boolean {
  return device.store.read(sessionMark) !== undefined;
}

/** Of an order they still want to know, also where the shop would have said so on a page that is no longer for them. */
function lastWords({ outcome, message, overlayMessage, goTo, render }: ActionResult): Partial<ActionResult> {
  const isSaidThere = outcome === 'done' && !message && !overlayMessage && (goTo ?? render);
  const arrival = isSaidThere ? OverlayMessage.read({ type: 'dialog', message: ownText('arrivedMessage') }) : undefined;
  return { message, overlayMessage: overlayMessage ?? arrival };
}

/** So many milliseconds the backend has until the cache's answer will do. */
const patience = 3000;

async function newAnswer(asking: Promise<JsonMap>): Promise<JsonMap | undefined> {
  const document = await inTime(
    asking.catch(() => undefined),
    patience,
  );
  if (!document || isRefused(document)) return document;
  const { responseCode, render, action } = document;
  const saysNothing = Number(responseCode) >= 500 && !render && !action;
  return saysNothing || Object.hasOwn(document, 'exception') ? undefined : document;
}

async function cachedAnswer(key: string, { device, report }: NetworkParts): Promise<JsonMap | undefined> {
  try {
    const text = await device.cache.read(key);
    return text ? map.read(parseJson(text)) : undefined;
  } catch (error) {
    report(error);
    return undefined;
  }
}

/** The backend's document. One with the key "exception", its own or one made here, is of no use. */
async function askBackend(call: BackendCall, parts: NetworkParts): Promise<JsonMap> {
  if (!parts.device.isOnline()) return { exception: true };
  const outgoing = await outgoingRequest(call, parts);
  const answer = await send(outgoing, 'internalClientWithRetry', parts);
  // Strangers may find a page there that says what they can do.
  if (answer.isFinalRefusal && isSignedIn(parts)) return { exception: true, responseCode: 401 };
  const isOwn = await isOwnBackend(answer.address, parts);
  // A 204 has no content, and so needs no type.
  if (answer.mediaType !== 'application/json' && answer.status !== 204) {
    const { origin, pathname } = answer.address;
    parts.report(new Error(`Error on content type: ${origin}${pathname}`));
    return { exception: true, responseCode: isOwn ? answer.status : undefined };
  }
  const document = readAnswer(answer, call, parts);
  return isOwn ? document : withoutOrders(document);
}

function readAnswer({ status, text }: ServerAnswer, { method }: BackendCall, { report }: NetworkParts): JsonMap {
  const document = text === '' ? {} : normalize(map.read(parseJson(text)));
  const own = readNested(integer, document.responseCode ?? status, 'responseCode', report);
  // Whoever gives up on a change, a gateway for example, can't tell what has become of it. Only the backend's words do.
  const isGivenUp = hasBody(method) && status >= 500 && !words.some((key) => Object.hasOwn(document, key));
  return { ...document, responseCode: own ?? status, ...(isGivenUp && { exception: true }) };
}

const words = ['responseCode', 'render', 'action'];

/** The shopper is no longer signed in, and the backend has no page that says so. */
function isRefused({ responseCode, render }: JsonMap): boolean {
  const page = Array.isArray(render) ? render[0] : undefined;
  return responseCode === 401 && !(isMap(page) && Object.keys(page).length > 0);
}

async function wholeAddress({ url, from = '' }: Pick<BackendCall, 'url' | 'from'>, parts: NetworkParts) {
  if (/^([a-z][a-z\d+.-]*:|\{|$)/i.test(url)) return url;
  const route = await findRoute(parts.device.documents.routes, from);
  const page = new URL(localAddress(route?.url ?? '', parts.device.store), parts.settings().configurationAddress);
  // Placeholders get their values later.
  return new URL(url, page).href.replaceAll('%7B', '{').replaceAll('%7D', '}');
}

const bodyMethods = ['POST', 'PUT', 'PATCH', 'DELETE'] as const;

/** Whether such a request carries its parameters in a body. Those of any other stand in its address. */
export function hasBody(method: string): boolean {
  return bodyMethods.some((name) => name === method.toUpperCase());
}

/** Parameters that the address has no place for go into the query of a GET, and into the form of anything else. */
async function outgoingRequest(call: BackendCall, parts: NetworkParts): Promise<OutgoingRequest> {
  const template = localAddress(call.url, parts.device.store);
  const filled = await fillParameters(call.parameters, parts);
  // Addresses are written down by everybody on the way.
  const shown = withoutSecrets({ ...call, parameters: filled });
  const { address: text, unused } = fillAddress(template, shown);
  const { protocol, host, pathname, searchParams } = new URL(text);
  if (!/^https?:$/.test(protocol)) throw new Error(`A URL of the backend can't begin with "${protocol}".`);

  const method = bodyMethods.find((name) => name === call.method.toUpperCase());
  const query = { ...Object.fromEntries(searchParams), ...(method ? {} : unused) };
  const address = new URL(`${protocol}//${host}${pathname}`);
  address.search = String(new URLSearchParams(await fillParameters(query, parts, unused)));
  const { file, from, secretKeys, timeLimit } = call;
  if (!method) return { method: 'GET', address, from, timeLimit };
  const sent = Object.entries((await mayKnowShopper(address, parts)) ? filled : shown);
  const form = Object.fromEntries(sent.filter(([key]) => !Object.hasOwn(shown, key) || Object.hasOwn(unused, key)));
  // A form with several sets of parameters holds nothing else.
  const { agregated } = form;
  return { method, address, form: agregated === undefined ? form : { agregated }, from, file, secretKeys, timeLimit };
}
