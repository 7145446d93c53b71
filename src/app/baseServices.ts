import { createDeveloperTools, type DeveloperTools } from '../developer/developerTools';
import { addOrReplaceTemplatesAndNotify, type StoredTemplate } from '../engine/nodes/templates';
import type { Exchange, NetworkDependencies } from '../network/dependencies';
import { createNetwork } from '../network/network';
import { appInfo } from '../platform/appInfo';
import { readBuildSettings } from '../platform/buildSettings';
import { createDeviceServices } from '../platform/device';
import { fetchWithoutFailureDuringUnload } from '../platform/fetchWithoutFailureDuringUnload';
import type { KeyValueStore } from '../platform/keyValueStore';
import { readLocaleIfStored, signInResponseKey, storeLocale } from '../platform/settings';
import { delay } from '../platform/timeLimits';
import { isLocalhost } from '../records/url';
import { refreshRoutes } from '../services/actions/resources';
import type { AppServices } from '../services/appServices';
import { createDeviceAndAnalyticsHeaderGetter } from '../services/configuration/additionalHeaders';
import { createNetworkSettings } from '../services/configuration/networkSettings';
import { SettingsSections } from '../services/configuration/sections';
import { Navigation } from '../services/navigation/navigation';
import { Incidents } from '../services/outside/incidents';
import { Session } from '../services/session/session';
import { requestFirstPageEarly } from '../services/start/requestFirstPageEarly';
import { readStartAddressForCurrentOwner } from '../services/start/storedFirstPage';

/** How long to wait before checking a response for mistakes, so that the check doesn't delay the page. */
const adviceDelayMs = 3000;

/** The services that send requests to the backend and store its responses. */
export interface BaseServices
  extends Pick<
    AppServices,
    'navigation' | 'network' | 'sections' | 'session' | 'device' | 'templates' | 'configurationUrl' | 'report'
  > {
  readonly incidents: Incidents;
  /** Sets the function that sends analytics events. Events in earlier responses wait for this function. */
  readonly setTracker: (track: NetworkDependencies['track']) => void;
  /**
   * The app can request the first page early, with data stored at an earlier start. Resolves when this data has been
   * read, or at once if the app can't predict the first page.
   */
  readonly storedDataLoaded: Promise<unknown>;
  /** Undefined in builds for shoppers. */
  readonly tools: DeveloperTools | undefined;
}

/**
 * Creates the services that send requests. They are part of the first, small script, so that the backend receives a
 * request while the rest of the app is still loading.
 */
export function createBaseServices(logError: (error: unknown) => void): BaseServices {
  const incidents = new Incidents();
  const report = (error: unknown) => {
    logError(error);
    incidents.recordError(error);
  };
  const device = createDeviceServices();
  const templates: StoredTemplate[] = [];
  const navigation = new Navigation();
  const build = readBuildSettings();
  const { language, country } = readLocaleIfStored(device.store);
  if (!language || !country) storeLocale(device.store, build.defaultLocale);

  const sections = new SettingsSections({ settings: build, device, report });
  const session = new Session({ device, sections, settings: build, report });
  // The build replaces this condition with true or false. Builds for shoppers therefore don't contain the tools.
  const tools = import.meta.env.VITE_DEVELOPER_TOOLS === 'true' ? createDeveloperTools() : undefined;
  const settings = () => createNetworkSettings(build, sections, tools?.chosenBackend);
  const serviceHeaders = createDeviceAndAnalyticsHeaderGetter({
    sections,
    device,
    developerChoice: tools?.chosenBackend,
    report,
  });
  const firstPath = predictFirstPage(device.store);
  const { track, setTracker } = createTrackerThatWaits();
  const network = createNetwork({
    fetch: fetchWithoutFailureDuringUnload,
    device,
    app: appInfo,
    pageInfo: (from = navigation.currentPage?.path ?? firstPath) => ({
      current: from,
      previous: navigation.findReferrerPathOrLastKnown(from),
      mediaSource: navigation.mediaSource,
    }),
    settings,
    extraHeaders: async () => ({ ...(await serviceHeaders()), ...(await session.createTokenHeadersAfterDueRenewal()) }),
    renewSession: (refused) => session.renewTokens(refused),
    track,
    addTemplates: (added) => addOrReplaceTemplatesAndNotify(templates, added),
    onNewVersion: () => void refreshRoutes(resources).catch(report),
    onExchange(exchange) {
      incidents.recordRequest(exchange);
      tools?.requests.record(exchange);
      // Counts the pages now, because the shopper may open another page before the check begins.
      const hasPageBelow = navigation.pagesInStack.length > 1;
      if (isLocalhost(location)) setTimeout(warnDeveloperAboutMistakes, adviceDelayMs, exchange, device, hasPageBelow);
    },
    report,
  });
  const configurationUrl = () => settings().configurationUrl;
  const resources = { network, device, sections, templates, configurationUrl, report };
  const loadStoredData = async (path: string) => {
    await Promise.all([
      device.documents.routes.get(path),
      sections.startDueRefreshAndWaitForRestore().then(serviceHeaders),
      session.readStoredTokens(),
    ]).catch(report);
    // Lets the browser send the request for the first page before the next script runs.
    await delay(0);
  };
  return {
    ...resources,
    navigation,
    network: firstPath ? requestFirstPageEarly(firstPath, resources) : network,
    storedDataLoaded: firstPath ? loadStoredData(firstPath) : Promise.resolve(),
    session,
    incidents,
    setTracker,
    tools,
  };
}

/**
 * Returns a function that tracks analytics events. The events wait until `setTracker` is called with the function that
 * sends them.
 */
function createTrackerThatWaits(): Pick<NetworkDependencies, 'track'> & Pick<BaseServices, 'setTracker'> {
  let setTracker: BaseServices['setTracker'] = () => {};
  const tracker = new Promise<NetworkDependencies['track']>((resolve) => {
    setTracker = resolve;
  });
  return { track: (...event) => void tracker.then((track) => track(...event)), setTracker };
}

/** On a developer's machine, logs mistakes in a backend response to the console. */
async function warnDeveloperAboutMistakes(
  exchange: Exchange,
  { documents }: AppServices['device'],
  hasPageBelow: boolean,
): Promise<void> {
  const advice = await import('../developer/advice').catch(() => undefined);
  // The check throws if the response isn't a JSON document. The app has already reported that error, so it is ignored
  // here.
  await advice?.warnAboutMistakes(exchange, await documents.routes.getAll(), hasPageBelow).catch(() => {});
}

/**
 * Predicts the path of the first page before the app has started: it is usually the same as last time. Returns
 * undefined if the browser's URL names another page, or if the shopper comes back from signing in.
 */
function predictFirstPage(store: KeyValueStore): string | undefined {
  const address = readStartAddressForCurrentOwner(store);
  const { pathname, search } = location;
  const isPlain = search === '' && (pathname === '/' || pathname === address);
  return isPlain && store.read(signInResponseKey) === undefined ? address : undefined;
}
