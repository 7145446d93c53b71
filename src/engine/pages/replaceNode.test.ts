import { expect, test } from 'vitest';
import type { NodeDefinition } from '../nodes/node';
import { fillTemplateOrThrow, replaceEachTemplateWithFilledCopies, StoredTemplate } from '../nodes/templates';
import type { PageScaffold } from './pageScaffold';
import { readPageOrSingleNode } from './pageScaffold';
import { replaceNode as replaceIn } from './replaceNode';

const fail = (error: unknown) => {
  throw error;
};
const identity = { name: 'card', version: '1' };
const card = node('card', { price: node('price'), note: { templateVariableName: 'note' } });
const templates = [StoredTemplate.read({ identity, value: card })];
const replaceNode = (page: PageScaffold, replacement: { targetNodeId: string; widget: Record<string, unknown> }) =>
  replaceIn(page, replacement, templates);

const widget = { type: 'box', key: 'new' };
const like = {
  type: 'post',
  url: '/like',
  parameters: { nodeId: 'heart' },
  partialUpdates: [{ widget: node('heart') }],
};
const document = {
  appBar: { type: 'topNavigation', parameters: { nodeId: 'top', title: node('address'), actions: [node('count')] } },
  bottomBar: node('bottom'),
  drawer: node('menu', { child: node('entry') }),
  floatingActionButton: node('button', { child: node('label') }),
  body: [
    node('plain'),
    node('parent', { children: [node('child'), node('sibling')] }),
    node('bound', { children: { values: [[node('deep')]], reactivePath: 'items' } }),
    node('twice'),
    node('twice'),
    { type: 'tray', parameters: { content: node('heart'), title: { text: node('title') }, onTap: like } },
    { type: 'productProvider', parameters: { nodeId: 'product' } },
    { type: 'box', nodeId: 'outside', parameters: {} },
    { type: 'box', parameters: { nodeId: 12 } },
  ],
};

test.each([
  ['plain', 'body.0'],
  ['child', 'body.1.parameters.children.0'],
  ['deep', 'body.2.parameters.children.values.0.0'],
  ['twice', 'body.4'],
  ['heart', 'body.5.parameters.content'],
  ['title', 'body.5.parameters.title.text'],
  ['product', 'body.6'],
  ['12', 'body.8'],
  ['entry', 'drawer.parameters.child'],
  ['bottom', 'bottomBar'],
  ['label', 'floatingActionButton.parameters.child'],
  ['address', 'appBar.parameters.title'],
  ['count', 'appBar.parameters.actions.0'],
])('replaces the node "%s", and keeps all others the same objects', (targetNodeId, path) => {
  const page = readPageOrSingleNode(document, fail);
  const changed = replaceNode(page, { targetNodeId, widget });
  expect(at(changed, path)).toMatchObject(widget);
  expect(at(page, path)).not.toMatchObject(widget);
  const parts = ({ appBar, bottomBar, drawer, floatingActionButton, body }: PageScaffold) => [
    appBar,
    bottomBar,
    drawer,
    floatingActionButton,
    ...body,
  ];
  const kept = parts(changed).filter((part) => parts(page).includes(part));
  expect(kept).toHaveLength(parts(page).length - 1);
});

test('replaces a top bar only by another one, and changes nothing for an unknown id', () => {
  const page = readPageOrSingleNode(document, fail);
  const bar = { type: 'topNavigation', parameters: { title: 'New' } };
  expect(replaceNode(page, { targetNodeId: 'top', widget: bar }).appBar).toMatchObject(bar);
  for (const targetNodeId of ['top', 'outside', 'unknown'])
    expect(replaceNode(page, { targetNodeId, widget })).toBe(page);
});

test.each(['on the page', 'inside a node with templates'])(
  'replaces a node in all copies of a template %s',
  (place) => {
    const cards = { type: 'column', template: { identity, parameters: [{ note: node('a') }, { note: node('b') }] } };
    const isInner = place !== 'on the page';
    const list = { type: 'column', enableTemplates: true, parameters: { children: [cards] } };
    const copies = (page: PageScaffold) => {
      const [shown] = page.body as [NodeDefinition];
      const all = isInner
        ? replaceEachTemplateWithFilledCopies(templates, shown.parameters).children
        : fillTemplateOrThrow(templates, shown);
      return all as { parameters: Record<'price' | 'note', { key: string }> }[];
    };
    const keys = (page: PageScaffold) =>
      copies(page).map(({ parameters: { price, note } }) => `${price.key} ${note.key}`);
    const page = readPageOrSingleNode({ body: [isInner ? list : cards] }, fail);
    const priced = replaceNode(page, { targetNodeId: 'price', widget });
    expect([keys(page), keys(priced)]).toEqual([
      ['price a', 'price b'],
      ['new a', 'new b'],
    ]);
    const noted = replaceNode(priced, { targetNodeId: 'b', widget });
    expect(keys(noted)).toEqual(['new a', 'new new']);
    expect(copies(noted)[0]).toBe(copies(priced)[0]);
    expect(replaceNode(noted, { targetNodeId: 'unknown', widget })).toBe(noted);
  },
);

function node(nodeId: string, more: object = {}) {
  return { type: 'box', key: nodeId, parameters: { nodeId, ...more } };
}

function at(page: PageScaffold, path: string): unknown {
  return path.split('.').reduce<unknown>((value, key) => Reflect.get(value as object, key), page);
}
