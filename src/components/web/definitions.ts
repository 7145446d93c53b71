import { type ActionDefinition, action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { boolean, type Field, listOf, milliseconds, required, text, withFieldFactory } from '../../records/codecs';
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
/**
 * A script that checks the content of the web page. `then` is another script, which runs next if this script returns
 * the expected result.
 */
export const WebViewScript = record('WebViewScript', {
  /**
   * The JavaScript code. Its result is the value of the last expression, as a string from which all double quotes are
   * removed.
   */
  jsVanillaCode: required(text()),
  /** The expected result of the script. */
  toFind: text(),
  /** The action that runs if the script returns the expected result. */
  whenFind: action(),
  /** The action that runs if the script's result isn't equal to `toFind`. */
  whenNotFind: action(),
  /** The action that runs after the script, even if the script doesn't return the expected result. */
  alwaysExecute: action(),
  /** The action that runs if the script fails, or if the web page belongs to another host. */
  onError: action(),
  // biome-ignore lint/suspicious/noThenProperty: documents use the key "then"
  then: optionalScriptField(),
  /** Runs the script again and again until it returns the expected result. */
  loop: boolean(),
  /** How long to wait before each run, if `loop` is true. Default: 800 milliseconds. */
  loopWaitMs: milliseconds(),
});

/** A channel for messages from the web page. */
const WebViewChannel = record('WebViewChannel', {
  /** The name of the channel. The backend receives each message under the name of its channel. */
  name: required(text()),
  /** The action that runs when a message arrives. */
  onMessageReceived: required(action()),
  /**
   * Which hosts can send messages: "https://pay.example" allows one host, "https://*.pay.example" all its subdomains,
   * and "*" any host.
   */
  allowedOriginRules: required(listOf(text)()),
});

/** A function that the web page can call without arguments. */
const WebViewHandler = record('WebViewHandler', {
  /** The name of the handler. */
  handlerName: required(text()),
  /** The action that runs when the web page calls the handler. */
  onCalled: required(action()),
});

export const WebViewDefinition = record('WebViewDefinition', {
  ...header,
  /** The URL of the web page. A path such as "/terms" is a page on the host of the app. */
  url: required(text()),
  /** Whether the host of `url` is allowed. The hosts of `errorUrl`, `successUrl` and `allowedDomains` always are. */
  allowedUrlDomain: boolean(true),
  /** The node to show instead of a page whose host is not allowed. */
  onNotAllowedWidget: node(),
  /**
   * When the web page reaches this URL, `errorAction` runs. Only works for pages on the host of the app, because
   * browsers don't tell the app the URL of any other page.
   */
  errorUrl: text(),
  /**
   * The action that runs when the web page reaches the `errorUrl`. The backend receives `success` with the value
   * "false".
   */
  errorAction: action(),
  /** When the web page reaches this URL, `successAction` runs. Only works for pages on the host of the app. */
  successUrl: text(),
  /**
   * The action that runs when the web page reaches the `successUrl`. The backend receives `success` with the value
   * "true".
   */
  successAction: action(),
  /** Other hosts that the web page is allowed to open, such as "pay.example". */
  allowedDomains: listOf(text)([]),
  /** Shows buttons for going back, reloading the web page, and closing the page of the app. */
  allowNavigationControls: bound.boolean(false),
  /**
   * A script that checks the content of the web page after it has loaded. The script can't change the web page, and
   * only works for pages on the host of the app.
   */
  jsVanillaEvaluator: nested(WebViewScript)(),
  /** Runs the script again when the shopper taps the reload button. */
  runOnReload: boolean(false),
  /** Runs the script again when the shopper taps the back button below the web page. */
  runOnBack: boolean(false),
  /** Channels on which the web page can send messages to the app, with parent.postMessage({ channel, message }). */
  javascriptChannels: listOf(WebViewChannel)([]),
  /** Keeps the buttons above the phone's own controls at the bottom. */
  safeBottom: boolean(true),
  /** Has no effect: browsers always check certificates. */
  allowBadCertificate: boolean(),
  /**
   * The beginnings of links, such as "/product". Links that begin with one of them open a page of the app instead of a
   * web page.
   */
  allowedDeepLinks: listOf(text)([]),
  /** Functions that the web page can call in the app, with parent.postMessage({ handler }). */
  javascriptHandlers: listOf(WebViewHandler)([]),
});

function optionalScriptField(): Field<WebViewScript | undefined> {
  return withFieldFactory<WebViewScript>({
    read: (value, report) => WebViewScript.read(value, report),
    write: (script) => WebViewScript.write(script),
    format: (script) => WebViewScript.format(script),
  })();
}
