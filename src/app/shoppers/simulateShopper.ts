import { vi } from 'vitest';
import { Random } from '../../../tests/random';
import { emptyResult, mayHaveSucceeded } from '../../engine/actions/response';
import { CauseChain } from '../../engine/state/causeChain';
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

class SimulatedShopper {
  private isAway = false;
  private appStartedAt = 0;
  private lastNumber = 0;
  /** The number of actions so far, to notice whether the shopper has done something else in the meantime. */
  private actionCount = 0;
  /**
   * The latest value that the shopper has set in each control since the last check, and the page or tray in which they
   * set it.
   */
  private readonly latestChoices = new Map<string, { readonly value: string; readonly place: string }>();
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
      if (this.app.getFormAtSignOut()) await this.signInAgain();
      else if (!this.isAway) this.doRandomAction();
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
      await this.signInAgain();
    }
    let requests = 0;
    for (let time = 0; time < 2; time++) {
      this.app.pages.sendUnsentAndRetryLoads();
      await advanceTime(30_000);
      requests = shop.requestCount;
      await advanceTime(30_000);
    }
    if (shop.requestCount > requests) log.addFault('it asks on and on');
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
    for (const choice of shop.expectedChoices) {
      const [name, value] = choice;
      // If the app was restarted, a lost change is only sent once more. No page waits for the result, so the change may
      // be lost for good.
      const { appInBackground, reloadsBrowser } = this.kind;
      const isLost = (appInBackground === 'may end' || reloadsBrowser) && shop.lostChanges.has(String(choice));
      const isGone = name === shop.storedValues.soldOut;
      const isFound = shop.unsentChoices.has(name) && app.screen.visibleValues[name] === value;
      if (
        shop.storedValues[name] !== value &&
        !shop.refusedChanges.has(String(choice)) &&
        !isLost &&
        !isGone &&
        !isFound
      )
        log.addFault(`the shop has never heard of ${name} ${value}`);
    }
    for (const name of shop.unreadRefusals.keys()) log.addFault(`nobody has said that ${name} was refused`);
    for (const [order, { arrivalCount, outcome, isReportedAsUncertain }] of shop.orders) {
      // If an order may have arrived and the shopper isn't told, they would order again.
      const mayHaveArrived = outcome === undefined || mayHaveSucceeded({ ...emptyResult, outcome });
      if (mayHaveArrived && !isReportedAsUncertain)
        log.addFault(`nobody heard of ${order}, which arrived ${arrivalCount} times: ${outcome}`);
    }
    while (app.navigation.pages.length > 1 && log.faults.length === 0) {
      log.add('all is well, goes back');
      app.closeTop();
      await advanceTime(20_000);
      await this.comparePageAndTrayWithShop();
    }
    shop.changedOnOtherPhone.clear();
    this.latestChoices.clear();
    if (!hasOnePage(this.kind) || log.faults.length > 0) return;
    app.screen.controller.reloadNowOrLater('quietly');
    await advanceTime(10_000);
    this.compareScreenWithShop(shop.stock);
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
    for (let left = durationMs; left >= 0; left -= 500) {
      await advanceTime(Math.min(left, 500));
      if (!this.isAway) this.checkPageShowsLatestChoices();
    }
  }

  /**
   * Checks that the page shows the latest choices of the shopper, even while requests are pending or after the page was
   * opened again.
   */
  private checkPageShowsLatestChoices(): void {
    const { shop, log, kind } = this;
    // One of the three pages can be open twice, with different values.
    if (kind.pages === 'three') return;
    const { screen } = this.app;
    for (const [name, shown] of Object.entries(screen.visibleValues)) {
      const chosenFor = this.controlsByChosenValue.get(shown) ?? name;
      if (chosenFor !== name) log.addFault(`${name} shows what was chosen for ${chosenFor}`);
      const { value, place } = this.latestChoices.get(name) ?? {};
      const isWanted =
        place === screen.path && value === shop.expectedChoices.get(name) && !shop.changedOnOtherPhone.has(name);
      // "wrap" is set by a button, not an input, so its value is lost when the page is closed.
      if (isWanted && removeHousePrefix(name) !== 'wrap' && shown !== value)
        log.addFault(`${place} shows ${name} ${shown}, and ${value} was chosen`);
    }
  }

  private doRandomAction(): void {
    CauseChain.startAtUserInput();
    this.actionCount++;
    const { random, kind } = this;
    const many = <T>(times: number, act: T) => Array.from({ length: times }, () => act);
    const far = [...many(4, this.openRandomPage), ...many(2, this.goBack), this.toggleNetwork];
    const again = [...many(6, this.replacePage), this.openRandomPage, this.goBack, this.toggleNetwork];
    const ways = hasOnePage(kind) ? [this.reloadPage] : kind.pages === 'carts' ? again : far;
    const leaving = [
      ...(kind.appInBackground ? [this.putPhoneAway] : []),
      ...(kind.reloadsBrowser ? [this.reloadBrowser] : []),
    ];
    const others = kind.hasOtherPhone ? [this.changeOnOtherPhone] : [];
    const trays = this.app.screen.hasControl('tray', '') ? many(3, this.openOrCloseTray) : [];
    const near = [...many(9, this.setRandomControl), ...many(3, this.pressOrder)];
    if (this.app.screen.prefixOfOpenTray === trayPrefix) random.of([...near, ...trays, ...leaving, ...others])();
    else random.of([...near, this.pressAdd, ...ways, ...leaving, ...others, ...trays])();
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
    const { random, log, shop, kind } = this;
    const { screen } = this.app;
    const names = getControlNamesByPath(kind)[screen.path]?.filter((name) => screen.hasControl(name)) ?? [];
    if (names.length === 0) return;
    // If the page calculates totals, the amounts are set more often than the other controls.
    const name = random.of(kind.calculates ? [...names, ...productNames, ...productNames] : names);
    const [on, off] = name === 'wrap' ? ['yes', 'no'] : ['true', 'false'];
    const isTurned = name === 'wrap' || chipNames.includes(name);
    const value = isTurned ? (screen.readControl(name) === on ? off : on) : String(++this.lastNumber);
    log.add(`sets ${name} ${value} on ${screen.prefixOfOpenTray}${screen.path} ${screen.house ?? ''}`);
    const known = prefixWithHouse(name, screen.house);
    const isTold = name in initialControlValues && !isSentOnlyWithOrder(name, screen.house);
    if (isTold) shop.expectedChoices.set(known, value);
    if (!isTurned) this.controlsByChosenValue.set(value, known);
    this.latestChoices.set(known, { value, place: screen.prefixOfOpenTray + screen.path });
    if (isSentOnlyWithOrder(name, screen.house)) shop.unsentChoices.set(known, value);
    else shop.unsentChoices.delete(known);
    screen.setOrPressControl(name, value);
  };

  private readonly pressOrder = (): void => this.pressOrderAfterReading(this.readValuesOnPageAndInTray());

  /** Presses "Order" shortly after a refusal. The shopper has only read the values that were visible before it. */
  private readonly orderBeforeReadingRefusal = (): void => {
    const [{ screen }, shown] = [this.app, this.readValuesOnPageAndInTray()];
    this.runLaterUnlessActive(
      [0, 50, 250, 400],
      () => screen === this.app.screen && this.pressOrderAfterReading(shown),
    );
  };

  /** Calls `act` after one of these delays, unless the shopper does something else first. */
  private runLaterUnlessActive(possibleDelaysMs: readonly number[], act: () => void): void {
    const { actionCount } = this;
    setTimeout(() => actionCount === this.actionCount && act(), this.random.of(possibleDelaysMs));
  }

  private readValuesOnPageAndInTray(): Values {
    // A value that was chosen in the tray reaches the page a moment later, so the chosen value is used here.
    return Object.fromEntries(
      Object.entries(this.app.screen.visibleValues).flatMap(([name, value]) => {
        const chosen = this.latestChoices.get(name)?.place.startsWith(trayPrefix)
          ? this.shop.expectedChoices.get(name)
          : value;
        return chosen === undefined ? [] : [[name, chosen]];
      }),
    );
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
    const { visibleValues } = screen;
    // The button gets a new key when the shop has responded. Until then, all presses count as the same one.
    const order = shop.orders.get(press) ?? { shownValues: {}, isPageOpen: () => !screen.isClosed, arrivalCount: 0 };
    const isRetry = order.isRetry || shop.unreadRefusals.get('add')?.hasCome === true;
    const { isAsRead: wasAsRead = () => true } = order;
    // If the page has closed, the shopper can't see whether it has changed.
    const isAsRead = () => wasAsRead() && screen === this.app.screen && deepEqual(screen.visibleValues, visibleValues);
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
    const open = app.navigation.pages.slice(kind.pages === 'carts' ? 0 : -1);
    const isOpen = ({ path, house }: PageLocation) =>
      open.some((page) => page.path === path && page.parameters.house === house);
    const next = random.of(getAllPageLocations(kind).filter((place) => !isOpen(place)));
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
    if (this.app.navigation.pages.length < 2) return;
    this.log.add('goes back');
    this.app.closeTop();
  };

  private readonly toggleNetwork = (): void => {
    const { shop, log, app } = this;
    shop.isOnline = !shop.isOnline;
    log.add(shop.isOnline ? 'has network again' : 'has no network');
    if (shop.isOnline) app.pages.sendUnsentAndRetryLoads();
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
    // A pending order may still reach the shop at any time after the reload, and the app never sends orders again. The
    // simulation couldn't tell which values it should have.
    if (!this.hasAppRunForFiveSeconds || app.queue.unconfirmedChanges.some(({ call }) => call.role === 'order')) return;
    app.moveToBackground();
    app.stop();
    log.add('reloads the page in the browser');
    this.restartAppWithOpenPages();
    this.runLaterUnlessActive([500, 1000, 2000, 3000], this.pressOrder);
  };

  private async returnToAppOrRestartIt(): Promise<void> {
    const { random, shop, log, app } = this;
    this.isAway = false;
    const isOver = this.kind.appInBackground === 'may end' && this.hasAppRunForFiveSeconds && random.chance(0.5);
    const pause = random.of([0, 5000, 100_000]);
    await advanceTime(pause);
    if (!isOver) {
      log.add('is back');
      return app.returnToForeground();
    }
    app.stop();
    // The app doesn't send changes again that are older than a minute, as the shopper may have changed the same value
    // on another phone.
    if (pause > 60_000) shop.expectedChoices.clear();
    log.add('begins the app anew');
    this.restartAppWithOpenPages();
  }

  /** After five seconds the app has reported what became of the changes from before its start. */
  private get hasAppRunForFiveSeconds(): boolean {
    return Date.now() - this.appStartedAt > 5000;
  }

  /** Starts the app again with the pages that were open before. */
  private restartAppWithOpenPages(): void {
    this.appStartedAt = Date.now();
    // Until the shop responds, the restarted page may show older values.
    this.latestChoices.clear();
    const open = this.app.navigation.pages.map((page) => ({ ...page, valid: true }));
    this.app = startApp(this.phone, this.shop, this.log, open);
  }

  private async signInAgain(): Promise<void> {
    const { shop, log, app } = this;
    const [page] = app.navigation.pages;
    const { storedValues, unsentChoices } = shop;
    app.stop();
    await advanceTime(10_000);
    // A press of the "wrap" button is not repeated after a new sign-in. It has reached the shop or was lost. Amounts
    // are sent again, and all other values wait in their inputs for the next order.
    shop.expectedChoices.delete('wrap');
    for (const [name, { value }] of this.latestChoices)
      if (value !== storedValues[name] && name !== 'wrap' && !productNames.includes(name))
        unsentChoices.set(name, value);
    // The sign-in page has replaced the app, so it isn't known which results of their orders the shopper has read.
    shop.orders.clear();
    shop.unreadRefusals.clear();
    shop.isSignedIn = true;
    log.add('signs in again');
    this.app = startApp(this.phone, shop, log, page && [page], app.getFormAtSignOut());
    await advanceTime(3000);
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
    const found = [...shop.unsentChoices].filter(([name, value]) => screen.visibleValues[name] === value);
    const expectedValues = { ...shop.storedValues, ...Object.fromEntries(found) };
    for (const name of getControlNamesByPath(kind)[path] ?? []) {
      if (searchControls.includes(name)) {
        const [field, found = '', heart] = [
          screen.readControl(name),
          ...screen.readControl(`found ${name}`).split(' '),
        ];
        if (found !== field && !screen.showsRefusalOf(name))
          log.addFault(`${path} shows what was found for ${name} ${found}, and ${field} in the field`);
        if (heart !== undefined && heart !== shop.storedValues.wrap)
          log.addFault(`${path} has found a ${heart} of before`);
        continue;
      }
      if (screen.prefixOfOpenTray && !screen.hasControl(name)) continue;
      if (name === shop.storedValues.soldOut) {
        if (screen.hasControl(name)) log.addFault(`${path} still has ${name}, which is sold out`);
        continue;
      }
      const [known, text] = [prefixWithHouse(name, house), screen.readControl(name)];
      // A refused note stays in its field, so that the shopper can correct it.
      const isToCorrect = name === 'note' && shop.refusedChanges.has(`${known},${text}`);
      const { [known]: value } = expectedValues;
      if (text !== value && !isToCorrect)
        log.addFault(`${screen.prefixOfOpenTray}${path} shows ${known} ${text}, the shop has ${value}`);
    }
    for (const [name, value] of Object.entries(calculateCartState(expectedValues, stock, kind, house)))
      if (cartState?.get(name) !== value)
        log.addFault(`${path} calculates with ${name} ${cartState?.get(name)}, and not ${value}`);
  }
}
