import type { ReactElement } from 'react';
import { adviceOnOrder } from '../../developer/adviceOnOrders';
import { createActionCallFromItem } from '../../engine/actions/actionCall';
import { CallQueue, type Execute } from '../../engine/actions/callQueue';
import type { ExplainObstacle } from '../../engine/actions/queueEntry';
import type { ActionItem } from '../../engine/actions/response';
import type { SerializedUserInput } from '../../engine/nodes/userInput';
import type { Overlay } from '../../engine/overlays/layer';
import { captureUserInput } from '../../engine/pages/captureUserInput';
import { PageController } from '../../engine/pages/PageController';
import { ContextDataStore } from '../../engine/state/contextDataStore';
import { Listeners } from '../../engine/state/listeners';
import { StateEngine } from '../../engine/state/stateEngine';
import type { BackendCall } from '../../network/network';
import { type KeyValueStore, memoryKeyValueStore } from '../../platform/keyValueStore';
import { RetryTimer } from '../../platform/retryTimer';
import { runWhenVisible } from '../../platform/runWhenVisible';
import { delay } from '../../platform/timeLimits';
import { applyResult } from '../../services/actions/applyResult';
import { ActionDispatcher } from '../../services/actions/dispatcher';
import { Messages, type Notice } from '../../services/messages/messages';
import { Navigation, type OpenPage } from '../../services/navigation/navigation';
import { AppLifecycle } from '../../services/start/appLifecycle';
import { testApp } from '../../services/testing';
import { OpenPages } from '../openPages';
import { resendChangesAndShowMissedMessages, storeUnconfirmedWhileAway } from '../unconfirmedChanges';
import { simulatedComponents } from './simulatedComponents';
import { SimulatedScreen } from './simulatedScreen';
import type { Client, SimulatedShop } from './simulatedShop';
import type { SimulationLog } from './simulationLog';

/** Services that every app needs and that make no difference to the simulation. */
const { device: anyDevice, dispatcher: _, ...services } = await testApp();
const settings = Object.fromEntries(anyDevice.store.keys().map((key) => [key, anyDevice.store.read(key) ?? '']));

const lockReleaseMs = 200;

/** How many times an app was started, in all simulations. */
let startedAppCount = 0;

export type SimulatedPhone = ReturnType<typeof createSimulatedPhone>;
export type SimulatedApp = ReturnType<typeof startApp>;

export function createSimulatedPhone(shop: SimulatedShop) {
  const [store, tabStore] = [memoryKeyValueStore(settings), memoryKeyValueStore()];
  // After a reload, browsers release the locks of the old page only when the new page may already be running. The delay
  // imitates that.
  const withLock = <T>(_: string, task: () => Promise<T>) => delay(lockReleaseMs).then(task);
  return { ...anyDevice, store, tabStore, withLock, isOnline: () => shop.isOnline };
}

/**
 * Starts the app on the phone. `openPages` are the pages that were open before the last restart. `filledInForm` is what
 * the shopper had entered when their session ended.
 */
export function startApp(
  phone: SimulatedPhone,
  shop: SimulatedShop,
  log: SimulationLog,
  openPages: readonly OpenPage[] = [],
  filledInForm?: SerializedUserInput,
) {
  const client: Client & { isAlive: boolean } = { name: String(++startedAppCount), isAlive: true };
  // The timers of a stopped app still run in the simulation. In reality the app is gone, so it must not write anything.
  const write = (run: () => void) => client.isAlive && run();
  const store: KeyValueStore = {
    ...phone.store,
    write: (key, text) => void write(() => phone.store.write(key, text)),
    remove: (key) => void write(() => phone.store.remove(key)),
  };
  const device = { ...phone, store };
  const report = (error: unknown) => client.isAlive && log.addFault(`reports ${error}`);
  const navigation = new Navigation();
  const engine = new StateEngine(new ContextDataStore(), report);
  const runOnPage = (action: ActionItem) =>
    void pages.topPage?.sendCall(createActionCallFromItem(action, engine.states));
  const messages = new Messages({ navigation, run: runOnPage });
  const request = (call: BackendCall) =>
    client.isAlive ? shop.handleRequest(call, client) : new Promise<never>(() => {});
  const network = { ...services.network, request };
  const simulatedServices = { device, navigation, engine, runOnPage, messages, network, report };
  const app = { ...services, ...simulatedServices, consentChanges: new Listeners(), lifecycle: new AppLifecycle() };
  const { dispatch } = new ActionDispatcher(app);
  let formAtSignOut: SerializedUserInput | undefined;
  const execute: Execute = (calls) => {
    // To sign in again, the shopper leaves the app for the sign-in page. The form is stored for the time after that.
    if (calls[0]?.url !== 'action:logout') return dispatch(calls);
    formAtSignOut ??= pages.topPage && JSON.parse(JSON.stringify(captureUserInput(pages.topPage.scope)));
    return new Promise(() => {});
  };
  const explain: ExplainObstacle = (...order) => client.isAlive && log.add(`  ${adviceOnOrder(...order)}`);
  const queue = new CallQueue(execute, report, () => ['Ann'], explain);
  const screens = new Map<PageController, SimulatedScreen>();
  const retryTimer = new RetryTimer(() => client.isAlive && pages.sendUnsentAndRetryLoads());
  const pages: OpenPages = new OpenPages(navigation, ({ id, path, parameters }) => {
    const controller: PageController = new PageController({
      ...{
        id,
        path,
        parameters,
        filledIn: filledInForm,
        components: simulatedComponents,
        queue,
        templates: [],
        states: engine.states,
      },
      showOverlay: (overlay) => navigation.openOverlay(simulateRendering(overlay), id),
      layer: navigation.layerFor(id),
      report: ({ error }) => report(error),
      async applyResultBeyondPage(result, call) {
        if (!client.isAlive) return;
        shop.recordResultReceivedByApp(call, result);
        if (pages.topPage?.isUpToDate === false && result.outcome !== 'refused') retryTimer.scheduleRetry();
        await applyResult({ result, call, page: id }, app);
      },
      createErrorPage: () => ({ body: [{ type: 'button', key: 'sorry' }] }),
      showAlert: () => {},
      loadPlaceholder: async () => undefined,
      measure: () => () => {},
    });
    screens.set(controller, new SimulatedScreen(controller, path, parameters.house));
    return controller;
  });
  // The app doesn't know the orders of its previous run, but reports them as uncertain from what that run has stored.
  const ordersBeforeStart = new Set(shop.orders.values());
  let shownNotice: Notice | undefined;
  let timers: readonly (() => void)[] = [];
  messages.subscribe(() => {
    const notice = messages.current();
    if (notice === shownNotice) return;
    shownNotice = notice;
    for (const callOff of timers) callOff();
    if (!notice) return;
    // The message concerns only these orders. Another order with the same message may follow before the shopper has
    // read it.
    const concerned = [...shop.orders.values()].filter(
      (order) => order.outcome !== undefined || ordersBeforeStart.has(order),
    );
    const read = () => {
      if (!client.isAlive) return;
      shop.recordMessageAsRead(notice.message, concerned);
      messages.markRead(notice);
    };
    timers = [
      runWhenVisible(read, notice.readingTimeMs),
      runWhenVisible(() => messages.hide(notice), notice.lifetimeMs),
    ];
  });
  setDocumentVisible(true);
  resendChangesAndShowMissedMessages(app, queue, () => pages.topPage?.reloadNowOrLater('quietly'));
  if (openPages.length > 0) navigation.restoreEntries(openPages);
  else navigation.push({ path: '/home', address: '/home', parameters: {} });
  pages.endTransition();
  setTimeout(app.lifecycle.markFirstPageShown, 2000);

  let forgetUnconfirmed = () => {};
  const finishTransition = () => {
    pages.endTransition();
    const shown = new Set(pages.drawnPages().map(({ controller }) => controller));
    for (const [controller, screen] of screens) {
      if (shown.has(controller)) continue;
      screen.unmount();
      screens.delete(controller);
    }
  };
  return {
    ...{ navigation, queue, pages },
    get screen() {
      return screens.get(pages.topPage as PageController) as SimulatedScreen;
    },
    /** Returns what the shopper had entered when the session ended. Undefined while they are signed in. */
    getFormAtSignOut: () => formAtSignOut,
    openPage(path: string, house?: string) {
      navigation.push({ path, address: path, parameters: house ? { house } : {} });
      setTimeout(finishTransition, 300);
    },
    closeTop() {
      navigation.closeTop();
      setTimeout(finishTransition, 300);
    },
    moveToBackground() {
      queue.setAppInBackground(true);
      pages.runLifecycleActions('onAppPaused');
      setDocumentVisible(false);
      forgetUnconfirmed = storeUnconfirmedWhileAway(app, queue);
    },
    returnToForeground() {
      queue.setAppInBackground(false);
      setDocumentVisible(true);
      forgetUnconfirmed();
      pages.runLifecycleActions('onAppResumed');
    },
    stop() {
      client.isAlive = false;
      for (const screen of screens.values()) screen.unmount();
    },
  };
}

/** Mounts the overlay as React would: after the current task, and until the overlay closes. */
function simulateRendering(overlay: Overlay): Overlay {
  let leave: (() => void) | undefined;
  return {
    ...overlay,
    view(layer) {
      const view = overlay.view(layer) as ReactElement<{ ref(place: object | null): () => void }>;
      queueMicrotask(() => {
        leave = view.props.ref({ nodeType: 1, querySelectorAll: () => [], getAnimations: () => [] });
      });
      return view;
    },
    onClose() {
      leave?.();
      overlay.onClose?.();
    },
  };
}

function setDocumentVisible(isVisible: boolean): void {
  Object.assign(document, { hidden: !isVisible });
  document.dispatchEvent(new Event('visibilitychange'));
}
