import { expect, test } from 'vitest';
import { replaceNode } from './replace';
import type { PageScaffold } from './scaffold';
import { readPage } from './scaffold';

const node = (nodeId: string, more: object = {}) => ({ type: 'box', key: nodeId, parameters: { nodeId, ...more } });
const widget = { type: 'box', key: 'new' };
const like = {
  type: 'post',
  url: '/like',
  parameters: { nodeId: 'heart' },
  partialUpdates: [{ widget: node('heart') }],
};
const document = {
  appBar: { type: 'topNavigation', parameters: { nodeId: 'top' } },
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
  ['entry', 'drawer.parameters.child'],
  ['bottom', 'bottomBar'],
  ['label', 'floatingActionButton.parameters.child'],
])('the node "%s" is replaced and all others stay the same objects', (targetNodeId, path) => {
  const page = readPage(document);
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

test('a top bar gives way only to another top bar, and an unknown id changes nothing', () => {
  const page = readPage(document);
  const bar = { type: 'topNavigation', parameters: { title: 'New' } };
  expect(replaceNode(page, { targetNodeId: 'top', widget: bar }).appBar).toMatchObject(bar);
  for (const targetNodeId of ['top', 'outside', 'unknown'])
    expect(replaceNode(page, { targetNodeId, widget })).toBe(page);
});

function at(page: PageScaffold, path: string): unknown {
  return path.split('.').reduce<unknown>((value, key) => Reflect.get(value as object, key), page);
}
