import type { Random } from '../../../tests/random';
import { type ActionResult, emptyResult, endedSessionResult } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { delay } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import { type Change, changeId, readChange } from './changes';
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
import { type Order, ShopperMemory } from './shopperMemory';
import type { SimulationLog } from './simulationLog';

/** The run of the app that sends a request. The phone may end it before the response arrives. */
export interface Client {
  readonly name: string;
  readonly isAlive: boolean;
}

/** A request of the app, with the changes that it contains. A queue may send several changes in one request. */
interface ShopRequest {
  readonly call: BackendCall;
  readonly client: Client;
  readonly isChange: boolean;
  readonly changes: readonly Change[];
  readonly description: string;
}

/** How likely each mishap is while the shop and the network are unreliable. */
const mishapProbabilities = { requestLost: 0.08, responseLost: 0.05, sessionEnded: 0.01, requestRefused: 0.1 };

/** How long requests and responses are on their way at most, unless the network loses them. */
const maxDelayMs = 2500;

/** The app requests the page "/cart" at the URL "backend:/cart". */
const pageUrlPrefix = 'backend:';

/**
 * The backend of the simulated shop, and the network in front of it. The network delays requests and responses, and
 * loses some of them.
 */
export class SimulatedShop {
  storedValues: Values;
  stock = 1000;
  /** The IDs of changes that the shop has refused. */
  readonly refusedChanges = new Set<string>();
  /** The IDs of changes that the network has lost, or the response to them. */
  readonly lostChanges = new Set<string>();
  /** Which run of the app has set each value, by the names of the values. */
  private readonly latestClients = new Map<string, Client>();
  /** Controls that somebody else has changed since the last check. */
  readonly changedOnOtherPhone = new Set<string>();
  readonly memory: ShopperMemory;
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
    readonly kind: ShopperKind,
    private readonly random: Random,
    private readonly log: SimulationLog,
  ) {
    this.storedValues = getInitialShopValues(kind);
    this.memory = new ShopperMemory(log);
  }

  /** Changes a value as if somebody had done so on another phone. */
  changeRandomChoiceFromOtherPhone(value: string): void {
    const name = this.random.of(Object.keys(this.storedValues).filter((name) => /day|size/.test(name)));
    this.log.add(`    has ${name} ${value} from another phone`);
    this.storedValues = { ...this.storedValues, [name]: value };
    this.memory.expectedChoices.delete(name);
    this.changedOnOtherPhone.add(name);
  }

  /** Carries a request of the app to the shop, unless the network loses it, and returns the response. */
  async handleRequest(call: BackendCall, client: Client): Promise<ActionResult> {
    const { random, kind } = this;
    this.requestCount++;
    const request = readRequest(call, client);
    if (!this.isOnline) return this.reportLostRequest(request, random.of([10, 3000, 10_000]));
    if (this.happensByChance('requestLost')) return this.reportLostRequest(request, 10_000);
    // Some requests for a page overtake a change that was sent earlier. The page then shows the values from before the
    // change.
    const isFastPage = kind.reloadsBrowser === true && !request.isChange && random.chance(0.5);
    await this.waitUntilRequestArrives(isFastPage);
    if (this.isOvertakenByNewerClient(request)) return new Promise(() => {});
    return this.answerRefuseOrLoseResponse(request, isFastPage);
  }

  /** Answers a request that has reached the shop. The network may lose the response. */
  private answerRefuseOrLoseResponse(request: ShopRequest, isFastPage: boolean): Promise<ActionResult> {
    const { url, parameters } = request.call;
    if (this.kind.mayBeSignedOut && this.happensByChance('sessionEnded')) this.isSignedIn = false;
    if (!this.isSignedIn) return this.reportEndedSession(request);
    if (url === '/order') this.checkSumOfOrder(parameters);
    if (this.decideWhetherToRefuse(request)) return this.refuse(request);
    const response = this.storeChangesAndRespond(request);
    if (this.happensByChance('responseLost')) return this.reportLostResponse(request);
    const delayMs = isFastPage ? 100 : this.random.integerUpTo(maxDelayMs);
    return this.respondLater(request, 'answers', delayMs, response);
  }

  private happensByChance(mishap: keyof typeof mishapProbabilities): boolean {
    return !this.isReliable && this.random.chance(mishapProbabilities[mishap]);
  }

  private waitUntilRequestArrives(isFastPage: boolean): Promise<void> {
    // Requests usually arrive in the order in which they were sent. Carts have several servers, so their requests may
    // overtake each other. After a browser reload, the new page's request may overtake a change that was sent before.
    const isInOrder = this.kind.pages !== 'carts' && !this.kind.reloadsBrowser;
    const travelMs = isFastPage ? 0 : this.random.integerUpTo(isInOrder ? 1000 : maxDelayMs);
    const arrivalTime = Date.now() + travelMs;
    this.lastArrivalTime = isInOrder ? Math.max(arrivalTime, this.lastArrivalTime + 1) : arrivalTime;
    return delay(this.lastArrivalTime - Date.now());
  }

  /**
   * After a browser reload, a change of the old page may arrive when the new page has already changed the same value.
   * The app can't prevent that, so the shop ignores the old change.
   */
  private isOvertakenByNewerClient({ client, changes }: ShopRequest): boolean {
    const isReplaced = ({ name }: Change) => (this.latestClients.get(name) ?? client) !== client;
    return !client.isAlive && changes.some(isReplaced);
  }

  private async respondLater(
    { client, description }: ShopRequest,
    event: string,
    delayMs: number,
    result: Partial<ActionResult>,
  ): Promise<ActionResult> {
    await delay(delayMs);
    // A run of the app that has ended never gets its response.
    if (!client.isAlive) return new Promise(() => {});
    this.log.add(`    ${event} ${description}`);
    this.lastResponseAt = Date.now();
    if (result.outcome === 'refused') this.onRefusal();
    return { ...emptyResult, ...result };
  }

  /** Loses a request before it reaches the shop. The app may or may not notice that it didn't get there. */
  private reportLostRequest(request: ShopRequest, delayMs: number): Promise<ActionResult> {
    return this.reportLossWithRandomError(request, delayMs, [...uncertainOutcomes, 'unreached']);
  }

  /** Loses the response to a request that the shop has accepted. */
  private reportLostResponse(request: ShopRequest): Promise<ActionResult> {
    return this.reportLossWithRandomError(request, 10_000, uncertainOutcomes);
  }

  private reportLossWithRandomError(
    request: ShopRequest,
    delayMs: number,
    possibleErrors: readonly ActionResult['outcome'][],
  ): Promise<ActionResult> {
    for (const { id } of request.changes) this.lostChanges.add(id);
    const outcome = request.isChange ? this.random.of(possibleErrors) : 'unreached';
    return this.respondLater(request, 'lost', delayMs, { outcome });
  }

  private reportEndedSession(request: ShopRequest): Promise<ActionResult> {
    const outcome = request.isChange ? 'refused' : 'done';
    return this.respondLater(request, 'knows nobody for', 0, { ...endedSessionResult, outcome });
  }

  private decideWhetherToRefuse({ call, isChange, changes }: ShopRequest): boolean {
    const { kind, storedValues } = this;
    if (!isChange) {
      const isListSearch = kind.searchResponse !== undefined && call.url.startsWith('/find');
      return isListSearch && this.happensByChance('requestRefused');
    }
    // A shop doesn't refuse a value that it has already stored.
    if (changes.some(({ name, value }) => storedValues[name] === value)) return false;
    // The other reasons come later, because each new change must draw a random number. Otherwise, a change that is
    // refused anyway would alter the rest of the walk.
    if (this.happensByChance('requestRefused')) return true;
    // After a browser reload, the app sends unconfirmed changes again. A change that was refused before is refused
    // again.
    const isRepeated = kind.reloadsBrowser === true && changes.some(({ id }) => this.refusedChanges.has(id));
    if (isRepeated && !this.isReliable) return true;
    const isSoldOut = changes.some(({ name }) => name === storedValues.soldOut);
    return isSoldOut || (call.url === '/order' && this.isOrderOutdated(call.parameters));
  }

  private isOrderOutdated({ price, contextData }: Values): boolean {
    return price !== this.storedValues.price || !this.hasCurrentSum(contextData);
  }

  /** Whether the sum in the page's state is right. Most orders are sent without this state. */
  private hasCurrentSum(contextData: string | undefined): boolean {
    return contextData === undefined || readSentSum(contextData) === this.currentSum;
  }

  private get currentSum(): unknown {
    return calculateCartState(this.storedValues, this.stock, this.kind).sum;
  }

  /**
   * Checks that an order with the current price also has the current sum. When a page is updated with a new price, only
   * observers calculate its sum again; a sum that a tap has calculated may stay outdated.
   */
  private checkSumOfOrder({ price, contextData }: Values): void {
    const mustHaveCurrentSum = this.kind.calculates === 'by observers' && price === this.storedValues.price;
    if (mustHaveCurrentSum && !this.hasCurrentSum(contextData))
      this.log.addFault(`an order has the sum ${readSentSum(contextData)}, and not ${this.currentSum}`);
  }

  /** Refuses a request. The response may contain the page with the values that the shop has stored. */
  private refuse(request: ShopRequest): Promise<ActionResult> {
    const { kind, random } = this;
    const { call, changes, description } = request;
    if (kind.changesPrices && call.url === '/amount') this.raisePriceOrSellOut(changes.map(({ name }) => name));
    for (const { id } of changes) this.refusedChanges.add(id);
    const bringsPage = kind.calculates !== undefined && random.chance(0.3);
    const page = bringsPage ? { render: this.createPage(request) } : {};
    // If the refusal brings a new page, the shopper sees there that the value was not accepted, and needs no message.
    if (!bringsPage) for (const { name } of changes) this.memory.unreadRefusals.set(name, 'sent');
    this.log.add(`    refuses ${description}`);
    const delayMs = random.integerUpTo(maxDelayMs);
    return this.respondLater(request, 'refusal comes for', delayMs, { ...page, outcome: 'refused' });
  }

  /** Creates a reason to refuse amounts: raises the price, or marks the first of the products as sold out. */
  private raisePriceOrSellOut(productNames: readonly string[]): void {
    const { soldOut = '', price } = this.storedValues;
    // A product that is sold out already is reason enough.
    if (productNames.includes(soldOut)) return;
    const [productName = ''] = productNames;
    // At most one product is sold out, so that the shopper can still buy the other one.
    const sellsOut = soldOut === '' && this.random.chance(0.3);
    const news: Values = sellsOut ? { soldOut: productName, [productName]: '0' } : { price: String(Number(price) + 1) };
    this.log.add(`    has news: ${JSON.stringify(news)}`);
    this.storedValues = { ...this.storedValues, ...news };
  }

  /** Stores the changes of a request, and returns the response. */
  private storeChangesAndRespond(request: ShopRequest): Partial<ActionResult> {
    if (!request.isChange) return this.createPageOrSearchResults(request);
    for (const change of request.changes) {
      const isOrder = change.name === 'order' || change.name === 'add';
      if (isOrder) this.receiveAndCheckOrder(change);
      else this.storeChoice(change, request.client);
    }
    const response = this.createRandomResponseToChange(request);
    this.log.add(`    takes ${request.description}, says ${Object.keys(response)}`);
    return response;
  }

  private storeChoice({ id, name, value }: Change, client: Client): void {
    this.latestClients.set(name, client);
    this.storedValues = { ...this.storedValues, [name]: value };
    this.refusedChanges.delete(id);
    this.memory.unreadRefusals.delete(name);
  }

  /** Stores the choices that are sent only with an order, and checks that the order has what the shopper has read. */
  private receiveAndCheckOrder(change: Change): void {
    const { id, parameters } = change;
    const order = this.recordAndCheckArrivalOfOrder(change);
    // The app can't compare an order with a page that has been closed.
    if (order.screen.isClosed) return;
    this.storeChoicesSentWithOrder(order, parameters);
    for (const [controlName, shownValue] of Object.entries(order.shownValues)) {
      const wrongValue = this.findOrderedValueShopperDidNotSee(order, parameters, controlName);
      if (wrongValue !== undefined)
        this.log.addFault(`${id} has ${controlName} ${wrongValue}, which was shown as ${shownValue}`);
    }
  }

  /** Counts that an order has arrived. An order must not arrive twice. */
  private recordAndCheckArrivalOfOrder({ id, name }: Change): Order {
    this.log.add(`    ${id} arrives with ${Object.values(this.storedValues).join(' ')}`);
    const order = this.memory.orders.get(id);
    if (!order) throw new Error(`Nobody has pressed ${id}.`);
    order.arrivalCount++;
    // The shopper has tried again, so it no longer matters whether they have read about the refusal.
    if (order.isRetry) this.memory.unreadRefusals.delete(name);
    // "Add" is sent with a key, so that a shop can ignore a second request for the same press.
    if (name === 'order' && order.arrivalCount > 1) this.log.addFault(`${id} arrives twice`);
    return order;
  }

  private storeChoicesSentWithOrder({ controlsSentWithOrder }: Order, parameters: Values): void {
    const { unsentChoices } = this.memory;
    for (const name of controlsSentWithOrder) {
      const value = parameters[removeHousePrefix(name)];
      if (value === undefined) continue;
      this.storedValues = { ...this.storedValues, [name]: value };
      if (unsentChoices.get(name) === value) unsentChoices.delete(name);
    }
  }

  /**
   * Returns the value that an order has for a control, if the shopper read another one before they pressed the button.
   */
  private findOrderedValueShopperDidNotSee(order: Order, parameters: Values, controlName: string): string | undefined {
    const shownValue = order.shownValues[controlName] ?? '';
    const storedValue = this.storedValues[controlName];
    const sentValue = parameters[removeHousePrefix(controlName)];
    const isNote = removeHousePrefix(controlName) === 'note';
    // If the order contains a note, the note that the shop has stored doesn't matter.
    const orderedValues = isNote && sentValue !== undefined ? [sentValue] : [storedValue, sentValue];
    const wrongValue = orderedValues.find((value) => value !== undefined && value !== shownValue);
    if (wrongValue === undefined || this.changedOnOtherPhone.has(controlName)) return undefined;
    // A refused note stays in its field so that the shopper can correct it, even in a closed tray, where they don't see
    // it. Such a note may differ from the visible one.
    const isRefused = (value: string) => this.refusedChanges.has(changeId(controlName, value));
    if (isNote && this.kind.hasTrays && (isRefused(wrongValue) || isRefused(shownValue))) return undefined;
    return this.isLostWrapValueOnOrderButton(order, controlName, wrongValue) ? undefined : wrongValue;
  }

  /**
   * Whether the response to a press of "wrap" was lost, and the text of the order button already had the new value. The
   * "wrap" button shows the old value until the page has reloaded.
   */
  private isLostWrapValueOnOrderButton({ buttonText }: Order, controlName: string, value: string): boolean {
    const isNamedByButton = removeHousePrefix(controlName) === 'wrap' && buttonText.split(' ').includes(value);
    return isNamedByButton && this.lostChanges.has(changeId(controlName, value));
  }

  /** Creates one of the responses with which a shop may answer the same change. */
  private createRandomResponseToChange(request: ShopRequest): Partial<ActionResult> {
    if (request.call.url === '/add')
      return { partialUpdates: [this.createDocuments(request).buildAddButtonUpdate(++this.pressCount)] };
    const responses = this.kind.searchResponse
      ? this.createPossibleResponsesOfList(request)
      : this.createPossibleResponses(request);
    return this.random.of(responses);
  }

  /** Returns responses that show the list without a search. */
  private createPossibleResponsesOfList(request: ShopRequest): readonly Partial<ActionResult>[] {
    const responses = [{ reload: true }, { render: this.createPage(request) }];
    if (respondsToSearchWithPage(this.kind)) return responses;
    const withoutSearch = readSearchValues({});
    const documents = this.createDocuments(request);
    return [...responses, { partialUpdates: documents.buildSearchResultUpdates(listSearchControls, withoutSearch) }];
  }

  /** Returns the responses with which the shop of a cart may answer a change. The most likely one is in it twice. */
  private createPossibleResponses(request: ShopRequest): readonly Partial<ActionResult>[] {
    const { kind } = this;
    const documents = this.createDocuments(request);
    const changedControls = request.changes
      .map(({ name }) => removeHousePrefix(name))
      .filter((name) => name in initialControlValues);
    // The same control in the tray must be updated, too, or the page and its tray would show different values.
    const minimalResponse = kind.hasTrays ? { partialUpdates: documents.buildControlUpdates(changedControls) } : {};
    const mayRespondWithPage = kind.pages !== 'three' || kind.mayRespondWithPage;
    const pages = mayRespondWithPage ? [{ render: this.createPage(request) }] : [];
    // Other customers also buy products, so the stock gets smaller.
    if (kind.calculates && this.random.chance(0.2)) this.stock--;
    const updates = kind.calculates
      ? this.createPossibleResponsesWithTotals(documents, changedControls)
      : [minimalResponse, { reload: true }, this.createUpdatesForRandomAndChangedControls(request, changedControls)];
    const mayLeavePage = !hasOnePage(kind) && request.call.url === '/order';
    const waysToLeave = mayLeavePage ? [{ closePage: true }, { invalidateStack: true }] : [];
    return [minimalResponse, minimalResponse, ...pages, ...updates, ...waysToLeave];
  }

  /** Creates three responses with new totals: with the changed controls, without them, and without any document. */
  private createPossibleResponsesWithTotals(
    documents: ShopDocuments,
    changedControls: readonly string[],
  ): readonly Partial<ActionResult>[] {
    const stateUpdate = documents.buildCartStateUpdate();
    const state = calculateCartState(this.storedValues, this.stock, this.kind);
    const totals = Object.entries(state).filter(([path]) => calculatedEntries.includes(path));
    return [
      { partialUpdates: [stateUpdate, ...documents.buildControlUpdates(changedControls)] },
      { partialUpdates: [stateUpdate] },
      { reactions: totals.map(([path, value]) => createSetReaction(path, value)) as never },
    ];
  }

  /** Creates updates for some controls at random, and for those that the page would otherwise show with old values. */
  private createUpdatesForRandomAndChangedControls(
    request: ShopRequest,
    changedControls: readonly string[],
  ): Partial<ActionResult> {
    const documents = this.createDocuments(request);
    const house = readHouse(request.call);
    const mustBeUpdated = (name: string) =>
      (this.kind.hasTrays && changedControls.includes(name)) ||
      this.changedOnOtherPhone.has(prefixWithHouse(name, house));
    const updatedControls = Object.keys(initialControlValues).filter(
      (name) => this.random.chance(0.5) || mustBeUpdated(name),
    );
    // A value that was changed on another phone must be updated both in the control and in the page's state, or the two
    // would differ.
    const stateUpdates = this.changedOnOtherPhone.size > 0 ? [documents.buildCartStateUpdate()] : [];
    return { partialUpdates: [...stateUpdates, ...documents.buildControlUpdates(updatedControls)] };
  }

  /** Responds to a request that changes nothing: with a page, with the results of a search, or with nothing. */
  private createPageOrSearchResults(request: ShopRequest): Partial<ActionResult> {
    const { url, parameters } = request.call;
    const { searchResponse } = this.kind;
    if (url.startsWith(pageUrlPrefix)) return { render: this.createPage(request) };
    const [, route, controlName = ''] = url.split('/');
    if (route !== 'find') return {};
    if (searchResponse === 'the page') return { render: this.createPage(request) };
    const updatedResults = searchResponse === 'the list' ? listSearchControls : [controlName];
    const searchValues = readSearchValues(parameters);
    return { partialUpdates: this.createDocuments(request).buildSearchResultUpdates(updatedResults, searchValues) };
  }

  private createDocuments({ call, client }: ShopRequest): ShopDocuments {
    return new ShopDocuments(this.kind, this, client.name, readHouse(call));
  }

  /** Creates the requested page. For any other request, creates the page from which it was sent. */
  private createPage(request: ShopRequest): JsonMap {
    const { url, fromPath = '', parameters } = request.call;
    const path = url.startsWith(pageUrlPrefix) ? url.replace(pageUrlPrefix, '') : fromPath;
    const searchValues = readSearchValues(this.isPageFilteredBySearch(url) ? parameters : {});
    return this.createDocuments(request).buildPage(path, searchValues, ++this.pressCount);
  }

  /**
   * Whether the page in the response shows the search in the request. Only a search request contains search values. The
   * response to any other change, such as a tapped heart, contains the whole list again.
   */
  private isPageFilteredBySearch(url: string): boolean {
    switch (this.kind.searchResponse) {
      case undefined:
        return true;
      case 'the list':
        return false;
      case 'the page':
        return url.startsWith('/find');
      default:
        return url.startsWith(pageUrlPrefix);
    }
  }
}

/** The outcomes after which the app can't know whether the shop has received a change. */
const uncertainOutcomes = ['lost', 'lost', 'garbled'] as const;

function readRequest(call: BackendCall, client: Client): ShopRequest {
  const { url, method, parameters } = call;
  const isChange = method === 'post';
  // A queue sends several changes in one request, as a JSON list of their parameters.
  const parametersOfChanges: readonly Values[] = parameters.agregated ? JSON.parse(parameters.agregated) : [parameters];
  const changes = isChange ? parametersOfChanges.map((sent) => readChange(url, sent)) : [];
  const searchValues = searchControls.map((name) => parameters[name]).filter(Boolean);
  const description = `${url} ${isChange ? changes.map(({ id }) => id).join(' & ') : searchValues}`;
  return { call, client, isChange, changes, description };
}

/**
 * Reads the search text, the filter, the sorting and the selected chip from a request. At most one chip is selected: the
 * one that was tapped last.
 */
function readSearchValues(parameters: Values): Values {
  const { search = '', filter = '', sort = '0', chip: tappedChip = '', ...others } = parameters;
  const isTappedChipSelected = others[tappedChip] === 'true';
  const selectedChips = isTappedChipSelected ? [tappedChip] : chipNames.filter((name) => others[name] === 'true');
  const chipValues = chipNames.map((name) => [name, String(selectedChips.includes(name))]);
  return { search, filter, sort, ...Object.fromEntries(chipValues) };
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
