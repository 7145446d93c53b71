import { textOrNull } from '../engine/actions/records';
import { StoredTemplate } from '../engine/nodes/templates';
import { boolean, listOf, listWithGapsOf, map, mapOf, required, text, withFieldFactory } from '../records/codecs';
import { ReadError } from '../records/errors';
import { nested, type RecordOf, record } from '../records/record';
import { parseUrl } from '../records/url';

/** The URL of a page. It can contain placeholders, such as {language}, which are replaced later. */
const webAddress = withFieldFactory<string>({ ...text, read: readUrlTemplate });

function readUrlTemplate(value: unknown): string {
  const template = text.read(value);
  // A placeholder at the very start stands for the protocol and host, as in "{server}/home".
  const example = template.replace(/\{[^{}]*\}/g, (_, index) => (index === 0 ? 'https://x' : 'x'));
  const { protocol = '' } = parseUrl(example, 'https://x') ?? {};
  if (template.trim() === '' || !/^https?:$/.test(protocol)) throw new ReadError('It is not a URL.');
  return template;
}

const RouteDocument = record('RouteDocument', {
  /** Required, but not used. Give it the same value as `path`. */
  url: required(text()),
  /** The path of the page in the app. Actions use it to open the page, and browsers show it in the address bar. */
  path: required(text()),
  /**
   * If true, a link from outside the app only opens the page after the shopper has signed in. Inside the app the page
   * opens for everybody, so the backend must check who sends the request.
   */
  private: required(boolean()),
  /** Required, but not used. Any text is valid, such as "core". */
  type: required(text()),
  /**
   * The URL from which the page is loaded. {language} and {countryCode} are replaced with the language and country of
   * the shopper.
   */
  processedUrl: required(webAddress()),
  /** The name of the placeholder page to show while the page loads. Default: a loading spinner. */
  skeleton: text(),
  /** The animation when the page opens: "fade", "scale", "right", "top" or "bottom". */
  introAnimation: text(),
});

/** A placeholder page that is shown while another page loads. */
const Skeleton = record('Skeleton', {
  /** The name by which routes and actions refer to the placeholder. */
  name: required(text()),
  /** A list with one node: the placeholder page. */
  render: listOf(map)([]),
});

/** A theme. Pages choose it by its name. */
export const StoredTheme = record(
  'StoredTheme',
  {
    /** A response selects this theme by putting this name in its `themeName` field. */
    name: required(text()),
    /** The styles of single components. */
    styles: map(),
    /** The colours, spaces, fonts and other tokens of the theme. */
    tokens: map(),
    /** Has no effect. */
    brightness: boolean(),
    /** Which of the palettes under `tokens.modes` to use. Default: "light". */
    mode: text(),
  },
  { writeNull: true },
);

const PayloadTemplate = record('PayloadTemplate', {
  ...StoredTemplate.fields,
  /** Keeps the template on the phone after the app has been closed. */
  persistent: boolean(false),
});

/** The routes, themes and settings of the app. Any response of the backend can change them. */
export const AppConfiguration = record('AppConfiguration', {
  /**
   * The path of the first page for shoppers who are signed in. New `routes` are only accepted if the response also
   * contains all of these settings: `initialPrivate`, `initialPublic`, `initialPublicConfig`, `reauthRoute`,
   * `offlineData` and `onboardingRoute`.
   */
  initialPrivate: text(),
  /** The path of the first page for shoppers who are not signed in. */
  initialPublic: text(),
  /**
   * The path of the page on which shoppers choose their country and language. It opens first if the app's country or
   * language is not among the available ones.
   */
  initialPublicConfig: text(),
  /**
   * The path of the page for signing in again. The app never opens this page, but it ignores new `routes` if this path
   * is missing.
   */
  reauthRoute: text(),
  /** The path of a page that the app requests after each start. Its response can bring a new `pageOffline`. */
  offlineData: text(),
  /**
   * The path of the page on which signed-in shoppers enter their first address. If the shop needs no address, set this
   * to the same path as `initialPrivate`.
   */
  onboardingRoute: text(),
  /** The path of the page for shoppers who have deleted their account. Opening it signs the shopper out. */
  userDeletedRoute: text(),
  /**
   * The path of the page on which shoppers choose how the shop may contact them. Default: a built-in page of the app.
   */
  notificationPreferenceRoute: text(),
  /** The path of the route to which "action:identify" sends the analytics data of the phone. */
  analyticsIdentifyRoute: text(),
  /** The path of the route that tells the app whether the shopper has an address. */
  onboardingValidationRoute: text(),
  /** All pages of the shop. They replace the routes that the app had before. */
  routes: listWithGapsOf(RouteDocument)([]),
  /** The countries that the shop serves, such as "CO". Without `availableLanguages` this list is ignored. */
  availableCountries: listOf(text)([]),
  /** The languages that the shop speaks, such as "es-CO". Without `availableCountries` this list is ignored. */
  availableLanguages: listOf(text)([]),
  /** The page to show when there is no internet connection. Default: the app's built-in offline page. */
  pageOffline: nested(record('OfflinePage', { render: listOf(map)([]) }))(),
  /** Settings to store on the phone. null deletes a setting. */
  preference: mapOf(textOrNull)({}),
  /** The same as `preference`. If both have a setting, the value in `preferences` is used. */
  preferences: mapOf(textOrNull)({}),
  /** Placeholder pages that are shown while other pages load. */
  skeletons: listOf(Skeleton)([]),
  /** The themes that pages can use. */
  themes: listOf(StoredTheme)([]),
  /**
   * Node templates that the app stores. A page then only needs to contain the name and version of a template, and the
   * values to fill in.
   */
  payloadTemplates: listOf(PayloadTemplate)([]),
});
export type AppConfiguration = RecordOf<typeof AppConfiguration>;
