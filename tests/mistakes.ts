/** What a backend can do wrong. For all of it the console has a sentence, and the manual explains that. */

type Answer = { readonly json: object } | { readonly body: string | Buffer; readonly contentType?: string };

const node = (type: string, key: string, parameters: object, more?: object) => ({ type, key, parameters, ...more });
const button = (key: string, onTap: object) => node('button', key, { text: key, onTap });
const change = (targetId: string, path: string, operation: string, value: unknown) =>
  button(path, { type: 'internal', reactions: [{ targetId, path, expression: { operation, value } }] });
const context = {
  id: 'order',
  contextData: [
    { path: 'size', value: 'Large' },
    { path: 'price', value: 9 },
  ],
};

const components = [
  node('buton', 'buy', {}),
  node('listItem', 'cake', {}),
  button('order', []),
  node('button', 'later', { text: 'Later', disabled: 1 }),
  node('button', 'sold', { text: 'Sold out', disabled: '1' }),
  node('image', 'photo', { path: '/cake.png' }),
  node('text', 'offer', { text: 'Cake', color: 'tomato', colour: 'red' }, { text: 'Cake' }),
  node('row', 'gap', { children: [node('sizedBox', 'gap', { width: 8 })] }),
  node('listItem', 'icon', { text: 'Croissant', leadingIcon: { iconName: 'croissant' } }),
];

const actions = [
  button('cakes', { url: '/cakes' }),
  button('bare', { url: 'cakes' }),
  button('bake', { url: 'action:bake' }),
  button('share', { url: 'action:share_text', parameters: { words: 'Cake' } }),
  button('internal', { type: 'internal', url: '/api/cart/add' }),
];

const states = [
  node('text', 'state', { text: 'Large', context }),
  node('text', 'sum', { text: { value: '9', reactivePath: 'price' } }),
  node('text', 'size', { text: { value: 'Large', reactivePath: 'sice' }, context }),
  node('optionSelect', 'large', { enabled: { value: true, reactivePath: 'size' }, context }),
  change('order', 'prize', 'set', 8),
  change('order', 'price', 'set', 'cheap'),
  change('order', 'price', 'sum', 1),
  button('total', { type: 'internal', partialUpdates: [{ targetNodeId: 'total', widget: node('text', 'total', {}) }] }),
];

/** Answers by their addresses. The first page asks for all others. */
export const answers: Readonly<Record<string, Answer>> = {
  '/api/cakes': { contentType: 'text/html', body: "<title>KeyError: 'price'</title>" },
  '/api/bread': { body: '<b>Warning</b>: Undefined variable $price in /srv/bread.php\n{"render": []}' },
  '/api/rolls': { body: '{"action": {"closePage": True}}' },
  '/api/tarts': { body: '{"render": [' },
  '/api/empty': { body: '' },
  '/api/tea': { body: Buffer.from('{"action": {"message": "Grüner Tee"}}', 'latin1') },
  '/api/count': {
    json: {
      action: { reactions: [{ targetId: 'crat', path: 'label', expression: { operation: 'set', value: '3' } }] },
    },
  },
  '/api/buns': { json: { render: [{ type: 'page', body: { 1: node('text', 'bun', { text: 'Bun' }) } }] } },
  '/api/pizza': { json: { render: { type: 'page', body: [] } } },
};

export function firstPage(others: readonly string[]): object {
  return {
    action: {
      themeName: 'blue',
      pollings: others.map((action) => ({ type: 'get', action, timeInMilliseconds: 0 })),
    },
    render: [{ type: 'page', body: [...components, ...actions, ...states] }],
  };
}

/** A theme that no page can wear. */
export const red = { name: 'red', tokens: { modes: { light: { qxCustomSurfacePrimary: 'red', qxColour: 'red' } } } };
