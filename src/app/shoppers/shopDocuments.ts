import type { JsonMap } from '../../records/codecs';
import type { ShopperKind } from './shopperKinds';

export type Values = Readonly<Record<string, string>>;
type WrittenNode = { readonly type: string; readonly key: string; readonly parameters: JsonMap };

/** A part of a response that replaces one node of the open page. */
interface NodeUpdate {
  readonly targetNodeId: string;
  readonly widget: JsonMap;
}

/** The values that the shop has stored before the first visit. */
export const initialControlValues: Values = { cola: '0', beer: '0', day: '0', size: '0', wrap: 'no', note: '0' };
export const productNames = ['cola', 'beer'];
export const chipNames = ['small', 'large'];
/** The controls that search, sort and filter a list. */
export const listSearchControls = ['search', 'sort', ...chipNames];
/** The controls whose values only affect a search. The shop doesn't store them. */
export const searchControls = ['filter', ...listSearchControls];

/** The names of the controls on each page of a shop. Some controls are on several pages. */
export const controlNamesByPath: Readonly<Record<ShopperKind['pages'], Readonly<Record<string, readonly string[]>>>> = {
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
export function prependHouseName(controlName: string, house?: string): string {
  return house ? `${house} ${controlName}` : controlName;
}

/** Returns the name of a control without the house, such as "day" for the stored name "elm day". */
export function getControlNameWithoutHouse(storedName: string): string {
  return storedName.replace(/.* /, '');
}

/** Whether the value is only sent together with an order, and not when the shopper changes it. */
export function isSentOnlyWithOrder(controlName: string, house?: string): boolean {
  return house !== undefined && controlName === 'size';
}

/**
 * Returns the values that the shop stores before the first visit. A shop that changes its prices also stores a price
 * and the name of the sold-out product. At first, no product is sold out, and the name is empty.
 */
export function getInitialShopValues({ pages, changesPrices }: ShopperKind): Values {
  const valueOwners = pages === 'carts' ? [undefined, ...houses] : [undefined];
  const values = valueOwners.flatMap((house) =>
    Object.entries(initialControlValues).map(([name, value]) => [prependHouseName(name, house), value]),
  );
  return { ...Object.fromEntries(values), ...(changesPrices && { price: '10', soldOut: '' }) };
}

/** The prefix of names of controls that are in a tray. */
export const trayPrefix = 'tray ';
/** Controls that are only on the page itself, and have no copy in its tray. */
const controlsOutsideTrays = ['wrap', ...searchControls];

/** The location of a page: its path and, if the page is a cart, the house that the cart belongs to. */
export interface PageLocation {
  readonly path: string;
  readonly house: string | undefined;
}

export function getAllPageLocations(kind: ShopperKind): readonly PageLocation[] {
  const housesAt = (path: string) => (kind.pages === 'carts' && path === '/cart' ? houses : [undefined]);
  return Object.keys(controlNamesByPath[kind.pages]).flatMap((path) =>
    housesAt(path).map((house) => ({ path, house })),
  );
}

export function isSinglePageShop(kind: ShopperKind): boolean {
  return Object.keys(controlNamesByPath[kind.pages]).length === 1;
}

/** Whether the shop answers a search in the product list with a whole page instead of only the results. */
export function respondsToSearchWithPage({ searchResponse }: ShopperKind): boolean {
  return searchResponse === 'the page' || searchResponse === 'the page by its parameters';
}

/**
 * Returns the entries that the state of a page should have: the choices and, on a page that calculates totals, also the
 * totals. With 2 colas, 3 beers, a stock of 1000 and a price of 10, `total` is 5, `room` is 995 and `sum` is 50.
 */
export function calculateCartState(
  storedValues: Values,
  stock: number,
  { calculates }: ShopperKind,
  house?: string,
): Readonly<Record<string, unknown>> {
  const [day, size, wrap] = ['day', 'size', 'wrap'].map((name) => storedValues[prependHouseName(name, house)]);
  if (!calculates) return { day, size, wrap };
  const [cola, beer] = [Number(storedValues.cola), Number(storedValues.beer)];
  const total = cola + beer;
  const state = { day, size, wrap, cola, beer, stock, total, room: stock - total };
  return storedValues.price ? { ...state, sum: total * Number(storedValues.price) } : state;
}

/** The state entries that the page itself can calculate. */
export const calculatedEntries = ['stock', 'total', 'room', 'sum'];

export const createSetReaction = (path: string, value: unknown) => ({
  targetId: 'cart',
  path,
  expression: { operation: 'set', value },
});

/** In an action, the app replaces this text with the value that the shopper has just chosen. */
const chosenValue = '[var:system:inputResult]';

/**
 * Creates the part of an action that calculates the totals on the phone, with the same results as `calculateCartState`.
 * `productInState` is the product whose amount is read from the page's state. `price` is undefined if the products have
 * no price.
 */
function createTotalsCalculation(productInState: string, otherAmount: string, price: string | undefined) {
  // total = amount in the state + other amount
  const total = { targetId: 'cart', path: productInState, operation: 'sum', value: otherAmount, tempVarName: 'total' };
  // room = stock - total. Without `reverse`, the result would be total - stock.
  const room = { operation: 'subtract', value: '[path:stock]', reverse: true, tempVarName: 'room' };
  // sum = total * price
  const sum = { operation: 'multiply', value: Number(price), tempVarName: 'sum' };
  // An additional operation continues with the result before it. Both `room` and `sum` continue with the total, so each
  // of them has its own calculation, which begins with the total.
  const operationsOnTotal = price ? [room, sum] : [room];
  const mathematicalReactions = operationsOnTotal.map((operation) => ({ ...total, additionalOperations: [operation] }));
  // Each operation has stored its result in the variable `tempVarName`. The page's state gets a copy of each variable.
  const variableNames = ['total', ...operationsOnTotal.map(({ tempVarName }) => tempVarName)];
  return { mathematicalReactions, reactions: variableNames.map((name) => createSetReaction(name, `[var:${name}]`)) };
}

/** Creates an observer that calculates the totals after each change of the page's state. */
function createTotalsObserver(price: string | undefined) {
  const calculateTotals = { type: 'internal', ...createTotalsCalculation('cola', '[path:beer]', price) };
  // An observer needs a condition. An amount is never negative, so this condition is always true.
  const always = { targetId: 'cart', path: 'cola', operation: 'gte', value: 0 };
  return { pathToListen: 'cola', logicReactions: [{ ...always, whenTrue: calculateTotals }] };
}

/** Creates the page documents of the simulated shop, and the documents that update parts of an open page. */
export class ShopDocumentBuilder {
  constructor(
    private readonly kind: ShopperKind,
    private readonly shop: { readonly storedValues: Values; readonly stock: number },
    /**
     * A name for the current run of the app. Quantity pickers share their amounts in a module variable, which a
     * simulated restart doesn't clear. Each run has its own name, so that it doesn't pick up the amounts of the
     * previous run.
     */
    private readonly appName: string,
    private readonly house?: string,
  ) {}

  /**
   * Builds the document of a page. `searchValues` are the values of the search controls, and
   * `idempotencyKeyOfAddButton` is the idempotency key that a press of the "Add" button sends.
   */
  buildPageDocument(path: string, searchValues: Values, idempotencyKeyOfAddButton: number): JsonMap {
    const controlNames = this.omitSoldOutProduct(controlNamesByPath[this.kind.pages][path] ?? []);
    const searchNames = controlNames.filter((name) => searchControls.includes(name));
    const values = { ...this.shop.storedValues, ...searchValues };
    const body = [
      this.buildCartStateNode(),
      ...controlNames.map((name) => this.buildControl(name, values)),
      ...(this.kind.hasTrays ? [this.buildOrderTrayWithControlCopies(controlNames)] : []),
      this.buildOrderButtonLabelledWithValues(controlNames),
      this.buildAddButton(idempotencyKeyOfAddButton),
      ...searchNames.map((name) => this.buildButtonWithSearchedValue(name, values)),
    ];
    return { body };
  }

  /** Builds updates for some controls on the page, and for their copies in the tray. */
  buildControlUpdates(controlNames: readonly string[]): readonly NodeUpdate[] {
    return this.omitSoldOutProduct(controlNames).flatMap((name) => {
      const nodeIds = this.isAlsoInTray(name) ? [name, trayPrefix + name] : [name];
      return nodeIds.map((nodeId) => ({
        targetNodeId: nodeId,
        widget: this.buildControl(name, this.shop.storedValues, nodeId),
      }));
    });
  }

  /** Each product has a control with the name of the product. While a product is sold out, its control is missing. */
  private omitSoldOutProduct(controlNames: readonly string[]): readonly string[] {
    return controlNames.filter((name) => name !== this.shop.storedValues.soldOut);
  }

  buildCartStateUpdate(): NodeUpdate {
    return { targetNodeId: 'sums', widget: this.buildCartStateNode() };
  }

  buildSearchResultUpdates(controlNames: readonly string[], searchValues: Values): readonly NodeUpdate[] {
    const values = { ...this.shop.storedValues, ...searchValues };
    return controlNames.map((name) => ({
      targetNodeId: `found ${name}`,
      widget: this.buildButtonWithSearchedValue(name, values),
    }));
  }

  buildAddButtonUpdate(idempotencyKey: number): NodeUpdate {
    return { targetNodeId: 'add', widget: this.buildAddButton(idempotencyKey) };
  }

  /** Builds the node that declares the page's state and, on some pages, the observer that calculates the totals. */
  private buildCartStateNode(): WrittenNode {
    const { kind, shop, house } = this;
    const state = calculateCartState(shop.storedValues, shop.stock, kind, house);
    const contextData = Object.entries(state).map(([path, value]) => ({ path, value }));
    const stateObservers = kind.calculates === 'by observers' ? [createTotalsObserver(shop.storedValues.price)] : [];
    return this.buildNode('button', 'sums', { context: { id: 'cart', contextData }, stateObservers });
  }

  /**
   * Builds a search result whose text is the search value, such as "cola". In a searchable list, the text also contains
   * the value of the "wrap" button, as in "cola yes". The "wrap" button simulates the favourite button of a real shop.
   */
  private buildButtonWithSearchedValue(controlName: string, values: Values): WrittenNode {
    const searchedValue = values[controlName] ?? '';
    const value = this.kind.searchResponse ? `${searchedValue} ${values.wrap}` : searchedValue;
    return this.buildNode('button', `found ${controlName}`, { value });
  }

  /** Builds a tray with copies of those page controls that can be in a tray, and an order button. */
  private buildOrderTrayWithControlCopies(pageControlNames: readonly string[]): WrittenNode {
    const controls = pageControlNames
      .filter((name) => this.isAlsoInTray(name))
      .map((name) => this.buildControl(name, this.shop.storedValues, trayPrefix + name));
    const orderButton = this.buildOrderButtonLabelledWithValues(pageControlNames, `${trayPrefix}order`);
    return this.buildNode('tray', 'tray', { content: [...controls, orderButton] });
  }

  /**
   * Whether the tray has a copy of this control. A control whose value is only sent with an order has no copy, because
   * an order from the page doesn't include the inputs in the tray.
   */
  private isAlsoInTray(controlName: string): boolean {
    return (
      this.kind.hasTrays === true &&
      !controlsOutsideTrays.includes(controlName) &&
      !isSentOnlyWithOrder(controlName, this.house)
    );
  }

  private buildControl(controlName: string, values: Values, nodeId = controlName): JsonMap {
    const control = this.buildControlByName(controlName, values);
    const mayHaveId = !this.kind.hasControlsWithoutIds || controlsOutsideTrays.includes(controlName);
    if (!mayHaveId) return this.wrapInBox(control, controlName, nodeId);
    return { ...control, parameters: { ...control.parameters, nodeId } };
  }

  /** Removes the ids of a control, and puts the control in a box that has the id instead. */
  private wrapInBox({ type, parameters }: WrittenNode, controlName: string, nodeId: string): WrittenNode {
    const controlWithoutId = { type, parameters: { ...parameters, nodeId: undefined, formId: undefined } };
    return this.buildNode('box', `box of ${controlName}`, { nodeId, name: controlName, content: [controlWithoutId] });
  }

  private buildControlByName(controlName: string, values: Values): WrittenNode {
    const value = values[prependHouseName(controlName, this.house)];
    switch (controlName) {
      case 'cola':
      case 'beer':
        return this.buildQuantityPickerThatUpdatesTotals(controlName, Number(value), values.price);
      case 'day':
      case 'size':
        return this.buildChoiceControl(controlName, value);
      case 'wrap':
        return this.buildGiftWrapToggleButton();
      case 'note':
        return this.buildNode('field', 'note', {
          formId: 'note',
          value,
          onChanged: this.buildSendOrKeepValueAction('note'),
        });
      default:
        return this.buildControlThatStartsSearch(controlName, value);
    }
  }

  private buildQuantityPickerThatUpdatesTotals(
    productName: string,
    amount: number,
    pricePerPiece: string | undefined,
  ): WrittenNode {
    const reactions = this.buildStateChangesOnNewAmount(productName, pricePerPiece);
    return this.buildNode('quantity', productName, {
      identifier: prependHouseName(productName, this.house),
      hType: this.appName,
      initialValue: amount,
      debounceMs: 500,
      onChanged: this.buildSendOrKeepValueAction(productName, { url: '/amount', ...reactions }),
    });
  }

  /**
   * Builds the part of a quantity picker's action that changes the page's state: it sets the new amount and calculates
   * the totals, so that the page shows both before the shop has responded. `price` is the price of one piece.
   */
  private buildStateChangesOnNewAmount(productName: string, price: string | undefined): JsonMap {
    const { calculates } = this.kind;
    // If the pages of this shop show no totals, there is nothing to calculate.
    if (!calculates) return {};
    const setAmount = createSetReaction(productName, chosenValue);
    // An observer on the page calculates the totals as soon as the amount has changed.
    if (calculates === 'by observers') return { reactions: [setAmount] };
    // The app calculates the totals before it stores the new amount in the page's state. So the amount of this product
    // is `chosenValue`, and only the amount of the other product is read from the state.
    const otherProduct = productName === 'cola' ? 'beer' : 'cola';
    const { mathematicalReactions, reactions } = createTotalsCalculation(otherProduct, chosenValue, price);
    return { mathematicalReactions, reactions: [setAmount, ...reactions] };
  }

  private buildChoiceControl(controlName: string, value: string | undefined): WrittenNode {
    const reactions = [createSetReaction(controlName, chosenValue)];
    // In real pages, the value of a choice is either fixed or bound to the page's state. To test both, the day is bound
    // to the state on pages that calculate totals.
    const followsState = this.kind.calculates !== undefined && controlName === 'day';
    return this.buildNode('choice', controlName, {
      formId: controlName,
      value: followsState ? { value, reactivePath: controlName } : value,
      onChanged: this.buildSendOrKeepValueAction(controlName, { reactions }),
    });
  }

  private buildControlThatStartsSearch(controlName: string, value: string | undefined): WrittenNode {
    const type = controlName === 'search' ? 'field' : 'choice';
    return this.buildNode(type, controlName, {
      formId: controlName,
      value,
      onChanged: this.buildSearchOrReloadAction(controlName),
    });
  }

  /**
   * Builds the action that runs when a search control changes. The action either sends a search request, or reloads the
   * page with the new value as a parameter.
   */
  private buildSearchOrReloadAction(controlName: string): object {
    const reloadsPage = controlName === 'filter' || this.kind.searchResponse === 'the page by its parameters';
    const url = reloadsPage ? 'action:update_page_parameters' : `/find/${controlName}`;
    // Only one chip can be selected at a time, so the request says which chip was tapped, and the shop deselects the
    // others.
    const namesChip = chipNames.includes(controlName) && respondsToSearchWithPage(this.kind);
    return { type: 'get', url, parameters: namesChip ? { chip: controlName } : {} };
  }

  /** Builds a button that sets "wrap" to "yes" and, with the next press, to "no" again. */
  private buildGiftWrapToggleButton(): WrittenNode {
    const setWrap = (wrap: string) =>
      this.buildSendOrKeepValueAction('wrap', { parameters: { wrap }, reactions: [createSetReaction('wrap', wrap)] });
    const isWrapped = { targetId: 'cart', path: 'wrap', operation: 'eq', value: 'yes' };
    const toggleWrap = { ...isWrapped, whenTrue: setWrap('no'), whenFalse: setWrap('yes') };
    return this.buildNode('button', 'wrap', {
      value: { value: '', reactivePath: 'wrap' },
      context: { id: 'cart' },
      onTap: { type: 'internal', logicReactions: [toggleWrap] },
    });
  }

  /** Builds the "Add" button. The shop accepts each key only once, so each new version of the button has a new key. */
  private buildAddButton(idempotencyKey: number): WrittenNode {
    const onTap = {
      type: 'post',
      url: '/add',
      parameters: { key: String(idempotencyKey), ...this.optionalHouseParameter },
    };
    return this.buildNode('button', 'add', { value: 'Add a lemon', onTap });
  }

  /** Builds an order button. Its text contains the values of the given controls, such as "Order 3 yes". */
  private buildOrderButtonLabelledWithValues(controlNames: readonly string[], nodeId = 'order'): WrittenNode {
    const { storedValues } = this.shop;
    const orderedNames = [...controlNames.map((name) => prependHouseName(name, this.house)), 'price'];
    const value = `Order ${orderedNames.map((name) => storedValues[name] ?? '').join(' ')}`;
    const parameters = { ...this.optionalPriceParameters, ...this.optionalHouseParameter };
    const onTap = { type: 'post', url: '/order', parameters };
    return this.buildNode('button', 'order', { nodeId, formId: 'order', value, onTap });
  }

  /** The parameters with which the shop checks the price of an order. Empty if the products have no price. */
  private get optionalPriceParameters(): Values {
    const { price } = this.shop.storedValues;
    if (!price) return {};
    // With `sendContextData`, the order also contains the page's state, so that the shop can check the total price.
    return { price, sendContextData: String(this.kind.calculates !== undefined) };
  }

  /**
   * Builds the action that a control runs when its value changes. The action sends the new value, unless this value is
   * only sent with the next order.
   */
  private buildSendOrKeepValueAction(
    controlName: string,
    { parameters, ...otherActionFields }: { readonly parameters?: Values } & JsonMap = {},
  ): object {
    if (isSentOnlyWithOrder(controlName, this.house)) return { type: 'internal', ...otherActionFields };
    const queue = this.getQueueName(controlName);
    return {
      type: 'post',
      url: `/${controlName}`,
      parameters: { ...parameters, ...this.optionalHouseParameter },
      queue,
      ...otherActionFields,
    };
  }

  private getQueueName(controlName: string): string | undefined {
    const { queues } = this.kind;
    if (queues === 'one') return 'cart';
    if (queues === 'own') return controlName;
    return queues === 'amounts' && productNames.includes(controlName) ? 'cart' : undefined;
  }

  /** The parameter that tells the shop to which cart a change belongs. Empty in shops with a single cart. */
  private get optionalHouseParameter(): Values {
    return this.house ? { house: this.house } : {};
  }

  private buildNode(type: string, key: string, parameters: JsonMap): WrittenNode {
    const context = this.kind.calculates && { context: { id: 'cart' } };
    return { type, key, parameters: { nodeId: key, ...context, ...parameters } };
  }
}
