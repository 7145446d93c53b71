import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type PageControl, pageControls, type Tell, valueIn } from '../../tests/pageControls';
import { Random } from '../../tests/random';
import { after, glance } from '../platform/timeLimits';
import { equal } from '../records/values';
import { button, Diary, openShopAt, type Screen, type Served, seeds, text, type Visit, wait } from './trial';

/*
 * A shopper who opens the pages of two products again and again while something is on its way, sets the same in a sheet over
 * them, and orders at any time. Meanwhile somebody else changes things on another phone. Each order that comes has exactly
 * what the page said when it was pressed, once, and of any other the shopper hears. Whenever all is quiet, the screen, the
 * shop and the next order agree.
 *
 * A failure lists what all of them did since they last agreed.
 */
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

/** What can be chosen of a product. The sheet has the same under the same name. */
interface Stand {
  readonly name: string;
  readonly control: PageControl;
  /** The shop hears of it at once, and not only with an order. */
  readonly isTold: boolean;
  readonly isInSheet: boolean;
}

const products = ['tea', 'rice'] as const;
type Product = (typeof products)[number];
type Values = Readonly<Record<string, string>>;

/** How many: the shop knows it by the product, and not by a name of its own. */
const amount: PageControl = {
  values: ['1', '2', '3'],
  node: (value, tell) => ({ type: 'quantity', parameters: { initialValue: Number(value), onChanged: tell() } }),
  name: 'quantity',
  selector: '[role=spinbutton]',
  set(field, value) {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, value);
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  },
  read: (field) => (field as HTMLInputElement).value,
};

class Shop {
  readonly orders: Values[] = [];
  isGood = true;
  /** What the shopper has set, and the shop has something else of, by no fault of the app. */
  readonly troubles = new Map<string, 'failed' | 'changed elsewhere'>();
  private readonly values = new Map<string, string>();
  private readonly hasForm: boolean;

  constructor(
    private readonly stands: readonly Stand[],
    private readonly random: Random,
    private readonly diary: Diary,
  ) {
    this.hasForm = random.chance(0.5);
  }

  readonly serve = async (visit: Visit): Promise<Served | undefined> => {
    await after(this.random.upTo(1500));
    const answer = this.answer(visit);
    await after(this.random.upTo(1500));
    return answer;
  };

  valuesOf(product: string): Values {
    const valueNow = ({ name, control }: Stand) => this.values.get(`${product} ${name}`) ?? control.values[0] ?? '';
    return Object.fromEntries(this.stands.map((stand) => [stand.name, valueNow(stand)]));
  }

  /** Somebody else does, on another phone. */
  change(product: string): void {
    const { name, control } = this.random.of(this.stands.filter((stand) => stand.control !== amount));
    const value = this.random.of(control.offered ?? control.values);
    this.diary.note('shop', `has ${product} ${name} "${value}" from another phone`);
    this.values.set(`${product} ${name}`, value);
    this.troubles.set(`${product} ${name}`, 'changed elsewhere');
  }

  private answer({ path, parameters }: Visit): Served | undefined {
    const { random, diary } = this;
    const [, what, name, own] = decodeURIComponent(path).split('/');
    const product = parameters.product ?? parameters.id ?? '';
    if (what === 'home') return { render: [{ type: 'page', body: [text('title', 'home')] }] };
    if (what === 'product') {
      diary.note('shop', `brings ${product}`);
      return { render: [this.page(product)] };
    }
    const stand = this.stands.find((other) => other.name === name);
    const about = `${product} ${name ?? 'order'}`;
    const value = own ?? valueIn(parameters[stand?.control.name ?? name ?? '']) ?? '';
    const luck = this.isGood ? 1 : random.next();
    // Words that were refused stay under their name, so that they can be corrected.
    if (luck < 0.1 && stand?.control !== pageControls.note) {
      const status = random.of([400, 500, 502, undefined]);
      diary.note('shop', `${status ? `refuses with ${status}` : 'never hears'} ${about} "${value}"`);
      this.troubles.set(about, 'failed');
      return status === undefined ? undefined : { status };
    }
    const answer = stand ? this.take(stand, product, value) : this.order(product, parameters);
    if (luck > 0.15) return answer;
    diary.note('shop', 'is not heard');
    this.troubles.set(about, 'failed');
    return undefined;
  }

  private take(stand: Stand, product: string, value: string): Served {
    const { name, isInSheet } = stand;
    this.diary.note('shop', `has ${product} ${name} "${value}"`);
    this.values.set(`${product} ${name}`, value);
    this.troubles.delete(`${product} ${name}`);
    const partialUpdates = [false, true].map((inSheet) => ({
      targetNodeId: idOf(stand, inSheet),
      widget: this.node(product, stand, inSheet),
    }));
    const answers: Served[] = [
      { action: { partialUpdates: partialUpdates.slice(0, isInSheet ? 2 : 1) } },
      { render: [this.page(product)] },
      { action: { reload: true } },
    ];
    return this.random.of(isInSheet ? answers : [{}, ...answers]);
  }

  /** What doesn't come along is meant as the page has said it. */
  private order(product: string, parameters: Visit['parameters']): Served {
    const said: Values = JSON.parse(parameters.said ?? '{}');
    const known = this.valuesOf(product);
    const ordered = this.stands.map(({ name, control, isTold }) => {
      const value = valueIn(parameters[name]) ?? (control === amount ? known[name] : said[name]) ?? '';
      const isKnown =
        !isTold || value === known[name] || this.troubles.get(`${product} ${name}`) === 'changed elsewhere';
      if (!isTold) this.values.set(`${product} ${name}`, value);
      return [name, isKnown ? value : `${value}, after ${known[name]}`];
    });
    this.orders.push({ product, ...Object.fromEntries(ordered) });
    this.diary.note('shop', `has the order ${JSON.stringify(this.orders.at(-1))}`);
    return { action: { message: 'Ordered', reload: this.random.chance(0.5) } };
  }

  private page(product: string): object {
    const nodes = (inSheet: boolean) =>
      this.stands.filter(({ isInSheet }) => isInSheet || !inSheet).map((stand) => this.node(product, stand, inSheet));
    const order = button('Order', {
      type: 'post',
      url: '/order',
      parameters: { product, said: JSON.stringify(this.valuesOf(product)) },
    });
    const content = { type: 'column', parameters: { children: [...nodes(true), order] } };
    const body = [
      text('title', product),
      button('Again', { type: 'get', url: 'action:reload_page' }),
      { type: 'tray', key: 'More', parameters: { trayType: 'static', child: text('', 'More'), content } },
      { type: this.hasForm ? 'form' : 'column', parameters: { children: nodes(false) } },
      order,
    ];
    return { type: 'page', body };
  }

  private node(product: string, stand: Stand, inSheet: boolean): object {
    const { name, control, isTold } = stand;
    const tell: Tell = (own, parameters) => ({
      type: isTold ? 'post' : 'internal',
      url: isTold ? `/set/${name}${own === undefined ? '' : `/${own}`}` : undefined,
      parameters: { ...parameters, product },
    });
    const { type, parameters } = control.node(this.valuesOf(product)[name] ?? '', tell);
    const names = control === amount ? { identifier: product } : { formId: name };
    const children = [{ type, parameters: { ...parameters, ...names } }];
    return { type: 'column', parameters: { nodeId: idOf(stand, inSheet), children } };
  }
}

function idOf({ name }: Stand, inSheet: boolean): string {
  return inSheet ? `${name} in the sheet` : name;
}

class Shopper {
  readonly faults: string[] = [];
  /** What they have told the shop last. */
  private readonly told = new Map<string, string>();
  /** What they have set there in the sheet of a page that is still open: it may not have heard of that. */
  private readonly left = new Set<string>();
  private readonly orders: { readonly values: Values; readonly at: number }[] = [];
  /** The order of which they have heard nothing yet. */
  private pending: object | undefined;
  private mayOrderAt = 0;
  private warnedAt = 0;

  constructor(
    private readonly screen: Screen,
    private readonly stands: readonly Stand[],
    private readonly shop: Shop,
    private readonly random: Random,
    private readonly diary: Diary,
  ) {
    screen.messages.subscribe(() => this.hear(screen.messages.current()?.message));
  }

  private hear(message: string | undefined): void {
    if (!message) return;
    this.diary.note('app', `"${message}"`);
    this.pending = undefined;
    // Who has read that something went wrong orders nothing more until all is quiet.
    if (message === 'Ordered') this.mayOrderAt = Date.now() + glance;
    else this.warnedAt = Date.now();
  }

  private get product(): Product | undefined {
    return this.screen.navigation.current?.parameters.id as Product | undefined;
  }

  private get isInSheet(): boolean {
    return this.screen.navigation.overlay !== undefined;
  }

  async act(): Promise<void> {
    const { random, product } = this;
    const what = random.next();
    this.look();
    if (!product || what < 0.15) await this.move();
    else if (what < 0.5) await this.choose(random.of(this.stands));
    else if (what < 0.72) this.order();
    else if (what < 0.87) this.turnSheet();
    else if (what < 0.94) this.press('Again');
    else this.shop.change(product);
    await wait(random.of([0, 90, 300, 700, 1500]));
  }

  private async move(to?: Product): Promise<void> {
    const { random, screen, product } = this;
    if (this.isInSheet) this.turnSheet();
    const next = to ?? random.of(products);
    const isBack = product && (screen.navigation.pages.length > 2 || random.chance(0.7) || next === product);
    this.diary.note('shopper', isBack ? 'back' : `on to ${next}`);
    if (isBack) screen.navigation.back();
    else screen.go('/product', { id: next });
    screen.pages.arrived();
    // Whoever comes back at once has seen no page in between.
    if (isBack && random.chance(0.5)) return this.move(product);
    // Most wait until there is something to see.
    await wait(random.of([0, 1500, 3000]));
  }

  private turnSheet(): void {
    if (!this.isInSheet) return void this.press('More');
    this.diary.note('shopper', 'closes the sheet');
    this.screen.navigation.closeOverlays();
  }

  private async choose(stand: Stand): Promise<void> {
    const { isInSheet, product } = this;
    const { name, control, isTold } = stand;
    const element = this.find(stand, isInSheet);
    if (!element) return;
    const values = (control.offered ?? control.values).filter((other) => other !== control.read(element));
    const value = this.random.of(values);
    this.diary.note('shopper', `${product} ${name} "${value}"${isInSheet ? ' in the sheet' : ''}`);
    if (isInSheet) this.left.add(this.placeOf(stand));
    else this.left.delete(this.placeOf(stand));
    // What is set back is set anew, and with it the next order is another one.
    if (this.pending) this.pending = {};
    await control.set(element, value);
    if (isTold) this.told.set(`${product} ${name}`, value);
    if (this.shop.troubles.get(`${product} ${name}`) === 'failed') this.shop.troubles.delete(`${product} ${name}`);
    // A finger on anything else leaves the field.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  }

  /** As long as they have heard nothing, another press means the same order. */
  private order(): void {
    const values = this.look();
    const order = { values, isInSheet: this.isInSheet };
    const isAgain = this.pending !== undefined && equal(this.pending, order);
    const isNew = !this.pending && this.warnedAt === 0 && Date.now() > this.mayOrderAt;
    if (!values || !(isAgain || isNew) || !this.press('Order')) return;
    if (isNew) this.orders.push({ values, at: Date.now() });
    this.pending = order;
    if (this.random.chance(0.3)) this.press('Order');
  }

  /** What they would order now: what they have told the shop, and else what the page says. None where they can't tell. */
  private look(): Values | undefined {
    const { product, stands, isInSheet, shop } = this;
    const values: Record<string, string> = { product: product ?? '' };
    let isClear = true;
    for (const stand of stands) {
      const about = `${product} ${stand.name}`;
      const said = this.read(stand, false);
      if (said === undefined) return undefined;
      const isLeft = this.left.has(this.placeOf(stand));
      const hasTrouble = shop.troubles.has(about);
      const value = hasTrouble ? said : (this.told.get(about) ?? said);
      if (said !== value && !isLeft) this.note(`${about} was set to "${value}", and the page says "${said}"`);
      const isInDoubt = isInSheet && stand.isInSheet && this.read(stand, true) !== value;
      if (isInDoubt || (isLeft && hasTrouble)) isClear = false;
      values[stand.name] = value;
    }
    return isClear ? values : undefined;
  }

  private note(fault: string): void {
    this.diary.note('shopper', `! ${fault}`);
    this.faults.push(fault);
  }

  private placeOf({ name }: Stand): string {
    return `${name} on ${this.screen.navigation.current?.id}`;
  }

  private read(stand: Stand, inSheet: boolean): string | undefined {
    const element = this.find(stand, inSheet);
    return element && stand.control.read(element);
  }

  private find({ control }: Stand, inSheet: boolean): HTMLElement | undefined {
    return this.screen
      .all(control.selector)
      .find((element) => (element.closest('[data-overlay]') !== null) === inSheet);
  }

  private press(name: string): boolean {
    const found = this.screen.all(`button[data-testid^="${name}"]`).find((element) => !element.closest('[inert]'));
    if (found) this.diary.note('shopper', name);
    found?.click();
    return found !== undefined;
  }

  /** Looks at both products when all is quiet. The result is what is wrong. */
  async compare(): Promise<readonly string[]> {
    const { faults, orders, shop } = this;
    if (this.isInSheet) this.turnSheet();
    this.left.clear();
    for (const [place, came] of shop.orders.entries()) this.expectOrder(came, orders[place]?.values);
    const { at = 0 } = orders[shop.orders.length] ?? {};
    if (at > this.warnedAt) this.note('nobody has said that an order never came');
    for (const product of products) {
      while (this.product !== product) await this.move(product);
      await wait(10_000);
      if (shop.troubles.size > 0) this.press('Again');
      await wait(10_000);
      const shown = this.look();
      const known = shop.valuesOf(product);
      for (const { name, isTold } of this.stands)
        if (isTold && shown?.[name] !== known[name])
          this.note(`${product} ${name} is "${known[name]}", and the screen shows "${shown?.[name]}"`);
      this.press('Order');
      await wait(10_000);
      this.expectOrder(shop.orders.at(-1), shown);
    }
    this.warnedAt = 0;
    this.mayOrderAt = 0;
    for (const list of [orders, shop.orders]) list.length = 0;
    return faults;
  }

  private expectOrder(came: Values | undefined, wanted: Values | undefined): void {
    if (!equal(came, wanted)) this.note(`${JSON.stringify(wanted)} was ordered as ${JSON.stringify(came)}`);
  }
}

test.each(seeds)('seed %i', async (seed) => {
  const random = new Random(seed);
  const diary = new Diary();
  // All that are sent by a name of their own.
  const names = ['box', 'size', 'chip', 'frame', 'stars', 'price'];
  const all = { ...pageControls, amount };
  const chosen = new Set(['note', 'amount', ...Array.from({ length: 3 }, () => random.of(names))]);
  const stands = [...chosen].map((name) => {
    const isTold = name === 'amount' || random.chance(0.7);
    // Of what only an order tells the page never hears when it is set in the sheet.
    return {
      name,
      control: all[name as keyof typeof all] as PageControl,
      isTold,
      isInSheet: isTold && random.chance(0.7),
    };
  });
  const shop = new Shop(stands, random, diary);
  const screen = await openShopAt(shop.serve);
  await wait(10_000);
  // The question about data.
  screen.navigation.closeOverlays();
  const shopper = new Shopper(screen, stands, shop, random, diary);
  for (let round = 0; round < 3; round++) {
    shop.isGood = false;
    for (let step = random.upTo(20); step >= 0; step--) await shopper.act();
    shop.isGood = true;
    await wait(10_000);
    await vi.advanceTimersByTimeAsync(50_000);
    screen.pages.retry();
    await vi.advanceTimersByTimeAsync(20_000);
    diary.note('shopper', 'all is quiet');
    expect(await shopper.compare(), diary.turnPage()).toEqual([]);
  }
  expect(screen.report).not.toHaveBeenCalled();
  screen.close();
});
