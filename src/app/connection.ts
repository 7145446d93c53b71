import { createDeveloperTools, type DeveloperTools } from '../developer/developerTools';
import { addOrReplaceTemplates, type StoredTemplate } from '../engine/nodes/templates';
import type { Exchange, NetworkDependencies } from '../network/dependencies';
import { createNetwork } from '../network/network';
import { appInfo } from '../platform/appInfo';
import { buildSettings } from '../platform/buildSettings';
import { browserDevice } from '../platform/device';
import type { KeyValueStore } from '../platform/keyValueStore';
import { pageFetch } from '../platform/pageFetch';
import { journeyAnswerKey, storedLocale, storeLocale } from '../platform/settings';
import { delay } from '../platform/timeLimits';
import { isLocalhost } from '../records/url';
import { refreshRoutesIfOlderThan } from '../services/actions/resources';
import type { AppServices } from '../services/appServices';
import { createNetworkSettings } from '../services/configuration/networkSettings';
import { Sections } from '../services/configuration/sections';
import { createServiceHeaders } from '../services/configuration/serviceHeaders';
import { Navigation } from '../services/navigation/navigation';
import { Incidents } from '../services/outside/incidents';
import { Session } from '../services/session/session';
import { requestFirstPageEarly } from '../services/start/requestFirstPageEarly';
import { readStoredFirstAddress } from '../services/start/storedFirstPage';

/** Whoever writes a backend here reads in the console what in its documents does nothing. Pages come first. */
const isDevelopersMachine = isLocalhost(location);
const adviceDelayMs = 3000;
const warnAboutMistakes = async (exchange: Exchange, { documents }: AppServices['device'], hasPageBelow: boolean) => {
  const advice = await import('../developer/advice').catch(() => undefined);
  // What is no document has a report of its own.
  await advice?.warnAboutMistakes(exchange, await documents.routes.getAll(), hasPageBelow).catch(() => {});
};

/** What it takes to ask the backend, and what comes of its answers. */
export interface Connection
  extends Pick<
    AppServices,
    'navigation' | 'network' | 'sections' | 'session' | 'device' | 'templates' | 'configurationUrl' | 'report'
  > {
  readonly incidents: Incidents;
  /** Ends when the phone has read what it needs to ask for the first page, where that is known before there is an app. */
  readonly storedDataLoaded: Promise<unknown>;
  /** Shoppers get nothing of the developers' tools. */
  readonly tools: DeveloperTools | undefined;
}

/**
 * The way to the backend. It comes with the first, small file, so that the backend is asked before the rest of the app has
 * come. `track` is told what answers want the outside services to hear.
 */
export function connectToBackend(logError: (error: unknown) => void, track: NetworkDependencies['track']): Connection {
  const incidents = new Incidents();
  const report = (error: unknown) => {
    logError(error);
    incidents.recordError(error);
  };
  const device = browserDevice();
  const templates: StoredTemplate[] = [];
  const navigation = new Navigation();
  const build = buildSettings();
  const { language, country } = storedLocale(device.store);
  if (!language || !country) storeLocale(device.store, build.defaultLocale);

  const sections = new Sections({ settings: build, device, report });
  const session = new Session({ device, sections, settings: build, report });
  // The comparison is made when the app is built.
  const tools = import.meta.env.VITE_DEVELOPER_TOOLS === 'true' ? createDeveloperTools() : undefined;
  const settings = () => createNetworkSettings(build, sections, tools?.choice);
  const ownHeaders = createServiceHeaders({ sections, device, developerChoice: tools?.choice, report });
  const next = predictFirstPage(device.store);
  const network = createNetwork({
    fetch: pageFetch,
    device,
    app: appInfo,
    pageInfo: (from = navigation.current?.path ?? next) => ({
      current: from,
      previous: navigation.findPathBefore(from),
      mediaSource: navigation.mediaSource,
    }),
    settings,
    extraHeaders: async () => ({ ...(await ownHeaders()), ...(await session.createTokenHeaders()) }),
    renewSession: (refused) => session.renewTokens(refused),
    track,
    addTemplates: (added) => addOrReplaceTemplates(templates, added),
    onNewVersion: () => void refreshRoutesIfOlderThan(resources).catch(report),
    onExchange(exchange) {
      incidents.recordRequest(exchange);
      tools?.requests.record(exchange);
      // By then the shopper may be elsewhere.
      if (isDevelopersMachine)
        setTimeout(warnAboutMistakes, adviceDelayMs, exchange, device, navigation.pages.length > 1);
    },
    report,
  });
  const configurationUrl = () => settings().configurationUrl;
  const resources = { network, device, sections, templates, configurationUrl, report };
  const loadStoredData = async (path: string) => {
    const route = device.documents.routes.get(path);
    await Promise.all([sections.waitForStoredSections().then(ownHeaders), session.readTokens(), route]).catch(report);
    // The request leaves first.
    await delay(0);
  };
  return {
    ...resources,
    navigation,
    network: next ? requestFirstPageEarly(next, resources) : network,
    storedDataLoaded: next ? loadStoredData(next) : Promise.resolve(),
    session,
    incidents,
    tools,
  };
}

/** The path of the page that the app will begin with, where that can be told at once: it is as last time. */
function predictFirstPage(store: KeyValueStore): string | undefined {
  const address = readStoredFirstAddress(store);
  const { pathname, search } = location;
  const isPlain = search === '' && (pathname === '/' || pathname === address);
  return isPlain && store.read(journeyAnswerKey) === undefined ? address : undefined;
}
