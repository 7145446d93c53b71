import { textOrNull } from '../engine/actions/records';
import { StoredTemplate } from '../engine/nodes/templates';
import { listOf, map, mapOf, required, text, truth } from '../records/kinds';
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
const Skeleton = record('Skeleton', { name: required(text()), render: listOf(map)([]) });

/** Styles and tokens stay unread until the theme is worn. */
export const ThemeDocument = record(
  'ThemeDocument',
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
  skeletons: listOf(Skeleton)([]),
  themes: listOf(ThemeDocument)([]),
  payloadTemplates: listOf(PayloadTemplate)([]),
});
export type AppConfiguration = Of<typeof AppConfiguration>;
