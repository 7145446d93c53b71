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

/** What the shopper has ordered, or added. */
export interface Order {
  readonly shownValues: Values;
  /** What the shop hears only with it. */
  readonly controlsSentWithOrder?: readonly string[];
  /** Whether the page on which it was pressed is still there, so that the app can look at it once more. */
  isPageOpen(): boolean;
  /** Whether the controls there still say the same. */
  isAsRead?(): boolean;
  arrivalCount: number;
  /** What the page has heard of it. */
  outcome?: ActionResult['outcome'];
  /** The shopper has read that it may have arrived. */
  isReportedAsUncertain?: boolean;
  /** It was pressed when the refusal of an earlier one had come. */
  readonly isRetry?: boolean;
}

/** Who asks: an app that may be gone when the answer comes. */
export interface Client {
  readonly name: string;
  readonly isAlive: boolean;
}

type Change = readonly [name: string, value: string];

/**
 * A shop that answers in order, as one connection brings the requests, and forgets nothing that it has said "done" to. Its
 * network loses some of them.
 */
export class SimulatedShop {
  storedValues: Values;
  stock = 1000;
  /** By what they say: "order,7" or "add,3". */
  readonly orders = new Map<string, Order>();
  /** What the shopper has set last, by control, as long as they haven't heard that it came to nothing. */
  readonly expectedChoices = new Map<string, string>();
  /** Such as "cola,3". */
  readonly refusedChanges = new Set<string>();
  /** What was refused since they have last read that something went wrong, and whether the page has heard of that. */
  readonly unreadRefusals = new Map<string, { readonly hasCome: boolean }>();
  /** What only an order tells: some choices, and what the shopper finds again after they had to sign in. */
  readonly unsentChoices = new Map<string, string>();
  readonly lostChanges = new Set<string>();
  /** What somebody else has changed since all was calm. */
  readonly changedOnOtherPhone = new Set<string>();
  isReliable = true;
  isOnline = true;
  isSignedIn = true;
  requestCount = 0;
  /** Called just before the app gets a refusal. */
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

  /** Somebody else does, on another phone. */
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
    // Carts have several servers, and a page that was reloaded may come before a change from before.
    const isInOrder = this.kind.pages !== 'carts' && !this.kind.reloadsBrowser;
    // Then the page says what the shop had before.
    const isQuick = this.kind.reloadsBrowser && !isChange && random.chance(0.5);
    const arrival = Date.now() + (isQuick ? 0 : random.integerUpTo(isInOrder ? 1000 : 2500));
    this.lastArrivalTime = Math.max(isInOrder ? this.lastArrivalTime + 1 : 0, arrival);
    await delay(this.lastArrivalTime - Date.now());
    if (this.kind.mayBeSignedOut && !this.isReliable && random.chance(0.01)) this.isSignedIn = false;
    if (!this.isSignedIn)
      return respondLater('knows nobody for', 0, { ...endedSessionResult, outcome: isChange ? 'refused' : 'done' });
    // No shop refuses what it has.
    const isNews = changes.every(([name, value]) => this.storedValues[name] !== value);
    const mayRefuse = isChange ? isNews : this.kind.searchResponse && url.startsWith('/find');
    // The app tells it again after a reload of the browser.
    const wasRefused = this.kind.reloadsBrowser && changes.some((one) => this.refusedChanges.has(String(one)));
    const isSoldOut = isNews && changes.some(([name]) => name === this.storedValues.soldOut);
    const isOutdated = url === '/order' && this.hasOutdatedPriceOrSum(parameters);
    const isRefused = !this.isReliable && mayRefuse && (random.chance(0.1) || wasRefused);
    if (isSoldOut || isOutdated || isRefused) {
      for (const one of changes) this.refusedChanges.add(String(one));
      if (this.kind.changesPrices && url === '/amount' && !isSoldOut) this.raisePriceOrSellOut(changes);
      const bringsPage = this.kind.calculates && random.chance(0.3);
      const result = bringsPage ? { render: this.createPage(call, client) } : {};
      // A page says so itself.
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

  /** Whether the shopper has read another price, or another sum. Only observers calculate again when a new price comes. */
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

  /** Why an amount is refused: it costs more by now, or nobody can have it any more. */
  private raisePriceOrSellOut([[name] = ['', '']]: readonly Change[]): void {
    const isSoldOut = !this.storedValues.soldOut && this.random.chance(0.3);
    const news: Values = isSoldOut
      ? { soldOut: name, [name]: '0' }
      : { price: String(Number(this.storedValues.price) + 1) };
    this.log.add(`    has news: ${JSON.stringify(news)}`);
    this.storedValues = { ...this.storedValues, ...news };
  }

  /** The page hears what has become of a call. */
  recordResultReceivedByApp({ url, role, parameters }: ActionCall, result: ActionResult): void {
    const { outcome } = result;
    const change = readChange(url, parameters);
    const order = this.orders.get(String(change));
    if (order) order.outcome = outcome;
    if (this.unreadRefusals.has(change[0]) && outcome === 'refused')
      this.unreadRefusals.set(change[0], { hasCome: true });
    // Whoever signs in again finds what they had set.
    if (outcome !== 'done' && !endsSession(result)) this.expectedChoices.delete(change[0]);
    if (order || outcome !== 'done') this.log.add(`  hears of ${order ? change : `${role} ${url}`}: ${outcome}`);
    // Its button says the same all the time.
    if (outcome === 'outdated' && order?.isAsRead?.()) this.log.addFault(`${change} is stopped for nothing`);
  }

  /** The shopper has had time to read a message. */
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
      // Words go along with the order itself.
      const ordered = [this.storedValues[name], said].filter((value) => value !== undefined).slice(isNote ? -1 : 0);
      const other = ordered.find((value) => value !== shown);
      // Those that were refused stay in a closed tray, too. Without a name only the shop can tell them.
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

  /** What the shop says of a change: nothing, all, a part, or only the numbers. */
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
    // The tray has to say the same as the page.
    const least = kind.hasTrays ? { partialUpdates: controls(names) } : {};
    const answers: Partial<ActionResult>[] = [least, least];
    if (kind.pages !== 'three' || kind.mayRespondWithPage) answers.push({ render: this.createPage(call, client) });
    if (kind.calculates) {
      // Others buy, too.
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
      // A control and its entry in the page's state only agree if the shop sends both.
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
    // The answer to a heart knows nothing of what they look for.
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

/** What somebody looks for in the list. The chip that was tapped puts out the other one. */
function readSearchValues(call?: BackendCall): Values {
  const { search = '', sort = '0', chip = '', ...others } = call?.parameters ?? {};
  const lit = others[chip] === 'true' ? [chip] : chipNames.filter((name) => others[name] === 'true');
  return { search, sort, ...Object.fromEntries(chipNames.map((name) => [name, String(lit.includes(name))])) };
}

/** The sum in the page's state, which an order takes along. */
function readSentSum(contextData = '[]'): unknown {
  const entries: readonly Values[] = JSON.parse(contextData)[0]?.contextData ?? [];
  return entries.find(({ path }) => path === 'sum')?.value;
}

function readHouse({ parameters: { house, agregated = '[]' } }: BackendCall): string | undefined {
  return house ?? JSON.parse(agregated).at(-1)?.house;
}

/** What a change says. */
function readChange(url: string, { identifier, quantity, key, house, value, ...rest }: Values): Change {
  if (url === '/amount') return [String(identifier), String(quantity)];
  if (url === '/add') return ['add', String(key)];
  const name = url.slice(1);
  if (name === 'order') return [name, String(rest[name])];
  return [prefixWithHouse(name, house), String(rest[name] ?? value)];
}
