import type { ReactElement } from 'react';
import { adviceOnOrder } from '../../developer/adviceOnOrders';
import { type ActionCall, createActionCallFromItem } from '../../engine/actions/actionCall';
import { CallQueue, type Execute } from '../../engine/actions/callQueue';
import type { ExplainObstacle } from '../../engine/actions/queueEntry';
import type { ActionItem, ActionResult } from '../../engine/actions/response';
import type { SerializedUserInput } from '../../engine/nodes/userInput';
import type { Overlay } from '../../engine/overlays/layer';
import { captureRestorableUserInput } from '../../engine/pages/captureUserInput';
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
import type { AppServices } from '../../services/appServices';
import { Messages, type Notice } from '../../services/messages/messages';
import { Navigation, type OpenPage } from '../../services/navigation/navigation';
import { AppLifecycle } from '../../services/start/appLifecycle';
import { testApp } from '../../services/testing';
import { OpenPages } from '../openPages';
import { resendStoredChangesAndShowStoredMessages, storeUnconfirmedWhileAway } from '../unconfirmedChanges';
import { simulatedComponents } from './simulatedComponents';
import { SimulatedScreen } from './simulatedScreen';
import type { Client, SimulatedShop } from './simulatedShop';
import type { SimulationLog } from './simulationLog';

/** Services that every app needs and that make no difference to the simulation. */
const { device: testDevice, dispatcher: _, ...commonServices } = await testApp();
const settings = Object.fromEntries(testDevice.store.keys().map((key) => [key, testDevice.store.read(key) ?? '']));

const lockReleaseMs = 200;

/** How many times an app was started, in all simulations. */
let startedAppCount = 0;

export type SimulatedPhone = ReturnType<typeof createSimulatedPhone>;

export function createSimulatedPhone(shop: SimulatedShop) {
  const [store, tabStore] = [memoryKeyValueStore(settings), memoryKeyValueStore()];
  // After a reload, the new page may already be running before the browser releases the locks of the old page. The
  // delay imitates that.
  const withLock = <T>(_: string, task: () => Promise<T>) => delay(lockReleaseMs).then(task);
  return { ...testDevice, store, tabStore, withLock, isOnline: () => shop.isOnline };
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
): SimulatedApp {
  const app = new SimulatedApp(phone, shop, log, filledInForm);
  app.resendChangesAndRestorePages(openPages);
  return app;
}

/**
 * One run of the app with its real engine, from its start until the phone ends it. The services around the engine are
 * simulated.
 */
export class SimulatedApp {
  readonly navigation = new Navigation();
  readonly queue: CallQueue;
  readonly pages: OpenPages;
  private readonly client = { name: String(++startedAppCount), isAlive: true };
  private readonly services: AppServices;
  private readonly screens = new Map<PageController, SimulatedScreen>();
  private readonly retryTimer = new RetryTimer(
    () => this.client.isAlive && this.pages.resendChangesAndReloadOutdatedPages(),
  );
  private formAtSignOut: SerializedUserInput | undefined;
  private forgetUnconfirmed = () => {};

  constructor(
    phone: SimulatedPhone,
    private readonly shop: SimulatedShop,
    private readonly log: SimulationLog,
    private readonly filledInForm: SerializedUserInput | undefined,
  ) {
    this.services = this.createServices(phone);
    this.queue = this.createQueue();
    this.pages = new OpenPages(this.navigation, (page) => this.createPage(page));
    readMessagesAsShopper(this.services.messages, shop, this.client);
  }

  get screen(): SimulatedScreen {
    return this.screens.get(this.pages.topPage as PageController) as SimulatedScreen;
  }

  /** Returns what the shopper had entered when the session ended. Undefined while they are signed in. */
  getFormAtSignOut(): SerializedUserInput | undefined {
    return this.formAtSignOut;
  }

  resendChangesAndRestorePages(openPages: readonly OpenPage[]): void {
    const { navigation, pages, queue, services } = this;
    setDocumentVisible(true);
    resendStoredChangesAndShowStoredMessages(services, queue, () => pages.topPage?.reloadNowOrLater('quietly'));
    if (openPages.length > 0) navigation.restoreEntriesUnlessGuarded(openPages);
    else navigation.openPageUnlessJustOpened({ path: '/home', address: '/home', parameters: {} });
    pages.endTransition();
    setTimeout(services.lifecycle.markFirstPageShown, 2000);
  }

  openPage(path: string, house?: string): void {
    this.navigation.openPageUnlessJustOpened({ path, address: path, parameters: house ? { house } : {} });
    this.endTransitionLater();
  }

  closeTop(): void {
    this.navigation.closeTop();
    this.endTransitionLater();
  }

  moveToBackground(): void {
    this.pages.sendChangesAndRunLifecycleActions('onAppPaused');
    this.queue.setAppInBackgroundAndSendReady(true);
    setDocumentVisible(false);
    this.forgetUnconfirmed = storeUnconfirmedWhileAway(this.services, this.queue);
  }

  returnToForeground(): void {
    this.queue.setAppInBackgroundAndSendReady(false);
    setDocumentVisible(true);
    this.forgetUnconfirmed();
    this.pages.sendChangesAndRunLifecycleActions('onAppResumed');
  }

  stop(): void {
    this.client.isAlive = false;
    for (const screen of this.screens.values()) screen.unmount();
  }

  private createServices(phone: SimulatedPhone): AppServices {
    const { client, shop, navigation, report } = this;
    const engine = new StateEngine(new ContextDataStore(), report);
    const runOnPage = (action: ActionItem) =>
      void this.pages.topPage?.sendCall(createActionCallFromItem(action, engine.states));
    const request = (call: BackendCall) =>
      client.isAlive ? shop.handleRequest(call, client) : new Promise<never>(() => {});
    return {
      ...commonServices,
      navigation,
      engine,
      report,
      runOnPage,
      device: { ...phone, store: createStoreOfApp(phone.store, client) },
      messages: new Messages({ navigation, run: runOnPage }),
      network: { ...commonServices.network, request },
      consentChanges: new Listeners(),
      lifecycle: new AppLifecycle(),
    };
  }

  private createQueue(): CallQueue {
    const { dispatch } = new ActionDispatcher(this.services);
    const execute: Execute = (calls) => {
      const isSignOut = calls[0]?.url === 'action:logout';
      if (!isSignOut) return dispatch(calls);
      // To sign in again, the shopper leaves the app for the sign-in page. The form is stored, so that the restarted app
      // can fill it in again. This run of the app ends here, so the action never gets a result.
      this.formAtSignOut ??= this.captureForm();
      return new Promise(() => {});
    };
    const explain: ExplainObstacle = (...obstacle) =>
      this.client.isAlive && this.log.add(`  ${adviceOnOrder(...obstacle)}`);
    const readSessionKeys = () => ['Ann'];
    return new CallQueue(execute, this.report, readSessionKeys, explain);
  }

  private captureForm(): SerializedUserInput | undefined {
    const { topPage } = this.pages;
    return topPage && JSON.parse(JSON.stringify(captureRestorableUserInput(topPage.scope)));
  }

  private createPage({ id, path, parameters }: OpenPage): PageController {
    const { navigation, queue, services, filledInForm } = this;
    const controller: PageController = new PageController({
      id,
      path,
      parameters,
      queue,
      restoredInput: filledInForm,
      components: simulatedComponents,
      templates: [],
      states: services.engine.states,
      layer: navigation.createLayerControls(id),
      showOverlay: (overlay) => navigation.openOverlay(simulateRendering(overlay), id),
      report: ({ error }) => this.report(error),
      applyResultBeyondPage: (result, call) => this.applyResult(result, call, id),
      createErrorPage: () => ({ body: [{ type: 'button', key: 'sorry' }] }),
      showAlert: () => {},
      loadPlaceholder: async () => undefined,
      measure: () => () => {},
    });
    this.screens.set(controller, new SimulatedScreen(controller, path, parameters.house));
    return controller;
  }

  private async applyResult(result: ActionResult, call: ActionCall, pageId: string): Promise<void> {
    if (!this.client.isAlive) return;
    this.shop.recordResultReceivedByApp(call, result);
    const isPageOutdated = this.pages.topPage?.isUpToDate === false;
    if (isPageOutdated && result.outcome !== 'refused') this.retryTimer.scheduleRetry();
    await applyResult({ result, call, page: pageId }, this.services);
  }

  /** Ends the transition between two pages after the time of its animation, and unmounts the pages that have left. */
  private endTransitionLater(): void {
    setTimeout(() => {
      this.pages.endTransition();
      const drawnPages = new Set(this.pages.drawnPages().map(({ controller }) => controller));
      for (const [controller, screen] of this.screens) {
        if (drawnPages.has(controller)) continue;
        screen.unmount();
        this.screens.delete(controller);
      }
    }, 300);
  }

  private readonly report = (error: unknown): void => {
    if (this.client.isAlive) this.log.addFault(`reports ${error}`);
  };
}

/**
 * Creates the app's access to the storage of the phone. The timers of a stopped app still run in the simulation. In
 * reality the app is gone, so it must not write anything.
 */
function createStoreOfApp(store: KeyValueStore, client: Client): KeyValueStore {
  return {
    ...store,
    write(key, text) {
      if (client.isAlive) store.write(key, text);
    },
    remove(key) {
      if (client.isAlive) store.remove(key);
    },
  };
}

/** Lets the shopper read each message of the app for as long as it is visible. */
function readMessagesAsShopper(messages: Messages, shop: SimulatedShop, client: Client): void {
  // A restarted app never gets the outcome of orders from its previous run. It finds them in the storage and reports
  // them as uncertain, so its messages concern these orders, too.
  const ordersBeforeStart = new Set(shop.orders.values());
  let shownNotice: Notice | undefined;
  let cancelTimers: readonly (() => void)[] = [];
  messages.subscribe(() => {
    const notice = messages.current();
    if (notice === shownNotice) return;
    shownNotice = notice;
    for (const cancel of cancelTimers) cancel();
    if (!notice) return;
    // The orders that the message can be about. They are collected now, because another order may fail with the same
    // message before the shopper has read this one.
    const concernedOrders = [...shop.orders.values()].filter(
      (order) => order.outcome !== undefined || ordersBeforeStart.has(order),
    );
    const markRead = () => {
      if (!client.isAlive) return;
      shop.recordMessageAsRead(notice.message, concernedOrders);
      messages.markReadAndShowNext(notice);
    };
    cancelTimers = [
      runWhenVisible(markRead, notice.readingTimeMs),
      runWhenVisible(() => messages.hide(notice), notice.lifetimeMs),
    ];
  });
}

/**
 * Mounts the overlay as React would: after the current task, and until the overlay closes. React would call the `ref` of
 * the element that `useOverlay` returns as the view. Here the callback gets an empty element, because nothing is drawn.
 */
function simulateRendering(overlay: Overlay): Overlay {
  let unmount: (() => void) | undefined;
  return {
    ...overlay,
    view(layer) {
      const view = overlay.view(layer) as ReactElement<{ ref(element: object | null): () => void }>;
      const emptyElement = { nodeType: 1, querySelectorAll: () => [], getAnimations: () => [] };
      queueMicrotask(() => {
        unmount = view.props.ref(emptyElement);
      });
      return view;
    },
    onClose() {
      unmount?.();
      overlay.onClose?.();
    },
  };
}

function setDocumentVisible(isVisible: boolean): void {
  Object.assign(document, { hidden: !isVisible });
  document.dispatchEvent(new Event('visibilitychange'));
}
