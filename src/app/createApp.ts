/*
 * Creates the services of the app, ties them together, and builds a page controller whenever
 * `OpenPages` asks for one. An action enters through `runOnPage`, waits in the queue of calls, and
 * is carried out by the dispatcher; `applyCallResult` then handles what comes back. The pages, the
 * queue and the retry timer need each other, so they are reached through functions that run later.
 * Calling such a function before the constant it uses has been assigned would throw.
 */
import { createLazyRegistry } from '../components/lazyRegistry';
import { createDeveloperActions } from '../developer/actions';
import { type ActionCall, createActionCallFromItem } from '../engine/actions/actionCall';
import { CallQueue } from '../engine/actions/callQueue';
import type { ExplainObstacle } from '../engine/actions/queueEntry';
import { type ActionItem, isRefused } from '../engine/actions/response';
import type { ComponentRegistry, DrawnComponent } from '../engine/nodes/componentRegistry';
import { formatProblem } from '../engine/nodes/nodeScope';
import type { Layer } from '../engine/overlays/layer';
import { PageController } from '../engine/pages/PageController';
import { CauseChain } from '../engine/state/causeChain';
import { ContextDataStore } from '../engine/state/contextDataStore';
import { Listeners } from '../engine/state/listeners';
import { StateEngine } from '../engine/state/stateEngine';
import { ChunkLoadError, retryWhileCodeFailsToLoad } from '../platform/loadChunk';
import { RetryTimer } from '../platform/retryTimer';
import { readLocaleIfStored, readValuesIdentifyingShopperAndStore } from '../platform/settings';
import { isLocalhost } from '../records/url';
import { applyCallResult } from '../services/actions/applyCallResult';
import { ActionDispatcher } from '../services/actions/dispatcher';
import { hasNothingToShow, withErrorOrOfflinePage } from '../services/actions/loadPage';
import type { AppServices } from '../services/appServices';
import { leadsToAppPage, openOrPostponeLink } from '../services/links/links';
import { Messages } from '../services/messages/messages';
import type { OpenPage } from '../services/navigation/navigation';
import { startCallTimers } from '../services/outside/interactionName';
import { createOutsideServicesLoader } from '../services/outside/lazyOutsideServices';
import { findPlaceholder } from '../services/pages/placeholder';
import { takeStoredForm } from '../services/session/storedForm';
import { AppLifecycle } from '../services/start/appLifecycle';
import { readStartPageForCurrentOwner } from '../services/start/storedFirstPage';
import type { BaseServices } from './baseServices';
import { getOfflineOrLoadingFailureText } from './errorPage';
import { listenToSystemEvents } from './listenToSystemEvents';
import { OpenPages } from './openPages';
import { readScrollPosition } from './storedScrollPosition';
import { followSessionAndLocaleOfOtherTabs } from './syncWithOtherTabs';

export interface App extends AppServices {
  readonly pages: OpenPages;
  readonly components: ComponentRegistry<DrawnComponent>;
  readonly queues: CallQueue;
}

/** Explains in the console why an order isn't sent. Used only on a developer's own machine. */
const explainInConsole: ExplainObstacle = async (url, obstacle) => {
  // The explanation is only a help for developers. If its code can't be loaded, nothing is printed.
  const advice = await import('../developer/adviceOnOrders').catch(() => undefined);
  if (advice) console.warn(advice.explainObstacle(url, obstacle));
};

/** Creates the app's services and connects them with each other. This doesn't load or show a page yet. */
export function createApp(baseServices: BaseServices): App {
  // `incidents`, `setTracker` and the tools are taken out here, so they don't become part of
  // `app`. Code that needs `incidents` gets it as a separate argument.
  const { incidents, setTracker, tools: developerTools, ...connectionServices } = baseServices;
  // The build replaces this condition with true or false. Builds for shoppers therefore don't contain the tools.
  const tools = import.meta.env.VITE_DEVELOPER_TOOLS === 'true' ? developerTools : undefined;
  const { device, navigation, report } = connectionServices;
  const { store } = device;
  const components = createLazyRegistry();
  const states = new ContextDataStore();
  const engine = new StateEngine(states, report);

  // The top page is looked up at the moment of the call. While no page is open, the action still
  // runs, but without a page.
  const runOnPage = (action: ActionItem, layer?: Layer) => {
    const call = { ...createActionCallFromItem(action, states), layer };
    if (pages.topPage) void pages.topPage.runCallInQueue(call);
    else void runWithoutPage(call);
  };
  // No page takes care of this result, so its reactions are applied to the engine here, before the
  // rest of the result is handled with an empty page ID.
  const runWithoutPage = async (call: ActionCall) => {
    const result = await queue.enqueueWithoutPage(call);
    engine.applyBindings(result.reactions);
    await applyCallResult({ result, call, page: '' }, app);
  };
  /** Links in campaign messages may only open pages of the app. */
  const openPage = (link: string) => {
    if (leadsToAppPage(link, app)) openOrPostponeLink(link, app).catch(report);
  };
  const messages = new Messages({
    navigation,
    // The overlay is read when the action runs, not when `Messages` is created, because overlays
    // open and close in the meantime.
    run: (action) => runOnPage(action, navigation.overlayClosedByNextBackPress),
  });
  const app: AppServices = {
    ...connectionServices,
    messages,
    consentChanges: new Listeners(),
    lifecycle: new AppLifecycle(),
    engine,
    ownOrigins: [location.origin],
    runOnPage,
    currentPageScope: () => pages.topPage?.scope,
    // The event is dropped if loading yields no services. `report` receives only a failure to load
    // them, not an error thrown while the event is queued.
    track: (...event) =>
      void app.outsideServices().then((services) => services?.queueEventForAllowedServices(...event), report),
    outsideServices: createOutsideServicesLoader(() => ({ ...app, openPage }), incidents),
  };

  setTracker(app.track);

  const dispatcher = new ActionDispatcher(app, tools && createDeveloperActions(tools), tools?.events.record);
  const explainObstacle = isLocalhost(location) ? explainInConsole : undefined;
  // The queue gets a function instead of the values, so that it can read the current ones after
  // the shopper or store has changed.
  const queue = new CallQueue(
    dispatcher.dispatch,
    report,
    () => readValuesIdentifyingShopperAndStore(store),
    explainObstacle,
  );
  const pages = new OpenPages(navigation, (page) =>
    createPageController(page, {
      app,
      incidents,
      components,
      states,
      queue,
      findTopPage: () => pages.topPage,
      scheduleRetry: () => retryTimer.scheduleRetry(),
    }),
  );
  // The timer needs `pages`, and the page controllers need the timer. The arrow function passed as
  // `scheduleRetry` breaks this circle, because it looks up `retryTimer` only when a retry is due.
  const retryTimer = new RetryTimer(() => pages.resendFailedCallsAndReloadOutdatedPages());
  followSessionAndLocaleOfOtherTabs(app, queue);
  listenToInputAndErrors(baseServices);
  listenToSystemEvents(app, pages, queue);
  if (tools) {
    import('../developer/overlay').then(
      ({ showDeveloperOverlay }) => showDeveloperOverlay({ ...app, ...tools, pages }),
      report,
    );
  }
  // This is a shallow copy. The services created above keep using `app` itself, so a property
  // replaced on the copy doesn't reach them. Changes inside shared objects, such as
  // `lifecycle.hasJustOpened`, are seen by both.
  return { ...app, pages, components, queues: queue };
}

function listenToInputAndErrors({ navigation, incidents }: BaseServices): void {
  // In the capture phase, the window gets the event before any element does. The cause is
  // therefore set before a handler can start a call, even if that handler stops the event.
  for (const type of ['touchend', 'click', 'keydown'])
    addEventListener(type, CauseChain.startAtUserInput, { capture: true });
  // This listener waits for the bubble phase, so that an element can use Escape for itself and
  // call `preventDefault()` to keep the overlay open.
  document.addEventListener('keydown', ({ key, defaultPrevented }) => {
    if (key === 'Escape' && !defaultPrevented) navigation.closeOverlayIfAllowed();
  });
  // For some errors of the browser itself, the event has only a message.
  addEventListener('error', ({ error, message }) => incidents.recordError(error ?? message));
  addEventListener('unhandledrejection', ({ reason }) => incidents.recordError(reason));
}

interface PageDependencies {
  readonly app: AppServices;
  readonly incidents: BaseServices['incidents'];
  readonly components: ComponentRegistry<DrawnComponent>;
  readonly states: ContextDataStore;
  readonly queue: CallQueue;
  readonly findTopPage: () => PageController | undefined;
  readonly scheduleRetry: () => void;
}

function createPageController(
  { id, path, address, parameters }: OpenPage,
  { app, incidents, components, states, queue, findTopPage, scheduleRetry }: PageDependencies,
): PageController {
  const { navigation, device, messages, templates, report } = app;
  const { store } = device;
  // The stored copy is looked up only while navigation has no referrer path. Otherwise the page
  // starts without one.
  return new PageController({
    id,
    path,
    parameters,
    restoredScrollTop: readScrollPosition(id),
    restoredInput: takeStoredForm(address, device),
    cachedCopy: navigation.latestReferrerPath === undefined ? readStartPageForCurrentOwner(address, store) : undefined,
    components,
    states,
    templates,
    queue,
    showOverlay: (overlay) => navigation.openOverlay(overlay, id),
    layer: navigation.createLayerHandle(id),
    // Each problem is reported with the original error as its cause. Only code that failed to load
    // also shows a banner, whose text depends on whether `error.retry` exists, that is, whether
    // another attempt is coming.
    report(problem) {
      report(new Error(`galvor:renderer: ${formatProblem(problem)}`, { cause: problem.error }));
      const { error } = problem;
      if (error instanceof ChunkLoadError)
        messages.showOrPostpone({ type: 'banner', message: getOfflineOrLoadingFailureText(error.retry !== undefined) });
    },
    applyResultBeyondPage(result, call) {
      // The timer doesn't retry a page that the backend has refused. Such a page is requested again when the shopper
      // comes back to the app, or when the phone is online again.
      const isOutdated = findTopPage()?.needsNoReload === false && !isRefused(result);
      // The outdated page is the top one, which may differ from the page that made the call. If no
      // page is open, `undefined === false` is false, so only a result with nothing to show
      // schedules a retry. The result is applied in either case.
      if (hasNothingToShow(result) || isOutdated) scheduleRetry();
      return applyCallResult({ result, call, page: id }, app);
    },
    // Reading the page from the cache marks it as recently used.
    onCachedPageShownAgain: (cacheKey) => void device.fileCache.readUnlessExpired(cacheKey).catch(report),
    // While this page is open, the left side is undefined and the given `scope` is used. `scope`
    // is also the last resort if no page is open at all. The choice is made before the code of the
    // alert is loaded.
    showAlert(alert, scope) {
      // If this page has been closed, the alert appears on the top page.
      const alertScope = (navigation.findPage(id) ? undefined : findTopPage()?.scope) ?? scope;
      retryWhileCodeFailsToLoad(() => import('../services/messages/alertSheet'))
        .then(({ openAlertIfBottomSheet }) => openAlertIfBottomSheet(alert, alertScope))
        .catch(report);
    },
    loadPlaceholder: (call) => findPlaceholder(call, path, app),
    createErrorPage: (response) => withErrorOrOfflinePage(app, path, response).render ?? {},
    // The locale is read anew for each call. A missing country or language is measured as an empty
    // string.
    measure(call) {
      const { country = '', language = '' } = readLocaleIfStored(store);
      return startCallTimers(call, { country, language }, incidents.startTimer);
    },
  });
}
