/** Typical mistakes of a backend. The console reports each of them with a sentence that the manual explains. */

type MockResponse = { readonly json: object } | { readonly body: string | Buffer; readonly contentType?: string };

/**
 * Fields in "more" end up beside the parameters instead of within them. They are spread last, so
 * they would replace a type, key or parameters of the same name.
 */
const node = (type: string, key: string, parameters: object, more?: object) => ({ type, key, parameters, ...more });
/**
 * The key is also the visible text, so a test can find the button by it. The loose type of onTap
 * lets malformed actions through, such as the empty list of "order".
 */
const button = (key: string, onTap: object) => node('button', key, { text: key, onTap });
/**
 * Builds one reaction. The operation belongs to the expression and not to the reaction itself:
 * with 1 and "sum", the expression is { operation: 'sum', value: 1 }.
 */
const set = (targetId: string, path: string, value: unknown, operation = 'set') => ({
  targetId,
  path,
  expression: { operation, value },
});
/**
 * Takes the same arguments as "set" and names the button after the path, the second of them. Both
 * buttons that change the price therefore have the key and text "price".
 */
const change = (...how: Parameters<typeof set>) => button(how[1], { type: 'internal', reactions: [set(...how)] });
/**
 * Returns a fragment to spread into parameters, holding a context with a single value. Two texts
 * below use it with the id "cart" but disagree on keepState, which is their mistake.
 */
const state = (id: string, path: string, value: unknown, keepState = false) => ({
  context: { id, keepState, contextData: [{ path, value }] },
});
/**
 * Several components below include this same object, so they declare the same id with equal
 * values. The price is a number on purpose: writing "cheap" to it changes its type.
 */
const context = {
  id: 'order',
  contextData: [
    { path: 'size', value: 'Large' },
    { path: 'price', value: 9 },
  ],
};

/**
 * Writes the given value to the path that the observer of the lamp listens to.
 */
const turn = (isOn: boolean) => ({ type: 'internal', reactions: [set('lamp', 'on', isOn)] });
/**
 * Writes the opposite of what it finds: true leads to turn(false), and false leads to turn(true).
 * As an observer of the same path runs it, every change causes the next one and the lamp can't
 * settle.
 */
const turnAround = {
  targetId: 'lamp',
  path: 'on',
  operation: 'eq',
  value: true,
  whenTrue: turn(false),
  whenFalse: turn(true),
};

/**
 * Mistakes in single components, which need no state. Some lie in one value, such as the type
 * "buton". Others only show when values are compared: "rolls" starts at 12 but ends at 6, "buns"
 * has the initial value 2 below its start of 6, and "dough" selects "thin" although its radios are
 * "light" and "dark". Others need two components, such as the inputs that share the formId "phone"
 * or the row and its child that are both called "gap".
 */
const components = [
  node('buton', 'buy', {}),
  node('listItem', 'cake', {}),
  { type: 'text', key: 'bun', template: { identity: { name: 'bun', version: '1' }, parameters: [{}] } },
  button('order', []),
  node('button', 'later', { text: 'Later', disabled: 1 }),
  node('button', 'sold', { text: 'Sold out', disabled: '1' }),
  node('image', 'photo', { path: '/cake.png' }),
  node('text', 'offer', { text: 'Cake', color: 'tomato', colour: 'red' }, { text: 'Cake' }),
  node('inputText', 'home', { label: 'Phone', formId: 'phone' }),
  node('inputText', 'mobile', { label: 'Mobile phone', formId: 'phone' }),
  node('inputText', 'note', { label: 'Note', maxLines: 3, onBlur: { type: 'post', url: '/api/note' } }),
  node('quantity', 'rolls', { identifier: 'rolls', start: 12, end: 6 }),
  node('quantity', 'buns', { identifier: 'buns', initialValue: 2, start: 6 }),
  node('radioGroup', 'dough', {
    groupValue: 'thin',
    radios: ['light', 'dark'].map((value) => ({ value, selectedValue: '', label: value })),
  }),
  node('tray', 'hours', {
    child: node('text', 'open', { text: 'Open' }),
    content: ['9', '5'].map((text) => node('text', text, { text })),
  }),
  node('row', 'gap', { children: [node('sizedBox', 'gap', { width: 8 })] }),
  node('listItem', 'icon', { text: 'Croissant', leadingIcon: { iconName: 'croissant' } }),
];

/**
 * Mistakes that belong to a tap. The first two differ only in the leading slash of the URL, so
 * keep both spellings. "Cart" has a capital letter, which tells it apart from the text with the
 * key "cart" in the list of states.
 */
const actions = [
  button('cakes', { url: '/cakes' }),
  button('bare', { url: 'cakes' }),
  button('bake', { url: 'action:bake' }),
  button('share', { url: 'action:share_text', parameters: { words: 'Cake' } }),
  button('Cart', { url: '/cart' }),
  button('internal', { type: 'internal', url: '/api/cart/add' }),
];

/**
 * Holds for the initial price of 9. The button "half" uses it as a complete comparison with
 * another one attached, and also as the only operand of an "and" that has a path of its own.
 */
const isNine = { targetId: 'order', path: 'price', operation: 'eq', value: 9 };

/**
 * Mistakes in state, which often need two places to disagree. "size" reads the path "sice", while
 * its context has only "size" and "price". "sum" reads a price but brings no context along. The
 * tip is the text "1,50", which JavaScript can't convert to a number because of the comma, yet a
 * button adds 1 to it. "top" and "bottom" share the nodeId "sum", which the response of "/api/sum"
 * then addresses, so renaming one of them changes what that response shows.
 */
const states = [
  node('text', 'state', { text: 'Large', context }),
  node('text', 'sum', { text: { value: '9', reactivePath: 'price' } }),
  node('text', 'size', { text: { value: 'Large', reactivePath: 'sice' }, context }),
  node('optionSelect', 'large', { enabled: { value: true, reactivePath: 'size' }, context }),
  change('order', 'price', 'cheap'),
  change('order', 'price', 1, 'sum'),
  node('text', 'tip', { text: 'Tip', ...state('tip', 'tip', '1,50') }),
  button('tip', {
    type: 'internal',
    mathematicalReactions: [{ targetId: 'tip', path: 'tip', operation: 'sum', value: 1, tempVarName: 'more' }],
  }),
  button('half', {
    type: 'internal',
    mathematicalReactions: [{ targetId: 'order', path: 'price', operation: 'divide', value: 2 }],
    logicReactions: [
      { ...isNine, additionalOperations: [isNine] },
      { operation: 'and', path: 'price', additionalOperations: [isNine] },
    ],
  }),
  node('text', 'dollars', { text: '$[path:price]' }),
  button('Ask', { type: 'get', url: '/api/price' }),
  node('text', 'cart', { text: 'Cart', ...state('cart', 'count', 1, true) }),
  node('text', 'other', { text: 'Cart', ...state('cart', 'count', 1) }),
  node('text', 'lamp', {
    text: 'Lamp',
    ...state('lamp', 'on', false),
    stateObservers: [{ pathToListen: 'on', logicReactions: [turnAround] }],
  }),
  node('text', 'top', { text: '9', nodeId: 'sum' }),
  node('text', 'bottom', { text: '9', nodeId: 'sum' }),
  button('total', { type: 'internal', partialUpdates: [{ targetNodeId: 'total', widget: node('text', 'total', {}) }] }),
];

/** Responses with mistakes, by path. The first page requests all of them. */
export const responsesWithMistakes: Readonly<Record<string, MockResponse>> = {
  '/api/cakes': { contentType: 'text/html', body: "<title>KeyError: 'price'</title>" },
  '/api/bread': { body: '<b>Warning</b>: Undefined variable $price in /srv/bread.php\n{"render": []}' },
  '/api/rolls': { body: '{"action": {"closePage": True}}' },
  '/api/tarts': { body: '{"render": [' },
  '/api/empty': { body: '' },
  '/api/tea': { body: Buffer.from('{"action": {"message": "Grüner Tee"}}', 'latin1') },
  '/api/count': {
    json: {
      action: {
        reactions: [set('crat', 'label', '3')],
        pollings: [{ type: 'get', action: '/api/tea', timeInMilliseconds: 5 }],
      },
    },
  },
  '/api/sum': {
    json: {
      action: {
        partialUpdates: [
          { targetNodeId: 'sum', widget: node('text', 'new', { text: '10', nodeId: 'sum' }) },
          { widget: node('text', 'new', { text: '10' }) },
        ],
      },
    },
  },
  '/api/buns': { json: { render: [{ type: 'page', body: { 1: node('text', 'bun', { text: 'Bun' }) } }] } },
  '/api/pizza': { json: { render: { type: 'page', body: [] } } },
};

/**
 * Turns each path into a polling with a time of 0, in the given order; an empty list gives a page
 * that requests nothing by itself. The body joins the three lists without copying their entries,
 * so a caller that changed one would change it for later calls as well. The theme name "blue"
 * differs from "red", the name within the theme below.
 */
export function firstPageWithMistakes(pathsToRequest: readonly string[]): object {
  return {
    action: {
      themeName: 'blue',
      pollings: pathsToRequest.map((action) => ({ type: 'get', action, timeInMilliseconds: 0 })),
    },
    render: [{ type: 'page', body: [...components, ...actions, ...states] }],
  };
}

/** The page that the button "Cart" opens. */
export const cartPageWithMistakes = {
  render: [{ type: 'page', appBar: node('topNavigation', 'top', { title: 'Your cart', hideLogo: true }), body: null }],
};

/** The response to the button "Ask". */
export const priceResponseWithMistakes = {
  action: {
    reactions: [set('order', 'price', '[path:prize]'), set('order', 'price', '[var:sum]'), set('lamp', 'on', true)],
  },
};

/** A theme with invalid colors. */
export const themeWithMistakes = {
  name: 'red',
  tokens: { modes: { light: { qxCustomSurfacePrimary: 'red', qxColour: 'red' } } },
};
