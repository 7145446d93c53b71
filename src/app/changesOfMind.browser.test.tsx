import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { foundText, type PageControl, pageControls, type Tell, valueIn } from '../../tests/pageControls';
import { Random } from '../../tests/random';
import { after, glance } from '../platform/timeLimits';
import { button, Diary, openShopAt, type Screen, type Served, seeds, text, type Visit, wait } from './trial';

/*
 * A shopper who changes their mind before the shop has answered, with controls that stand on two pages and in the sheets
 * over them. Whenever all is quiet, the last choice, all places, the shop and the next order agree, each order has had what
 * was chosen when it was pressed, and the shopper has heard of each refusal.
 *
 * A failure lists what all of them did since they last agreed.
 */
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

/** Something that a shopper can choose, the same at each place where its control stands. */
interface Stand {
  readonly about: string;
  readonly control: PageControl;
  readonly key?: string | undefined;
  readonly formId?: string | undefined;
}

type Path = '/home' | '/cart';
/** A page, or the sheet over it. */
type Place = Path | `${Path} sheet`;
type Stands = Readonly<Record<Place, readonly Stand[]>>;
const places = ['/home', '/cart', '/home sheet', '/cart sheet'] as const;
type Values = ReadonlyMap<string, string>;

class Shop {
  readonly values = new Map<string, string>();
  readonly orders: Values[] = [];
  /** What it has not taken, or never heard of. */
  readonly refusals: { readonly about: string; readonly at: number }[] = [];
  /** When it has last taken something. */
  readonly takenAt = new Map<string, number>();
  isGood = true;
  /** What was looked for comes with the control that has asked for it. */
  private readonly bringsControls: boolean;

  constructor(
    private readonly stands: Stands,
    private readonly random: Random,
    private readonly diary: Diary,
  ) {
    this.bringsControls = random.chance(0.5);
    for (const { about, control } of this.all)
      if (!control.isLookedFor) this.values.set(about, control.values[0] ?? '');
  }

  private get all(): readonly Stand[] {
    return Object.values(this.stands).flat();
  }

  readonly serve = async (visit: Visit): Promise<Served | undefined> => {
    await after(this.random.upTo(1500));
    const answer = this.answer(visit);
    await after(this.random.upTo(1500));
    return answer;
  };

  private answer(visit: Visit): Served | undefined {
    const [, what = '', about = '', value] = decodeURIComponent(visit.path).split('/');
    if (what === 'set') return this.take(about, value, visit);
    if (what === 'order') return this.order(visit);
    this.diary.note('shop', what === 'save' ? 'closes what has asked' : `brings ${visit.path}`);
    if (what !== 'save') return { render: [this.page(visit.path as Path)] };
    return { action: { closePage: true } };
  }

  private take(about: string, own: string | undefined, { page, parameters }: Visit): Served | undefined {
    const { random, diary } = this;
    const stand = this.all.find((other) => other.about === about) as Stand;
    const { control, key, formId = '' } = stand;
    const value = own ?? valueIn(parameters[control.name ?? (formId || 'value')]) ?? '';
    const showing = places.filter((place) => place.startsWith(page) && this.stands[place].includes(stand));
    if (control.isLookedFor) {
      diary.note('shop', `shows ${about} "${value}"`);
      const found = { targetNodeId: 'found', widget: foundText(value) };
      const isWhole = control === pageControls.sort || this.bringsControls;
      return isWhole ? this.partly(showing, stand, value) : { action: { partialUpdates: [found] } };
    }
    // Words that were refused stay under their name, so that they can be corrected.
    const mayStay = control === pageControls.note && (key || formId);
    if (!this.isGood && !mayStay && random.chance(0.1)) {
      const status = random.of([400, 500, 502, undefined]);
      diary.note('shop', status ? `refuses ${about} "${value}" with ${status}` : `never hears ${about} "${value}"`);
      this.refusals.push({ about, at: Date.now() });
      return status === undefined ? undefined : { status };
    }
    diary.note('shop', `has ${about} "${value}", asked by ${page}`);
    this.values.set(about, value);
    this.takenAt.set(about, Date.now());
    const answers: Served[] = [this.partly(showing, stand)];
    if (!control.isPressed && showing.length === 1) answers.push({});
    // It doesn't know what has been looked for. Where a control still says that, the app asks for it again.
    const lookedFor = this.stands[page as Path].find((other) => other.control.isLookedFor)?.control;
    if (!lookedFor) answers.push({ render: [this.page(page as Path)] });
    if (lookedFor !== pageControls.sort) answers.push({ action: { reload: true } });
    return random.of(answers);
  }

  private order({ parameters }: Visit): Served {
    // What has a name comes along, too.
    const toldBy = ({ about, formId = about }: Stand) => {
      const known = this.values.get(about) ?? '';
      const sent = valueIn(parameters[formId]) ?? known;
      return sent === known ? known : `${sent}, after ${known}`;
    };
    this.orders.push(new Map(this.all.map((stand) => [stand.about, toldBy(stand)])));
    this.diary.note('shop', 'has the order');
    return { action: { message: 'Ordered' } };
  }

  private partly(showing: readonly Place[], stand: Stand, value?: string): Served {
    const partialUpdates = showing.map((place) => ({
      targetNodeId: idOf(stand, place),
      widget: this.node(place, stand, value),
    }));
    return { action: { partialUpdates } };
  }

  private page(path: Path): object {
    const nodes = (place: Place) => this.stands[place].map((stand) => this.node(place, stand));
    const children = [...nodes(`${path} sheet`), button('Save', { type: 'post', url: '/save' })];
    const content = { type: 'column', parameters: { children } };
    const body = [
      text('path', path),
      button('Again', { type: 'get', url: 'action:reload_page' }),
      button('Order', { type: 'post', url: '/order' }),
      { type: 'tray', key: 'More', parameters: { trayType: 'static', child: text('', 'More'), content } },
      ...nodes(path),
    ];
    return { type: 'page', body };
  }

  private node(
    place: Place,
    stand: Stand,
    value = this.values.get(stand.about) ?? stand.control.values[0] ?? '',
  ): object {
    const { about, control, key, formId } = stand;
    const tell: Tell = (own, parameters) => ({
      type: control.isLookedFor ? 'get' : 'post',
      url: `/set/${about}${own === undefined ? '' : `/${own}`}`,
      parameters,
    });
    const { type, parameters } = control.node(value, tell);
    const children = [{ type, key, parameters: { ...parameters, formId } }];
    return { type: 'column', parameters: { nodeId: idOf(stand, place), children } };
  }
}

function idOf({ about }: Stand, place: Place): string {
  return `${about} at ${place}`;
}

class Shopper {
  /** What they have chosen last. */
  private readonly choices: Map<string, string>;
  /** What was chosen each time that they have ordered. */
  private readonly orders: Values[] = [];
  /** When the app has said that something went wrong. */
  private readonly warnings: number[] = [];
  private mayOrderAt = 0;
  private path: Path = '/home';
  private latest: Stand | undefined;

  constructor(
    private readonly screen: Screen,
    private readonly stands: Stands,
    private readonly shop: Shop,
    private readonly random: Random,
    private readonly diary: Diary,
  ) {
    this.choices = new Map(shop.values);
    screen.messages.subscribe(() => this.read(screen.messages.current()?.message));
  }

  private read(message: string | undefined): void {
    if (!message) return;
    this.diary.note('app', `"${message}"`);
    // Whoever orders again before they could read this means the same order.
    if (message === 'Ordered') this.mayOrderAt = Date.now() + glance;
    else this.warnings.push(Date.now());
  }

  /** What lies on top. */
  private get place(): Place {
    const top = this.screen.navigation.entries.at(-1);
    return top && 'path' in top ? (top.path as Path) : `${this.path} sheet`;
  }

  async act(): Promise<void> {
    const { random, place } = this;
    const what = random.next();
    if (what < 0.55) await this.choose(this.pick());
    else if (what < 0.7) await this.order();
    else if (what < 0.85) this.press(isSheet(place) ? 'Save_button' : 'More_gesture_detector');
    else await this.move();
    await wait(random.of([0, 90, 300, 700, 1500]));
  }

  /** Often what they have just chosen. */
  private pick(): Stand | undefined {
    const { random, latest } = this;
    const stands = this.stands[this.place];
    return latest && stands.includes(latest) && random.chance(0.7) ? latest : random.of(stands);
  }

  private async choose(stand: Stand | undefined): Promise<void> {
    const { random, place } = this;
    const element = stand && this.find(stand);
    if (!element) return;
    const { about, control } = stand;
    const now = control.isPressed ? this.choices.get(about) : control.read(element);
    const value = random.of((control.offered ?? control.values).filter((other) => other !== now));
    this.diary.note('shopper', `${place}: ${about} "${value}"`);
    await control.set(element, value);
    this.choices.set(about, value);
    this.latest = stand;
    // A finger on anything else leaves the field.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  }

  private async order(): Promise<void> {
    const { random } = this;
    const note = this.stands[this.place].find(({ control }) => control === pageControls.note);
    // Notes around an order find the shop busy with something else.
    if (random.chance(0.5)) await this.choose(this.pick());
    await this.choose(note);
    if (Date.now() < this.mayOrderAt || !this.press('Order_button')) return;
    this.mayOrderAt = Number.POSITIVE_INFINITY;
    const wanted = new Map(this.choices);
    // It may have been chosen on another page, and this one not know of it yet.
    for (const stand of this.stands[this.place]) if (!this.shows(stand)) wanted.delete(stand.about);
    this.orders.push(wanted);
    await wait(random.of([0, 90, 300]));
    if (random.chance(0.3)) this.press('Order_button');
    else await this.choose(note);
  }

  private shows(stand: Stand): boolean {
    const { about, control } = stand;
    const element = this.find(stand);
    return control.isPressed || (element !== undefined && control.read(element) === this.choices.get(about));
  }

  private async move(): Promise<void> {
    const { screen, place } = this;
    // Who leaves before a search has begun no longer wants it.
    if (this.latest?.control.isLookedFor) await wait(1000);
    this.diary.note('shopper', place === '/home' ? 'on to /cart' : `back from ${place}`);
    if (!isSheet(place)) this.path = place === '/home' ? '/cart' : '/home';
    if (place === '/home') screen.go('/cart');
    else screen.navigation.back();
    screen.pages.arrived();
    if (place !== '/home') return;
    // It opens anew, and nothing has been looked for there.
    for (const { about, control } of [...this.stands['/cart'], ...this.stands['/cart sheet']])
      if (control.isLookedFor) this.choices.delete(about);
  }

  press(name: string): boolean {
    const found = this.reach(`[data-testid="${name}"]`);
    if (found) this.diary.note('shopper', `${this.place}: ${name.replace(/_.*/, '')}`);
    found?.click();
    return found !== undefined;
  }

  private find(stand: Stand): HTMLElement | undefined {
    return this.stands[this.place].includes(stand) ? this.reach(stand.control.selector) : undefined;
  }

  private reach(selector: string): HTMLElement | undefined {
    return this.screen.all(selector).find((element) => !element.closest('[inert]'));
  }

  /** Looks at all places when all is quiet. The result is what is wrong. */
  async compare(): Promise<readonly string[]> {
    const { shop, orders, warnings } = this;
    if (isSheet(this.place)) await this.move();
    await wait(0);
    const faults = await this.comparePage();
    if (this.path === '/cart') {
      await this.move();
      await wait(10_000);
      faults.push(...(await this.comparePage()));
    }
    const refused = shop.refusals.map(({ about }) => about);
    const differences = (order: Values, wanted: Values) =>
      [...wanted]
        .filter(([about, value]) => shop.values.has(about) && !refused.includes(about) && value !== order.get(about))
        .map(([about, value]) => `${about} was "${value}", and ordered was "${order.get(about)}"`);
    for (const order of shop.orders) {
      let wanted = orders.shift();
      // Orders that have waited for something that was refused stay here.
      while (refused.length > 0 && orders.length > 0 && wanted && differences(order, wanted).length > 0)
        wanted = orders.shift();
      faults.push(...(wanted ? differences(order, wanted) : ['An order too many']));
    }
    if (orders.length > 0 && refused.length === 0) faults.push(`${orders.length} orders never came`);
    // Nobody has to hear of it when the shop has taken what they have set since.
    const isOver = (about: string, at: number) => (shop.takenAt.get(about) ?? 0) > at;
    for (const { about, at } of shop.refusals)
      if (!isOver(about, at) && !warnings.some((time) => time >= at))
        faults.push(`nobody has said that ${about} was refused`);
    for (const [about, value] of shop.values) this.choices.set(about, value);
    for (const list of [orders, warnings, shop.orders, shop.refusals]) list.length = 0;
    return faults;
  }

  private async comparePage(): Promise<string[]> {
    const { shop } = this;
    const { current } = this.screen.navigation;
    const content = this.screen.all('[data-testid=path]')[0]?.textContent;
    if (current?.path !== this.path || content !== this.path)
      return [`the shopper is at ${this.path}, the app at ${current?.path}, and that shows ${content}`];
    // What was refused may still be on screen.
    if (shop.refusals.length > 0 && this.press('Again_button')) await wait(10_000);
    const faults = this.comparePlace();
    this.press('More_gesture_detector');
    await wait(0);
    faults.push(...this.comparePlace());
    await this.move();
    await wait(0);
    this.press('Order_button');
    await wait(10_000);
    const next = shop.orders.pop();
    for (const [about, value] of shop.values)
      if (next?.get(about) !== value)
        faults.push(`${about} is "${value}", and the next order has "${next?.get(about)}"`);
    return faults;
  }

  private comparePlace(): string[] {
    const { shop, place } = this;
    return this.stands[place].flatMap((stand) => {
      const { about, control } = stand;
      const element = this.find(stand);
      const shown = element ? control.read(element) : 'nothing';
      const kept = control.isLookedFor ? shown : shop.values.get(about);
      // No press goes out that has waited for something that was refused.
      const isGiven = shop.refusals.some(
        (refusal) => control.isLookedFor || control.isPressed || refusal.about === about,
      );
      const chosen = isGiven ? kept : (this.choices.get(about) ?? kept);
      if (control.isLookedFor) this.choices.set(about, shown);
      if (shown === kept && chosen === kept) return [];
      return `${place}: ${about} was chosen as "${chosen}", the screen shows "${shown}", the shop has "${kept}"`;
    });
  }
}

function isSheet(place: Place): boolean {
  return place.endsWith('sheet');
}

/** What can be chosen stands at some of the places, with and without a name. There are always notes. */
function arrange(random: Random): Stands {
  const stands: Record<Place, Stand[]> = { '/home': [], '/cart': [], '/home sheet': [], '/cart sheet': [] };
  const names = Object.keys(pageControls).filter((name) => !pageControls[name]?.isLookedFor);
  for (const about of new Set(['note', ...Array.from({ length: 6 }, () => random.of(names))])) {
    const key = random.chance(0.5) ? about : undefined;
    const formId = random.chance(0.5) ? about : undefined;
    const stand = { about, control: pageControls[about] as PageControl, key, formId };
    for (const place of places) if (random.chance(0.7)) stands[place].push(stand);
  }
  // Pages that look for several things have a trial of their own, `searches.browser.test.tsx`.
  const lookedFor = random.of(['sort', 'search', 'view', undefined]);
  if (lookedFor)
    for (const page of ['home', 'cart'] as const)
      stands[`/${page}`].push({ about: `${lookedFor} of ${page}`, control: pageControls[lookedFor] as PageControl });
  return stands;
}

test.each(seeds)('seed %i', async (seed) => {
  const random = new Random(seed);
  const diary = new Diary();
  const stands = arrange(random);
  const shop = new Shop(stands, random, diary);
  const screen = await openShopAt(shop.serve);
  await wait(10_000);
  const shopper = new Shopper(screen, stands, shop, random, diary);
  for (let round = 0; round < 3; round++) {
    shop.isGood = false;
    for (let step = random.upTo(9); step >= 0; step--) await shopper.act();
    shop.isGood = true;
    await wait(10_000);
    // By now all code has come, and time may go in one piece.
    await vi.advanceTimersByTimeAsync(50_000);
    const steps = diary.turnPage();
    expect(await shopper.compare(), steps).toEqual([]);
    diary.turnPage();
  }
  expect(screen.report).not.toHaveBeenCalled();
  screen.close();
});
