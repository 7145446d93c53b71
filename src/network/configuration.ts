import { textOrNull } from '../engine/actions/records';
import { StoredTemplate } from '../engine/nodes/templates';
import { readAddress } from '../records/address';
import { ReadError } from '../records/errors';
import { fieldKind, listOf, map, mapOf, required, text, truth } from '../records/kinds';
import { nested, type Of, record } from '../records/record';

/** Where the backend has a page. What is missing in it, such as the language, gets its value later. */
const webAddress = fieldKind<string>({
  ...text,
  read(value) {
    const address = text.read(value);
    const filled = address.replace(/\{[^{}]*\}/g, (_, at) => (at === 0 ? 'https://x' : 'x'));
    const { protocol = '' } = readAddress(filled, 'https://x') ?? {};
    if (address.trim() === '' || !/^https?:$/.test(protocol)) throw new ReadError('It is no web address.');
    return address;
  },
});

const RouteDocument = record('RouteDocument', {
  url: required(text()),
  path: required(text()),
  /**
   * True: a link from outside waits until the shopper has signed in. Within the app the page opens for everybody, so the
   * backend looks who asks.
   */
  private: required(truth()),
  type: required(text()),
  /** The address that the page is loaded from. */
  processedUrl: required(webAddress()),
  skeleton: text(),
  introAnimation: text(),
});

/** A page that is drawn while another one loads. */
const Skeleton = record('Skeleton', { name: required(text()), render: listOf(map)([]) });

/** A theme as the phone keeps it: styles and tokens stay unread until it is worn. */
export const StoredTheme = record(
  'StoredTheme',
  { name: required(text()), styles: map(), tokens: map(), brightness: truth(), mode: text() },
  { writeNull: true },
);

const PayloadTemplate = record('PayloadTemplate', {
  ...StoredTemplate.fields,
  /** It is still known when the app next starts. */
  persistent: truth(false),
});

/** The app's navigation, looks and offline behaviour, as an answer of the backend may set them. */
export const AppConfiguration = record('AppConfiguration', {
  /** The route of the first page for shoppers who are signed in. The routes count only together with this and the next five. */
  initialPrivate: text(),
  /** That of everybody else. */
  initialPublic: text(),
  /** Where shoppers choose country and language. */
  initialPublicConfig: text(),
  /** It must be there, and is never opened. */
  reauthRoute: text(),
  /** The page to keep for times without a network. */
  offlineData: text(),
  /** Where shoppers who are signed in, but have no address yet, give one. */
  onboardingRoute: text(),
  /** The page for those who have deleted their account. It signs them out. */
  userDeletedRoute: text(),
  /** The page that asks how the shop may reach the shopper. The app has one of its own. */
  notificationPreferenceRoute: text(),
  /** Where "action:identify" sends what product analytics know of the phone. */
  analyticsIdentifyRoute: text(),
  /** Where the app asks whether the shopper has an address. */
  onboardingValidationRoute: text(),
  routes: listOf(RouteDocument)([]),
  availableCountries: listOf(text)([]),
  availableLanguages: listOf(text)([]),
  pageOffline: nested(record('OfflinePage', { render: listOf(map)([]) }))(),
  /** Settings to store; null removes one. Where both have a key, "preferences" counts. */
  preference: mapOf(textOrNull)({}),
  preferences: mapOf(textOrNull)({}),
  skeletons: listOf(Skeleton)([]),
  themes: listOf(StoredTheme)([]),
  payloadTemplates: listOf(PayloadTemplate)([]),
});
export type AppConfiguration = Of<typeof AppConfiguration>;
