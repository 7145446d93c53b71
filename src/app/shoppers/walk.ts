import { vi } from 'vitest';
import { Random } from '../../../tests/random';
import { emptyResult, mayHaveSucceeded } from '../../engine/actions/response';
import { CauseChain } from '../../engine/state/causeChain';
import { deepEqual } from '../../records/values';
import { Diary } from './diary';
import {
  about,
  amounts,
  chips,
  entriesOf,
  first,
  hasOnePage,
  inTray,
  isForOrders,
  looks,
  nameOnPage,
  type Place,
  pagesOf,
  placesOf,
  type Values,
} from './documents';
import type { Kind } from './kinds';
import { type App, newPhone, type Phone, startApp } from './phone';
import { Shop } from './shop';

/** A shopper goes through a shop on a bad network. Whenever all is calm again, everything has to agree. */
export async function walk(seed: number, kind: Kind): Promise<Diary> {
  const diary = new Diary();
  const shop = new Shop(kind, new Random(seed), diary);
  const shopper = new Shopper(new Random(-seed), kind, shop, diary);
  await pass(10_000);
  for (let round = 0; round < 3 && diary.faults.length === 0; round++) {
    await shopper.goShopping();
    await shopper.calmDown();
    await shopper.lookAround();
    if (kind.changesPrices) await shopper.orderCalmly();
  }
  shopper.end();
  vi.clearAllTimers();
  return diary;
}

const pass = (time: number) => vi.advanceTimersByTimeAsync(time);

class Shopper {
  private isAway = false;
  private begunAt = 0;
  private last = 0;
  /** How often they have done anything. */
  private steps = 0;
  /** What they have set since all was calm, and where: on which page, or in its tray. */
  private readonly latest = new Map<string, { readonly value: string; readonly place: string }>();
  /** No two numbers are the same. */
  private readonly chosenFor = new Map<string, string>();
  private readonly phone: Phone;
  private app: App;

  constructor(
    private readonly random: Random,
    private readonly kind: Kind,
    private readonly shop: Shop,
    private readonly diary: Diary,
  ) {
    this.phone = newPhone(shop);
    this.app = startApp(this.phone, shop, diary);
    if (kind.isHasty) shop.onRefusal = this.orderUnread;
  }

  async goShopping(): Promise<void> {
    const { random, shop } = this;
    shop.isGood = false;
    for (let step = random.integerUpTo(14); step >= 0; step--) {
      if (this.app.left()) await this.signInAgain();
      else if (!this.isAway) this.act();
      else if (random.chance(0.7)) await this.comeBack();
      await this.wait(random.of([0, 0, 50, 400, 1500, 6000]));
    }
    if (this.isAway) await this.comeBack();
  }

  async calmDown(): Promise<void> {
    const { shop, diary } = this;
    await pass(30_000);
    diary.note('all is well again');
    shop.isGood = true;
    shop.isOnline = true;
    if (!shop.isSignedIn) {
      // The app has yet to hear of it.
      await pass(20_000);
      await this.signInAgain();
    }
    let requests = 0;
    for (let time = 0; time < 2; time++) {
      this.app.pages.sendUnsentAndRetryLoads();
      await pass(30_000);
      requests = shop.requests;
      await pass(30_000);
    }
    if (shop.requests > requests) diary.fault('it asks on and on');
  }

  /** All has to agree by now. */
  async lookAround(): Promise<void> {
    const { shop, diary, app } = this;
    if (app.queues.hasUnansweredCalls) diary.fault('still busy');
    if (app.queues.unconfirmedChanges.length > 0) diary.fault('something still waits');
    if (app.screen.top === inTray) await this.turnTray();
    await this.comparePage();
    for (const told of shop.wanted) {
      const [name, value] = told;
      // What is told for an app that has ended is heard of by no page.
      const { leaves, reloadsBrowser } = this.kind;
      const isLost = (leaves === 'and it ends' || reloadsBrowser) && shop.lost.has(String(told));
      const isGone = name === shop.has.soldOut;
      const isFound = shop.untold.has(name) && app.screen.shown[name] === value;
      if (shop.has[name] !== value && !shop.refused.has(String(told)) && !isLost && !isGone && !isFound)
        diary.fault(`the shop has never heard of ${name} ${value}`);
    }
    for (const name of shop.unsaid.keys()) diary.fault(`nobody has said that ${name} was refused`);
    for (const [order, { arrived, outcome, isRead }] of shop.orders) {
      // Whoever reads nothing of one that may have arrived orders again.
      const mayHaveArrived = outcome === undefined || mayHaveSucceeded({ ...emptyResult, outcome });
      if (mayHaveArrived && !isRead)
        diary.fault(`nobody heard of ${order}, which arrived ${arrived} times: ${outcome}`);
    }
    while (app.navigation.pages.length > 1 && diary.faults.length === 0) {
      diary.note('all is well, goes back');
      app.back();
      await pass(20_000);
      await this.comparePage();
    }
    shop.changedElsewhere.clear();
    this.latest.clear();
    if (!hasOnePage(this.kind) || diary.faults.length > 0) return;
    app.screen.controller.reloadNowOrLater('quietly');
    await pass(10_000);
    this.compare(shop.stock);
  }

  /** Whatever has been refused before: what the page says now can be ordered. */
  async orderCalmly(): Promise<void> {
    this.order();
    const told = `order,${this.last}`;
    await pass(10_000);
    const { outcome } = this.shop.orders.get(told) ?? {};
    if (outcome !== 'done') this.diary.fault(`${told} can't be placed: ${outcome}`);
  }

  end(): void {
    this.app.end();
  }

  private async wait(time: number): Promise<void> {
    for (let left = time; left >= 0; left -= 500) {
      await pass(Math.min(left, 500));
      if (!this.isAway) this.lookAtChoices();
    }
  }

  /** Whatever is on its way, a page says what they have chosen there, also one that they have opened anew. */
  private lookAtChoices(): void {
    const { shop, diary, kind } = this;
    // Of three pages one may be open twice.
    if (kind.pages === 'three') return;
    const { screen } = this.app;
    for (const [name, shown] of Object.entries(screen.shown)) {
      const chosenFor = this.chosenFor.get(shown) ?? name;
      if (chosenFor !== name) diary.fault(`${name} shows what was chosen for ${chosenFor}`);
      const { value, place } = this.latest.get(name) ?? {};
      const isWanted = place === screen.path && value === shop.wanted.get(name) && !shop.changedElsewhere.has(name);
      // What a button has set goes with its page.
      if (isWanted && nameOnPage(name) !== 'wrap' && shown !== value)
        diary.fault(`${place} shows ${name} ${shown}, and ${value} was chosen`);
    }
  }

  private act(): void {
    CauseChain.startAtUserInput();
    this.steps++;
    const { random, kind } = this;
    const many = <T>(times: number, act: T) => Array.from({ length: times }, () => act);
    const far = [...many(4, this.goOn), ...many(2, this.goBack), this.changeNetwork];
    const again = [...many(6, this.openAnew), this.goOn, this.goBack, this.changeNetwork];
    const ways = hasOnePage(kind) ? [this.loadAgain] : kind.pages === 'carts' ? again : far;
    const leaving = [...(kind.leaves ? [this.leave] : []), ...(kind.reloadsBrowser ? [this.reloadBrowser] : [])];
    const others = kind.hasOthers ? [this.changeElsewhere] : [];
    const trays = this.app.screen.has('tray', '') ? many(3, this.turnTray) : [];
    const near = [...many(9, this.set), ...many(3, this.order)];
    if (this.app.screen.top === inTray) random.of([...near, ...trays, ...leaving, ...others])();
    else random.of([...near, this.add, ...ways, ...leaving, ...others, ...trays])();
  }

  private readonly turnTray = (): Promise<unknown> => {
    const { diary, app } = this;
    const isOpen = app.screen.top === inTray;
    diary.note(isOpen ? 'closes the tray' : 'opens the tray');
    if (isOpen) app.navigation.closeTop();
    else app.screen.set('tray', '');
    return pass(0);
  };

  private readonly changeElsewhere = (): void => {
    this.shop.changeElsewhere(String(++this.last));
  };

  private readonly set = (): void => {
    const { random, diary, shop, kind } = this;
    const { screen } = this.app;
    const names = pagesOf(kind)[screen.path]?.filter((name) => screen.has(name)) ?? [];
    if (names.length === 0) return;
    // What others depend on is set more often.
    const name = random.of(kind.calculates ? [...names, ...amounts, ...amounts] : names);
    const [on, off] = name === 'wrap' ? ['yes', 'no'] : ['true', 'false'];
    const isTurned = name === 'wrap' || chips.includes(name);
    const value = isTurned ? (screen.read(name) === on ? off : on) : String(++this.last);
    diary.note(`sets ${name} ${value} on ${screen.top}${screen.path} ${screen.house ?? ''}`);
    const known = about(name, screen.house);
    const isTold = name in first && !isForOrders(name, screen.house);
    if (isTold) shop.wanted.set(known, value);
    if (!isTurned) this.chosenFor.set(value, known);
    this.latest.set(known, { value, place: screen.top + screen.path });
    if (isForOrders(name, screen.house)) shop.untold.set(known, value);
    else shop.untold.delete(known);
    screen.set(name, value);
  };

  private readonly order = (): void => this.orderWhat(this.read());

  /** They press "Order" for what stood there before a refusal. */
  private readonly orderUnread = (): void => {
    const [{ screen }, shown] = [this.app, this.read()];
    this.unlessBusy([0, 50, 250, 400], () => screen === this.app.screen && this.orderWhat(shown));
  };

  /** After one of these times, in milliseconds, unless they have done something else by then. */
  private unlessBusy(times: readonly number[], act: () => void): void {
    const { steps } = this;
    setTimeout(() => steps === this.steps && act(), this.random.of(times));
  }

  private read(): Values {
    // The page hears a moment later of what they have chosen in its tray.
    return Object.fromEntries(
      Object.entries(this.app.screen.shown).flatMap(([name, value]) => {
        const chosen = this.latest.get(name)?.place.startsWith(inTray) ? this.shop.wanted.get(name) : value;
        return chosen === undefined ? [] : [[name, chosen]];
      }),
    );
  }

  private orderWhat(shown: Values): void {
    const { diary, shop } = this;
    const { screen } = this.app;
    if (!screen.has('order')) return;
    const order = String(++this.last);
    diary.note(`presses order,${order} on ${screen.path}, seeing ${JSON.stringify(shown)}`);
    const brings = Object.keys(shown).filter((name) => shown[name] === shop.untold.get(name));
    const isRetry = shop.unsaid.get('order')?.hasCome === true;
    shop.orders.set(`order,${order}`, { shown, brings, isOnPage: () => !screen.isGone, arrived: 0, isRetry });
    screen.set('order', order);
  }

  private readonly add = (): void => {
    const { diary, shop } = this;
    const { screen } = this.app;
    const press = `add,${screen.pressOf('add')}`;
    if (!screen.has('add')) return;
    diary.note(`presses ${press} on ${screen.path}`);
    const { shown } = screen;
    // Until the button has come anew it is the same one, and nobody knows which press the page hears of.
    const order = shop.orders.get(press) ?? { shown: {}, isOnPage: () => !screen.isGone, arrived: 0 };
    const isRetry = order.isRetry || shop.unsaid.get('add')?.hasCome === true;
    const { isAsRead: wasAsRead = () => true } = order;
    // Nobody can look any more at a page that has closed.
    const isAsRead = () => wasAsRead() && screen === this.app.screen && deepEqual(screen.shown, shown);
    shop.orders.set(press, Object.assign(order, { isAsRead, isRetry }));
    screen.set('add', '');
  };

  private readonly loadAgain = (): void => {
    this.diary.note('loads the page again');
    this.app.screen.controller.reloadNowOrLater();
  };

  private readonly goOn = (): void => {
    const { random, diary, app, kind } = this;
    // No cart is open twice.
    const open = app.navigation.pages.slice(kind.pages === 'carts' ? 0 : -1);
    const isOpen = ({ path, house }: Place) =>
      open.some((page) => page.path === path && page.parameters.house === house);
    const next = random.of(placesOf(kind).filter((place) => !isOpen(place)));
    if (!next) return;
    diary.note(`opens ${next.path} ${next.house ?? ''}`);
    app.go(next.path, next.house);
  };

  /** They have seen no page in between. */
  private readonly openAnew = (): void => {
    this.goBack();
    this.goOn();
  };

  private readonly goBack = (): void => {
    if (this.app.navigation.pages.length < 2) return;
    this.diary.note('goes back');
    this.app.back();
  };

  private readonly changeNetwork = (): void => {
    const { shop, diary, app } = this;
    shop.isOnline = !shop.isOnline;
    diary.note(shop.isOnline ? 'has network again' : 'has no network');
    if (shop.isOnline) app.pages.sendUnsentAndRetryLoads();
  };

  private readonly leave = (): void => {
    this.isAway = true;
    this.diary.note('puts the phone away');
    this.app.leave();
  };

  /** In the middle of a change, and then they may order from a page that doesn't know of it. */
  private readonly reloadBrowser = (): void => {
    const { diary, app } = this;
    // Nobody knows when the shop takes a press that was on its way, and the app doesn't tell it again.
    if (!this.hasSettledIn || app.queues.unconfirmedChanges.some(({ call }) => call.role === 'order')) return;
    app.leave();
    app.end();
    diary.note('reloads the page in the browser');
    this.startAnew();
    this.unlessBusy([500, 1000, 2000, 3000], this.order);
  };

  private async comeBack(): Promise<void> {
    const { random, shop, diary, app } = this;
    this.isAway = false;
    const isOver = this.kind.leaves === 'and it ends' && this.hasSettledIn && random.chance(0.5);
    const pause = random.of([0, 5000, 100_000]);
    await pass(pause);
    if (!isOver) {
      diary.note('is back');
      return app.comeBack();
    }
    app.end();
    // After a minute they may have set something else on another phone.
    if (pause > 60_000) shop.wanted.clear();
    diary.note('begins the app anew');
    this.startAnew();
  }

  /** The app has said by then what became of the changes from before its start. */
  private get hasSettledIn(): boolean {
    return Date.now() - this.begunAt > 5000;
  }

  /** With the pages that were open before. */
  private startAnew(): void {
    this.begunAt = Date.now();
    // Until the shop has answered, its page says what it had before.
    this.latest.clear();
    const open = this.app.navigation.pages.map((page) => ({ ...page, valid: true }));
    this.app = startApp(this.phone, this.shop, this.diary, open);
  }

  private async signInAgain(): Promise<void> {
    const { shop, diary, app } = this;
    const [page] = app.navigation.pages;
    const { has, untold } = shop;
    app.end();
    await pass(10_000);
    // A button has told the shop, or it hasn't. An amount is told again.
    shop.wanted.delete('wrap');
    for (const [name, { value }] of this.latest)
      if (value !== has[name] && name !== 'wrap' && !amounts.includes(name)) untold.set(name, value);
    // Nobody knows any more what they have heard of their orders, and of what was refused.
    shop.orders.clear();
    shop.unsaid.clear();
    shop.isSignedIn = true;
    diary.note('signs in again');
    this.app = startApp(this.phone, shop, diary, page && [page], app.left());
    await pass(3000);
  }

  private async comparePage(): Promise<void> {
    const { screen } = this.app;
    if (this.shop.changedElsewhere.size > 0) {
      screen.controller.reloadNowOrLater();
      await pass(10_000);
    }
    this.compare();
    if (!screen.has('tray')) return;
    await this.turnTray();
    this.compare();
    await this.turnTray();
  }

  /** The page on top says what the shop has, and has calculated with that. Of what others buy it need not know yet. */
  private compare(stock = Number(this.app.screen.state?.get('stock'))): void {
    const { shop, diary, kind } = this;
    const { screen } = this.app;
    const { path, house, state } = screen;
    // What they find again after they have signed in is there until the next order.
    const found = [...shop.untold].filter(([name, value]) => screen.shown[name] === value);
    const has = { ...shop.has, ...Object.fromEntries(found) };
    for (const name of pagesOf(kind)[path] ?? []) {
      if (looks.includes(name)) {
        const [field, found = '', heart] = [screen.read(name), ...screen.read(`found ${name}`).split(' ')];
        if (found !== field && !screen.isRefused(name))
          diary.fault(`${path} shows what was found for ${name} ${found}, and ${field} in the field`);
        if (heart !== undefined && heart !== shop.has.wrap) diary.fault(`${path} has found a ${heart} of before`);
        continue;
      }
      if (screen.top && !screen.has(name)) continue;
      if (name === shop.has.soldOut) {
        if (screen.has(name)) diary.fault(`${path} still has ${name}, which is sold out`);
        continue;
      }
      const [known, text] = [about(name, house), screen.read(name)];
      // Words that were refused stay, to be corrected.
      const isToCorrect = name === 'note' && shop.refused.has(`${known},${text}`);
      const { [known]: value } = has;
      if (text !== value && !isToCorrect)
        diary.fault(`${screen.top}${path} shows ${known} ${text}, the shop has ${value}`);
    }
    for (const [name, value] of Object.entries(entriesOf(has, stock, kind, house)))
      if (state?.get(name) !== value)
        diary.fault(`${path} calculates with ${name} ${state?.get(name)}, and not ${value}`);
  }
}
