import { vi } from 'vitest';
import { Random } from '../../../tests/random';
import { CauseChain } from '../../engine/state/causeChain';
import { reactionTimeMs } from '../../platform/timeLimits';
import { deepEqual } from '../../records/values';
import { toChangeId } from './changes';
import {
  describeChoicesLostWithoutReason,
  describeShownValuesShopperDidNotChoose,
  describeUnexpectedValuesOnScreen,
} from './screenChecks';
import {
  controlNamesByPath,
  getAllPageLocations,
  isSinglePageShop,
  type PageLocation,
  productNames,
  trayPrefix,
  type Values,
} from './shopDocuments';
import type { ShopperKind } from './shopperKinds';
import { isOnOffControl } from './shopperMemory';
import { createDeviceWithMemoryStores, type SimulatedApp, type SimulatedDevice, startApp } from './simulatedApp';
import { SimulatedShop } from './simulatedShop';
import { SimulationLog } from './simulationLog';

/**
 * Simulates a random shopper on a bad network. Then restores the network, and checks that the pages of the app show
 * what the shop has stored. Repeats both steps up to three times. The same seed always leads to the same actions.
 */
export async function testAppWithSimulatedShopper(seed: number, kind: ShopperKind): Promise<SimulationLog> {
  const log = new SimulationLog();
  const shop = new SimulatedShop(kind, new Random(seed), log);
  const shopper = new SimulatedShopper(new Random(-seed), kind, shop, log);
  await advanceTime(10_000);
  for (let round = 0; round < 3 && log.faults.length === 0; round++) {
    shop.isReliable = false;
    await shopper.actRandomlyOnBadNetwork();
    await shopper.waitForRequestsAndRestoreNetwork();
    await shopper.ensureShopperSignedIn();
    await shopper.refreshPagesTwiceAndWait();
    await shopper.reportIfAppStaysBusy();
    await shopper.comparePageAndTrayWithShop();
    shopper.reportLostChoicesAndSilentFailures();
    await shopper.goBackAndCheckEachPage();
    // All changes have been checked. From now on, the checks only expect what the shopper chooses in the next round.
    shop.changedOnOtherPhone.clear();
    shop.memory.latestChoices.clear();
    // Check that the page still knows the stock after a reload. Only single-page shops use the stock to calculate
    // totals, so other shops skip this check.
    if (isSinglePageShop(kind) && log.faults.length === 0) await shopper.reloadPageAndCompareWithShop();
    if (kind.changesPrices) await shopper.placeOrderAndReportFailure();
  }
  shopper.stopApp();
  vi.clearAllTimers();
  return log;
}

const advanceTime = (durationMs: number) => vi.advanceTimersByTimeAsync(durationMs);

/** The actions from which the shopper chooses at random. An action that is listed several times is more likely. */
type ActionsRepeatedByLikelihood = readonly (() => void)[];

const repeat = <T>(times: number, action: T): readonly T[] => Array.from({ length: times }, () => action);

class SimulatedShopper {
  private isAway = false;
  private appStartedAt = 0;
  /**
   * Each value and each order in the simulation gets its own number, so that they can be told apart. This is the last
   * number given out.
   */
  private lastNumber = 0;
  /**
   * The number of actions so far. `actAfterPause` compares this number to notice that the shopper has done something
   * else.
   */
  private actionCount = 0;
  private readonly device: SimulatedDevice;
  private app: SimulatedApp;

  constructor(
    private readonly random: Random,
    private readonly kind: ShopperKind,
    private readonly shop: SimulatedShop,
    private readonly log: SimulationLog,
  ) {
    this.device = createDeviceWithMemoryStores(shop);
    this.app = startApp(this.device, shop, log);
    if (kind.ordersBeforeReadingRefusals) shop.onRefusal = this.orderBeforeReadingRefusal;
  }

  /** Simulates up to 15 random steps. The shopper may also put the phone away, or have to sign in again. */
  async actRandomlyOnBadNetwork(): Promise<void> {
    const { random } = this;
    const stepCount = 1 + random.integerUpTo(14);
    for (let step = 0; step < stepCount; step++) {
      await this.doRandomStepOrSignIn();
      await this.watchChoices(random.of([0, 0, 50, 400, 1500, 6000]));
    }
    if (this.isAway) await this.reopenOrRestartAppAfterPause();
  }

  private async doRandomStepOrSignIn(): Promise<void> {
    if (this.app.formAtSignOut) await this.signInAndRestartApp();
    else if (!this.isAway) this.doRandomAction();
    else if (this.random.chance(0.7)) await this.reopenOrRestartAppAfterPause();
  }

  async waitForRequestsAndRestoreNetwork(): Promise<void> {
    // Wait until all requests that were sent on the bad network have ended.
    await advanceTime(30_000);
    this.log.add('network', 'is reliable again');
    this.shop.isReliable = true;
    this.shop.isOnline = true;
  }

  /** If the session has ended, signs in again. */
  async ensureShopperSignedIn(): Promise<void> {
    if (this.shop.isSignedIn) return;
    // The app must send a request first to notice that the session has ended.
    await advanceTime(20_000);
    await this.signInAndRestartApp();
  }

  async refreshPagesTwiceAndWait(): Promise<void> {
    // One attempt isn't always enough. After the first attempt, a change may still wait, or a page may show the results
    // of an earlier search.
    this.app.pages.resendFailedCallsAndReloadOutdatedPages();
    await advanceTime(60_000);
    this.app.pages.resendFailedCallsAndReloadOutdatedPages();
    await advanceTime(30_000);
  }

  /** Checks that all requests are answered, and that the app doesn't send any more by itself. */
  async reportIfAppStaysBusy(): Promise<void> {
    const { shop, log, app } = this;
    const { requestCount } = shop;
    await advanceTime(30_000);
    if (shop.requestCount > requestCount) log.addFault('the app keeps sending requests');
    if (app.queue.hasUnsentOrUnansweredCalls) log.addFault('the app still waits for a response');
    if (app.queue.unfinishedUserChangesOfSession.length > 0) log.addFault('the app still has unconfirmed changes');
  }

  /** Checks that the top page and its tray show what the shop has stored. */
  async comparePageAndTrayWithShop(): Promise<void> {
    const { shop, log } = this;
    const { topScreen } = this.app;
    // An open tray would cover the page.
    if (topScreen.isTrayOpen) await this.toggleTray();
    // The app only notices a change from another phone when the page is reloaded.
    if (shop.changedOnOtherPhone.size > 0) {
      topScreen.controller.sendChangesAndReloadWhenVisible();
      await advanceTime(10_000);
    }
    log.addFaults(describeUnexpectedValuesOnScreen(topScreen, shop));
    if (!topScreen.hasControl('tray')) return;
    await this.toggleTray();
    log.addFaults(describeUnexpectedValuesOnScreen(topScreen, shop));
    await this.toggleTray();
  }

  /**
   * Checks that the shop has stored each choice and accepted each order, or that the shopper knows about the failure.
   */
  reportLostChoicesAndSilentFailures(): void {
    const { shop, log } = this;
    log.addFaults(describeChoicesLostWithoutReason(this.app.topScreen, shop));
    log.addFaults(shop.memory.describeFailuresNotShownToShopper());
  }

  /** Goes back page by page, and checks each page. */
  async goBackAndCheckEachPage(): Promise<void> {
    const { log, app } = this;
    while (app.navigation.pagesInStack.length > 1 && log.faults.length === 0) {
      log.add('shopper', 'goes back to the page below');
      app.goBack();
      await advanceTime(20_000);
      await this.comparePageAndTrayWithShop();
    }
  }

  async reloadPageAndCompareWithShop(): Promise<void> {
    const { shop, log, kind } = this;
    const { topScreen } = this.app;
    topScreen.controller.sendChangesAndReloadWhenVisible('quietly');
    await advanceTime(10_000);
    log.addFaults(describeUnexpectedValuesOnScreen(topScreen, shop));
    const stock = topScreen.cartState?.get('stock');
    if (kind.calculates && stock !== shop.stock)
      log.addFault(`${topScreen.path} calculates with stock ${stock} instead of ${shop.stock}`);
  }

  /**
   * Places an order with the values on the page. The shop must accept this order, even if it has refused earlier
   * changes.
   */
  async placeOrderAndReportFailure(): Promise<void> {
    this.pressOrder();
    const id = toChangeId('order', String(this.lastNumber));
    await advanceTime(10_000);
    const { outcome } = this.shop.memory.orders.get(id) ?? {};
    if (outcome !== 'done') this.log.addFault(`the shop hasn't accepted ${id}: ${outcome}`);
  }

  stopApp(): void {
    this.app.unmountScreensAndMarkAsDead();
  }

  /** Waits, and checks twice a second that the page shows what the shopper has chosen. */
  private async watchChoices(durationMs: number): Promise<void> {
    const { shop, log } = this;
    for (let remainingMs = durationMs; remainingMs >= 0; remainingMs -= 500) {
      await advanceTime(Math.min(remainingMs, 500));
      if (!this.isAway) log.addFaults(describeShownValuesShopperDidNotChoose(this.app.topScreen, shop));
    }
  }

  private doRandomAction(): void {
    // The shopper does nothing for a moment after a restart of the app: the shopper can't have read the page yet, and
    // the app is still looking for unanswered changes from its previous run.
    if (Date.now() - this.appStartedAt < reactionTimeMs) return;
    CauseChain.startAtUserInput();
    this.actionCount++;
    const act = this.random.of(this.listPossibleActions());
    act();
  }

  private listPossibleActions(): ActionsRepeatedByLikelihood {
    const { kind } = this;
    const { topScreen } = this.app;
    const actionsOnControls = [...repeat(9, this.setRandomControl), ...repeat(3, this.pressOrder)];
    const trayActions = topScreen.hasControl('tray', '') ? repeat(3, this.toggleTray) : [];
    const otherActions = [
      ...(kind.appInBackground ? [this.putPhoneAway] : []),
      ...(kind.reloadsBrowser ? [this.reloadBrowser] : []),
      ...(kind.hasOtherPhone ? [this.changeOnOtherPhone] : []),
    ];
    // The open tray covers the other buttons of the page.
    if (topScreen.isTrayOpen) return [...actionsOnControls, ...trayActions, ...otherActions];
    const networkActions = isSinglePageShop(kind) ? [] : [this.toggleNetwork];
    // Keep the order of these lists. Otherwise, each recorded seed would lead to a different simulation.
    return [
      ...actionsOnControls,
      this.pressAdd,
      ...this.listNavigationActions(),
      ...networkActions,
      ...otherActions,
      ...trayActions,
    ];
  }

  private listNavigationActions(): ActionsRepeatedByLikelihood {
    if (isSinglePageShop(this.kind)) return [this.reloadPage];
    if (this.kind.pages === 'carts') return [...repeat(6, this.replacePage), this.openRandomPage, this.goBack];
    return [...repeat(4, this.openRandomPage), ...repeat(2, this.goBack)];
  }

  private readonly toggleTray = (): Promise<unknown> => {
    const { log, app } = this;
    const { isTrayOpen } = app.topScreen;
    log.add('shopper', isTrayOpen ? 'closes the tray' : 'opens the tray');
    if (isTrayOpen) app.navigation.closeTop();
    else app.topScreen.setOrPressControl('tray', '');
    return advanceTime(0);
  };

  private readonly changeOnOtherPhone = (): void => {
    this.shop.setRandomControlFromOtherPhone(String(++this.lastNumber));
  };

  private readonly setRandomControl = (): void => {
    const { random, log, kind } = this;
    const { topScreen } = this.app;
    const names = controlNamesByPath[kind.pages][topScreen.path]?.filter((name) => topScreen.hasControl(name)) ?? [];
    if (names.length === 0) return;
    // If the page calculates totals, the amounts are set more often than the other controls.
    const name = random.of(kind.calculates ? [...names, ...productNames, ...productNames] : names);
    const value = isOnOffControl(name) ? this.getOppositeValue(name) : String(++this.lastNumber);
    log.add(
      'shopper',
      `sets ${name} ${value} on ${topScreen.prefixOfOpenTray}${topScreen.path} ${topScreen.house ?? ''}`,
    );
    this.shop.memory.recordChoiceForLaterChecks(name, value, topScreen);
    topScreen.setOrPressControl(name, value);
  };

  /** For a control with two values, returns the value that the control doesn't have now. */
  private getOppositeValue(controlName: string): string {
    const [on, off] = controlName === 'wrap' ? ['yes', 'no'] : ['true', 'false'];
    return this.app.topScreen.readControl(controlName) === on ? off : on;
  }

  /** Presses "Order". The shop must receive exactly `shownValues`, the values that the shopper saw. */
  private readonly pressOrder = (shownValues = this.readVisibleValuesWithLatestTrayChoices()): void => {
    const { topScreen } = this.app;
    if (!topScreen.hasControl('order')) return;
    const orderNumber = String(++this.lastNumber);
    const id = toChangeId('order', orderNumber);
    this.log.add('shopper', `presses ${id} on ${topScreen.path}, seeing ${JSON.stringify(shownValues)}`);
    this.shop.memory.recordPress(id, 'order', shownValues, topScreen);
    topScreen.setOrPressControl('order', orderNumber);
  };

  /**
   * Presses "Order" shortly after a refusal, when the shopper has read only the values that were shown before the
   * refusal.
   */
  private readonly orderBeforeReadingRefusal = (): void => {
    const { topScreen } = this.app;
    const shownValues = this.readVisibleValuesWithLatestTrayChoices();
    this.actAfterPause([0, 50, 250, 400], () => {
      if (topScreen === this.app.topScreen) this.pressOrder(shownValues);
    });
  };

  /** Calls `act` after one of these delays, unless the shopper does something else first. */
  private actAfterPause(possibleDelaysMs: readonly number[], act: () => void): void {
    const { actionCount } = this;
    const actUnlessActive = () => {
      if (actionCount === this.actionCount) act();
    };
    setTimeout(actUnlessActive, this.random.of(possibleDelaysMs));
  }

  private readVisibleValuesWithLatestTrayChoices(): Values {
    const { latestChoices, expectedChoices } = this.shop.memory;
    const values: Record<string, string> = {};
    for (const [name, visibleValue] of Object.entries(this.app.topScreen.unambiguousVisibleValues)) {
      // A value that was chosen in the tray reaches the page a moment later. So the value is taken from the shopper's
      // choice, and not from the page.
      const wasChosenInTray = latestChoices.get(name)?.location.startsWith(trayPrefix);
      const value = wasChosenInTray ? expectedChoices.get(name) : visibleValue;
      if (value !== undefined) values[name] = value;
    }
    return values;
  }

  private readonly pressAdd = (): void => {
    const { topScreen } = this.app;
    if (!topScreen.hasControl('add')) return;
    // The button gets a new idempotency key when the shop has responded. Until then, all presses have the same key, and
    // count as one press.
    const id = toChangeId('add', topScreen.getIdempotencyKey('add'));
    this.log.add('shopper', `presses ${id} on ${topScreen.path}`);
    const order = this.shop.memory.recordPress(id, 'add', {}, topScreen);
    // If the page has changed since any of these presses, the app may refuse to send the order.
    const { mustBeSent: mustEarlierPressBeSent = () => true } = order;
    const isPageUnchanged = this.createCheckThatSeenValuesRemain();
    order.mustBeSent = () => mustEarlierPressBeSent() && isPageUnchanged();
    topScreen.setOrPressControl('add', '');
  };

  /**
   * Returns a function that tells whether the page still shows the values that the shopper has read. The function
   * returns false if the shopper had no time to read them.
   */
  private createCheckThatSeenValuesRemain(): () => boolean {
    const { topScreen } = this.app;
    const readValues = topScreen.unambiguousVisibleValues;
    const searchText = topScreen.readControl('search');
    // If a response has changed the page less than half a second ago, the shopper hasn't read the new values.
    const wasTimeToRead = Date.now() - this.shop.lastResponseAt >= reactionTimeMs;
    return () => {
      // If another page is open now, the shopper can't see whether this page has changed.
      const isPageVisible = topScreen === this.app.topScreen;
      // After a restart, the app no longer knows which control is the search field, so a late response to an earlier
      // search may clear the text in it. Check that the text is still there.
      const isSearchKept = searchText === '' || topScreen.readControl('search') !== '';
      const areValuesKept = deepEqual(topScreen.unambiguousVisibleValues, readValues);
      return wasTimeToRead && isPageVisible && isSearchKept && areValuesKept;
    };
  }

  private readonly reloadPage = (): void => {
    this.log.add('shopper', 'reloads the page');
    this.app.topScreen.controller.sendChangesAndReloadWhenVisible();
  };

  private readonly openRandomPage = (): void => {
    const { random, log, app, kind } = this;
    // In the simulation, a cart is never open twice. Other pages may be in the stack more than once, but not twice in a
    // row.
    const excludedPages = kind.pages === 'carts' ? app.navigation.pagesInStack : app.navigation.pagesInStack.slice(-1);
    const isExcluded = ({ path, house }: PageLocation) =>
      excludedPages.some((page) => page.path === path && page.parameters.house === house);
    const next = random.of(getAllPageLocations(kind).filter((location) => !isExcluded(location)));
    if (!next) return;
    log.add('shopper', `opens ${next.path} ${next.house ?? ''}`);
    app.openPage(next.path, next.house);
  };

  /** Closes the page and opens another one immediately, without looking at the page below. */
  private readonly replacePage = (): void => {
    this.goBack();
    this.openRandomPage();
  };

  private readonly goBack = (): void => {
    if (this.app.navigation.pagesInStack.length < 2) return;
    this.log.add('shopper', 'goes back');
    this.app.goBack();
  };

  private readonly toggleNetwork = (): void => {
    const { shop, log, app } = this;
    shop.isOnline = !shop.isOnline;
    log.add('shopper', shop.isOnline ? 'is online again' : 'is offline');
    if (shop.isOnline) app.pages.resendFailedCallsAndReloadOutdatedPages();
  };

  private readonly putPhoneAway = (): void => {
    this.isAway = true;
    this.log.add('shopper', 'puts the phone away');
    this.app.moveToBackground();
  };

  /**
   * Reloads the browser page, possibly while a change is pending. The shopper may then order from a page that was
   * loaded without this change.
   */
  private readonly reloadBrowser = (): void => {
    const { log, app } = this;
    // The browser isn't reloaded while an order is pending. The order might reach the shop after the reload, and the
    // simulation couldn't tell which values this order should contain.
    const isOrderPending = app.queue.unfinishedUserChangesOfSession.some(({ call }) => call.role === 'order');
    if (!this.hasAppRunForFiveSeconds || isOrderPending) return;
    app.moveToBackground();
    app.unmountScreensAndMarkAsDead();
    log.add('shopper', 'reloads the browser page');
    this.startAppAgainWithOpenPages();
    this.actAfterPause([500, 1000, 2000, 3000], this.pressOrder);
  };

  /** Returns to the app after a break. If the phone has ended the app in the meantime, starts the app again. */
  private async reopenOrRestartAppAfterPause(): Promise<void> {
    const { random, log, app } = this;
    this.isAway = false;
    const mayEnd = this.kind.appInBackground === 'may end' && this.hasAppRunForFiveSeconds;
    const hasEnded = mayEnd && random.chance(0.5);
    const pauseMs = random.of([0, 5000, 100_000]);
    await advanceTime(pauseMs);
    if (hasEnded) {
      this.restartAppAndForgetExpiredChoices(pauseMs);
    } else {
      log.add('shopper', 'returns to the app');
      app.returnToForeground();
    }
  }

  private restartAppAndForgetExpiredChoices(elapsedPauseMs: number): void {
    this.app.unmountScreensAndMarkAsDead();
    // The app doesn't resend changes that are older than a minute, because the shopper may have changed the same value
    // on another phone. So stop expecting these choices to reach the shop.
    if (elapsedPauseMs > 60_000) this.shop.memory.expectedChoices.clear();
    this.log.add('shopper', 'starts the app again');
    this.startAppAgainWithOpenPages();
  }

  /**
   * The simulated phone lets the app run for at least five seconds before it ends or reloads the app. This gives the
   * app time to tell the shopper which changes were lost in the previous restart.
   */
  private get hasAppRunForFiveSeconds(): boolean {
    return Date.now() - this.appStartedAt > 5000;
  }

  private startAppAgainWithOpenPages(): void {
    this.appStartedAt = Date.now();
    // Until the shop responds, the restarted page may show older values. So the checks don't expect the latest choices
    // on this page.
    this.shop.memory.latestChoices.clear();
    const openPages = this.app.navigation.pagesInStack.map((page) => ({ ...page, valid: true }));
    this.app = startApp(this.device, this.shop, this.log, openPages);
  }

  /**
   * Signs in again after the session has ended. The sign-in page has replaced the app, so the app starts anew. It opens
   * the same page, and restores what the shopper had entered there.
   */
  private async signInAndRestartApp(): Promise<void> {
    const { shop, log, app } = this;
    // The app decides now which values to restore. A request that is still on its way may change the shop's values
    // while the shopper signs in.
    const valuesAtSignOut = shop.storedValues;
    app.unmountScreensAndMarkAsDead();
    const signInDurationMs = 10_000;
    await advanceTime(signInDurationMs);
    shop.memory.forgetOrdersAndUnreadRefusals();
    shop.memory.expectUnstoredChoicesInNextOrder(valuesAtSignOut);
    shop.isSignedIn = true;
    log.add('shopper', 'signs in again');
    this.app = startApp(this.device, shop, log, app.navigation.pagesInStack, app.formAtSignOut);
    await advanceTime(3000);
  }
}
