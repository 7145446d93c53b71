import type { JsonMap } from '../../records/codecs';
import type { Kind } from './kinds';

export type Values = Readonly<Record<string, string>>;
type WrittenNode = { readonly type: string; readonly key: string; readonly parameters: JsonMap };
type Said = Readonly<Record<string, string | undefined>>;

/** What the shop has before anybody comes. */
export const first: Values = { cola: '0', beer: '0', day: '0', size: '0', wrap: 'no', note: '0' };
export const amounts = ['cola', 'beer'];
const texts = ['note', 'search'];
export const chips = ['small', 'large'];
/** With these they look for something in a list. */
export const searches = ['search', 'sort', ...chips];
/** With these they only look for something. */
export const looks = ['filter', ...searches];

const controls: Readonly<Record<Kind['pages'], Readonly<Record<string, readonly string[]>>>> = {
  one: { '/home': ['cola', 'beer', 'day', 'size', 'wrap', 'note'] },
  three: {
    '/home': ['cola', 'beer', 'day', 'search', 'filter'],
    '/product': ['cola', 'size'],
    '/cart': ['cola', 'beer', 'day', 'wrap', 'note'],
  },
  list: { '/home': ['wrap', 'day', ...searches] },
  carts: { '/home': ['cola', 'day'], '/cart': ['cola', 'day', 'size', 'wrap', 'note'] },
};
/** Their carts have one route, and their controls the same names. */
const houses = ['elm', 'oak'];

/** The name by which the shop knows what a page calls "day". */
export function about(name: string, house?: string): string {
  return house ? `${house} ${name}` : name;
}

export function nameOnPage(name: string): string {
  return name.replace(/.* /, '');
}

/** The shop hears of it only with an order. */
export function isForOrders(name: string, house?: string): boolean {
  return house !== undefined && name === 'size';
}

export function firstOf({ pages, changesPrices }: Kind): Values {
  const places = pages === 'carts' ? [undefined, ...houses] : [undefined];
  const values = places.flatMap((house) => Object.entries(first).map(([name, value]) => [about(name, house), value]));
  return { ...Object.fromEntries(values), ...(changesPrices && { price: '10', soldOut: '' }) };
}

/** What stands in the tray has names that begin so. */
export const inTray = 'tray ';
/** What stands in no tray. */
const onPageAlone = ['wrap', ...looks];

/** Which controls stand on which page. Some stand on several. */
export function pagesOf({ pages }: Kind): Readonly<Record<string, readonly string[]>> {
  return controls[pages];
}

/** What can be opened: a page, and of which house. */
export interface Place {
  readonly path: string;
  readonly house: string | undefined;
}

export function placesOf(kind: Kind): readonly Place[] {
  const housesAt = (path: string) => (kind.pages === 'carts' && path === '/cart' ? houses : [undefined]);
  return Object.keys(pagesOf(kind)).flatMap((path) => housesAt(path).map((house) => ({ path, house })));
}

export function hasOnePage(kind: Kind): boolean {
  return Object.keys(pagesOf(kind)).length === 1;
}

/** What the pages' state holds when the shop has this. */
export function entriesOf(
  has: Values,
  stock: number,
  { calculates }: Kind,
  house?: string,
): Readonly<Record<string, unknown>> {
  const [day, size, wrap] = ['day', 'size', 'wrap'].map((name) => has[about(name, house)]);
  if (!calculates) return { day, size, wrap };
  const [cola, beer] = [Number(has.cola), Number(has.beer)];
  const total = cola + beer;
  const sum = has.price && { sum: total * Number(has.price) };
  return { day, size, wrap, cola, beer, stock, total, room: stock - total, ...sum };
}

/** The entries that pages calculate. */
export const calculated = ['stock', 'total', 'room', 'sum'];

export const set = (path: string, value: unknown) => ({
  targetId: 'cart',
  path,
  expression: { operation: 'set', value },
});

const input = '[var:system:inputResult]';

/** Adds an entry and the value, and tells how many more there is room for, and what they cost. */
function calculate(path: string, value: string, price?: string) {
  const total = { targetId: 'cart', path, operation: 'sum', value, tempVarName: 'total' };
  const room = { operation: 'subtract', value: '[path:stock]', reverse: true, tempVarName: 'room' };
  const sum = { operation: 'multiply', value: Number(price), tempVarName: 'sum' };
  const results = { room, ...(price && { sum }) };
  return {
    mathematicalReactions: Object.values(results).map((next) => ({ ...total, additionalOperations: [next] })),
    reactions: ['total', ...Object.keys(results)].map((name) => set(name, `[var:${name}]`)),
  };
}

/** The pages as a shop writes them. */
export class Documents {
  constructor(
    private readonly kind: Kind,
    /** What one app knows of an amount is forgotten by the next. */
    private readonly app: string,
    private readonly house?: string,
  ) {}

  page(path: string, has: Values, stock: number, sought: Said, press: number): JsonMap {
    const names = (pagesOf(this.kind)[path] ?? []).filter((name) => name !== has.soldOut);
    const said = { ...has, ...sought };
    const body = [
      this.sums(has, stock),
      ...names.map((name) => this.control(name, said)),
      ...(this.kind.hasTrays ? [this.tray(names, has)] : []),
      this.order(names, has),
      this.add(press),
      ...names.filter((name) => looks.includes(name)).map((name) => this.found(name, said)),
    ];
    return { body };
  }

  /** What there is for somebody who has looked for this. A list also has the hearts. */
  found(name: string, said: Said): JsonMap {
    const value = [said[name] ?? '', ...(this.kind.finds ? [said.wrap] : [])].join(' ');
    return this.node('button', `found ${name}`, { value });
  }

  /** What all else on the page depends on. */
  sums(has: Values, stock: number): JsonMap {
    const contextData = Object.entries(entriesOf(has, stock, this.kind, this.house)).map(([path, value]) => ({
      path,
      value,
    }));
    const always = { targetId: 'cart', path: 'cola', operation: 'gte', value: 0 };
    const whenTrue = { type: 'internal', ...calculate('cola', '[path:beer]', has.price) };
    const observer = { pathToListen: 'cola', logicReactions: [{ ...always, whenTrue }] };
    const stateObservers = this.kind.calculates === 'by observers' ? [observer] : [];
    return this.node('button', 'sums', { context: { id: 'cart', contextData }, stateObservers });
  }

  /** New ones for all places where it stands. */
  updates(name: string, said: Said) {
    if (name === said.soldOut) return [];
    const places = this.isInTray(name) ? ['', inTray] : [''];
    return places.map((place) => ({ targetNodeId: place + name, widget: this.control(name, said, place) }));
  }

  private control(name: string, said: Said, place = ''): JsonMap {
    const { type, key, parameters } = this.named(name, said);
    const nodeId = place + name;
    if (!this.kind.areNameless || onPageAlone.includes(name))
      return { type, key, parameters: { ...parameters, nodeId } };
    const content = [{ type, parameters: { ...parameters, nodeId: undefined, formId: undefined } }];
    return this.node('box', `box of ${name}`, { nodeId, name, content });
  }

  /** The page would never hear there of what is for orders. */
  private isInTray(name: string): boolean {
    return this.kind.hasTrays === true && !onPageAlone.includes(name) && !isForOrders(name, this.house);
  }

  /** It has what can be chosen on the page, and "Order". */
  private tray(names: readonly string[], has: Values): JsonMap {
    const chosen = names.filter((name) => this.isInTray(name));
    const content = [...chosen.map((name) => this.control(name, has, inTray)), this.order(names, has, inTray)];
    return this.node('tray', 'tray', { content });
  }

  private named(name: string, said: Said): WrittenNode {
    const { calculates } = this.kind;
    const value = said[about(name, this.house)];
    if (name === 'wrap') return this.wrap();
    if (amounts.includes(name)) {
      const [other = ''] = amounts.filter((amount) => amount !== name);
      const { mathematicalReactions, reactions } = calculate(other, input, said.price);
      const byTap = { mathematicalReactions, reactions: [set(name, input), ...reactions] };
      const byObservers = { reactions: [set(name, input)] };
      const calculation = calculates && (calculates === 'with the tap' ? byTap : byObservers);
      const onChanged = this.tell(name, { url: '/amount', ...calculation });
      const own = {
        identifier: about(name, this.house),
        hType: this.app,
        initialValue: Number(value),
        debounceMs: 500,
      };
      return this.node('quantity', name, { ...own, onChanged });
    }
    const type = texts.includes(name) ? 'field' : 'choice';
    if (looks.includes(name)) {
      const isByParameters = name === 'filter' || this.kind.finds === 'the page by its parameters';
      const url = isByParameters ? 'action:update_page_parameters' : `/find/${name}`;
      // A page says which chip is lit: one at most.
      const parameters = chips.includes(name) && this.kind.finds?.includes('page') ? { chip: name } : {};
      return this.node(type, name, { formId: name, value, onChanged: { type: 'get', url, parameters } });
    }
    if (type === 'field') return this.node(type, name, { formId: name, value, onChanged: this.tell(name) });
    const onChanged = this.tell(name, { reactions: [set(name, input)] });
    // One follows the page's state, and one has only its document.
    const follows = calculates && name === 'day' ? { value: { value, reactivePath: name } } : { value };
    return this.node('choice', name, { formId: name, ...follows, onChanged });
  }

  /** Each press counts once: with the next page it is another one. */
  add(press: number): JsonMap {
    const onTap = { type: 'post', url: '/add', parameters: this.ofHouse({ key: String(press) }) };
    return this.node('button', 'add', { value: 'Add a lemon', onTap });
  }

  private wrap(): WrittenNode {
    const tell = (wrap: string) => this.tell('wrap', { parameters: { wrap }, reactions: [set('wrap', wrap)] });
    const isWrapped = { targetId: 'cart', path: 'wrap', operation: 'eq', value: 'yes' };
    const onTap = {
      type: 'internal',
      logicReactions: [{ ...isWrapped, whenTrue: tell('no'), whenFalse: tell('yes') }],
    };
    return this.node('button', 'wrap', { value: { value: '', reactivePath: 'wrap' }, context: { id: 'cart' }, onTap });
  }

  private order(names: readonly string[], has: Values, place = ''): JsonMap {
    const said = [...names.map((name) => about(name, this.house)), 'price'];
    const value = `Order ${said.map((name) => has[name] ?? '').join(' ')}`;
    const sendContextData = String(this.kind.calculates !== undefined);
    const parameters = has.price ? { price: has.price, sendContextData } : this.ofHouse();
    const onTap = { type: 'post', url: '/order', parameters };
    return this.node('button', 'order', { nodeId: `${place}order`, formId: 'order', value, onTap });
  }

  private tell(name: string, { parameters, ...more }: { readonly parameters?: Values } & JsonMap = {}): object {
    if (isForOrders(name, this.house)) return { type: 'internal', ...more };
    const { queues } = this.kind;
    const isInQueue = queues === 'one' || (queues === 'amounts' && amounts.includes(name));
    const queue = isInQueue ? 'cart' : queues === 'own' ? name : undefined;
    return { type: 'post', url: `/${name}`, parameters: this.ofHouse(parameters), queue, ...more };
  }

  private ofHouse(parameters?: Values): Values | undefined {
    return this.house ? { ...parameters, house: this.house } : parameters;
  }

  private node(type: string, key: string, parameters: JsonMap): WrittenNode {
    const context = this.kind.calculates && { context: { id: 'cart' } };
    return { type, key, parameters: { nodeId: key, ...context, ...parameters } };
  }
}
