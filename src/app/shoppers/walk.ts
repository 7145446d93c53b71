import { vi } from 'vitest';
import { Random } from '../../../tests/random';
import { emptyResult, isUnsure } from '../../engine/actions/response';
import { Chain } from '../../engine/state/chain';
import { equal } from '../../records/values';
import { Diary } from './diary';
import { amounts, entriesOf, first, looks, pagesOf } from './documents';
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
  }

  async goShopping(): Promise<void> {
    const { random, shop } = this;
    shop.isGood = false;
    for (let step = random.upTo(14); step >= 0; step--) {
      if (!this.isAway) this.act();
      else if (random.chance(0.7)) await this.comeBack();
      await pass(random.of([0, 0, 50, 400, 1500, 6000]));
    }
    if (this.isAway) await this.comeBack();
  }

  async calmDown(): Promise<void> {
    const { shop, diary } = this;
    await pass(30_000);
    diary.note('all is well again');
    shop.isGood = true;
    shop.isOnline = true;
    for (let time = 0; time < 2; time++) {
      this.app.pages.retry();
      await pass(60_000);
    }
  }

  /** All has to agree by now. */
  async lookAround(): Promise<void> {
    const { shop, diary, app } = this;
    if (app.queues.areBusy) diary.fault('still busy');
    if (app.queues.unsettled.length > 0) diary.fault('something still waits');
    this.compare();
    for (const told of shop.wanted) {
      const [name, value] = told;
      // What is told for an app that has ended is heard of by no page.
      const isLost = this.kind.leaves === 'and it ends' && shop.lost.has(String(told));
      if (shop.has[name] !== value && !shop.refused.has(String(told)) && !isLost)
        diary.fault(`the shop has never heard of ${name} ${value}`);
    }
    for (const [order, { arrived, outcome, isRead }] of shop.orders) {
      // Whoever reads nothing of one that may have arrived orders again.
      const mayHaveArrived = outcome === undefined || isUnsure({ ...emptyResult, outcome });
      if (mayHaveArrived && !isRead)
        diary.fault(`nobody heard of ${order}, which arrived ${arrived} times: ${outcome}`);
    }
    while (app.navigation.pages.length > 1 && diary.faults.length === 0) {
      diary.note('all is well, goes back');
      app.back();
      await pass(20_000);
      this.compare();
    }
    if (this.kind.pages === 'three' || diary.faults.length > 0) return;
    app.screen.controller.reload('quietly');
    await pass(10_000);
    this.compare(shop.stock);
  }

  end(): void {
    this.app.end();
  }

  private act(): void {
    Chain.begin();
    const { random, kind } = this;
    const many = <T>(times: number, act: T) => Array.from({ length: times }, () => act);
    const far = [...many(4, this.goOn), ...many(2, this.goBack), this.changeNetwork];
    const ways = kind.pages === 'one' ? [this.loadAgain] : far;
    const leaving = kind.leaves ? [this.leave] : [];
    random.of([...many(9, this.set), ...many(3, this.order), this.add, ...ways, ...leaving])();
  }

  private readonly set = (): void => {
    const { random, diary, shop, kind } = this;
    const { screen } = this.app;
    const names = pagesOf(kind)[screen.path]?.filter((name) => screen.has(name)) ?? [];
    if (names.length === 0) return;
    // What others depend on is set more often.
    const name = random.of(kind.calculates ? [...names, ...amounts, ...amounts] : names);
    const value = name === 'wrap' ? (screen.read(name) === 'yes' ? 'no' : 'yes') : String(++this.last);
    diary.note(`sets ${name} ${value} on ${screen.path}`);
    if (name in first) shop.wanted.set(name, value);
    screen.set(name, value);
  };

  private readonly order = (): void => {
    const { diary, shop } = this;
    const { screen } = this.app;
    if (!screen.has('order')) return;
    const order = String(++this.last);
    const { shown } = screen;
    diary.note(`presses order,${order} on ${screen.path}, seeing ${JSON.stringify(shown)}`);
    shop.orders.set(`order,${order}`, { shown, isOnPage: () => !screen.isGone, arrived: 0 });
    screen.set('order', order);
  };

  private readonly add = (): void => {
    const { diary, shop } = this;
    const { screen } = this.app;
    const press = `add,${screen.pressOf('add')}`;
    if (!screen.has('add')) return;
    diary.note(`presses ${press} on ${screen.path}`);
    const { shown } = screen;
    const isAsRead = () => equal(screen.shown, shown);
    // Until the button has come anew it is the same one.
    const order = shop.orders.get(press) ?? { shown: {}, isOnPage: () => !screen.isGone, arrived: 0 };
    shop.orders.set(press, Object.assign(order, { isAsRead }));
    screen.set('add', '');
  };

  private readonly loadAgain = (): void => {
    this.diary.note('loads the page again');
    this.app.screen.controller.reload();
  };

  private readonly goOn = (): void => {
    const { random, diary, app, kind } = this;
    const next = random.of(Object.keys(pagesOf(kind)).filter((path) => path !== app.screen.path));
    diary.note(`opens ${next}`);
    app.go(next);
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
    if (shop.isOnline) app.pages.retry();
  };

  private readonly leave = (): void => {
    this.isAway = true;
    this.diary.note('puts the phone away');
    this.app.leave();
  };

  private async comeBack(): Promise<void> {
    const { random, shop, diary, app } = this;
    this.isAway = false;
    const isOver = this.kind.leaves === 'and it ends' && Date.now() - this.begunAt > 5000 && random.chance(0.5);
    const pause = random.of([0, 5000, 100_000]);
    await pass(pause);
    if (!isOver) {
      diary.note('is back');
      return app.comeBack();
    }
    app.end();
    // After a minute they may have set something else on another phone.
    if (pause > 60_000) shop.wanted.clear();
    this.begunAt = Date.now();
    diary.note('begins the app anew');
    const open = app.navigation.pages.map((page) => ({ ...page, valid: true }));
    this.app = startApp(this.phone, shop, diary, open);
  }

  /** The page on top says what the shop has, and has calculated with that. Of what others buy it need not know yet. */
  private compare(stock = Number(this.app.screen.state?.get('stock'))): void {
    const { shop, diary, kind } = this;
    const { screen } = this.app;
    const { path, shown, state } = screen;
    for (const [field, result] of [
      ['search', 'found'],
      ['filter', 'filtered'],
    ] as const)
      if (screen.has(field) && screen.read(field) !== screen.read(result))
        diary.fault(
          `${path} shows what was ${result} for ${screen.read(result)}, and ${screen.read(field)} in the field`,
        );
    for (const name of pagesOf(kind)[path] ?? []) {
      if (looks.includes(name)) continue;
      // Words that were refused stay, to be corrected.
      const isToCorrect = name === 'note' && shop.refused.has(`note,${shown.note}`);
      if (shown[name] !== shop.has[name] && !isToCorrect)
        diary.fault(`${path} shows ${name} ${shown[name]}, the shop has ${shop.has[name]}`);
    }
    for (const [name, value] of Object.entries(entriesOf(shop.has, stock, kind)))
      if (state?.get(name) !== value)
        diary.fault(`${path} calculates with ${name} ${state?.get(name)}, and not ${value}`);
  }
}
