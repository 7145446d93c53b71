import { textOrNull } from '../engine/actions/records';
import { TemplateIdentity } from '../engine/nodes/node';
import { anything, fieldKind, listOf, map, mapOf, required, text, truth } from '../records/kinds';
import { nested, type Of, record } from '../records/record';

const RouteDocument = record('RouteDocument', {
  url: required(text()),
  path: required(text()),
  private: required(truth()),
  type: required(text()),
  /** The address that the page is loaded from. */
  processedUrl: required(text()),
  skeleton: text(),
  introAnimation: text(),
});

/** A page that is drawn while another one loads. */
export const Skeleton = record('Skeleton', { name: required(text()), render: listOf(map)([]) });

/** Styles and tokens stay unread until the theme is worn. */
export const ThemeDocument = record(
  'ThemeDocument',
  { name: required(text()), styles: map(), tokens: map(), brightness: truth(), mode: text() },
  { writeNull: true },
);

export const PayloadTemplate = record('PayloadTemplate', {
  identity: required(nested(TemplateIdentity)()),
  value: required(map()),
  /** It is still known when the app next starts. */
  persistent: truth(false),
});

/** Read one by one, later: a broken one must not cost the routes, without which there is no first start. */
const looks = fieldKind<readonly unknown[]>({ ...listOf(anything), read: (value) => [value].flat() });

/** The app's navigation, looks and offline behaviour, as an answer of the backend may set them. */
export const AppConfiguration = record('AppConfiguration', {
  initialPrivate: text(),
  initialPublic: text(),
  initialPublicConfig: text(),
  reauthRoute: text(),
  offlineData: text(),
  onboardingRoute: text(),
  userDeletedRoute: text(),
  notificationPreferenceRoute: text(),
  analyticsIdentifyRoute: text(),
  onboardingValidationRoute: text(),
  routes: listOf(RouteDocument)([]),
  availableCountries: listOf(text)([]),
  availableLanguages: listOf(text)([]),
  pageOffline: nested(record('OfflinePage', { render: listOf(map)([]) }))(),
  /** Settings to store; null removes one. Where both have a key, "preferences" counts. */
  preference: mapOf(textOrNull())({}),
  preferences: mapOf(textOrNull())({}),
  skeletons: looks([]),
  themes: looks([]),
  payloadTemplates: looks([]),
});
export type AppConfiguration = Of<typeof AppConfiguration>;
