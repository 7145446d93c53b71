import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { timeLimits } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import { createActionCallFromItem } from '../actions/actionCall';
import { ActionDefinition } from '../actions/records';
import { failedResult } from '../actions/response';
import type { DrawnComponent } from '../nodes/componentRegistry';
import { StoredTemplate } from '../nodes/templates';
import { boxes, openPage } from './testing';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('document', new EventTarget());
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const node = (type: string, key: string, parameters = {}) => ({
  type,
  key,
  parameters: { nodeId: key, ...parameters },
});
const box = (key: string, parameters = {}) => node('box', key, parameters);
const identity = { name: 'row', version: '1' };
const update = (targetNodeId: string, widget: object) => ({ partialUpdates: [{ targetNodeId, widget }] as never });

/**
 * Opens a page on which the code for nodes of the type "late" loads when the test calls `come`, and the code for the
 * type "never" doesn't load at all.
 */
async function open(render: JsonMap) {
  const components = boxes();
  let come = () => {};
  const coming = new Promise<void>((resolve) => {
    come = resolve;
  });
  components.addLazy(['late'], () => coming.then(() => ({ late: components.findLoaded('box') as DrawnComponent })));
  components.addLazy(['never'], () => new Promise(() => {}));
  const templates = [StoredTemplate.read({ identity, value: node('late', 'row') })];
  const { page, sent, answer } = openPage({ components, templates });
  await answer('action:load_page', { render });
  return {
    sent,
    answer,
    keys: () => page.content.current().page?.body.map(({ key }) => key),
    run: (action: object) => page.scope.run(ActionDefinition.read(action), {}),
    go: (action: string) =>
      void page.runCallInQueue(
        createActionCallFromItem({ action, type: 'navigation', parameters: {} }, page.scope.states),
      ),
    async come() {
      come();
      await vi.advanceTimersByTimeAsync(0);
    },
  };
}

test.each<[waits: boolean, what: string, page: JsonMap]>([
  [true, 'a node inside it', { body: [box('a', { child: node('late', 'b') })] }],
  [true, 'a template', { body: [{ key: 'a', template: { identity, parameters: [{}] } }] }],
  [false, 'a drawer', { body: [box('a')], drawer: node('late', 'menu') }],
  [false, 'a closed tray', { body: [box('a', { child: box('b'), content: node('late', 'c') })] }],
  [false, 'a node that an action may add', { body: [box('a', { onTap: update('a', node('late', 'b')) })] }],
])('waits for the code before showing a page (%s) when it is needed for %s', async (waits, _, page) => {
  const { keys, come } = await open(page);
  expect(keys()).toEqual(waits ? undefined : ['a']);
  await come();
  expect(keys()).toEqual(['a']);
});

test('keeps an old node until the code for its replacement is loaded, and updates other nodes meanwhile', async () => {
  const { keys, come, run, answer } = await open({ body: ['a', 'b', 'c', 'd'].map((key) => box(key)) });
  run({ type: 'internal', ...update('a', node('late', 'new a')) });
  run({ type: 'internal', ...update('c', node('late', 'soon gone', { nodeId: 'c' })) });
  const refused = update('d', node('late', 'taken back', { nodeId: 'd' }));
  run({
    type: 'post',
    url: '/refused',
    ...refused,
    partialUpdatesFallback: update('d', box('d again')).partialUpdates,
  });
  for (const url of ['/b', '/c']) run({ type: 'post', url });
  await answer('/refused', failedResult);
  await answer('/b', update('b', box('new b')));
  await answer('/c', update('c', box('new c')));
  expect(keys()).toEqual(['a', 'new b', 'new c', 'd again']);
  await come();
  expect(keys()).toEqual(['new a', 'new b', 'new c', 'd again']);
});

test('sends one request for two taps while the code for the button’s replacement is loading', async () => {
  const { keys, come, run, sent, answer } = await open({ body: [box('add')] });
  const tap = () => run({ type: 'post', url: '/cart', parameters: { product: 'cola' } });
  tap();
  await answer('/cart', update('add', node('late', 'counter')));
  tap();
  await vi.advanceTimersByTimeAsync(0);
  expect([keys(), sent()]).toEqual([['add'], []]);
  await come();
  tap();
  await vi.advanceTimersByTimeAsync(0);
  expect([keys(), sent()]).toEqual([['counter'], [['/cart', expect.anything()]]]);
});

test('doesn’t wait for code that only an older page needs, nor longer than the limit, nor a second time', async () => {
  const { keys, come, go, answer } = await open({ body: [box('first')] });
  for (const url of ['/old', '/new', '/next', '/last']) go(url);
  await answer('/old', { render: { body: [node('late', 'old')] } });
  expect(keys()).toEqual(['first']);
  await answer('/new', { render: { body: [box('new')] } });
  expect(keys()).toEqual(['new']);
  await come();
  expect(keys()).toEqual(['new']);

  await answer('/next', { render: { body: [box('next'), node('never', 'map')] } });
  expect(keys()).toEqual(['new']);
  await vi.advanceTimersByTimeAsync(timeLimits.part);
  expect(keys()).toEqual(['next', 'map']);
  await answer('/last', { render: { body: [box('last'), node('never', 'map')] } });
  expect(keys()).toEqual(['last', 'map']);
});
