import { doesAppUseActionParameter } from '../engine/actions/callParameters';
import { isAppActionUrl } from '../engine/actions/roles';
import { isMap, type JsonMap } from '../records/codecs';
import { isLocalhost, parseUrl } from '../records/url';
import type { NetworkDependencies } from './dependencies';
import { fillLocaleInUrl, removeParametersForApp } from './urlTemplates';

/**
 * Whether a URL belongs to the shop's own backend. Its hosts are those of the configuration, the authorization server
 * and the stored routes, and the trusted hosts in the settings. Only these hosts may receive the shopper's tokens, and
 * only their responses may change the app's settings or end a session.
 */
export async function isOwnBackend({ host }: URL, dependencies: NetworkDependencies): Promise<boolean> {
  const { trustedHosts, configurationUrl, authorizationServerUrl } = dependencies.settings();
  const hostsInSettings = [...trustedHosts, parseUrl(configurationUrl)?.host, parseUrl(authorizationServerUrl)?.host];
  if (hostsInSettings.includes(host)) return true;
  const { documents, store } = dependencies.device;
  const routes = await documents.routes.getAll();
  return routes.some(({ url }) => parseUrl(fillLocaleInUrl(String(url), store))?.host === host);
}

/**
 * Whether a request to this URL may contain the shopper's tokens and other secrets. The request must go to the shop's
 * own backend over an encrypted connection, or to the developer's own computer.
 */
export async function isSecureOwnBackend(url: URL, dependencies: NetworkDependencies): Promise<boolean> {
  const isSafe = url.protocol === 'https:' || isLocalhost(url);
  return isSafe && (await isOwnBackend(url, dependencies));
}

/**
 * Removes from a response all instructions that only the shop's own backend may give, such as changing settings or
 * signing the shopper out. Responses from other hosts can only show a page or open another one.
 */
export function removeInstructionsForApp({ version, action, ...rest }: JsonMap): JsonMap {
  const { save, cleanAllCache, customAppAlert, ...harmless } = isMap(action) ? action : {};
  return removeControlValues({ ...rest, action: harmless });
}

function removeControlValues(document: JsonMap): JsonMap {
  return JSON.parse(JSON.stringify(document), (key, value) => {
    if (doesAppUseActionParameter(key)) return undefined;
    return typeof value === 'string' ? removeControlText(value) : value;
  });
}

/**
 * Removes the parts of a text that could control the app. If the text is the URL of an app action, such as
 * "action:logout", or the name of a parameter for the app, the result is empty. If the text is JSON, each text in it is
 * treated in the same way. Links lose their query parameters for the app. All other texts stay as they are.
 */
function removeControlText(text: string): string {
  if (isAppActionUrl(text) || isAppParameterName(text)) return '';
  const mayBeJson = /^\s*[{[]/.test(text);
  try {
    if (mayBeJson) return JSON.stringify(removeControlValues(JSON.parse(text)));
  } catch {
    // The text begins like JSON, but isn't valid JSON, so it is treated as plain text below.
  }
  return removeParametersForApp(text);
}

/**
 * Whether the text is the name of a parameter that the app interprets, such as "openPageSuccess". An input or state
 * with such a name would add the parameter to the next request by mistake. Parameter names never contain white space,
 * so a text such as "User: Ana" isn't one.
 */
function isAppParameterName(text: string): boolean {
  return doesAppUseActionParameter(text) && !/\s/.test(text);
}
