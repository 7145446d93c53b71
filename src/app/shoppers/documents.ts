import type { JsonMap } from '../../records/kinds';
import type { Kind } from './kinds';

export type Values = Readonly<Record<string, string>>;

/** What the shop has before anybody comes. */
export const first: Values = { cola: '0', beer: '0', day: '0', size: '0', wrap: 'no', note: '0' };
export const amounts = ['cola', 'beer'];
const texts = ['note', 'search'];
/** With these they only look for something. */
export const looks = ['search', 'filter'];

const controls: Readonly<Record<Kind['pages'], Readonly<Record<string, readonly string[]>>>> = {
  one: { '/home': ['cola', 'beer', 'day', 'size', 'wrap', 'note'] },
  three: {
    '/home': ['cola', 'beer', 'day', 'search', 'filter'],
    '/product': ['cola', 'size'],
    '/cart': ['cola', 'beer', 'day', 'wrap', 'note'],
  },
};

/** Which controls stand on which page. Some stand on several. */
export function pagesOf({ pages }: Kind): Readonly<Record<string, readonly string[]>> {
  return controls[pages];
}

/** What the pages' state holds when the shop has this. */
export function entriesOf(has: Values, stock: number, { calculates }: Kind): Readonly<Record<string, unknown>> {
  const { day, size, wrap } = has;
  if (!calculates) return { day, size, wrap };
  const [cola, beer] = [Number(has.cola), Number(has.beer)];
  const total = cola + beer;
  return { day, size, wrap, cola, beer, stock, total, room: stock - total };
}

export const set = (path: string, value: unknown) => ({
  targetId: 'cart',
  path,
  expression: { operation: 'set', value },
});

const input = '[var:system:inputResult]';

/** Adds an entry and the value, and tells how many more there is room for. */
const calculate = (path: string, value: string) => ({
  mathematicalReactions: [
    {
      ...{ targetId: 'cart', path, operation: 'sum', value, tempVarName: 'total' },
      additionalOperations: [{ operation: 'subtract', value: '[path:stock]', reverse: true, tempVarName: 'room' }],
    },
  ],
  reactions: [set('total', '[var:total]'), set('room', '[var:room]')],
});

/** The pages as a shop writes them. */
export class Documents {
  constructor(
    private readonly kind: Kind,
    /** What one app knows of an amount is forgotten by the next. */
    private readonly app: string,
  ) {}

  page(path: string, has: Values, stock: number, { search, filter = '' }: Values, press: number): JsonMap {
    const names = pagesOf(this.kind)[path] ?? [];
    const said = { ...has, search, filter };
    const body = [
      this.sums(has, stock),
      ...names.map((name) => this.control(name, said)),
      this.order(names, has),
      this.add(press),
      this.text('found', search ?? ''),
      this.text('filtered', filter),
    ];
    return { body };
  }

  /** What all else on the page depends on. */
  sums(has: Values, stock: number): JsonMap {
    const contextData = Object.entries(entriesOf(has, stock, this.kind)).map(([path, value]) => ({ path, value }));
    const always = { targetId: 'cart', path: 'cola', operation: 'gte', value: 0 };
    const whenTrue = { type: 'internal', ...calculate('cola', '[path:beer]') };
    const observer = { pathToListen: 'cola', logicReactions: [{ ...always, whenTrue }] };
    const stateObservers = this.kind.calculates === 'by observers' ? [observer] : [];
    return this.node('button', 'sums', { context: { id: 'cart', contextData }, stateObservers });
  }

  control(name: string, said: Readonly<Record<string, string | undefined>>): JsonMap {
    const { calculates } = this.kind;
    const value = said[name];
    if (name === 'wrap') return this.wrap();
    if (amounts.includes(name)) {
      const [other = ''] = amounts.filter((amount) => amount !== name);
      const { mathematicalReactions, reactions } = calculate(other, input);
      const byTap = { mathematicalReactions, reactions: [set(name, input), ...reactions] };
      const byObservers = { reactions: [set(name, input)] };
      const calculation = calculates && (calculates === 'with the tap' ? byTap : byObservers);
      const onChanged = this.tell(name, { url: '/amount', ...calculation });
      const own = { identifier: name, hType: this.app, initialValue: Number(value), debounceMs: 500 };
      return this.node('quantity', name, { ...own, onChanged });
    }
    if (name === 'filter') {
      const onChanged = { type: 'get', url: 'action:update_page_parameters' };
      return this.node('choice', name, { formId: name, value, onChanged });
    }
    if (texts.includes(name)) {
      const onChanged = name === 'search' ? { type: 'get', url: '/search' } : this.tell(name);
      return this.node('field', name, { formId: name, value, onChanged });
    }
    const onChanged = this.tell(name, { reactions: [set(name, input)] });
    // One follows the page's state, and one has only its document.
    const follows = calculates && name === 'day' ? { value: { value, reactivePath: name } } : { value };
    return this.node('choice', name, { formId: name, ...follows, onChanged });
  }

  /** Each press counts once: with the next page it is another one. */
  add(press: number): JsonMap {
    const onTap = { type: 'post', url: '/add', parameters: { key: String(press) } };
    return this.node('button', 'add', { value: 'Add a lemon', onTap });
  }

  text(name: string, value: string): JsonMap {
    return this.node('button', name, { value });
  }

  private wrap(): JsonMap {
    const tell = (wrap: string) => this.tell('wrap', { parameters: { wrap }, reactions: [set('wrap', wrap)] });
    const isWrapped = { targetId: 'cart', path: 'wrap', operation: 'eq', value: 'yes' };
    const onTap = {
      type: 'internal',
      logicReactions: [{ ...isWrapped, whenTrue: tell('no'), whenFalse: tell('yes') }],
    };
    return this.node('button', 'wrap', { value: { value: '', reactivePath: 'wrap' }, context: { id: 'cart' }, onTap });
  }

  private order(names: readonly string[], has: Values): JsonMap {
    const value = `Order ${names.map((name) => has[name] ?? '').join(' ')}`;
    return this.node('button', 'order', { formId: 'order', value, onTap: { type: 'post', url: '/order' } });
  }

  private tell(name: string, more: object = {}): object {
    const { queues } = this.kind;
    const isInQueue = queues === 'one' || (queues === 'amounts' && amounts.includes(name));
    return { type: 'post', url: `/${name}`, queue: isInQueue ? 'cart' : queues === 'own' ? name : undefined, ...more };
  }

  private node(type: string, key: string, parameters: JsonMap): JsonMap {
    const context = this.kind.calculates && { context: { id: 'cart' } };
    return { type, key, parameters: { nodeId: key, ...context, ...parameters } };
  }
}
