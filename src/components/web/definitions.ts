import { type ActionDefinition, action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { type Field, fieldKind, listOf, milliseconds, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';

export interface WebViewScript {
  readonly jsVanillaCode: string;
  readonly toFind: string | undefined;
  readonly whenFind: ActionDefinition | undefined;
  readonly whenNotFind: ActionDefinition | undefined;
  readonly alwaysExecute: ActionDefinition | undefined;
  readonly onError: ActionDefinition | undefined;
  readonly then: WebViewScript | undefined;
  readonly loop: boolean | undefined;
  readonly loopWaitMs: number | undefined;
}
export const WebViewScript = record('WebViewScript', {
  /** A script whose last value is looked at, as a text without double quotes. */
  jsVanillaCode: required(text()),
  toFind: text(),
  whenFind: action(),
  whenNotFind: action(),
  alwaysExecute: action(),
  onError: action(),
  // biome-ignore lint/suspicious/noThenProperty: the key of the documents
  then: nextScript(),
  /** Looks again and again until "toFind" is there. */
  loop: truth(),
  loopWaitMs: milliseconds(),
});

const WebViewChannel = record('WebViewChannel', {
  /** The message joins the values of the app's page under this name. */
  name: required(text()),
  onMessageReceived: required(action()),
  /** Whose messages count: "https://pay.example", all hosts below one ("https://*.pay.example"), or "*". */
  allowedOriginRules: required(listOf(text)()),
});

const WebViewHandler = record('WebViewHandler', {
  handlerName: required(text()),
  onCalled: required(action()),
});

export const WebViewDefinition = record('WebViewDefinition', {
  ...header,
  /** Begins with "https://", or with "/" for a page of the app's own address. */
  url: required(text()),
  /** Whether the host of "url" may be shown. Those of "errorUrl", "successUrl" and "allowedDomains" always may. */
  allowedUrlDomain: truth(true),
  /** Stands in for a page whose host may not be shown. */
  onNotAllowedWidget: node(),
  /** Where a page of the app's own address leads when it went wrong. Addresses of others can't be seen. */
  errorUrl: text(),
  errorAction: action(),
  successUrl: text(),
  successAction: action(),
  allowedDomains: listOf(text)([]),
  allowNavigationControls: bound.truth(false),
  /** Looks at a page of the app's own address when it has come. It sees a copy and can't change it. */
  jsVanillaEvaluator: nested(WebViewScript)(),
  /** Looks again after a press on the button that loads the page again. */
  runOnReload: truth(false),
  /** Looks again after a press on the button that goes back. */
  runOnBack: truth(false),
  javascriptChannels: listOf(WebViewChannel)([]),
  safeBottom: truth(true),
  /** Without effect: no document can switch off the check of certificates. */
  allowBadCertificate: truth(),
  /** How links begin that the app opens itself. "/product" is a page of the app's own address. */
  allowedDeepLinks: listOf(text)([]),
  javascriptHandlers: listOf(WebViewHandler)([]),
});

function nextScript(): Field<WebViewScript | undefined> {
  return fieldKind<WebViewScript>({
    read: (value, report) => WebViewScript.read(value, report),
    write: (script) => WebViewScript.write(script),
    text: (script) => WebViewScript.text(script),
  })();
}
