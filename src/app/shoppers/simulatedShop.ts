import type { Random } from '../../../tests/random';
import type { ActionCall } from '../../engine/actions/actionCall';
import { type ActionResult, emptyResult, endedSessionResult, endsSession } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { appText } from '../../platform/texts/appText';
import { delay } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import {
  calculateCartState,
  calculatedEntries,
  chipNames,
  createSetReaction,
  getInitialShopValues,
  hasOnePage,
  initialControlValues,
  listSearchControls,
  prefixWithHouse,
  removeHousePrefix,
  ShopDocuments,
  searchControls,
  type Values,
} from './shopDocuments';
import type { ShopperKind } from './shopperKinds';
import type { SimulationLog } from './simulationLog';

/** An order, or a press of "Add". The app must send each of them at most once. */
export interface Order {
  readonly shownValues: Values;
  /** The controls whose values the shop receives only with this order. */
  readonly controlsSentWithOrder?: readonly string[];
  /**
   * Whether the page on which the button was pressed is still open. Only then can the app check whether the page has
   * changed.
   */
  isPageOpen(): boolean;
  /** Whether the controls on the page still show the same values as at the press. */
  isAsRead?(): boolean;
  arrivalCount: number;
  /** The outcome that the app has received. Undefined while there is no response. */
  outcome?: ActionResult['outcome'];
  /** Whether the shopper has read a message that the order may have reached the shop. */
  isReportedAsUncertain?: boolean;
  /** Whether the shopper pressed the button again after an earlier press was refused. */
  readonly isRetry?: boolean;
}

/** The run of the app that sends a request. It may have ended before the response comes. */
export interface Client {
  readonly name: string;
  readonly isAlive: boolean;
}

type Change = readonly [name: string, value: string];

/**
 * The backend of the simulated shop, and the network in front of it. The network delays requests and responses, and
 * loses some of them.
 */
export class SimulatedShop {
  storedValues: Values;
  stock = 1000;
  /** The orders by their names, such as "order,7" or "add,3". */
  readonly orders = new Map<string, Order>();
  /**
   * The latest value that the shopper has set in each control. A value is removed when the shopper has been told that
   * it was refused or lost.
   */
  readonly expectedChoices = new Map<string, string>();
  /** Changes that the shop has refused, such as "cola,3". */
  readonly refusedChanges = new Set<string>();
  /**
   * Controls with a refusal that the shopper hasn't read about yet. `hasCome` tells whether the app has received the
   * refusal.
   */
  readonly unreadRefusals = new Map<string, { readonly hasCome: boolean }>();
  /**
   * Values that the shop only receives with the next order: choices that aren't sent alone, and values that were
   * restored after a new sign-in.
   */
  readonly unsentChoices = new Map<string, string>();
  readonly lostChanges = new Set<string>();
  /** Controls that somebody else has changed since the last check. */
  readonly changedOnOtherPhone = new Set<string>();
  isReliable = true;
  isOnline = true;
  isSignedIn = true;
  requestCount = 0;
  /** Called just before the app receives a refusal. */
  onRefusal = () => {};
  private lastArrivalTime = 0;
  private pressCount = 0;

  constructor(
    private readonly kind: ShopperKind,
    private readonly random: Random,
    private readonly log: SimulationLog,
  ) {
    this.storedValues = getInitialShopValues(kind);
  }

  /** Changes a value as if somebody had done so on another phone. */
  changeRandomChoiceFromOtherPhone(value: string): void {
    const name = this.random.of(Object.keys(this.storedValues).filter((name) => /day|size/.test(name)));
    this.log.add(`    has ${name} ${value} from another phone`);
    this.storedValues = { ...this.storedValues, [name]: value };
    this.expectedChoices.delete(name);
    this.changedOnOtherPhone.add(name);
  }

  async handleRequest(call: BackendCall, client: Client): Promise<ActionResult> {
    this.requestCount++;
    const { random, log } = this;
    const { url, method, parameters } = call;
    const isChange = method === 'post';
    const sets: readonly Values[] = parameters.agregated ? JSON.parse(parameters.agregated) : [parameters];
    const changes = isChange ? sets.map((set) => readChange(url, set)) : [];
    const description = `${url} ${isChange ? changes.join(' & ') : searchControls.map((name) => parameters[name]).filter(Boolean)}`;
    const respondLater = async (
      event: string,
      delayMs: number,
      result: Partial<ActionResult>,
    ): Promise<ActionResult> => {
      await delay(delayMs);
      if (!client.isAlive) return new Promise(() => {});
      log.add(`    ${event} ${description}`);
      if (result.outcome === 'refused') this.onRefusal();
      return { ...emptyResult, ...result };
    };
    const loseRequest = (time: number, hasArrived = false) => {
      for (const one of changes) this.lostChanges.add(String(one));
      const unsure = ['lost', 'lost', 'garbled'] as const;
      const outcomes = hasArrived ? unsure : ([...unsure, 'unreached'] as const);
      return respondLater('lost', time, { outcome: isChange ? random.of(outcomes) : 'unreached' });
    };
    if (!this.isOnline) return loseRequest(random.of([10, 3000, 10_000]));
    if (!this.isReliable && random.chance(0.08)) return loseRequest(10_000);
    // Requests usually arrive in the order in which they were sent. Carts have several servers, so their requests may
    // overtake each other. After a browser reload, the new page's request may overtake a change that was sent before.
    const isInOrder = this.kind.pages !== 'carts' && !this.kind.reloadsBrowser;
    // Some pages are fast enough to be calculated before an earlier change arrives. Such a page shows the values from
    // before the change.
    const isQuick = this.kind.reloadsBrowser && !isChange && random.chance(0.5);
    const arrival = Date.now() + (isQuick ? 0 : random.integerUpTo(isInOrder ? 1000 : 2500));
    this.lastArrivalTime = Math.max(isInOrder ? this.lastArrivalTime + 1 : 0, arrival);
    await delay(this.lastArrivalTime - Date.now());
    if (this.kind.mayBeSignedOut && !this.isReliable && random.chance(0.01)) this.isSignedIn = false;
    if (!this.isSignedIn)
      return respondLater('knows nobody for', 0, { ...endedSessionResult, outcome: isChange ? 'refused' : 'done' });
    // A shop doesn't refuse a value that it has already stored.
    const isNews = changes.every(([name, value]) => this.storedValues[name] !== value);
    const mayRefuse = isChange ? isNews : this.kind.searchResponse && url.startsWith('/find');
    // After a browser reload, the app sends unconfirmed changes again. A change that was refused before is refused
    // again.
    const wasRefused = this.kind.reloadsBrowser && changes.some((one) => this.refusedChanges.has(String(one)));
    const isSoldOut = isNews && changes.some(([name]) => name === this.storedValues.soldOut);
    const isOutdated = url === '/order' && this.hasOutdatedPriceOrSum(parameters);
    const isRefused = !this.isReliable && mayRefuse && (random.chance(0.1) || wasRefused);
    if (isSoldOut || isOutdated || isRefused) {
      for (const one of changes) this.refusedChanges.add(String(one));
      if (this.kind.changesPrices && url === '/amount' && !isSoldOut) this.raisePriceOrSellOut(changes);
      const bringsPage = this.kind.calculates && random.chance(0.3);
      const result = bringsPage ? { render: this.createPage(call, client) } : {};
      // If the refusal brings a new page, the shopper sees the refused value there and needs no message.
      if (!bringsPage) for (const [name] of changes) this.unreadRefusals.set(name, { hasCome: false });
      log.add(`    refuses ${description}`);
      return respondLater('refusal comes for', random.integerUpTo(2500), { ...result, outcome: 'refused' });
    }
    for (const [index, one] of changes.entries()) this.storeChangeOrCheckOrder(one, sets[index] ?? {});
    const result = isChange
      ? this.createRandomResponseToChange(call, client, changes)
      : this.createPageOrSearchResponse(call, client);
    if (isChange) log.add(`    takes ${description}, says ${Object.keys(result)}`);
    if (!this.isReliable && random.chance(0.05)) return loseRequest(10_000, true);
    return respondLater('answers', isQuick ? 100 : random.integerUpTo(2500), result);
  }

  /**
   * Whether the order was sent with an outdated price or sum. When a page is updated with a new price, only observers
   * calculate its sum again; a sum that a tap has calculated may stay outdated.
   */
  private hasOutdatedPriceOrSum({ price, contextData }: Values): boolean {
    const isWrong =
      price !== this.storedValues.price ||
      (contextData !== undefined && readSentSum(contextData) !== this.expectedTotalPrice);
    if (isWrong && price === this.storedValues.price && this.kind.calculates === 'by observers')
      this.log.addFault(`an order has the sum ${readSentSum(contextData)}, and not ${this.expectedTotalPrice}`);
    return isWrong;
  }

  private get expectedTotalPrice(): unknown {
    return calculateCartState(this.storedValues, this.stock, this.kind).sum;
  }

  /** Gives a reason for the refusal of an amount: the price has increased, or the product is sold out. */
  private raisePriceOrSellOut([[name] = ['', '']]: readonly Change[]): void {
    const isSoldOut = !this.storedValues.soldOut && this.random.chance(0.3);
    const news: Values = isSoldOut
      ? { soldOut: name, [name]: '0' }
      : { price: String(Number(this.storedValues.price) + 1) };
    this.log.add(`    has news: ${JSON.stringify(news)}`);
    this.storedValues = { ...this.storedValues, ...news };
  }

  /** Called when the app has received the result of a call. */
  recordResultReceivedByApp({ url, role, parameters }: ActionCall, result: ActionResult): void {
    const { outcome } = result;
    const change = readChange(url, parameters);
    const order = this.orders.get(String(change));
    if (order) order.outcome = outcome;
    if (this.unreadRefusals.has(change[0]) && outcome === 'refused')
      this.unreadRefusals.set(change[0], { hasCome: true });
    // If the session has ended, the shopper finds their values again after the sign-in, so the values are still
    // expected.
    if (outcome !== 'done' && !endsSession(result)) this.expectedChoices.delete(change[0]);
    if (order || outcome !== 'done') this.log.add(`  hears of ${order ? change : `${role} ${url}`}: ${outcome}`);
    // The app may only hold back an order as outdated if the page has changed since the press.
    if (outcome === 'outdated' && order?.isAsRead?.()) this.log.addFault(`${change} is stopped for nothing`);
  }

  /** Called when a message was visible long enough to be read. */
  recordMessageAsRead(message: string, concernedOrders: readonly Order[]): void {
    this.log.add(`  reads "${message}"`);
    this.unreadRefusals.clear();
    if (message !== appText('unsureMessage')) return;
    for (const order of concernedOrders) order.isReportedAsUncertain = true;
    this.expectedChoices.delete('wrap');
  }

  private storeChangeOrCheckOrder(change: Change, sentParameters: Values): void {
    const [name, value] = change;
    if (name in this.storedValues) {
      this.storedValues = { ...this.storedValues, [name]: value };
      this.refusedChanges.delete(String(change));
      this.unreadRefusals.delete(name);
      return;
    }
    const order = this.orders.get(String(change));
    this.log.add(`    ${change} arrives with ${Object.values(this.storedValues).join(' ')}`);
    if (!order) throw new Error(`Nobody has pressed ${change}.`);
    order.arrivalCount++;
    if (order.isRetry) this.unreadRefusals.delete(name);
    if (name === 'order' && order.arrivalCount > 1) this.log.addFault(`${change} arrives twice`);
    if (!order.isPageOpen()) return;
    for (const [name, shown] of Object.entries(order.shownValues)) {
      const said = sentParameters[removeHousePrefix(name)];
      if (said !== undefined && order.controlsSentWithOrder?.includes(name)) this.storeChoiceSentWithOrder(name, said);
      const isNote = removeHousePrefix(name) === 'note';
      // A note is always sent with the order, so the stored one doesn't matter.
      const ordered = [this.storedValues[name], said].filter((value) => value !== undefined).slice(isNote ? -1 : 0);
      const other = ordered.find((value) => value !== shown);
      // A refused note stays in its field so that the shopper can correct it, even in a closed tray, where they don't
      // see it. Such a note may differ from the visible one.
      const isToCorrect = isNote && [other, shown].some((value) => this.refusedChanges.has(`${name},${value}`));
      const isAnybodys = this.changedOnOtherPhone.has(name) || (this.kind.hasTrays && isToCorrect);
      if (other !== undefined && !isAnybodys)
        this.log.addFault(`${change} has ${name} ${other}, which was shown as ${shown}`);
    }
  }

  private storeChoiceSentWithOrder(controlName: string, value: string): void {
    this.storedValues = { ...this.storedValues, [controlName]: value };
    if (this.unsentChoices.get(controlName) === value) this.unsentChoices.delete(controlName);
  }

  /**
   * Chooses how the shop responds to a change: with nothing, the whole page, some of its controls, or only new totals.
   */
  private createRandomResponseToChange(
    call: BackendCall,
    client: Client,
    changes: readonly Change[],
  ): Partial<ActionResult> {
    const { kind, storedValues, random } = this;
    const documents = new ShopDocuments(kind, client.name, readHouse(call));
    if (call.url === '/add')
      return { partialUpdates: [{ targetNodeId: 'add', widget: documents.buildAddButton(++this.pressCount) }] };
    if (kind.searchResponse) {
      const answers: Partial<ActionResult>[] = [{ reload: true }, { render: this.createPage(call, client) }];
      if (kind.searchResponse.includes('list'))
        answers.push(this.createSearchResultUpdates(documents, listSearchControls));
      return random.of(answers);
    }
    const update = (name: string, widget: JsonMap) => ({ targetNodeId: name, widget });
    const controls = (names: readonly string[]) =>
      names.flatMap((name) => documents.buildUpdatesForPageAndTray(name, storedValues));
    const names = changes.map(([name]) => removeHousePrefix(name)).filter((name) => name in initialControlValues);
    // The same control in the tray must be updated, too, or the page and its tray would show different values.
    const least = kind.hasTrays ? { partialUpdates: controls(names) } : {};
    const answers: Partial<ActionResult>[] = [least, least];
    if (kind.pages !== 'three' || kind.mayRespondWithPage) answers.push({ render: this.createPage(call, client) });
    if (kind.calculates) {
      // Other customers also buy products, so the stock gets smaller.
      if (random.chance(0.2)) this.stock--;
      const sums = update('sums', documents.buildCartStateNode(storedValues, this.stock));
      const results = Object.entries(calculateCartState(storedValues, this.stock, kind)).filter(([path]) =>
        calculatedEntries.includes(path),
      );
      const reactions = results.map(([path, value]) => createSetReaction(path, value)) as never;
      answers.push({ partialUpdates: [sums, ...controls(names)] }, { partialUpdates: [sums] }, { reactions });
    } else {
      const some = Object.keys(initialControlValues).filter(
        (name) => random.chance(0.5) || (kind.hasTrays && names.includes(name)),
      );
      // A value that was changed on another phone must be updated both in the control and in the page's state, or the
      // two would differ.
      const state =
        this.changedOnOtherPhone.size > 0
          ? [update('sums', documents.buildCartStateNode(storedValues, this.stock))]
          : [];
      answers.push(least, { reload: true }, { partialUpdates: [...state, ...controls(some)] });
    }
    if (!hasOnePage(kind) && call.url === '/order') answers.push({ closePage: true }, { invalidateStack: true });
    return random.of(answers);
  }

  private createPageOrSearchResponse(call: BackendCall, client: Client): Partial<ActionResult> {
    const { searchResponse } = this.kind;
    const [, what, name = ''] = call.url.split('/');
    if (call.url.startsWith('backend:') || searchResponse === 'the page')
      return { render: this.createPage(call, client) };
    if (what !== 'find') return {};
    return this.createSearchResultUpdates(
      new ShopDocuments(this.kind, client.name),
      searchResponse === 'the list' ? listSearchControls : [name],
      call,
    );
  }

  private createSearchResultUpdates(
    documents: ShopDocuments,
    searchControlNames: readonly string[],
    call?: BackendCall,
  ): Partial<ActionResult> {
    const said = { ...this.storedValues, ...readSearchValues(call) };
    const update = (name: string) => ({
      targetNodeId: `found ${name}`,
      widget: documents.buildSearchResult(name, said),
    });
    return { partialUpdates: searchControlNames.map(update) };
  }

  private createPage(call: BackendCall, { name }: Client): JsonMap {
    const { url, fromPath = '', parameters } = call;
    const { searchResponse } = this.kind;
    const path = url.startsWith('backend:') ? url.replace('backend:', '') : fromPath;
    // The shop keeps the current search only for requests that contain it. A page in the response to another change,
    // such as a tapped heart, has no search.
    const isSought =
      searchResponse === 'the page'
        ? url.startsWith('/find')
        : url.startsWith('backend:') && searchResponse !== 'the list';
    const { search, filter = '' } = parameters;
    const sought = searchResponse ? readSearchValues(isSought ? call : undefined) : { search, filter };
    return new ShopDocuments(this.kind, name, readHouse(call)).buildPage(
      path,
      this.storedValues,
      this.stock,
      sought,
      ++this.pressCount,
    );
  }
}

/**
 * Reads what the shopper searches for from the parameters of a request. At most one chip is selected: the one that was
 * tapped last.
 */
function readSearchValues(call?: BackendCall): Values {
  const { search = '', sort = '0', chip = '', ...others } = call?.parameters ?? {};
  const lit = others[chip] === 'true' ? [chip] : chipNames.filter((name) => others[name] === 'true');
  return { search, sort, ...Object.fromEntries(chipNames.map((name) => [name, String(lit.includes(name))])) };
}

/** Returns the sum from the page's state that was sent with an order. */
function readSentSum(contextData = '[]'): unknown {
  const entries: readonly Values[] = JSON.parse(contextData)[0]?.contextData ?? [];
  return entries.find(({ path }) => path === 'sum')?.value;
}

function readHouse({ parameters: { house, agregated = '[]' } }: BackendCall): string | undefined {
  return house ?? JSON.parse(agregated).at(-1)?.house;
}

/** Returns the name and the new value of a changed control, or the name and number of an order. */
function readChange(url: string, { identifier, quantity, key, house, value, ...rest }: Values): Change {
  if (url === '/amount') return [String(identifier), String(quantity)];
  if (url === '/add') return ['add', String(key)];
  const name = url.slice(1);
  if (name === 'order') return [name, String(rest[name])];
  return [prefixWithHouse(name, house), String(rest[name] ?? value)];
}
