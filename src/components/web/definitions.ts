import { type ActionDefinition, action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { type Field, fieldKind, integer, listOf, required, text, truth } from '../../records/kinds';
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
  jsVanillaCode: required(text()),
  toFind: text(),
  whenFind: action(),
  whenNotFind: action(),
  alwaysExecute: action(),
  onError: action(),
  // biome-ignore lint/suspicious/noThenProperty: the key of the documents
  then: nextScript(),
  loop: truth(),
  loopWaitMs: integer(),
});

export const WebViewChannel = record('WebViewChannel', {
  name: required(text()),
  onMessageReceived: required(action()),
  allowedOriginRules: required(listOf(text)()),
});

export const WebViewHandler = record('WebViewHandler', {
  handlerName: required(text()),
  onCalled: required(action()),
});

export const WebViewDefinition = record('WebViewDefinition', {
  ...header,
  url: required(text()),
  allowedUrlDomain: truth(true),
  onNotAllowedWidget: node(),
  errorUrl: text(),
  errorAction: action(),
  successUrl: text(),
  successAction: action(),
  allowedDomains: listOf(text)([]),
  allowNavigationControls: bound.truth(false),
  jsVanillaEvaluator: nested(WebViewScript)(),
  runOnReload: truth(false),
  runOnBack: truth(false),
  javascriptChannels: listOf(WebViewChannel)([]),
  safeBottom: truth(true),
  allowBadCertificate: truth(),
  allowedDeepLinks: listOf(text)([]),
  javascriptHandlers: listOf(WebViewHandler)([]),
});

function nextScript(): Field<WebViewScript | undefined> {
  return fieldKind<WebViewScript>({
    read: (value) => WebViewScript.read(value),
    write: (script) => WebViewScript.write(script),
    text: (script) => WebViewScript.text(script),
  })();
}
