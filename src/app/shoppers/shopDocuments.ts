import type { JsonMap } from '../../records/codecs';
import type { ShopperKind } from './shopperKinds';

export type Values = Readonly<Record<string, string>>;
type WrittenNode = { readonly type: string; readonly key: string; readonly parameters: JsonMap };
type OptionalValues = Readonly<Record<string, string | undefined>>;

/** The values that the shop has stored before the first visit. */
export const initialControlValues: Values = { cola: '0', beer: '0', day: '0', size: '0', wrap: 'no', note: '0' };
export const productNames = ['cola', 'beer'];
const textFieldNames = ['note', 'search'];
export const chipNames = ['small', 'large'];
/** The controls that search, sort and filter a list. */
export const listSearchControls = ['search', 'sort', ...chipNames];
/** The controls whose values only affect a search. The shop doesn't store them. */
export const searchControls = ['filter', ...listSearchControls];

const controlNamesByPath: Readonly<Record<ShopperKind['pages'], Readonly<Record<string, readonly string[]>>>> = {
  one: { '/home': ['cola', 'beer', 'day', 'size', 'wrap', 'note'] },
  three: {
    '/home': ['cola', 'beer', 'day', 'search', 'filter'],
    '/product': ['cola', 'size'],
    '/cart': ['cola', 'beer', 'day', 'wrap', 'note'],
  },
  list: { '/home': ['wrap', 'day', ...listSearchControls] },
  carts: { '/home': ['cola', 'day'], '/cart': ['cola', 'day', 'size', 'wrap', 'note'] },
};
/**
 * The shopper orders for two houses, and each house has its own cart. Both carts share one route, and the controls in
 * them have the same names.
 */
const houses = ['elm', 'oak'];

/**
 * Returns the name under which the shop stores a control's value. The "day" in the cart of the house "elm" is stored as
 * "elm day".
 */
export function prefixWithHouse(controlName: string, house?: string): string {
  return house ? `${house} ${controlName}` : controlName;
}

export function removeHousePrefix(controlName: string): string {
  return controlName.replace(/.* /, '');
}

/** Whether the value is only sent together with an order, and not when the shopper changes it. */
export function isSentOnlyWithOrder(controlName: string, house?: string): boolean {
  return house !== undefined && controlName === 'size';
}

export function getInitialShopValues({ pages, changesPrices }: ShopperKind): Values {
  const valueOwners = pages === 'carts' ? [undefined, ...houses] : [undefined];
  const values = valueOwners.flatMap((house) =>
    Object.entries(initialControlValues).map(([name, value]) => [prefixWithHouse(name, house), value]),
  );
  return { ...Object.fromEntries(values), ...(changesPrices && { price: '10', soldOut: '' }) };
}

/** The prefix of names of controls that are in a tray. */
export const trayPrefix = 'tray ';
/** Controls that are only on the page itself, and have no copy in its tray. */
const controlsOutsideTrays = ['wrap', ...searchControls];

/** Returns the names of the controls on each page. Some controls are on several pages. */
export function getControlNamesByPath({ pages }: ShopperKind): Readonly<Record<string, readonly string[]>> {
  return controlNamesByPath[pages];
}

/** The location of a page: its path and, if the page is a cart, the house that the cart belongs to. */
export interface PageLocation {
  readonly path: string;
  readonly house: string | undefined;
}

export function getAllPageLocations(kind: ShopperKind): readonly PageLocation[] {
  const housesAt = (path: string) => (kind.pages === 'carts' && path === '/cart' ? houses : [undefined]);
  return Object.keys(getControlNamesByPath(kind)).flatMap((path) => housesAt(path).map((house) => ({ path, house })));
}

export function hasOnePage(kind: ShopperKind): boolean {
  return Object.keys(getControlNamesByPath(kind)).length === 1;
}

/** Whether the shop responds to a search in its list with a whole page, and not only with the results. */
export function respondsToSearchWithPage({ searchResponse }: ShopperKind): boolean {
  return searchResponse === 'the page' || searchResponse === 'the page by its parameters';
}

/** Calculates the entries of the page's state from the values that the shop has stored. */
export function calculateCartState(
  storedValues: Values,
  stock: number,
  { calculates }: ShopperKind,
  house?: string,
): Readonly<Record<string, unknown>> {
  const [day, size, wrap] = ['day', 'size', 'wrap'].map((name) => storedValues[prefixWithHouse(name, house)]);
  if (!calculates) return { day, size, wrap };
  const [cola, beer] = [Number(storedValues.cola), Number(storedValues.beer)];
  const total = cola + beer;
  const sum = storedValues.price && { sum: total * Number(storedValues.price) };
  return { day, size, wrap, cola, beer, stock, total, room: stock - total, ...sum };
}

/** The state entries that the page itself can calculate. */
export const calculatedEntries = ['stock', 'total', 'room', 'sum'];

export const createSetReaction = (path: string, value: unknown) => ({
  targetId: 'cart',
  path,
  expression: { operation: 'set', value },
});

const input = '[var:system:inputResult]';

/**
 * Creates reactions that calculate three entries: `total` is the entry at `path` plus `value`, `room` is how many more
 * products are in stock, and `sum` is the price of all products.
 */
function createCalculation(path: string, value: string, price?: string) {
  const total = { targetId: 'cart', path, operation: 'sum', value, tempVarName: 'total' };
  // `reverse` subtracts the total from the stock instead of the stock from the total.
  const room = { operation: 'subtract', value: '[path:stock]', reverse: true, tempVarName: 'room' };
  const sum = { operation: 'multiply', value: Number(price), tempVarName: 'sum' };
  const operationsOnTotal = price ? [room, sum] : [room];
  const resultNames = ['total', ...operationsOnTotal.map(({ tempVarName }) => tempVarName)];
  return {
    // Additional operations are applied to the previous result, not to the total. So each operation on the total gets a
    // calculation of its own.
    mathematicalReactions: operationsOnTotal.map((operation) => ({ ...total, additionalOperations: [operation] })),
    reactions: resultNames.map((name) => createSetReaction(name, `[var:${name}]`)),
  };
}

/** Writes the page documents of the simulated shop. */
export class ShopDocuments {
  constructor(
    private readonly kind: ShopperKind,
    /**
     * A name for the current run of the app. Quantity pickers for the same product share an amount in a module
     * variable, which would outlive a simulated restart. With another name, the restarted app gets new amounts.
     */
    private readonly appName: string,
    private readonly house?: string,
  ) {}

  buildPage(
    path: string,
    storedValues: Values,
    stock: number,
    searchValues: OptionalValues,
    pressNumber: number,
  ): JsonMap {
    const controlNames = (getControlNamesByPath(this.kind)[path] ?? []).filter((name) => name !== storedValues.soldOut);
    const values = { ...storedValues, ...searchValues };
    const body = [
      this.buildCartStateNode(storedValues, stock),
      ...controlNames.map((name) => this.buildControlInBoxIfUnnamed(name, values)),
      ...(this.kind.hasTrays ? [this.buildTray(controlNames, storedValues)] : []),
      this.buildOrderButtonShowingValues(controlNames, storedValues),
      this.buildAddButton(pressNumber),
      ...controlNames
        .filter((name) => searchControls.includes(name))
        .map((name) => this.buildSearchResult(name, values)),
    ];
    return { body };
  }

  /**
   * Builds the result of a search. In a searchable list, the result also contains the value of "wrap". It stands for
   * the favourite buttons of the products that a search finds in a real shop.
   */
  buildSearchResult(controlName: string, values: OptionalValues): JsonMap {
    const value = [values[controlName] ?? '', ...(this.kind.searchResponse ? [values.wrap] : [])].join(' ');
    return this.buildNode('button', `found ${controlName}`, { value });
  }

  /** Builds the node that declares the page's state, and the observer that calculates its totals. */
  buildCartStateNode(storedValues: Values, stock: number): JsonMap {
    const contextData = Object.entries(calculateCartState(storedValues, stock, this.kind, this.house)).map(
      ([path, value]) => ({
        path,
        value,
      }),
    );
    const always = { targetId: 'cart', path: 'cola', operation: 'gte', value: 0 };
    const whenTrue = { type: 'internal', ...createCalculation('cola', '[path:beer]', storedValues.price) };
    const observer = { pathToListen: 'cola', logicReactions: [{ ...always, whenTrue }] };
    const stateObservers = this.kind.calculates === 'by observers' ? [observer] : [];
    return this.buildNode('button', 'sums', { context: { id: 'cart', contextData }, stateObservers });
  }

  /** Builds updates for a control on the page and for its copy in the tray. */
  buildUpdatesForPageAndTray(controlName: string, values: OptionalValues) {
    if (controlName === values.soldOut) return [];
    const namePrefixes = this.isAlsoInTray(controlName) ? ['', trayPrefix] : [''];
    return namePrefixes.map((namePrefix) => ({
      targetNodeId: namePrefix + controlName,
      widget: this.buildControlInBoxIfUnnamed(controlName, values, namePrefix),
    }));
  }

  private buildControlInBoxIfUnnamed(controlName: string, values: OptionalValues, namePrefix = ''): JsonMap {
    const { type, key, parameters } = this.buildControlWithoutBox(controlName, values);
    const nodeId = namePrefix + controlName;
    if (!this.kind.hasUnnamedControls || controlsOutsideTrays.includes(controlName))
      return { type, key, parameters: { ...parameters, nodeId } };
    const content = [{ type, parameters: { ...parameters, nodeId: undefined, formId: undefined } }];
    return this.buildNode('box', `box of ${controlName}`, { nodeId, name: controlName, content });
  }

  /**
   * Requests from the page don't include the inputs in a tray. So a control whose value is only sent with an order
   * can't be in the tray.
   */
  private isAlsoInTray(controlName: string): boolean {
    return (
      this.kind.hasTrays === true &&
      !controlsOutsideTrays.includes(controlName) &&
      !isSentOnlyWithOrder(controlName, this.house)
    );
  }

  /** Builds a tray with copies of the page's controls, and an order button. */
  private buildTray(controlNames: readonly string[], storedValues: Values): JsonMap {
    const namesInTray = controlNames.filter((name) => this.isAlsoInTray(name));
    const content = [
      ...namesInTray.map((name) => this.buildControlInBoxIfUnnamed(name, storedValues, trayPrefix)),
      this.buildOrderButtonShowingValues(controlNames, storedValues, trayPrefix),
    ];
    return this.buildNode('tray', 'tray', { content });
  }

  private buildControlWithoutBox(controlName: string, values: OptionalValues): WrittenNode {
    const value = values[prefixWithHouse(controlName, this.house)];
    if (controlName === 'wrap') return this.buildWrapButton();
    if (productNames.includes(controlName)) return this.buildQuantityPicker(controlName, Number(value), values.price);
    if (searchControls.includes(controlName)) return this.buildSearchControl(controlName, value);
    if (textFieldNames.includes(controlName)) {
      const onChanged = this.buildActionOnChange(controlName);
      return this.buildNode('field', controlName, { formId: controlName, value, onChanged });
    }
    const onChanged = this.buildActionOnChange(controlName, { reactions: [createSetReaction(controlName, input)] });
    // If the page calculates totals, the day is bound to the page's state. The values of all other choices are in the
    // document.
    const isBound = this.kind.calculates !== undefined && controlName === 'day';
    const valueOrBinding = isBound ? { value, reactivePath: controlName } : value;
    return this.buildNode('choice', controlName, { formId: controlName, value: valueOrBinding, onChanged });
  }

  private buildQuantityPicker(productName: string, amount: number, price: string | undefined): WrittenNode {
    const setAmount = createSetReaction(productName, input);
    const [otherProduct = ''] = productNames.filter((name) => name !== productName);
    const { mathematicalReactions, reactions } = createCalculation(otherProduct, input, price);
    const onChanged = this.buildActionOnChange(productName, {
      url: '/amount',
      ...(this.kind.calculates === 'with the tap' && {
        mathematicalReactions,
        reactions: [setAmount, ...reactions],
      }),
      ...(this.kind.calculates === 'by observers' && { reactions: [setAmount] }),
    });
    return this.buildNode('quantity', productName, {
      identifier: prefixWithHouse(productName, this.house),
      hType: this.appName,
      initialValue: amount,
      debounceMs: 500,
      onChanged,
    });
  }

  private buildSearchControl(controlName: string, value: string | undefined): WrittenNode {
    const updatesPageParameters = controlName === 'filter' || this.kind.searchResponse === 'the page by its parameters';
    const url = updatesPageParameters ? 'action:update_page_parameters' : `/find/${controlName}`;
    // The request names the tapped chip, because the shop selects only one chip at a time.
    const namesChip = chipNames.includes(controlName) && respondsToSearchWithPage(this.kind);
    const parameters = namesChip ? { chip: controlName } : {};
    const type = textFieldNames.includes(controlName) ? 'field' : 'choice';
    const onChanged = { type: 'get', url, parameters };
    return this.buildNode(type, controlName, { formId: controlName, value, onChanged });
  }

  /** The shop accepts each key only once. A new page brings a new key, so that the next press counts again. */
  buildAddButton(pressNumber: number): JsonMap {
    const onTap = { type: 'post', url: '/add', parameters: this.addHouseIfAny({ key: String(pressNumber) }) };
    return this.buildNode('button', 'add', { value: 'Add a lemon', onTap });
  }

  private buildWrapButton(): WrittenNode {
    const setWrap = (wrap: string) =>
      this.buildActionOnChange('wrap', { parameters: { wrap }, reactions: [createSetReaction('wrap', wrap)] });
    const isWrapped = { targetId: 'cart', path: 'wrap', operation: 'eq', value: 'yes' };
    const onTap = {
      type: 'internal',
      logicReactions: [{ ...isWrapped, whenTrue: setWrap('no'), whenFalse: setWrap('yes') }],
    };
    return this.buildNode('button', 'wrap', {
      value: { value: '', reactivePath: 'wrap' },
      context: { id: 'cart' },
      onTap,
    });
  }

  private buildOrderButtonShowingValues(
    controlNames: readonly string[],
    storedValues: Values,
    namePrefix = '',
  ): JsonMap {
    const orderedNames = [...controlNames.map((name) => prefixWithHouse(name, this.house)), 'price'];
    const value = `Order ${orderedNames.map((name) => storedValues[name] ?? '').join(' ')}`;
    const sendContextData = String(this.kind.calculates !== undefined);
    const parameters = storedValues.price ? { price: storedValues.price, sendContextData } : this.addHouseIfAny();
    const onTap = { type: 'post', url: '/order', parameters };
    return this.buildNode('button', 'order', { nodeId: `${namePrefix}order`, formId: 'order', value, onTap });
  }

  private buildActionOnChange(
    controlName: string,
    { parameters, ...more }: { readonly parameters?: Values } & JsonMap = {},
  ): object {
    if (isSentOnlyWithOrder(controlName, this.house)) return { type: 'internal', ...more };
    const queue = this.chooseQueue(controlName);
    return { type: 'post', url: `/${controlName}`, parameters: this.addHouseIfAny(parameters), queue, ...more };
  }

  private chooseQueue(controlName: string): string | undefined {
    const { queues } = this.kind;
    if (queues === 'one') return 'cart';
    if (queues === 'own') return controlName;
    return queues === 'amounts' && productNames.includes(controlName) ? 'cart' : undefined;
  }

  private addHouseIfAny(parameters?: Values): Values | undefined {
    return this.house ? { ...parameters, house: this.house } : parameters;
  }

  private buildNode(type: string, key: string, parameters: JsonMap): WrittenNode {
    const context = this.kind.calculates && { context: { id: 'cart' } };
    return { type, key, parameters: { nodeId: key, ...context, ...parameters } };
  }
}
