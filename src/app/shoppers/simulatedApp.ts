import type { ReactElement } from 'react';
import { explainObstacle } from '../../developer/adviceOnOrders';
import { type ActionCall, createActionCallFromItem } from '../../engine/actions/actionCall';
import { CallQueue, type Execute } from '../../engine/actions/callQueue';
import type { ExplainObstacle } from '../../engine/actions/queueEntry';
import type { ActionItem, ActionResult } from '../../engine/actions/response';
import type { SerializedUserInput } from '../../engine/nodes/userInput';
import type { Overlay } from '../../engine/overlays/layer';
import { serializeInputToRestoreAfterSignIn } from '../../engine/pages/captureUserInput';
import { PageController } from '../../engine/pages/PageController';
import { ContextDataStore } from '../../engine/state/contextDataStore';
import { Listeners } from '../../engine/state/listeners';
import { StateEngine } from '../../engine/state/stateEngine';
import type { BackendCall } from '../../network/network';
import { type KeyValueStore, memoryKeyValueStore } from '../../platform/keyValueStore';
import { RetryTimer } from '../../platform/retryTimer';
import { delay } from '../../platform/timeLimits';
import { applyCallResult } from '../../services/actions/applyCallResult';
import { ActionDispatcher } from '../../services/actions/dispatcher';
import type { AppServices } from '../../services/appServices';
import { Messages } from '../../services/messages/messages';
import { Navigation, type OpenPage } from '../../services/navigation/navigation';
import { AppLifecycle } from '../../services/start/appLifecycle';
import { testApp } from '../../services/testing';
import { OpenPages } from '../openPages';
import { resendStoredChangesAndShowStoredMessages, storeUnconfirmedState } from '../unconfirmedChanges';
import { simulatedComponents } from './simulatedComponents';
import { SimulatedMessageReader } from './simulatedMessageReader';
import { SimulatedScreen } from './simulatedScreen';
import type { Client, SimulatedShop } from './simulatedShop';
import type { SimulationLog } from './simulationLog';

/** Services that all simulated apps share, because they don't influence the simulation. */
const { device: testDevice, dispatcher: _, ...commonServices } = await testApp();
const settings = Object.fromEntries(testDevice.store.keys().map((key) => [key, testDevice.store.read(key) ?? '']));

const lockReleaseMs = 200;
/** How long the app needs to show its first page. */
const firstPageMs = 2000;
/** How long a page takes to slide in or out. */
const transitionMs = 300;

/** How many times an app was started, in all simulations. */
let startedAppCount = 0;

export type SimulatedDevice = ReturnType<typeof createDeviceWithMemoryStores>;

/** Creates the parts of a phone that outlive a restart of the app: its storage, its locks and its network. */
export function createDeviceWithMemoryStores(shop: SimulatedShop) {
  const [store, tabStore] = [memoryKeyValueStore(settings), memoryKeyValueStore()];
  // After a reload, the browser may release the locks of the old page only when the new page is already running. The
  // delay simulates this.
  const withLock = <T>(_: string, task: () => Promise<T>) => delay(lockReleaseMs).then(task);
  return { ...testDevice, store, tabStore, withLock, isOnline: () => shop.isOnline };
}

/**
 * Starts the app on the phone. `openPages` are the pages that were open before the last restart. `filledInForm` is what
 * the shopper had entered when their session ended.
 */
export function startApp(
  device: SimulatedDevice,
  shop: SimulatedShop,
  log: SimulationLog,
  openPages: readonly OpenPage[] = [],
  filledInForm?: SerializedUserInput,
): SimulatedApp {
  const app = new SimulatedApp(device, shop, log, filledInForm);
  app.start(openPages);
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
  private readonly dispatcher: ActionDispatcher;
  private readonly screens = new Map<PageController, SimulatedScreen>();
  private readonly retryTimer = new RetryTimer(
    () => this.client.isAlive && this.pages.resendFailedCallsAndReloadOutdatedPages(),
  );
  /** The values that the shopper had entered when the session ended. Undefined while the shopper is signed in. */
  formAtSignOut: SerializedUserInput | undefined;
  /**
   * Deletes the changes that the app stored when it went to the background. Does nothing as long as none are stored.
   */
  private removeStoredChanges = () => {};

  constructor(
    device: SimulatedDevice,
    private readonly shop: SimulatedShop,
    private readonly log: SimulationLog,
    private readonly filledInForm: SerializedUserInput | undefined,
  ) {
    this.services = this.createServices(device);
    this.dispatcher = new ActionDispatcher(this.services);
    this.queue = new CallQueue(this.execute, this.report, undefined, this.logObstacle);
    this.pages = new OpenPages(this.navigation, (page) => this.createPageAndScreen(page));
    new SimulatedMessageReader(this.services.messages, shop, this.client, log).startReadingNotices();
  }

  get topScreen(): SimulatedScreen {
    return this.screens.get(this.pages.topPage as PageController) as SimulatedScreen;
  }

  /** Starts the app as the real app does after a reload: with the changes that had no response, and the open pages. */
  start(openPages: readonly OpenPage[]): void {
    const { navigation, pages, queue, services } = this;
    setDocumentVisible(true);
    resendStoredChangesAndShowStoredMessages(services, queue, () =>
      pages.topPage?.sendChangesAndReloadWhenVisible('quietly'),
    );
    if (openPages.length > 0) navigation.restoreEntriesUnlessGuarded(openPages);
    else navigation.openPageUnlessJustOpened({ path: '/home', address: '/home', parameters: {} });
    pages.endTransition();
    setTimeout(services.lifecycle.markFirstPageShown, firstPageMs);
  }

  openPage(path: string, house?: string): void {
    this.navigation.openPageUnlessJustOpened({ path, address: path, parameters: house ? { house } : {} });
    this.finishTransitionAfterAnimation();
  }

  goBack(): void {
    this.navigation.closeTop();
    this.finishTransitionAfterAnimation();
  }

  moveToBackground(): void {
    this.pages.sendChangesAndRunLifecycleActions('onAppPaused');
    this.queue.setAppInBackgroundAndSendReady(true);
    setDocumentVisible(false);
    this.removeStoredChanges = storeUnconfirmedState(this.services, this.queue);
  }

  returnToForeground(): void {
    this.queue.setAppInBackgroundAndSendReady(false);
    setDocumentVisible(true);
    this.removeStoredChanges();
    this.pages.sendChangesAndRunLifecycleActions('onAppResumed');
  }

  unmountScreensAndMarkAsDead(): void {
    this.client.isAlive = false;
    for (const screen of this.screens.values()) screen.unmount();
  }

  /**
   * Creates the services for this run of the app. Services that influence the simulation are created anew, as after a
   * real start. All simulated apps share the rest.
   */
  private createServices(device: SimulatedDevice): AppServices {
    const { client, navigation, report } = this;
    const engine = new StateEngine(new ContextDataStore(), report);
    const runOnPage = (action: ActionItem) =>
      void this.pages.topPage?.runCallInQueue(createActionCallFromItem(action, engine.states));
    return {
      ...commonServices,
      navigation,
      engine,
      report,
      runOnPage,
      device: { ...device, store: createStoreOfApp(device.store, client) },
      messages: new Messages({ navigation, run: runOnPage }),
      network: { ...commonServices.network, request: this.sendRequest },
      consentChanges: new Listeners(),
      lifecycle: new AppLifecycle(),
    };
  }

  /**
   * Sends a request to the shop. The timers of a stopped app still run in the simulation, and may call this function.
   * In reality the app is gone, so the request is never sent and gets no response.
   */
  private readonly sendRequest = (call: BackendCall): Promise<ActionResult> =>
    this.client.isAlive ? this.shop.respondOverUnreliableNetwork(call, this.client) : new Promise(() => {});

  private readonly execute: Execute = (calls) => {
    const isSignOut = calls[0]?.url === 'action:logout';
    return isSignOut ? this.signOut() : this.dispatcher.dispatch(calls);
  };

  /**
   * Opens the sign-in page, after storing what the shopper has entered. The app restores these values after the
   * sign-in. The sign-in page replaces the app, so the returned promise never resolves.
   */
  private signOut(): Promise<never> {
    const { topPage } = this.pages;
    // The real app stores the form as JSON, so the form is converted to JSON and back here.
    this.formAtSignOut ??= topPage && JSON.parse(JSON.stringify(serializeInputToRestoreAfterSignIn(topPage.scope)));
    return new Promise(() => {});
  }

  private readonly logObstacle: ExplainObstacle = (...obstacle) => {
    if (this.client.isAlive) this.log.add('app', `says: ${explainObstacle(...obstacle)}`);
  };

  private createPageAndScreen({ id, path, parameters }: OpenPage): PageController {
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
      layer: navigation.createLayerHandle(id),
      showOverlay: (overlay) => navigation.openOverlay(mountWithoutReact(overlay), id),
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
    this.shop.memory.recordOrderOutcomeOrFailedChange(call, result);
    const isPageOutdated = this.pages.topPage?.needsNoReload === false;
    // As in the real app, the timer doesn't retry a page that the backend has refused.
    if (isPageOutdated && result.outcome !== 'refused') this.retryTimer.scheduleRetry();
    await applyCallResult({ result, call, page: pageId }, this.services);
  }

  /** Simulates the animation of a page transition. At its end, unmounts the pages that are now hidden. */
  private finishTransitionAfterAnimation(): void {
    setTimeout(() => {
      this.pages.endTransition();
      this.unmountHiddenScreens();
    }, transitionMs);
  }

  private unmountHiddenScreens(): void {
    const drawnPages = this.pages.drawnPages().map(({ controller }) => controller);
    for (const [controller, screen] of this.screens) {
      if (drawnPages.includes(controller)) continue;
      screen.unmount();
      this.screens.delete(controller);
    }
  }

  private readonly report = (error: unknown): void => {
    if (this.client.isAlive) this.log.addFault(`the app reports ${error}`);
  };
}

/**
 * Creates the app's access to the storage of the phone. The timers of a stopped app still run in the simulation. In
 * reality, the app is gone and can't write anything, so writing is ignored.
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

/**
 * Returns a tray that can be mounted without React. Normally, React calls the `ref` of the tray's element after
 * mounting it, and `useOverlay` waits for that call. The simulation has no browser, so the returned tray calls `ref`
 * itself.
 */
function mountWithoutReact(tray: Overlay): Overlay {
  let unmount = () => {};
  return {
    ...tray,
    view(layer) {
      const element = tray.view(layer) as ReactElement<{ ref(mountedElement: object): () => void }>;
      // Like React, mounts the element only after `view` has returned.
      queueMicrotask(() => {
        unmount = element.props.ref(emptyElement);
      });
      return element;
    },
    onClose() {
      unmount();
      tray.onClose?.();
    },
  };
}

/** Stands in for the mounted element, with the members that the engine uses to restore scrolling and focus. */
const emptyElement = { nodeType: 1, querySelectorAll: () => [], getAnimations: () => [] };

function setDocumentVisible(isVisible: boolean): void {
  Object.assign(document, { hidden: !isVisible });
  document.dispatchEvent(new Event('visibilitychange'));
}
