import type { Random } from '../../../tests/random';
import type { ActionCall } from '../../engine/actions/actionCall';
import { type ActionResult, emptyResult, endedSessionResult, endsSession } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { appText } from '../../platform/texts/appText';
import { delay } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import type { Diary } from './diary';
import {
  about,
  calculated,
  chips,
  Documents,
  entriesOf,
  first,
  firstOf,
  hasOnePage,
  looks,
  nameOnPage,
  searches,
  set,
  type Values,
} from './documents';
import type { Kind } from './kinds';

/** What the shopper has ordered, or added. */
export interface Order {
  readonly shown: Values;
  /** What the shop hears only with it. */
  readonly brings?: readonly string[];
  /** Whether the page on which it was pressed is still there, so that the app can look at it once more. */
  isOnPage(): boolean;
  /** Whether the controls there still say the same. */
  isAsRead?(): boolean;
  arrived: number;
  /** What the page has heard of it. */
  outcome?: ActionResult['outcome'];
  /** The shopper has read that it may have arrived. */
  isRead?: boolean;
  /** It was pressed when the refusal of an earlier one had come. */
  readonly isRetry?: boolean;
}

/** Who asks: an app that may be gone when the answer comes. */
export interface Client {
  readonly name: string;
  readonly isAlive: boolean;
}

type Told = readonly [name: string, value: string];

/**
 * A shop that answers in order, as one connection brings the requests, and forgets nothing that it has said "done" to. Its
 * network loses some of them.
 */
export class Shop {
  has: Values;
  stock = 1000;
  /** By what they say: "order,7" or "add,3". */
  readonly orders = new Map<string, Order>();
  /** What the shopper has set last, by control, as long as they haven't heard that it came to nothing. */
  readonly wanted = new Map<string, string>();
  /** Such as "cola,3". */
  readonly refused = new Set<string>();
  /** What was refused since they have last read that something went wrong, and whether the page has heard of that. */
  readonly unsaid = new Map<string, { readonly hasCome: boolean }>();
  /** What only an order tells: some choices, and what the shopper finds again after they had to sign in. */
  readonly untold = new Map<string, string>();
  readonly lost = new Set<string>();
  /** What somebody else has changed since all was calm. */
  readonly changedElsewhere = new Set<string>();
  isGood = true;
  isOnline = true;
  isSignedIn = true;
  requests = 0;
  /** Called just before the app gets a refusal. */
  onRefusal = () => {};
  private arrived = 0;
  private presses = 0;

  constructor(
    private readonly kind: Kind,
    private readonly random: Random,
    private readonly diary: Diary,
  ) {
    this.has = firstOf(kind);
  }

  /** Somebody else does, on another phone. */
  changeElsewhere(value: string): void {
    const name = this.random.of(Object.keys(this.has).filter((name) => /day|size/.test(name)));
    this.diary.note(`    has ${name} ${value} from another phone`);
    this.has = { ...this.has, [name]: value };
    this.wanted.delete(name);
    this.changedElsewhere.add(name);
  }

  async request(call: BackendCall, client: Client): Promise<ActionResult> {
    this.requests++;
    const { random, diary } = this;
    const { url, method, parameters } = call;
    const isChange = method === 'post';
    const sets: readonly Values[] = parameters.agregated ? JSON.parse(parameters.agregated) : [parameters];
    const told = isChange ? sets.map((set) => toldIn(url, set)) : [];
    const what = `${url} ${isChange ? told.join(' & ') : looks.map((name) => parameters[name]).filter(Boolean)}`;
    const answer = async (how: string, time: number, result: Partial<ActionResult>): Promise<ActionResult> => {
      await delay(time);
      if (!client.isAlive) return new Promise(() => {});
      diary.note(`    ${how} ${what}`);
      if (result.outcome === 'refused') this.onRefusal();
      return { ...emptyResult, ...result };
    };
    const lose = (time: number, hasArrived = false) => {
      for (const one of told) this.lost.add(String(one));
      const unsure = ['lost', 'lost', 'garbled'] as const;
      const outcomes = hasArrived ? unsure : ([...unsure, 'unreached'] as const);
      return answer('lost', time, { outcome: isChange ? random.of(outcomes) : 'unreached' });
    };
    if (!this.isOnline) return lose(random.of([10, 3000, 10_000]));
    if (!this.isGood && random.chance(0.08)) return lose(10_000);
    // Carts have several servers, and a page that was reloaded may come before a change from before.
    const isInOrder = this.kind.pages !== 'carts' && !this.kind.reloadsBrowser;
    // Then the page says what the shop had before.
    const isQuick = this.kind.reloadsBrowser && !isChange && random.chance(0.5);
    const arrival = Date.now() + (isQuick ? 0 : random.integerUpTo(isInOrder ? 1000 : 2500));
    this.arrived = Math.max(isInOrder ? this.arrived + 1 : 0, arrival);
    await delay(this.arrived - Date.now());
    if (this.kind.signsInAgain && !this.isGood && random.chance(0.01)) this.isSignedIn = false;
    if (!this.isSignedIn)
      return answer('knows nobody for', 0, { ...endedSessionResult, outcome: isChange ? 'refused' : 'done' });
    // No shop refuses what it has.
    const isNews = told.every(([name, value]) => this.has[name] !== value);
    const mayRefuse = isChange ? isNews : this.kind.finds && url.startsWith('/find');
    // The app tells it again after a reload of the browser.
    const wasRefused = this.kind.reloadsBrowser && told.some((one) => this.refused.has(String(one)));
    const isSoldOut = isNews && told.some(([name]) => name === this.has.soldOut);
    const isOutdated = url === '/order' && this.isOutdated(parameters);
    const isRefused = !this.isGood && mayRefuse && (random.chance(0.1) || wasRefused);
    if (isSoldOut || isOutdated || isRefused) {
      for (const one of told) this.refused.add(String(one));
      if (this.kind.changesPrices && url === '/amount' && !isSoldOut) this.changeGoods(told);
      const bringsPage = this.kind.calculates && random.chance(0.3);
      const result = bringsPage ? { render: this.page(call, client) } : {};
      // A page says so itself.
      if (!bringsPage) for (const [name] of told) this.unsaid.set(name, { hasCome: false });
      diary.note(`    refuses ${what}`);
      return answer('refusal comes for', random.integerUpTo(2500), { ...result, outcome: 'refused' });
    }
    for (const [index, one] of told.entries()) this.take(one, sets[index] ?? {});
    const result = isChange ? this.answer(call, client, told) : this.find(call, client);
    if (isChange) diary.note(`    takes ${what}, says ${Object.keys(result)}`);
    if (!this.isGood && random.chance(0.05)) return lose(10_000, true);
    return answer('answers', isQuick ? 100 : random.integerUpTo(2500), result);
  }

  /** Whether the shopper has read another price, or another sum. Only observers calculate again when a new price comes. */
  private isOutdated({ price, contextData }: Values): boolean {
    const isWrong = price !== this.has.price || (contextData !== undefined && sumIn(contextData) !== this.sum);
    if (isWrong && price === this.has.price && this.kind.calculates === 'by observers')
      this.diary.fault(`an order has the sum ${sumIn(contextData)}, and not ${this.sum}`);
    return isWrong;
  }

  private get sum(): unknown {
    return entriesOf(this.has, this.stock, this.kind).sum;
  }

  /** Why an amount is refused: it costs more by now, or nobody can have it any more. */
  private changeGoods([[name] = ['', '']]: readonly Told[]): void {
    const isSoldOut = !this.has.soldOut && this.random.chance(0.3);
    const news: Values = isSoldOut ? { soldOut: name, [name]: '0' } : { price: String(Number(this.has.price) + 1) };
    this.diary.note(`    has news: ${JSON.stringify(news)}`);
    this.has = { ...this.has, ...news };
  }

  /** The page hears what has become of a call. */
  hear({ url, role, parameters }: ActionCall, result: ActionResult): void {
    const { outcome } = result;
    const told = toldIn(url, parameters);
    const order = this.orders.get(String(told));
    if (order) order.outcome = outcome;
    if (this.unsaid.has(told[0]) && outcome === 'refused') this.unsaid.set(told[0], { hasCome: true });
    // Whoever signs in again finds what they had set.
    if (outcome !== 'done' && !endsSession(result)) this.wanted.delete(told[0]);
    if (order || outcome !== 'done') this.diary.note(`  hears of ${order ? told : `${role} ${url}`}: ${outcome}`);
    // Its button says the same all the time.
    if (outcome === 'outdated' && order?.isAsRead?.()) this.diary.fault(`${told} is stopped for nothing`);
  }

  /** The shopper has had time to read a message. */
  read(message: string, concerned: readonly Order[]): void {
    this.diary.note(`  reads "${message}"`);
    this.unsaid.clear();
    if (message !== appText('unsureMessage')) return;
    for (const order of concerned) order.isRead = true;
    this.wanted.delete('wrap');
  }

  private take(told: Told, sent: Values): void {
    const [name, value] = told;
    if (name in this.has) {
      this.has = { ...this.has, [name]: value };
      this.refused.delete(String(told));
      this.unsaid.delete(name);
      return;
    }
    const order = this.orders.get(String(told));
    this.diary.note(`    ${told} arrives with ${Object.values(this.has).join(' ')}`);
    if (!order) throw new Error(`Nobody has pressed ${told}.`);
    order.arrived++;
    if (order.isRetry) this.unsaid.delete(name);
    if (name === 'order' && order.arrived > 1) this.diary.fault(`${told} arrives twice`);
    if (!order.isOnPage()) return;
    for (const [name, shown] of Object.entries(order.shown)) {
      const said = sent[nameOnPage(name)];
      if (said !== undefined && order.brings?.includes(name)) this.bring(name, said);
      const isNote = nameOnPage(name) === 'note';
      // Words go along with the order itself.
      const ordered = [this.has[name], said].filter((value) => value !== undefined).slice(isNote ? -1 : 0);
      const other = ordered.find((value) => value !== shown);
      // Those that were refused stay in a closed tray, too. Without a name only the shop can tell them.
      const isToCorrect = isNote && [other, shown].some((value) => this.refused.has(`${name},${value}`));
      const isAnybodys = this.changedElsewhere.has(name) || (this.kind.hasTrays && isToCorrect);
      if (other !== undefined && !isAnybodys)
        this.diary.fault(`${told} has ${name} ${other}, which was shown as ${shown}`);
    }
  }

  private bring(name: string, value: string): void {
    this.has = { ...this.has, [name]: value };
    if (this.untold.get(name) === value) this.untold.delete(name);
  }

  /** What the shop says of a change: nothing, all, a part, or only the numbers. */
  private answer(call: BackendCall, client: Client, told: readonly Told[]): Partial<ActionResult> {
    const { kind, has, random } = this;
    const documents = new Documents(kind, client.name, houseIn(call));
    if (call.url === '/add')
      return { partialUpdates: [{ targetNodeId: 'add', widget: documents.add(++this.presses) }] };
    if (kind.finds) {
      const answers: Partial<ActionResult>[] = [{ reload: true }, { render: this.page(call, client) }];
      if (kind.finds.includes('list')) answers.push(this.list(documents, searches));
      return random.of(answers);
    }
    const update = (name: string, widget: JsonMap) => ({ targetNodeId: name, widget });
    const controls = (names: readonly string[]) => names.flatMap((name) => documents.updates(name, has));
    const names = told.map(([name]) => nameOnPage(name)).filter((name) => name in first);
    // The tray has to say the same as the page.
    const least = kind.hasTrays ? { partialUpdates: controls(names) } : {};
    const answers: Partial<ActionResult>[] = [least, least];
    if (kind.pages !== 'three' || kind.sendsPages) answers.push({ render: this.page(call, client) });
    if (kind.calculates) {
      // Others buy, too.
      if (random.chance(0.2)) this.stock--;
      const sums = update('sums', documents.sums(has, this.stock));
      const results = Object.entries(entriesOf(has, this.stock, kind)).filter(([path]) => calculated.includes(path));
      const reactions = results.map(([path, value]) => set(path, value)) as never;
      answers.push({ partialUpdates: [sums, ...controls(names)] }, { partialUpdates: [sums] }, { reactions });
    } else {
      const some = Object.keys(first).filter((name) => random.chance(0.5) || (kind.hasTrays && names.includes(name)));
      // A control and its entry in the page's state only agree if the shop sends both.
      const state = this.changedElsewhere.size > 0 ? [update('sums', documents.sums(has, this.stock))] : [];
      answers.push(least, { reload: true }, { partialUpdates: [...state, ...controls(some)] });
    }
    if (!hasOnePage(kind) && call.url === '/order') answers.push({ closePage: true }, { invalidateStack: true });
    return random.of(answers);
  }

  private find(call: BackendCall, client: Client): Partial<ActionResult> {
    const { finds } = this.kind;
    const [, what, name = ''] = call.url.split('/');
    if (call.url.startsWith('backend:') || finds === 'the page') return { render: this.page(call, client) };
    if (what !== 'find') return {};
    return this.list(new Documents(this.kind, client.name), finds === 'the list' ? searches : [name], call);
  }

  private list(documents: Documents, names: readonly string[], call?: BackendCall): Partial<ActionResult> {
    const said = { ...this.has, ...soughtIn(call) };
    const update = (name: string) => ({ targetNodeId: `found ${name}`, widget: documents.found(name, said) });
    return { partialUpdates: names.map(update) };
  }

  private page(call: BackendCall, { name }: Client): JsonMap {
    const { url, fromPath = '', parameters } = call;
    const { finds } = this.kind;
    const path = url.startsWith('backend:') ? url.replace('backend:', '') : fromPath;
    // The answer to a heart knows nothing of what they look for.
    const isSought =
      finds === 'the page' ? url.startsWith('/find') : url.startsWith('backend:') && finds !== 'the list';
    const { search, filter = '' } = parameters;
    const sought = finds ? soughtIn(isSought ? call : undefined) : { search, filter };
    return new Documents(this.kind, name, houseIn(call)).page(path, this.has, this.stock, sought, ++this.presses);
  }
}

/** What somebody looks for in the list. The chip that was tapped puts out the other one. */
function soughtIn(call?: BackendCall): Values {
  const { search = '', sort = '0', chip = '', ...others } = call?.parameters ?? {};
  const lit = others[chip] === 'true' ? [chip] : chips.filter((name) => others[name] === 'true');
  return { search, sort, ...Object.fromEntries(chips.map((name) => [name, String(lit.includes(name))])) };
}

/** The sum in the page's state, which an order takes along. */
function sumIn(contextData = '[]'): unknown {
  const entries: readonly Values[] = JSON.parse(contextData)[0]?.contextData ?? [];
  return entries.find(({ path }) => path === 'sum')?.value;
}

function houseIn({ parameters: { house, agregated = '[]' } }: BackendCall): string | undefined {
  return house ?? JSON.parse(agregated).at(-1)?.house;
}

/** What a change says. */
function toldIn(url: string, { identifier, quantity, key, house, value, ...rest }: Values): Told {
  if (url === '/amount') return [String(identifier), String(quantity)];
  if (url === '/add') return ['add', String(key)];
  const name = url.slice(1);
  if (name === 'order') return [name, String(rest[name])];
  return [about(name, house), String(rest[name] ?? value)];
}
