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
  respondsToSearchWithPage,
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
  /** Whether the controls on the page still show the values that they had when the shopper pressed the button. */
  isAsRead?(): boolean;
  arrivalCount: number;
  /** The outcome that the app has received. Undefined while there is no response. */
  outcome?: ActionResult['outcome'];
  /** Whether the shopper has read a message saying that the order may have reached the shop. */
  isReportedAsUncertain?: boolean;
  /** Whether the shopper pressed the button again after an earlier press was refused. */
  readonly isRetry?: boolean;
}

/** The run of the app that sends a request. The phone may end it before the response arrives. */
export interface Client {
  readonly name: string;
  readonly isAlive: boolean;
}

type Change = readonly [name: string, value: string];

/** A request of the app, with the changes that it contains. A queue may send several changes in one request. */
interface ShopRequest {
  readonly call: BackendCall;
  readonly client: Client;
  readonly isChange: boolean;
  readonly changes: readonly Change[];
  /** The parameters that were sent with each change. */
  readonly parametersOfChanges: readonly Values[];
  readonly description: string;
}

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
  /** When the app last received a response, in milliseconds since 1970. */
  lastResponseAt = 0;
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
    const { random, kind } = this;
    const request = readRequest(call, client);
    if (!this.isOnline) return this.loseRequest(request, random.of([10, 3000, 10_000]));
    if (!this.isReliable && random.chance(0.08)) return this.loseRequest(request, 10_000);
    // Some requests for a page overtake a change that was sent earlier. The page then shows the values from before the
    // change.
    const isFastPage = kind.reloadsBrowser === true && !request.isChange && random.chance(0.5);
    await this.waitForArrival(isFastPage);
    if (kind.mayBeSignedOut && !this.isReliable && random.chance(0.01)) this.isSignedIn = false;
    if (!this.isSignedIn) {
      const outcome = request.isChange ? 'refused' : 'done';
      return this.respondLater(request, 'knows nobody for', 0, { ...endedSessionResult, outcome });
    }
    if (!this.isInvalidOrRefusedByChance(request)) return this.accept(request, isFastPage);
    if (kind.changesPrices && call.url === '/amount') this.raisePriceOrSellOut(request.changes);
    return this.refuse(request);
  }

  private async respondLater(
    { client, description }: ShopRequest,
    event: string,
    delayMs: number,
    result: Partial<ActionResult>,
  ): Promise<ActionResult> {
    await delay(delayMs);
    if (!client.isAlive) return new Promise(() => {});
    this.log.add(`    ${event} ${description}`);
    this.lastResponseAt = Date.now();
    if (result.outcome === 'refused') this.onRefusal();
    return { ...emptyResult, ...result };
  }

  /** Loses a request before it reaches the shop. The app may or may not notice that it didn't get there. */
  private loseRequest(request: ShopRequest, delayMs: number): Promise<ActionResult> {
    return this.reportLossWithRandomOutcome(request, delayMs, [...uncertainOutcomes, 'unreached']);
  }

  /** Loses the response to a request that the shop has accepted. */
  private loseResponse(request: ShopRequest): Promise<ActionResult> {
    return this.reportLossWithRandomOutcome(request, 10_000, uncertainOutcomes);
  }

  private reportLossWithRandomOutcome(
    request: ShopRequest,
    delayMs: number,
    outcomesOfChange: readonly ActionResult['outcome'][],
  ): Promise<ActionResult> {
    for (const change of request.changes) this.lostChanges.add(String(change));
    const outcome = request.isChange ? this.random.of(outcomesOfChange) : 'unreached';
    return this.respondLater(request, 'lost', delayMs, { outcome });
  }

  /** Waits while the request is on its way to the shop. */
  private waitForArrival(isFastPage: boolean): Promise<void> {
    // Requests usually arrive in the order in which they were sent. Carts have several servers, so their requests may
    // overtake each other. After a browser reload, the new page's request may overtake a change that was sent before.
    const isInOrder = this.kind.pages !== 'carts' && !this.kind.reloadsBrowser;
    const arrivalTime = Date.now() + (isFastPage ? 0 : this.random.integerUpTo(isInOrder ? 1000 : 2500));
    const earliestTime = isInOrder ? this.lastArrivalTime + 1 : 0;
    this.lastArrivalTime = Math.max(earliestTime, arrivalTime);
    return delay(this.lastArrivalTime - Date.now());
  }

  private isInvalidOrRefusedByChance(request: ShopRequest): boolean {
    const { call, changes } = request;
    const { storedValues } = this;
    // A shop doesn't refuse a value that it has already stored.
    const isNew = changes.every(([name, value]) => storedValues[name] !== value);
    const isSoldOut = isNew && changes.some(([name]) => name === storedValues.soldOut);
    const isOutdated = call.url === '/order' && this.hasOutdatedPriceOrSum(call.parameters);
    const isRefusedByChance = this.isRefusedByChance(request, isNew);
    return isSoldOut || isOutdated || isRefusedByChance;
  }

  private isRefusedByChance({ call, isChange, changes }: ShopRequest, isNew: boolean): boolean {
    const { kind, random } = this;
    const isListSearch = kind.searchResponse !== undefined && call.url.startsWith('/find');
    const canBeRefused = isChange ? isNew : isListSearch;
    if (this.isReliable || !canBeRefused) return false;
    if (random.chance(0.1)) return true;
    // After a browser reload, the app sends unconfirmed changes again. A change that was refused before is refused
    // again.
    return kind.reloadsBrowser === true && changes.some((change) => this.refusedChanges.has(String(change)));
  }

  private refuse(request: ShopRequest): Promise<ActionResult> {
    const { kind, random } = this;
    const { call, client, changes, description } = request;
    for (const change of changes) this.refusedChanges.add(String(change));
    const bringsPage = kind.calculates && random.chance(0.3);
    const result = bringsPage ? { render: this.createPage(call, client) } : {};
    // If the refusal brings a new page, the shopper sees there that the value was not accepted, and needs no message.
    if (!bringsPage) for (const [name] of changes) this.unreadRefusals.set(name, { hasCome: false });
    this.log.add(`    refuses ${description}`);
    const delayMs = random.integerUpTo(2500);
    return this.respondLater(request, 'refusal comes for', delayMs, { ...result, outcome: 'refused' });
  }

  private accept(request: ShopRequest, isFastPage: boolean): Promise<ActionResult> {
    const { call, client, isChange, changes, parametersOfChanges, description } = request;
    for (const [index, change] of changes.entries()) {
      const isOrder = !(change[0] in this.storedValues);
      if (isOrder) this.countAndCheckOrder(change, parametersOfChanges[index] ?? {});
      else this.storeChange(change);
    }
    const result = isChange
      ? this.createRandomResponseToChange(call, client, changes)
      : this.createPageOrSearchResponse(call, client);
    if (isChange) this.log.add(`    takes ${description}, says ${Object.keys(result)}`);
    if (!this.isReliable && this.random.chance(0.05)) return this.loseResponse(request);
    return this.respondLater(request, 'answers', isFastPage ? 100 : this.random.integerUpTo(2500), result);
  }

  /**
   * Whether the order was sent with an outdated price or sum. When a page is updated with a new price, only observers
   * calculate its sum again; a sum that a tap has calculated may stay outdated.
   */
  private hasOutdatedPriceOrSum({ price, contextData }: Values): boolean {
    const isPriceOutdated = price !== this.storedValues.price;
    const sum = readSentSum(contextData);
    const isSumOutdated = contextData !== undefined && sum !== this.expectedTotalPrice;
    if (isSumOutdated && !isPriceOutdated && this.kind.calculates === 'by observers')
      this.log.addFault(`an order has the sum ${sum}, and not ${this.expectedTotalPrice}`);
    return isPriceOutdated || isSumOutdated;
  }

  private get expectedTotalPrice(): unknown {
    return calculateCartState(this.storedValues, this.stock, this.kind).sum;
  }

  /** Creates a reason to refuse an amount: raises the price, or marks the product as sold out. */
  private raisePriceOrSellOut(changes: readonly Change[]): void {
    const isAlreadySoldOut = changes.some(([name]) => name === this.storedValues.soldOut);
    if (isAlreadySoldOut) return;
    const [[name] = ['', '']] = changes;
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
    const [name] = change;
    const order = this.orders.get(String(change));
    if (order || outcome !== 'done') this.log.add(`  hears of ${order ? change : `${role} ${url}`}: ${outcome}`);
    if (order) order.outcome = outcome;
    if (outcome === 'done') return;
    if (outcome === 'refused' && this.unreadRefusals.has(name)) this.unreadRefusals.set(name, { hasCome: true });
    // If the session has ended, the shopper finds their values again after the sign-in, so the values are still
    // expected.
    if (!endsSession(result)) this.expectedChoices.delete(name);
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

  private storeChange(change: Change): void {
    const [name, value] = change;
    this.storedValues = { ...this.storedValues, [name]: value };
    this.refusedChanges.delete(String(change));
    this.unreadRefusals.delete(name);
  }

  /** Checks that an order has arrived only once, with the values that the shopper could read. */
  private countAndCheckOrder(change: Change, sentParameters: Values): void {
    const [name] = change;
    const order = this.orders.get(String(change));
    this.log.add(`    ${change} arrives with ${Object.values(this.storedValues).join(' ')}`);
    if (!order) throw new Error(`Nobody has pressed ${change}.`);
    order.arrivalCount++;
    if (order.isRetry) this.unreadRefusals.delete(name);
    if (name === 'order' && order.arrivalCount > 1) this.log.addFault(`${change} arrives twice`);
    if (!order.isPageOpen()) return;
    for (const [controlName, shownValue] of Object.entries(order.shownValues)) {
      const sentValue = sentParameters[removeHousePrefix(controlName)];
      if (sentValue !== undefined && order.controlsSentWithOrder?.includes(controlName))
        this.storeChoiceSentWithOrder(controlName, sentValue);
      this.checkOrderedValue(change, controlName, shownValue, sentValue);
    }
  }

  /** Checks that an order has the value that the shopper could read when they pressed the button. */
  private checkOrderedValue(
    order: Change,
    controlName: string,
    shownValue: string,
    sentValue: string | undefined,
  ): void {
    const storedValue = this.storedValues[controlName];
    const isNote = removeHousePrefix(controlName) === 'note';
    // If the order contains a note, the note that the shop has stored doesn't matter.
    const orderedValues = isNote && sentValue !== undefined ? [sentValue] : [storedValue, sentValue];
    const otherValue = orderedValues.find((value) => value !== undefined && value !== shownValue);
    if (otherValue === undefined || this.changedOnOtherPhone.has(controlName)) return;
    // A refused note stays in its field so that the shopper can correct it, even in a closed tray, where they don't see
    // it. Such a note may differ from the visible one.
    const isRefusedNote =
      isNote && [otherValue, shownValue].some((value) => this.refusedChanges.has(`${controlName},${value}`));
    if (this.kind.hasTrays && isRefusedNote) return;
    this.log.addFault(`${order} has ${controlName} ${otherValue}, which was shown as ${shownValue}`);
  }

  private storeChoiceSentWithOrder(controlName: string, value: string): void {
    this.storedValues = { ...this.storedValues, [controlName]: value };
    if (this.unsentChoices.get(controlName) === value) this.unsentChoices.delete(controlName);
  }

  /** Chooses how the shop responds to a change. */
  private createRandomResponseToChange(
    call: BackendCall,
    client: Client,
    changes: readonly Change[],
  ): Partial<ActionResult> {
    const { kind, random } = this;
    const house = readHouse(call);
    const documents = new ShopDocuments(kind, client.name, house);
    if (call.url === '/add')
      return { partialUpdates: [{ targetNodeId: 'add', widget: documents.buildAddButton(++this.pressCount) }] };
    if (kind.searchResponse) {
      const responses: Partial<ActionResult>[] = [{ reload: true }, { render: this.createPage(call, client) }];
      if (!respondsToSearchWithPage(kind))
        responses.push(this.createSearchResultUpdates(documents, listSearchControls));
      return random.of(responses);
    }

    const changedNames = changes
      .map(([name]) => removeHousePrefix(name))
      .filter((name) => name in initialControlValues);
    // The same control in the tray must be updated, too, or the page and its tray would show different values.
    const minimalResponse = kind.hasTrays ? { partialUpdates: this.createControlUpdates(documents, changedNames) } : {};
    const responses: Partial<ActionResult>[] = [minimalResponse, minimalResponse];
    if (kind.pages !== 'three' || kind.mayRespondWithPage) responses.push({ render: this.createPage(call, client) });
    if (kind.calculates) responses.push(...this.createResponsesWithTotals(documents, changedNames));
    else
      responses.push(
        minimalResponse,
        { reload: true },
        this.createUpdatesForRandomControls(documents, changedNames, house),
      );
    if (!hasOnePage(kind) && call.url === '/order') responses.push({ closePage: true }, { invalidateStack: true });
    return random.of(responses);
  }

  private createControlUpdates(documents: ShopDocuments, controlNames: readonly string[]) {
    return controlNames.flatMap((name) => documents.buildUpdatesForPageAndTray(name, this.storedValues));
  }

  private createCartStateUpdate(documents: ShopDocuments) {
    return { targetNodeId: 'sums', widget: documents.buildCartStateNode(this.storedValues, this.stock) };
  }

  /** Creates three responses with new totals: with the changed controls, without them, and without any document. */
  private createResponsesWithTotals(
    documents: ShopDocuments,
    changedNames: readonly string[],
  ): readonly Partial<ActionResult>[] {
    // Other customers also buy products, so the stock gets smaller.
    if (this.random.chance(0.2)) this.stock--;
    const stateUpdate = this.createCartStateUpdate(documents);
    const totals = Object.entries(calculateCartState(this.storedValues, this.stock, this.kind)).filter(([path]) =>
      calculatedEntries.includes(path),
    );
    const reactions = totals.map(([path, value]) => createSetReaction(path, value)) as never;
    return [
      { partialUpdates: [stateUpdate, ...this.createControlUpdates(documents, changedNames)] },
      { partialUpdates: [stateUpdate] },
      { reactions },
    ];
  }

  /** Creates a response that updates some controls of the page. */
  private createUpdatesForRandomControls(
    documents: ShopDocuments,
    changedNames: readonly string[],
    house: string | undefined,
  ): Partial<ActionResult> {
    // A value that was changed on another phone must be updated both in the control and in the page's state, or the two
    // would differ.
    const wasChangedElsewhere = (name: string) => this.changedOnOtherPhone.has(prefixWithHouse(name, house));
    const updatedNames = Object.keys(initialControlValues).filter(
      (name) =>
        this.random.chance(0.5) || (this.kind.hasTrays && changedNames.includes(name)) || wasChangedElsewhere(name),
    );
    const stateUpdates = this.changedOnOtherPhone.size > 0 ? [this.createCartStateUpdate(documents)] : [];
    return { partialUpdates: [...stateUpdates, ...this.createControlUpdates(documents, updatedNames)] };
  }

  private createPageOrSearchResponse(call: BackendCall, client: Client): Partial<ActionResult> {
    const { searchResponse } = this.kind;
    const isPage = call.url.startsWith('backend:') || searchResponse === 'the page';
    if (isPage) return { render: this.createPage(call, client) };
    const [, route, controlName = ''] = call.url.split('/');
    if (route !== 'find') return {};
    const documents = new ShopDocuments(this.kind, client.name);
    const searchControlNames = searchResponse === 'the list' ? listSearchControls : [controlName];
    return this.createSearchResultUpdates(documents, searchControlNames, call);
  }

  private createSearchResultUpdates(
    documents: ShopDocuments,
    searchControlNames: readonly string[],
    call?: BackendCall,
  ): Partial<ActionResult> {
    const values = { ...this.storedValues, ...readSearchValues(call) };
    const partialUpdates = searchControlNames.map((name) => ({
      targetNodeId: `found ${name}`,
      widget: documents.buildSearchResult(name, values),
    }));
    return { partialUpdates };
  }

  private createPage(call: BackendCall, { name }: Client): JsonMap {
    const { url, fromPath = '' } = call;
    const isPageRequest = url.startsWith('backend:');
    const path = isPageRequest ? url.replace('backend:', '') : fromPath;
    const documents = new ShopDocuments(this.kind, name, readHouse(call));
    return documents.buildPage(path, this.storedValues, this.stock, this.readSearchForPage(call), ++this.pressCount);
  }

  private readSearchForPage(call: BackendCall): Readonly<Record<string, string | undefined>> {
    const { searchResponse } = this.kind;
    if (!searchResponse) {
      const { search, filter = '' } = call.parameters;
      return { search, filter };
    }
    // Only a search request contains search values. The response to any other change, such as a tapped heart, contains
    // the whole list again.
    const searchUrlPrefix = searchUrlPrefixes[searchResponse];
    const isSearch = searchUrlPrefix !== undefined && call.url.startsWith(searchUrlPrefix);
    return readSearchValues(isSearch ? call : undefined);
  }
}

/** The URL prefixes of the requests that search the list and get a page in response, by kind of shop. */
const searchUrlPrefixes = {
  'a part of the list': 'backend:',
  'the list': undefined,
  'the page': '/find',
  'the page by its parameters': 'backend:',
} as const;

/** The outcomes after which the app can't know whether the shop has received a change. */
const uncertainOutcomes = ['lost', 'lost', 'garbled'] as const;

function readRequest(call: BackendCall, client: Client): ShopRequest {
  const { url, method, parameters } = call;
  const isChange = method === 'post';
  const parametersOfChanges: readonly Values[] = parameters.agregated ? JSON.parse(parameters.agregated) : [parameters];
  const changes = isChange ? parametersOfChanges.map((sent) => readChange(url, sent)) : [];
  const searchValues = searchControls.map((name) => parameters[name]).filter(Boolean);
  const description = `${url} ${isChange ? changes.join(' & ') : searchValues}`;
  return { call, client, isChange, changes, parametersOfChanges, description };
}

/**
 * Reads the search text, the sorting and the selected chip from a request. At most one chip is selected: the one that
 * was tapped last.
 */
function readSearchValues(call?: BackendCall): Values {
  const { search = '', sort = '0', chip: tappedChip = '', ...others } = call?.parameters ?? {};
  const isTappedChipSelected = others[tappedChip] === 'true';
  const selectedChips = isTappedChipSelected ? [tappedChip] : chipNames.filter((name) => others[name] === 'true');
  const chipValues = chipNames.map((name) => [name, String(selectedChips.includes(name))]);
  return { search, sort, ...Object.fromEntries(chipValues) };
}

/** Returns the sum from the page's state that was sent with an order. */
function readSentSum(contextData = '[]'): unknown {
  const entries: readonly Values[] = JSON.parse(contextData)[0]?.contextData ?? [];
  return entries.find(({ path }) => path === 'sum')?.value;
}

/**
 * Returns the house whose cart the request comes from. If the request contains several changes, they all name the same
 * house, so reading the last one is enough.
 */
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
