import { vi } from 'vitest';
import { Random } from '../../../tests/random';
import { emptyResult, mayHaveSucceeded } from '../../engine/actions/response';
import { CauseChain } from '../../engine/state/causeChain';
import { reactionTimeMs } from '../../platform/timeLimits';
import { deepEqual } from '../../records/values';
import {
  calculateCartState,
  chipNames,
  getAllPageLocations,
  getControlNamesByPath,
  hasOnePage,
  initialControlValues,
  isSentOnlyWithOrder,
  type PageLocation,
  prefixWithHouse,
  productNames,
  removeHousePrefix,
  searchControls,
  trayPrefix,
  type Values,
} from './shopDocuments';
import type { ShopperKind } from './shopperKinds';
import { createSimulatedPhone, type SimulatedApp, type SimulatedPhone, startApp } from './simulatedPhone';
import { SimulatedShop } from './simulatedShop';
import { SimulationLog } from './simulationLog';

/**
 * Lets a random shopper use a shop on a bad network, restores the network, and checks that the app and the shop agree.
 * This happens up to three times. The same seed always gives the same walk.
 */
export async function simulateShopper(seed: number, kind: ShopperKind): Promise<SimulationLog> {
  const log = new SimulationLog();
  const shop = new SimulatedShop(kind, new Random(seed), log);
  const shopper = new SimulatedShopper(new Random(-seed), kind, shop, log);
  await advanceTime(10_000);
  for (let round = 0; round < 3 && log.faults.length === 0; round++) {
    await shopper.actRandomlyOnBadNetwork();
    await shopper.restoreNetworkAndWaitForRetries();
    await shopper.checkAppAgreesWithShop();
    if (kind.changesPrices) await shopper.placeOrderAndCheckSuccess();
  }
  shopper.stopApp();
  vi.clearAllTimers();
  return log;
}

const advanceTime = (durationMs: number) => vi.advanceTimersByTimeAsync(durationMs);

/** Repeats an action in a list, so that it is chosen more often. */
const repeat = <T>(times: number, action: T): readonly T[] => Array.from({ length: times }, () => action);

class SimulatedShopper {
  private isAway = false;
  private appStartedAt = 0;
  /** The last number that was used for a value or an order. */
  private lastNumber = 0;
  /** The number of actions so far, to notice whether the shopper has done something else in the meantime. */
  private actionCount = 0;
  /**
   * The latest value that the shopper has set in each control since the last check, and the page or tray in which they
   * set it.
   */
  private readonly latestChoices = new Map<string, { readonly value: string; readonly location: string }>();
  /**
   * The control for which each number was chosen. Each number is used only once, so that a value in the wrong control
   * is noticed.
   */
  private readonly controlsByChosenValue = new Map<string, string>();
  private readonly phone: SimulatedPhone;
  private app: SimulatedApp;

  constructor(
    private readonly random: Random,
    private readonly kind: ShopperKind,
    private readonly shop: SimulatedShop,
    private readonly log: SimulationLog,
  ) {
    this.phone = createSimulatedPhone(shop);
    this.app = startApp(this.phone, shop, log);
    if (kind.ordersBeforeReadingRefusals) shop.onRefusal = this.orderBeforeReadingRefusal;
  }

  async actRandomlyOnBadNetwork(): Promise<void> {
    const { random, shop } = this;
    shop.isReliable = false;
    for (let step = random.integerUpTo(14); step >= 0; step--) {
      if (this.app.getFormAtSignOut()) await this.signInAndRestartApp();
      else if (!this.isAway) this.doRandomActionUnlessJustStarted();
      else if (random.chance(0.7)) await this.returnToAppOrRestartIt();
      await this.waitAndCheckChoices(random.of([0, 0, 50, 400, 1500, 6000]));
    }
    if (this.isAway) await this.returnToAppOrRestartIt();
  }

  async restoreNetworkAndWaitForRetries(): Promise<void> {
    const { shop, log } = this;
    await advanceTime(30_000);
    log.add('all is well again');
    shop.isReliable = true;
    shop.isOnline = true;
    if (!shop.isSignedIn) {
      // The app must send a request first to notice that the session has ended.
      await advanceTime(20_000);
      await this.signInAndRestartApp();
    }
    // One attempt isn't always enough: after it, a change may still wait, or a page may show the results of an earlier
    // search.
    this.app.pages.resendChangesAndReloadOutdatedPages();
    await advanceTime(60_000);
    this.app.pages.resendChangesAndReloadOutdatedPages();
    await advanceTime(30_000);
    const expectedRequestCount = shop.requestCount;
    await advanceTime(30_000);
    if (shop.requestCount > expectedRequestCount) log.addFault('it asks on and on');
  }

  /**
   * Checks that the app shows what the shop has stored, and that the shopper knows about each change and order that
   * failed.
   */
  async checkAppAgreesWithShop(): Promise<void> {
    const { shop, log, app } = this;
    if (app.queue.hasUnansweredCalls) log.addFault('still busy');
    if (app.queue.unconfirmedChanges.length > 0) log.addFault('something still waits');
    if (app.screen.prefixOfOpenTray === trayPrefix) await this.openOrCloseTray();
    await this.comparePageAndTrayWithShop();
    this.checkShopHasLatestChoices();
    this.checkShopperKnowsResults();
    await this.checkPagesBelow();
    shop.changedOnOtherPhone.clear();
    this.latestChoices.clear();
    if (!hasOnePage(this.kind) || log.faults.length > 0) return;
    app.screen.controller.reloadNowOrLater('quietly');
    await advanceTime(10_000);
    this.compareScreenWithShop(shop.stock);
  }

  private checkShopHasLatestChoices(): void {
    const { shop, log } = this;
    for (const [name, value] of shop.expectedChoices) {
      const isStored = shop.storedValues[name] === value;
      if (!isStored && !this.mayShopMissChoice(name, value))
        log.addFault(`the shop has never heard of ${name} ${value}`);
    }
  }

  /** Whether there is a good reason why the shop hasn't stored a choice. */
  private mayShopMissChoice(name: string, value: string): boolean {
    const { shop, app, kind } = this;
    const change = `${name},${value}`;
    if (name === shop.storedValues.soldOut || shop.refusedChanges.has(change)) return true;
    // After a restart, the app sends an unconfirmed change only once more. If that request is lost, too, the change is
    // lost for good.
    const mayRestart = kind.appInBackground === 'may end' || kind.reloadsBrowser;
    if (mayRestart && shop.lostChanges.has(change)) return true;
    const waitsForOrder = shop.unsentChoices.has(name);
    return waitsForOrder && app.screen.unambiguousVisibleValues[name] === value;
  }

  private checkShopperKnowsResults(): void {
    const { shop, log } = this;
    for (const name of shop.unreadRefusals.keys()) log.addFault(`nobody has said that ${name} was refused`);
    for (const [order, { arrivalCount, outcome, isReportedAsUncertain }] of shop.orders) {
      // If an order may have arrived and the shopper isn't told, they would order again.
      const mayHaveArrived = outcome === undefined || mayHaveSucceeded({ ...emptyResult, outcome });
      if (mayHaveArrived && !isReportedAsUncertain)
        log.addFault(`nobody heard of ${order}, which arrived ${arrivalCount} times: ${outcome}`);
    }
  }

  /** Closes the open pages one after the other, and compares the page below with the shop. */
  private async checkPagesBelow(): Promise<void> {
    const { log, app } = this;
    while (app.navigation.pagesInStack.length > 1 && log.faults.length === 0) {
      log.add('all is well, goes back');
      app.closeTop();
      await advanceTime(20_000);
      await this.comparePageAndTrayWithShop();
    }
  }

  /** Places an order with what the page shows. The order must succeed, whatever was refused before. */
  async placeOrderAndCheckSuccess(): Promise<void> {
    this.pressOrder();
    const order = `order,${this.lastNumber}`;
    await advanceTime(10_000);
    const { outcome } = this.shop.orders.get(order) ?? {};
    if (outcome !== 'done') this.log.addFault(`${order} can't be placed: ${outcome}`);
  }

  stopApp(): void {
    this.app.stop();
  }

  private async waitAndCheckChoices(durationMs: number): Promise<void> {
    for (let remainingMs = durationMs; remainingMs >= 0; remainingMs -= 500) {
      await advanceTime(Math.min(remainingMs, 500));
      if (!this.isAway) this.checkPageShowsLatestChoices();
    }
  }

  /**
   * Checks that the page shows the latest choices of the shopper, even while requests are pending or after the page was
   * opened again.
   */
  private checkPageShowsLatestChoices(): void {
    // In a shop with three pages, one page can be open twice with different values, so the values aren't checked.
    if (this.kind.pages === 'three') return;
    for (const [name, shown] of Object.entries(this.app.screen.unambiguousVisibleValues)) {
      const chosenFor = this.controlsByChosenValue.get(shown) ?? name;
      if (chosenFor !== name) this.log.addFault(`${name} shows what was chosen for ${chosenFor}`);
      this.checkLatestChoiceIsShown(name, shown);
    }
  }

  private checkLatestChoiceIsShown(name: string, shown: string): void {
    const { shop, log } = this;
    const { value, location } = this.latestChoices.get(name) ?? {};
    const wasChosenOnThisPage = location === this.app.screen.path;
    // "wrap" is set by a button, not an input, so its value is lost when the page is closed.
    const isKeptByInput = removeHousePrefix(name) !== 'wrap';
    if (shown === value || !wasChosenOnThisPage || !isKeptByInput) return;
    const isStillExpected = value === shop.expectedChoices.get(name) && !shop.changedOnOtherPhone.has(name);
    if (isStillExpected) log.addFault(`${location} shows ${name} ${shown}, and ${value} was chosen`);
  }

  private doRandomActionUnlessJustStarted(): void {
    // Right after a restart of the app, the shopper can't have read the page yet. The app needs this time, too, to find
    // the changes that its previous run has left.
    if (Date.now() - this.appStartedAt < reactionTimeMs) return;
    CauseChain.startAtUserInput();
    this.actionCount++;
    const { random, kind } = this;
    const isTrayOpen = this.app.screen.prefixOfOpenTray === trayPrefix;
    const actionsOnControls = [...repeat(9, this.setRandomControl), ...repeat(3, this.pressOrder)];
    const trayActions = this.app.screen.hasControl('tray', '') ? repeat(3, this.openOrCloseTray) : [];
    const leavingActions = [
      ...(kind.appInBackground ? [this.putPhoneAway] : []),
      ...(kind.reloadsBrowser ? [this.reloadBrowser] : []),
    ];
    const otherActions = kind.hasOtherPhone ? [this.changeOnOtherPhone] : [];
    const actions = isTrayOpen
      ? [...actionsOnControls, ...trayActions, ...leavingActions, ...otherActions]
      : [
          ...actionsOnControls,
          this.pressAdd,
          ...this.navigationAndNetworkActions,
          ...leavingActions,
          ...otherActions,
          ...trayActions,
        ];
    random.of(actions)();
  }

  private get navigationAndNetworkActions(): readonly (() => void)[] {
    if (hasOnePage(this.kind)) return [this.reloadPage];
    if (this.kind.pages === 'carts')
      return [...repeat(6, this.replacePage), this.openRandomPage, this.goBack, this.toggleNetwork];
    return [...repeat(4, this.openRandomPage), ...repeat(2, this.goBack), this.toggleNetwork];
  }

  private readonly openOrCloseTray = (): Promise<unknown> => {
    const { log, app } = this;
    const isOpen = app.screen.prefixOfOpenTray === trayPrefix;
    log.add(isOpen ? 'closes the tray' : 'opens the tray');
    if (isOpen) app.navigation.closeTop();
    else app.screen.setOrPressControl('tray', '');
    return advanceTime(0);
  };

  private readonly changeOnOtherPhone = (): void => {
    this.shop.changeRandomChoiceFromOtherPhone(String(++this.lastNumber));
  };

  private readonly setRandomControl = (): void => {
    const { random, log, kind } = this;
    const { screen } = this.app;
    const names = getControlNamesByPath(kind)[screen.path]?.filter((name) => screen.hasControl(name)) ?? [];
    if (names.length === 0) return;
    // If the page calculates totals, the amounts are set more often than the other controls.
    const name = random.of(kind.calculates ? [...names, ...productNames, ...productNames] : names);
    const value = this.chooseNextValue(name);
    log.add(`sets ${name} ${value} on ${screen.prefixOfOpenTray}${screen.path} ${screen.house ?? ''}`);
    this.rememberChoice(name, value);
    screen.setOrPressControl(name, value);
  };

  /** Returns the opposite value for a control with two values, and a new number for all others. */
  private chooseNextValue(controlName: string): string {
    if (!hasTwoValues(controlName)) return String(++this.lastNumber);
    const [on, off] = controlName === 'wrap' ? ['yes', 'no'] : ['true', 'false'];
    return this.app.screen.readControl(controlName) === on ? off : on;
  }

  private rememberChoice(controlName: string, value: string): void {
    const { expectedChoices, unsentChoices } = this.shop;
    const { house, path, prefixOfOpenTray } = this.app.screen;
    const name = prefixWithHouse(controlName, house);
    this.latestChoices.set(name, { value, location: prefixOfOpenTray + path });
    // Several controls can have a value such as "yes", but each number was only chosen for one of them.
    if (!hasTwoValues(controlName)) this.controlsByChosenValue.set(value, name);
    if (isSentOnlyWithOrder(controlName, house)) {
      unsentChoices.set(name, value);
      return;
    }
    unsentChoices.delete(name);
    const isStoredByShop = controlName in initialControlValues;
    if (isStoredByShop) expectedChoices.set(name, value);
  }

  private readonly pressOrder = (): void => this.pressOrderAfterReading(this.readValuesOnPageAndInTray());

  /** Presses "Order" shortly after a refusal. The shopper has only read the values that were visible before it. */
  private readonly orderBeforeReadingRefusal = (): void => {
    const { screen } = this.app;
    const shownValues = this.readValuesOnPageAndInTray();
    this.runLaterUnlessActive([0, 50, 250, 400], () => {
      if (screen === this.app.screen) this.pressOrderAfterReading(shownValues);
    });
  };

  /** Calls `act` after one of these delays, unless the shopper does something else first. */
  private runLaterUnlessActive(possibleDelaysMs: readonly number[], act: () => void): void {
    const { actionCount } = this;
    const actUnlessActive = () => {
      if (actionCount === this.actionCount) act();
    };
    setTimeout(actUnlessActive, this.random.of(possibleDelaysMs));
  }

  private readValuesOnPageAndInTray(): Values {
    const values: Record<string, string> = {};
    for (const [name, visibleValue] of Object.entries(this.app.screen.unambiguousVisibleValues)) {
      // A value that was chosen in the tray reaches the page a moment later, so the chosen value is used here.
      const wasChosenInTray = this.latestChoices.get(name)?.location.startsWith(trayPrefix);
      const value = wasChosenInTray ? this.shop.expectedChoices.get(name) : visibleValue;
      if (value !== undefined) values[name] = value;
    }
    return values;
  }

  private pressOrderAfterReading(shownValues: Values): void {
    const { log, shop } = this;
    const { screen } = this.app;
    if (!screen.hasControl('order')) return;
    const order = String(++this.lastNumber);
    log.add(`presses order,${order} on ${screen.path}, seeing ${JSON.stringify(shownValues)}`);
    const controlsSentWithOrder = Object.keys(shownValues).filter(
      (name) => shownValues[name] === shop.unsentChoices.get(name),
    );
    const isRetry = shop.unreadRefusals.get('order')?.hasCome === true;
    shop.orders.set(`order,${order}`, {
      shownValues,
      controlsSentWithOrder,
      isPageOpen: () => !screen.isClosed,
      arrivalCount: 0,
      isRetry,
    });
    screen.setOrPressControl('order', order);
  }

  private readonly pressAdd = (): void => {
    const { log, shop } = this;
    const { screen } = this.app;
    const press = `add,${screen.getIdOfNextPress('add')}`;
    if (!screen.hasControl('add')) return;
    log.add(`presses ${press} on ${screen.path}`);
    const { unambiguousVisibleValues } = screen;
    // The button gets a new key when the shop has responded. Until then, all presses count as the same one.
    const order = shop.orders.get(press) ?? { shownValues: {}, isPageOpen: () => !screen.isClosed, arrivalCount: 0 };
    const isRetry = order.isRetry || shop.unreadRefusals.get('add')?.hasCome === true;
    const { isAsRead: isAsReadBefore = () => true } = order;
    // A response may have changed the page a moment ago. The shopper then presses the button before they have read it.
    const isPageRead = Date.now() - shop.lastResponseAt >= reactionTimeMs;
    const isAsRead = () => {
      if (!isPageRead) return false;
      // If the page has closed, the shopper can't see whether it has changed.
      const isPageVisible = screen === this.app.screen;
      return isAsReadBefore() && isPageVisible && deepEqual(screen.unambiguousVisibleValues, unambiguousVisibleValues);
    };
    shop.orders.set(press, Object.assign(order, { isAsRead, isRetry }));
    screen.setOrPressControl('add', '');
  };

  private readonly reloadPage = (): void => {
    this.log.add('loads the page again');
    this.app.screen.controller.reloadNowOrLater();
  };

  private readonly openRandomPage = (): void => {
    const { random, log, app, kind } = this;
    // In the simulation, a cart is never open twice.
    const excludedPages = app.navigation.pagesInStack.slice(kind.pages === 'carts' ? 0 : -1);
    const isExcluded = ({ path, house }: PageLocation) =>
      excludedPages.some((page) => page.path === path && page.parameters.house === house);
    const next = random.of(getAllPageLocations(kind).filter((location) => !isExcluded(location)));
    if (!next) return;
    log.add(`opens ${next.path} ${next.house ?? ''}`);
    app.openPage(next.path, next.house);
  };

  /** Closes the page and opens another one immediately, without looking at the page below. */
  private readonly replacePage = (): void => {
    this.goBack();
    this.openRandomPage();
  };

  private readonly goBack = (): void => {
    if (this.app.navigation.pagesInStack.length < 2) return;
    this.log.add('goes back');
    this.app.closeTop();
  };

  private readonly toggleNetwork = (): void => {
    const { shop, log, app } = this;
    shop.isOnline = !shop.isOnline;
    log.add(shop.isOnline ? 'has network again' : 'has no network');
    if (shop.isOnline) app.pages.resendChangesAndReloadOutdatedPages();
  };

  private readonly putPhoneAway = (): void => {
    this.isAway = true;
    this.log.add('puts the phone away');
    this.app.moveToBackground();
  };

  /**
   * Reloads the browser page, possibly while a change is pending. The shopper may then order from a page that was
   * loaded without this change.
   */
  private readonly reloadBrowser = (): void => {
    const { log, app } = this;
    // A pending order may still reach the shop at any time after the reload, and the app never sends an order again.
    // The simulation couldn't tell which values such an order should contain.
    const isOrderPending = app.queue.unconfirmedChanges.some(({ call }) => call.role === 'order');
    if (!this.hasAppRunForFiveSeconds || isOrderPending) return;
    app.moveToBackground();
    app.stop();
    log.add('reloads the page in the browser');
    this.restartAppWithOpenPages();
    this.runLaterUnlessActive([500, 1000, 2000, 3000], this.pressOrder);
  };

  private async returnToAppOrRestartIt(): Promise<void> {
    const { random, shop, log, app } = this;
    this.isAway = false;
    const mayEnd = this.kind.appInBackground === 'may end' && this.hasAppRunForFiveSeconds;
    const hasEnded = mayEnd && random.chance(0.5);
    const pauseMs = random.of([0, 5000, 100_000]);
    await advanceTime(pauseMs);
    if (!hasEnded) {
      log.add('is back');
      return app.returnToForeground();
    }
    app.stop();
    // The app doesn't resend changes that are older than a minute, because the shopper may have changed the same value
    // on another phone.
    if (pauseMs > 60_000) shop.expectedChoices.clear();
    log.add('begins the app anew');
    this.restartAppWithOpenPages();
  }

  /**
   * The phone only ends or reloads the app after this time. By then, the app has told the shopper what became of the
   * changes from before its last start.
   */
  private get hasAppRunForFiveSeconds(): boolean {
    return Date.now() - this.appStartedAt > 5000;
  }

  /** Starts the app again with the pages that were open before. */
  private restartAppWithOpenPages(): void {
    this.appStartedAt = Date.now();
    // Until the shop responds, the restarted page may show older values, so the latest choices aren't expected on it.
    this.latestChoices.clear();
    const openPages = this.app.navigation.pagesInStack.map((page) => ({ ...page, valid: true }));
    this.app = startApp(this.phone, this.shop, this.log, openPages);
  }

  private async signInAndRestartApp(): Promise<void> {
    const { shop, log, app } = this;
    const [firstPage] = app.navigation.pagesInStack;
    const valuesAtSignOut = shop.storedValues;
    app.stop();
    // Requests that were already sent can still reach the shop during this time.
    await advanceTime(10_000);
    this.expectOnlyWhatSurvivesSignIn(valuesAtSignOut);
    shop.isSignedIn = true;
    log.add('signs in again');
    this.app = startApp(this.phone, shop, log, firstPage && [firstPage], app.getFormAtSignOut());
    await advanceTime(3000);
  }

  /** Adapts what the shopper expects of the shop, because a new sign-in restarts the app. */
  private expectOnlyWhatSurvivesSignIn(valuesAtSignOut: Values): void {
    const { expectedChoices, unsentChoices, orders, unreadRefusals } = this.shop;
    // A press of the "wrap" button is not repeated after a new sign-in. It has reached the shop or was lost. Amounts
    // are sent again, and all other values wait in their inputs for the next order.
    expectedChoices.delete('wrap');
    for (const [name, { value }] of this.latestChoices) {
      const waitsForOrder = name !== 'wrap' && !productNames.includes(name);
      if (waitsForOrder && value !== valuesAtSignOut[name]) unsentChoices.set(name, value);
    }
    // The sign-in page has replaced the app, so it isn't known which results of their orders the shopper has read.
    orders.clear();
    unreadRefusals.clear();
  }

  private async comparePageAndTrayWithShop(): Promise<void> {
    const { screen } = this.app;
    if (this.shop.changedOnOtherPhone.size > 0) {
      screen.controller.reloadNowOrLater();
      await advanceTime(10_000);
    }
    this.compareScreenWithShop();
    if (!screen.hasControl('tray')) return;
    await this.openOrCloseTray();
    this.compareScreenWithShop();
    await this.openOrCloseTray();
  }

  /**
   * Checks that the top page shows the values of the shop and has calculated its totals from them. The page needn't
   * know yet how much of the stock other customers have bought.
   */
  private compareScreenWithShop(stock = Number(this.app.screen.cartState?.get('stock'))): void {
    const { shop, log, kind } = this;
    const { screen } = this.app;
    const { path, house, cartState } = screen;
    // Values that were restored after a new sign-in stay on the page until they are sent with the next order.
    const restoredValues = [...shop.unsentChoices].filter(
      ([name, value]) => screen.unambiguousVisibleValues[name] === value,
    );
    const expectedValues = { ...shop.storedValues, ...Object.fromEntries(restoredValues) };
    for (const name of getControlNamesByPath(kind)[path] ?? []) {
      if (searchControls.includes(name)) this.checkSearchResult(name);
      else this.checkControl(name, expectedValues[prefixWithHouse(name, house)]);
    }
    for (const [name, value] of Object.entries(calculateCartState(expectedValues, stock, kind, house)))
      if (cartState?.get(name) !== value)
        log.addFault(`${path} calculates with ${name} ${cartState?.get(name)}, and not ${value}`);
  }

  private checkSearchResult(controlName: string): void {
    const { shop, log } = this;
    const { screen } = this.app;
    const searchValue = screen.readControl(controlName);
    // In a searchable list, the text of a result consists of the search value and the value of "wrap".
    const [foundValue = '', wrap] = screen.readControl(`found ${controlName}`).split(' ');
    if (foundValue !== searchValue && !screen.showsRefusalOf(controlName))
      log.addFault(
        `${screen.path} shows what was found for ${controlName} ${foundValue}, and ${searchValue} in the field`,
      );
    if (wrap !== undefined && wrap !== shop.storedValues.wrap)
      log.addFault(`${screen.path} has found a ${wrap} of before`);
  }

  private checkControl(controlName: string, expectedValue: string | undefined): void {
    const { shop, log } = this;
    const { screen } = this.app;
    const { path, prefixOfOpenTray } = screen;
    const isOnlyOnPage = prefixOfOpenTray !== '' && !screen.hasControl(controlName);
    if (isOnlyOnPage) return;
    if (controlName === shop.storedValues.soldOut) {
      if (screen.hasControl(controlName)) log.addFault(`${path} still has ${controlName}, which is sold out`);
      return;
    }
    const name = prefixWithHouse(controlName, screen.house);
    const shownValue = screen.readControl(controlName);
    // A refused note stays in its field, so that the shopper can correct it.
    const isRefusedNote = controlName === 'note' && shop.refusedChanges.has(`${name},${shownValue}`);
    if (shownValue !== expectedValue && !isRefusedNote)
      log.addFault(`${prefixOfOpenTray}${path} shows ${name} ${shownValue}, the shop has ${expectedValue}`);
  }
}

/** Whether a press switches the control between two values. */
function hasTwoValues(controlName: string): boolean {
  return controlName === 'wrap' || chipNames.includes(controlName);
}
