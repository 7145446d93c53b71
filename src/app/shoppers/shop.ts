import type { Random } from '../../../tests/random';
import type { ActionCall } from '../../engine/actions/call';
import { type ActionResult, emptyResult } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { ownText } from '../../platform/texts/ownText';
import { after } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/kinds';
import type { Diary } from './diary';
import { Documents, first, set, type Values } from './documents';
import type { Kind } from './kinds';

/** What the shopper has ordered, or added. */
export interface Order {
  readonly shown: Values;
  /** Whether the page on which it was pressed is still there, so that the app can look at it once more. */
  isOnPage(): boolean;
  /** Whether the controls there still say the same. */
  isAsRead?(): boolean;
  arrived: number;
  /** What the page has heard of it. */
  outcome?: ActionResult['outcome'];
  /** The shopper has read that it may have arrived. */
  isRead?: boolean;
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
  has = first;
  stock = 1000;
  /** By what they say: "order,7" or "add,3". */
  readonly orders = new Map<string, Order>();
  /** What the shopper has set last, by control, as long as they haven't heard that it came to nothing. */
  readonly wanted = new Map<string, string>();
  /** Such as "cola,3". */
  readonly refused = new Set<string>();
  readonly lost = new Set<string>();
  isGood = true;
  isOnline = true;
  private arrived = 0;
  private presses = 0;

  constructor(
    private readonly kind: Kind,
    private readonly random: Random,
    private readonly diary: Diary,
  ) {}

  async request(call: BackendCall, client: Client): Promise<ActionResult> {
    const { random, diary } = this;
    const { url, method, parameters } = call;
    const isChange = method === 'post';
    const sets: readonly Values[] = parameters.agregated ? JSON.parse(parameters.agregated) : [parameters];
    const told = isChange ? sets.map((set) => toldIn(url, set)) : [];
    const { search, filter } = parameters;
    const what = `${url} ${isChange ? told.join(' & ') : [search, filter].filter(Boolean)}`;
    const answer = async (how: string, time: number, result: Partial<ActionResult>): Promise<ActionResult> => {
      await after(time);
      if (!client.isAlive) return new Promise(() => {});
      diary.note(`    ${how} ${what}`);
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
    this.arrived = Math.max(this.arrived + 1, Date.now() + random.upTo(1000));
    await after(this.arrived - Date.now());
    // No shop refuses what it has.
    const isNews = told.every(([name, value]) => this.has[name] !== value);
    if (!this.isGood && isChange && isNews && random.chance(0.1)) {
      for (const one of told) this.refused.add(String(one));
      const result = this.kind.calculates && random.chance(0.3) ? { render: this.page(call, client) } : {};
      diary.note(`    refuses ${what}`);
      return answer('refusal comes for', random.upTo(2500), { ...result, outcome: 'refused' });
    }
    for (const [index, one] of told.entries()) this.take(one, sets[index] ?? {});
    const result = isChange ? this.answer(call, client, told) : this.find(call, client);
    if (isChange) diary.note(`    takes ${what}, says ${Object.keys(result)}`);
    if (!this.isGood && random.chance(0.05)) return lose(10_000, true);
    return answer('answers', random.upTo(2500), result);
  }

  /** The page hears what has become of a call. */
  hear({ url, role, parameters }: ActionCall, outcome: ActionResult['outcome']): void {
    const told = toldIn(url, parameters);
    const order = this.orders.get(String(told));
    if (order) order.outcome = outcome;
    if (outcome !== 'done') this.wanted.delete(told[0]);
    if (order || outcome !== 'done') this.diary.note(`  hears of ${order ? told : `${role} ${url}`}: ${outcome}`);
    // Its button says the same all the time.
    if (outcome === 'outdated' && order?.isAsRead?.()) this.diary.fault(`${told} is stopped for nothing`);
  }

  /** The shopper has had time to read a message. */
  read(message: string, concerned: readonly Order[]): void {
    this.diary.note(`  reads "${message}"`);
    if (message !== ownText('unsureMessage')) return;
    for (const order of concerned) order.isRead = true;
    this.wanted.delete('wrap');
  }

  private take(told: Told, { note }: Values): void {
    const [name, value] = told;
    if (name in this.has) {
      this.has = { ...this.has, [name]: value };
      this.refused.delete(String(told));
      return;
    }
    const order = this.orders.get(String(told));
    this.diary.note(`    ${told} arrives with ${Object.values(this.has).join(' ')}`);
    if (!order) throw new Error(`Nobody has pressed ${told}.`);
    order.arrived++;
    if (name === 'order' && order.arrived > 1) this.diary.fault(`${told} arrives twice`);
    if (!order.isOnPage()) return;
    for (const [name, shown] of Object.entries(order.shown)) {
      // Words go along with the order itself.
      const ordered = name === 'note' && note !== undefined ? note : this.has[name];
      if (ordered !== shown) this.diary.fault(`${told} has ${name} ${ordered}, which was shown as ${shown}`);
    }
  }

  /** What the shop says of a change: nothing, all, a part, or only the numbers. */
  private answer(call: BackendCall, client: Client, told: readonly Told[]): Partial<ActionResult> {
    const { kind, has, random } = this;
    const documents = new Documents(kind, client.name);
    if (call.url === '/add')
      return { partialUpdates: [{ targetNodeId: 'add', widget: documents.add(++this.presses) }] };
    const update = (name: string, widget: JsonMap) => ({ targetNodeId: name, widget });
    const controls = (names: readonly string[]) => names.map((name) => update(name, documents.control(name, has)));
    const answers: Partial<ActionResult>[] = [{}, {}];
    if (kind.pages === 'one' || kind.sendsPages) answers.push({ render: this.page(call, client) });
    if (kind.calculates) {
      // Others buy, too.
      if (random.chance(0.2)) this.stock--;
      const sums = update('sums', documents.sums(has, this.stock));
      const names = told.map(([name]) => name).filter((name) => name in has);
      const total = Number(has.cola) + Number(has.beer);
      const entries = { stock: this.stock, total, room: this.stock - total };
      const reactions = Object.entries(entries).map(([path, value]) => set(path, value)) as never;
      answers.push({ partialUpdates: [sums, ...controls(names)] }, { partialUpdates: [sums] }, { reactions });
    } else {
      const names = Object.keys(has).filter(() => random.chance(0.5));
      answers.push({}, { reload: true }, { partialUpdates: controls(names) });
    }
    if (kind.pages === 'three' && call.url === '/order') answers.push({ closePage: true }, { invalidateStack: true });
    return random.of(answers);
  }

  private find(call: BackendCall, client: Client): Partial<ActionResult> {
    if (call.url.startsWith('backend:')) return { render: this.page(call, client) };
    const { search = '' } = call.parameters;
    const widget = new Documents(this.kind, client.name).text('found', search);
    return call.url === '/search' ? { partialUpdates: [{ targetNodeId: 'found', widget }] } : {};
  }

  private page({ url, from = '', parameters }: BackendCall, { name }: Client): JsonMap {
    const path = url.startsWith('backend:') ? url.replace('backend:', '') : from;
    return new Documents(this.kind, name).page(path, this.has, this.stock, parameters, ++this.presses);
  }
}

/** What a change says. */
function toldIn(url: string, { identifier, quantity, key, ...rest }: Values): Told {
  if (url === '/amount') return [String(identifier), String(quantity)];
  if (url === '/add') return ['add', String(key)];
  const name = url.slice(1);
  return [name, String(rest[name])];
}
