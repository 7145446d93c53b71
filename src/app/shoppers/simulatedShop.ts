import type { Random } from '../../../tests/random';
import { type ActionResult, emptyResult, endedSessionResult } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { delay } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import { type Change, parseControlChangeOrOrder, toChangeId } from './changes';
import {
  calculateCartState,
  calculatedEntries,
  chipNames,
  createSetReaction,
  getControlNameWithoutHouse,
  getInitialShopValues,
  initialControlValues,
  isSinglePageShop,
  listSearchControls,
  prependHouseName,
  respondsToSearchWithPage,
  ShopDocumentBuilder,
  searchControls,
  type Values,
} from './shopDocuments';
import type { ShopperKind } from './shopperKinds';
import { type Order, ShopperMemory } from './shopperMemory';
import type { SimulationLog } from './simulationLog';

/**
 * One run of the app, from its start until the phone ends it. The phone may end the app before the response to a
 * request has arrived.
 */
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

/** The longest time that a request or a response takes to arrive, unless the network loses it. */
const maxDelayMs = 2500;
/** How long the app waits for a response before it gives up. */
const timeoutMs = 10_000;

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
  /** The IDs of changes that got lost in the network, or whose response got lost. */
  readonly lostChanges = new Set<string>();
  /** Maps the name of each value to the run of the app that changed this value last. */
  private readonly latestClients = new Map<string, Client>();
  /** Controls that were changed on another phone since the simulation last compared the pages with the shop. */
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
  private lastAddButtonKey = 0;

  constructor(
    readonly kind: ShopperKind,
    private readonly random: Random,
    private readonly log: SimulationLog,
  ) {
    this.storedValues = getInitialShopValues(kind);
    this.memory = new ShopperMemory(log);
  }

  /** Changes a value in the shop, as if somebody had made this choice on another phone. */
  setRandomControlFromOtherPhone(newValue: string): void {
    const name = this.random.of(Object.keys(this.storedValues).filter((name) => /day|size/.test(name)));
    this.log.add('shop', `gets ${name} ${newValue} from another phone`);
    this.storedValues = { ...this.storedValues, [name]: newValue };
    this.memory.expectedChoices.delete(name);
    this.changedOnOtherPhone.add(name);
  }

  /**
   * Delivers a request from the app to the shop, and returns the shop's response. If the simulated network loses the
   * request or the response, returns an error. If the app was closed or restarted after it sent the request, the
   * promise never resolves.
   */
  async respondOverUnreliableNetwork(call: BackendCall, client: Client): Promise<ActionResult> {
    this.requestCount++;
    const request = readRequest(call, client);
    if (!this.isOnline)
      return this.markChangesLostAndSendError('request', request, this.random.of([10, 3000, timeoutMs]));
    if (this.happensByChance('requestLost')) return this.markChangesLostAndSendError('request', request, timeoutMs);
    const isFastPage = this.isPageRequestFastByChance(request);
    await this.waitUntilRequestArrives(isFastPage);
    // The shop ignores a change if the shopper has changed the same value again since the app was restarted.
    if (this.hasNewerAppRunChangedValue(request)) return new Promise(() => {});
    return this.respondOrSimulateMishap(request, isFastPage);
  }

  /**
   * Whether a request for a page arrives at once. After a browser reload, such a request can arrive before a change that
   * the old page has sent. The new page then shows the values from before the change.
   */
  private isPageRequestFastByChance({ isChange }: ShopRequest): boolean {
    return this.kind.reloadsBrowser === true && !isChange && this.random.chance(0.5);
  }

  /**
   * Answers a request that has reached the shop. Keep the order of these steps, because most of them draw random
   * numbers: in another order, the same seed would lead to a different simulation.
   */
  private respondOrSimulateMishap(request: ShopRequest, isFastPage: boolean): Promise<ActionResult> {
    if (this.kind.mayBeSignedOut && this.happensByChance('sessionEnded')) this.isSignedIn = false;
    if (!this.isSignedIn) return this.respondThatSessionEnded(request);
    this.reportWrongOrderSum(request.call);
    if (this.isRefusedByChanceOrForReason(request)) return this.refuseRequest(request);
    const response = request.isChange
      ? this.storeChangesAndCreateResponse(request)
      : this.createPageOrSearchResponse(request);
    return this.deliverOrLoseResponse(request, response, isFastPage);
  }

  /** Sends the response to the app. If the network loses it, the app can't know whether the shop stored the changes. */
  private deliverOrLoseResponse(
    request: ShopRequest,
    response: Partial<ActionResult>,
    isFastPage: boolean,
  ): Promise<ActionResult> {
    if (this.happensByChance('responseLost')) return this.markChangesLostAndSendError('response', request, timeoutMs);
    const delayMs = isFastPage ? 100 : this.random.integerUpTo(maxDelayMs);
    return this.respondLaterIfClientIsAlive(request, 'delivers the response to', delayMs, response);
  }

  private happensByChance(mishap: keyof typeof mishapProbabilities): boolean {
    return !this.isReliable && this.random.chance(mishapProbabilities[mishap]);
  }

  private waitUntilRequestArrives(isFastPage: boolean): Promise<void> {
    // Requests usually arrive in the order in which they were sent, with two exceptions. The shop with carts has
    // several servers, so a later request may arrive first. After a browser reload, the request of the new page may
    // arrive before an earlier change.
    const isInOrder = this.kind.pages !== 'carts' && !this.kind.reloadsBrowser;
    const travelMs = isFastPage ? 0 : this.random.integerUpTo(isInOrder ? 1000 : maxDelayMs);
    const arrivalTime = Date.now() + travelMs;
    this.lastArrivalTime = isInOrder ? Math.max(arrivalTime, this.lastArrivalTime + 1) : arrivalTime;
    return delay(this.lastArrivalTime - Date.now());
  }

  /**
   * After a browser reload, a change sent by the old page may arrive after the new page has changed the same value. The
   * app can't prevent that, so the shop ignores the late change.
   */
  private hasNewerAppRunChangedValue({ client, changes }: ShopRequest): boolean {
    const isReplaced = ({ name }: Change) => (this.latestClients.get(name) ?? client) !== client;
    return !client.isAlive && changes.some(isReplaced);
  }

  private async respondLaterIfClientIsAlive(
    { client, description }: ShopRequest,
    event: string,
    delayMs: number,
    result: Partial<ActionResult>,
  ): Promise<ActionResult> {
    await delay(delayMs);
    // If the app was closed or restarted after it sent the request, the response never arrives.
    if (!client.isAlive) return new Promise(() => {});
    this.log.add('network', `${event} ${description}`);
    this.lastResponseAt = Date.now();
    if (result.outcome === 'refused') this.onRefusal();
    return { ...emptyResult, ...result };
  }

  /**
   * Simulates the loss of a request or of its response. After a lost request, the app may find out that the shop never
   * received it. After a lost response to a change, the app can't know whether the shop has stored the change.
   */
  private markChangesLostAndSendError(
    lostPart: 'request' | 'response',
    request: ShopRequest,
    delayMs: number,
  ): Promise<ActionResult> {
    for (const { id } of request.changes) this.lostChanges.add(id);
    const possibleOutcomes = lostPart === 'request' ? [...uncertainOutcomes, 'unreached' as const] : uncertainOutcomes;
    const outcome = request.isChange ? this.random.of(possibleOutcomes) : 'unreached';
    return this.respondLaterIfClientIsAlive(request, 'has lost', delayMs, { outcome });
  }

  private respondThatSessionEnded(request: ShopRequest): Promise<ActionResult> {
    const outcome = request.isChange ? 'refused' : 'done';
    return this.respondLaterIfClientIsAlive(request, 'delivers that the session has ended for', 0, {
      ...endedSessionResult,
      outcome,
    });
  }

  private isRefusedByChanceOrForReason(request: ShopRequest): boolean {
    return request.isChange ? this.isChangeRefusedByChanceOrForReason(request) : this.isSearchRefusedByChance(request);
  }

  /** Whether the shop refuses a search in its list. Other requests that only read something are never refused. */
  private isSearchRefusedByChance({ call }: ShopRequest): boolean {
    const isListSearch = this.kind.searchResponse !== undefined && call.url.startsWith('/find');
    return isListSearch && this.happensByChance('requestRefused');
  }

  private isChangeRefusedByChanceOrForReason(request: ShopRequest): boolean {
    // A shop doesn't refuse a value that it has already stored.
    const isAlreadyStored = request.changes.some(({ name, value }) => this.storedValues[name] === value);
    if (isAlreadyStored) return false;
    // The random number is drawn even if there is a reason. Without this number, a known seed would lead to another
    // simulation.
    return this.happensByChance('requestRefused') || this.hasReasonToRefuse(request);
  }

  private hasReasonToRefuse({ call, changes }: ShopRequest): boolean {
    const isSoldOut = changes.some(({ name }) => name === this.storedValues.soldOut);
    if (isSoldOut) return true;
    const isOutdatedOrder = call.url === '/order' && this.isOrderOutdated(call.parameters);
    if (isOutdatedOrder) return true;
    // After a browser reload, the app sends unconfirmed changes again. While the shop is unreliable, it refuses a
    // repeated change if it has refused this change before.
    const mayBeSentAgain = this.kind.reloadsBrowser === true && !this.isReliable;
    return mayBeSentAgain && changes.some(({ id }) => this.refusedChanges.has(id));
  }

  private isOrderOutdated({ price, contextData }: Values): boolean {
    return price !== this.storedValues.price || this.isTotalPriceWrong(contextData);
  }

  /** Whether an order was sent with a wrong total price. Most orders are sent without a total price. */
  private isTotalPriceWrong(contextData: string | undefined): boolean {
    return contextData !== undefined && readSentSum(contextData) !== this.totalPrice;
  }

  /** The total price of the products that the shop has stored in the cart. */
  private get totalPrice(): unknown {
    return calculateCartState(this.storedValues, this.stock, this.kind).sum;
  }

  /**
   * Reports a fault if an order has the current price, but an old sum. Only checked in shops whose page has an
   * observer, because an observer calculates the sum again when the price changes.
   */
  private reportWrongOrderSum({ url, parameters }: BackendCall): void {
    if (url !== '/order' || this.kind.calculates !== 'by observers') return;
    const { price, contextData } = parameters;
    if (price === this.storedValues.price && this.isTotalPriceWrong(contextData))
      this.log.addFault(`an order has the sum ${readSentSum(contextData)} instead of ${this.totalPrice}`);
  }

  private refuseRequest(request: ShopRequest): Promise<ActionResult> {
    const { call, changes, description } = request;
    // A real shop refuses an amount because the price or the stock has changed, so one of them changes first.
    if (this.kind.changesPrices && call.url === '/amount') this.changePriceOrStockToExplainRefusal(changes);
    this.log.add('shop', `refuses ${description}`);
    for (const { id } of changes) this.refusedChanges.add(id);
    const refusal = this.createRefusalWithOrWithoutPage(request);
    // The shopper sees on a new page that the value was refused. Without the page, the app must show a message.
    if (!refusal.render) this.memory.expectMessageAboutRefusal(changes);
    const delayMs = this.random.integerUpTo(maxDelayMs);
    return this.respondLaterIfClientIsAlive(request, 'delivers the refusal of', delayMs, refusal);
  }

  /** Creates a refusal. A shop with totals on its page sometimes sends the whole page with the refusal. */
  private createRefusalWithOrWithoutPage(request: ShopRequest): Partial<ActionResult> {
    const containsPage = this.kind.calculates !== undefined && this.random.chance(0.3);
    return containsPage
      ? { outcome: 'refused', render: this.createRequestedOrCurrentPage(request) }
      : { outcome: 'refused' };
  }

  /**
   * Gives the shop a reason to refuse new amounts: the price rises, or a product sells out. If one of the products is
   * already sold out, this is reason enough, and nothing changes.
   */
  private changePriceOrStockToExplainRefusal(refusedAmounts: readonly Change[]): void {
    const productNames = refusedAmounts.map(({ name }) => name);
    const { soldOut = '', price } = this.storedValues;
    if (productNames.includes(soldOut)) return;
    // At most one product is sold out, so that the shopper can still buy the other one.
    const sellsOut = soldOut === '' && this.random.chance(0.3);
    const [productName = ''] = productNames;
    const changedValues: Values = sellsOut
      ? { soldOut: productName, [productName]: '0' }
      : { price: String(Number(price) + 1) };
    this.log.add('shop', `changes ${JSON.stringify(changedValues)}`);
    this.storedValues = { ...this.storedValues, ...changedValues };
  }

  /** Stores the changes, and returns a response to them. */
  private storeChangesAndCreateResponse(request: ShopRequest): Partial<ActionResult> {
    for (const change of request.changes) this.receiveOrderOrChoice(change, request.client);
    this.letOtherCustomersReduceStock(request);
    const response = this.pickRandomPageUpdateAfterChange(request);
    const content = Object.keys(response).join(', ') || 'nothing new';
    this.log.add('shop', `accepts ${request.description}, and responds with ${content}`);
    return response;
  }

  /** Sometimes reduces the stock while the shop handles a request, as if another customer had bought a product. */
  private letOtherCustomersReduceStock({ call }: ShopRequest): void {
    // Only pages that calculate totals contain the stock.
    const isStockOnPage = this.kind.calculates !== undefined;
    // The response to "Add" updates only the button, so the page couldn't learn about the new stock.
    const mayResponseContainStock = call.url !== '/add';
    if (isStockOnPage && mayResponseContainStock && this.random.chance(0.2)) this.stock--;
  }

  private receiveOrderOrChoice(change: Change, client: Client): void {
    const isOrder = change.name === 'order' || change.name === 'add';
    if (isOrder) this.receiveOrderAndLogFaults(change);
    else this.storeChoiceAndForgetRefusal(change, client);
  }

  private storeChoiceAndForgetRefusal({ id, name, value }: Change, client: Client): void {
    this.latestClients.set(name, client);
    this.storedValues = { ...this.storedValues, [name]: value };
    this.refusedChanges.delete(id);
    this.memory.unreadRefusals.delete(name);
  }

  /** Receives an order from the "Order" or "Add" button, and checks that the app was right to send it. */
  private receiveOrderAndLogFaults(change: Change): void {
    const { id, name, parameters } = change;
    const order = this.countOrderArrivalAndForgetRefusal(change);
    // A repeated "add" is no fault: it has the same idempotency key, so the shop ignores the second request.
    if (name === 'order' && order.arrivalCount > 1) this.log.addFault(`${id} arrives twice`);
    // Before the app sends an order, the app compares the page with what the shopper saw. This is impossible if the
    // page has been closed, so the values in the order don't matter here either.
    if (order.screen.isClosed) return;
    this.storeChoicesSentWithOrder(order, parameters);
    this.checkShopperSawOrderedValues(id, order, parameters);
  }

  private countOrderArrivalAndForgetRefusal({ id, name }: Change): Order {
    this.log.add('shop', `receives ${id} while it stores ${Object.values(this.storedValues).join(' ')}`);
    const order = this.memory.orders.get(id);
    if (!order) throw new Error(`Nobody has pressed ${id}.`);
    order.arrivalCount++;
    // If the shopper presses the button again after a refusal, they already know about the refusal, so the app needn't
    // show a message about it.
    if (order.isRetry) this.memory.unreadRefusals.delete(name);
    return order;
  }

  private checkShopperSawOrderedValues(id: string, order: Order, parameters: Values): void {
    for (const [controlName, shownValue] of Object.entries(order.shownValues)) {
      const unseenValue = this.findUnseenValue(shownValue, parameters, controlName);
      if (unseenValue === undefined || this.isUnseenValueAllowed(unseenValue, order, controlName)) continue;
      this.log.addFault(`${id} contains ${controlName} ${unseenValue}, but the shopper saw ${shownValue}`);
    }
  }

  private storeChoicesSentWithOrder({ controlsSentWithOrder }: Order, parameters: Values): void {
    const { unsentChoices } = this.memory;
    for (const name of controlsSentWithOrder) {
      const value = parameters[getControlNameWithoutHouse(name)];
      if (value === undefined) continue;
      this.storedValues = { ...this.storedValues, [name]: value };
      if (unsentChoices.get(name) === value) unsentChoices.delete(name);
    }
  }

  /**
   * An order consists of the values that the shop has stored and the values sent with the order. Returns the value that
   * the order contains for one control, or undefined if the shopper saw the same value.
   */
  private findUnseenValue(shownValue: string, sentValues: Values, storedName: string): string | undefined {
    const storedValue = this.storedValues[storedName];
    const controlName = getControlNameWithoutHouse(storedName);
    const sentValue = sentValues[controlName];
    // If the order contains a note, the note that the shop has stored doesn't matter.
    const ignoresStoredValue = controlName === 'note' && sentValue !== undefined;
    const orderedValues = ignoresStoredValue ? [sentValue] : [storedValue, sentValue];
    return orderedValues.find((value) => value !== undefined && value !== shownValue);
  }

  /** Whether there is a good reason why an order contains this value although the control showed another value. */
  private isUnseenValueAllowed(value: string, order: Order, storedName: string): boolean {
    // The page can't know what somebody has changed on another phone since the page was loaded.
    if (this.changedOnOtherPhone.has(storedName)) return true;
    const controlName = getControlNameWithoutHouse(storedName);
    if (controlName === 'note') return this.mayTrayNoteDifferAfterRefusal(value, order, storedName);
    return controlName === 'wrap' && this.mayWrapButtonsDiffer(value, order, storedName);
  }

  /**
   * The page and its tray each have a field for the note. A refused note stays in its field, so that the shopper can
   * correct the note. The two fields then show different notes, and the order contains only one of them.
   */
  private mayTrayNoteDifferAfterRefusal(orderedNote: string, { shownValues }: Order, storedName: string): boolean {
    const notes = [orderedNote, shownValues[storedName] ?? ''];
    return this.kind.hasTrays === true && notes.some((note) => this.refusedChanges.has(toChangeId(storedName, note)));
  }

  /**
   * The "wrap" button and the order button can show different values. If the response to a press of "wrap" was lost,
   * the "wrap" button shows the old value until the page reloads. The label of the order button may already contain the
   * new value, such as "yes" in "Order 3 yes".
   */
  private mayWrapButtonsDiffer(newValue: string, { buttonText }: Order, storedName: string): boolean {
    return buttonText.split(' ').includes(newValue) && this.lostChanges.has(toChangeId(storedName, newValue));
  }

  /** Creates one of the responses that a shop may give after it has stored a change. */
  private pickRandomPageUpdateAfterChange(request: ShopRequest): Partial<ActionResult> {
    if (request.call.url === '/add')
      return { partialUpdates: [this.createDocumentBuilder(request).buildAddButtonUpdate(++this.lastAddButtonKey)] };
    const possibleResponses = this.kind.searchResponse
      ? this.listResponsesUndoingSearch(request)
      : this.listResponsesToChangeOrOrder(request);
    return this.random.of(possibleResponses);
  }

  /** Creates responses after which the page shows the whole list, as if the shopper hadn't searched. */
  private listResponsesUndoingSearch(request: ShopRequest): readonly Partial<ActionResult>[] {
    const responses = [{ reload: true }, { render: this.createRequestedOrCurrentPage(request) }];
    if (respondsToSearchWithPage(this.kind)) return responses;
    const withoutSearch = readSearchValues({});
    const builder = this.createDocumentBuilder(request);
    return [...responses, { partialUpdates: builder.buildSearchResultUpdates(listSearchControls, withoutSearch) }];
  }

  /**
   * Creates the responses that a shop may give to a change of the cart. Real shops differ: some send nothing, some send
   * the whole page, and others update a part of it. A response that is in the list several times is chosen more often.
   */
  private listResponsesToChangeOrOrder(request: ShopRequest): readonly Partial<ActionResult>[] {
    const changedControls = getNamesOfChangedControls(request);
    const minimalResponse = this.createMinimalResponse(request, changedControls);
    const pages = this.listPossiblePagesAfterChange(request);
    const updates = this.kind.calculates
      ? this.listPossibleResponsesWithTotals(request, changedControls)
      : this.listPossibleResponsesWithoutTotals(request, changedControls);
    const navigation = this.listPossibleNavigationAfterOrder(request);
    return [minimalResponse, minimalResponse, ...pages, ...updates, ...navigation];
  }

  /**
   * Creates the smallest response to a change, which is empty in most shops. In a shop with trays, the response updates
   * the changed control and its copy in the tray. Otherwise, the page and its tray would show different values.
   */
  private createMinimalResponse(request: ShopRequest, changedControls: readonly string[]): Partial<ActionResult> {
    if (!this.kind.hasTrays) return {};
    return { partialUpdates: this.createDocumentBuilder(request).buildControlUpdates(changedControls) };
  }

  /**
   * Creates a response with the whole page, if the shop may respond to a change in this way. In a shop with three pages,
   * such a response may arrive while the shopper is searching on the home page. Only some of these shops send it.
   */
  private listPossiblePagesAfterChange(request: ShopRequest): readonly Partial<ActionResult>[] {
    const mayRespondWithPage = this.kind.pages !== 'three' || this.kind.mayRespondWithPage === true;
    return mayRespondWithPage ? [{ render: this.createRequestedOrCurrentPage(request) }] : [];
  }

  /** After an order, a shop with several pages may close the page, or make the pages below it reload. */
  private listPossibleNavigationAfterOrder({ call }: ShopRequest): readonly Partial<ActionResult>[] {
    const mayClosePage = call.url === '/order' && !isSinglePageShop(this.kind);
    return mayClosePage ? [{ closePage: true }, { invalidateStack: true }] : [];
  }

  /** Creates three responses with new totals. Only the first one also updates the changed controls. */
  private listPossibleResponsesWithTotals(
    request: ShopRequest,
    changedControls: readonly string[],
  ): readonly Partial<ActionResult>[] {
    const builder = this.createDocumentBuilder(request);
    const stateUpdate = builder.buildCartStateUpdate();
    const state = calculateCartState(this.storedValues, this.stock, this.kind);
    const totals = Object.entries(state).filter(([path]) => calculatedEntries.includes(path));
    return [
      { partialUpdates: [stateUpdate, ...builder.buildControlUpdates(changedControls)] },
      { partialUpdates: [stateUpdate] },
      { reactions: totals.map(([path, value]) => createSetReaction(path, value)) as never },
    ];
  }

  private listPossibleResponsesWithoutTotals(
    request: ShopRequest,
    changedControls: readonly string[],
  ): readonly Partial<ActionResult>[] {
    return [
      this.createMinimalResponse(request, changedControls),
      { reload: true },
      this.createUpdatesForRandomAndOutdatedControls(request, changedControls),
    ];
  }

  /** Creates updates for random controls, and for all controls that would otherwise show old values. */
  private createUpdatesForRandomAndOutdatedControls(
    request: ShopRequest,
    changedControls: readonly string[],
  ): Partial<ActionResult> {
    const builder = this.createDocumentBuilder(request);
    const house = readHouse(request.call);
    const mustBeUpdated = (name: string) =>
      (this.kind.hasTrays && changedControls.includes(name)) ||
      this.changedOnOtherPhone.has(prependHouseName(name, house));
    const updatedControls = Object.keys(initialControlValues).filter(
      (name) => this.random.chance(0.5) || mustBeUpdated(name),
    );
    // If a value was changed on another phone, update the page's state together with the control, so that both have the
    // same value.
    const stateUpdates = this.changedOnOtherPhone.size > 0 ? [builder.buildCartStateUpdate()] : [];
    return { partialUpdates: [...stateUpdates, ...builder.buildControlUpdates(updatedControls)] };
  }

  /** Answers a read-only request with a page, with search results, or with an empty response. */
  private createPageOrSearchResponse(request: ShopRequest): Partial<ActionResult> {
    const { url, parameters } = request.call;
    const { searchResponse } = this.kind;
    if (url.startsWith(pageUrlPrefix)) return { render: this.createRequestedOrCurrentPage(request) };
    const [, route, controlName = ''] = url.split('/');
    if (route !== 'find') return {};
    if (searchResponse === 'the page') return { render: this.createRequestedOrCurrentPage(request) };
    const updatedResults = searchResponse === 'the list' ? listSearchControls : [controlName];
    const searchValues = readSearchValues(parameters);
    return {
      partialUpdates: this.createDocumentBuilder(request).buildSearchResultUpdates(updatedResults, searchValues),
    };
  }

  private createDocumentBuilder({ call, client }: ShopRequest): ShopDocumentBuilder {
    return new ShopDocumentBuilder(this.kind, this, client.name, readHouse(call));
  }

  /** Creates the requested page. If the request isn't for a page, creates the page that has sent the request. */
  private createRequestedOrCurrentPage(request: ShopRequest): JsonMap {
    const { url, fromPath = '', parameters } = request.call;
    const path = url.startsWith(pageUrlPrefix) ? url.replace(pageUrlPrefix, '') : fromPath;
    const searchValues = readSearchValues(this.filtersPageInResponseTo(url) ? parameters : {});
    return this.createDocumentBuilder(request).buildPageDocument(path, searchValues, ++this.lastAddButtonKey);
  }

  /**
   * Whether the page in the response is filtered by the search values of the request. In a shop with a searchable list,
   * only the responses to a search or to a request for the page are filtered. The response to any other change, such as
   * a new favourite, contains the whole list.
   */
  private filtersPageInResponseTo(requestUrl: string): boolean {
    const isSearchOrPageRequest = requestUrl.startsWith('/find') || requestUrl.startsWith(pageUrlPrefix);
    return this.kind.searchResponse === undefined || isSearchOrPageRequest;
  }
}

/** The outcomes after which the app can't know whether the shop has received a change. */
const uncertainOutcomes = ['lost', 'lost', 'garbled'] as const;

function readRequest(call: BackendCall, client: Client): ShopRequest {
  const isChange = call.method === 'post';
  const changes = isChange ? readChanges(call) : [];
  const description = isChange ? describeChanges(call, changes) : describePageOrSearchRequest(call);
  return { call, client, isChange, changes, description };
}

/** Reads the changes in a request. A queue sends several changes in one request, as a JSON list of their parameters. */
function readChanges({ url, parameters }: BackendCall): readonly Change[] {
  const parametersOfChanges: readonly Values[] = parameters.agregated ? JSON.parse(parameters.agregated) : [parameters];
  return parametersOfChanges.map((sent) => parseControlChangeOrOrder(url, sent));
}

/** Returns the names of the controls that the shopper has changed. An order isn't a change of a control. */
function getNamesOfChangedControls({ changes }: ShopRequest): readonly string[] {
  return changes.map(({ name }) => getControlNameWithoutHouse(name)).filter((name) => name in initialControlValues);
}

function describeChanges({ url }: BackendCall, changes: readonly Change[]): string {
  return `${url} ${changes.map(({ id }) => id).join(' & ')}`;
}

function describePageOrSearchRequest({ url, parameters }: BackendCall): string {
  const searchValues = searchControls.map((name) => parameters[name]).filter(Boolean);
  return `${url} ${searchValues.join(',')}`;
}

/**
 * Reads the search text, the filter, the sorting and the selected chip from a request. At most one chip is selected:
 * the one that was tapped last.
 */
function readSearchValues(parameters: Values): Values {
  const { search = '', filter = '', sort = '0', chip: tappedChip = '', ...others } = parameters;
  const isTappedChipSelected = others[tappedChip] === 'true';
  const selectedChips = isTappedChipSelected ? [tappedChip] : chipNames.filter((name) => others[name] === 'true');
  const chipValues = chipNames.map((name) => [name, String(selectedChips.includes(name))]);
  return { search, filter, sort, ...Object.fromEntries(chipValues) };
}

/** Returns the total price that the app has sent with an order, as the entry "sum" of the page's state. */
function readSentSum(contextData = '[]'): unknown {
  const entries: readonly Values[] = JSON.parse(contextData)[0]?.contextData ?? [];
  return entries.find(({ path }) => path === 'sum')?.value;
}

/**
 * Returns the house to which the cart in a request belongs. If the request contains several changes, all of them have
 * the same house, so only the last change is read.
 */
function readHouse({ parameters: { house, agregated = '[]' } }: BackendCall): string | undefined {
  return house ?? JSON.parse(agregated).at(-1)?.house;
}
