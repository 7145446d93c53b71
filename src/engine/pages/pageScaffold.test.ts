import { expect, test, vi } from 'vitest';
import type { JsonMap } from '../../records/codecs';
import { hasAnyKnownNodeOrEmptyBody, readPageOrSingleNode } from './pageScaffold';

test.each([
  [{}, { backgroundColor: 'qx-color-neutral-10', resizeToAvoidBottomInset: true, concurrentImageRequests: 5 }],
  [
    { backgroundColor: 'qxColorNeutral20' },
    { backgroundColor: 'qx-color-neutral-20', backgroundColorLegacy: undefined },
  ],
  [
    { type: 'page', parameters: { body: [{ type: 'text' }], loadMore: true } },
    { body: [expect.objectContaining({ type: 'text' })], loadMore: true },
  ],
  [{ backgroundColor: '#f5f5f5' }, { backgroundColor: 'qx-color-neutral-10', backgroundColorLegacy: '#f5f5f5' }],
  [
    { physics: 'floating', floatingActionButtonLocation: 'EndFloat' },
    { physics: undefined, floatingActionButtonLocation: undefined },
  ],
  [{}, { safeTop: true }],
  [{ appBar: { type: 'appBar' } }, { safeTop: false }],
  [{ appBar: { type: 'appBar' }, safeTop: true }, { safeTop: true }],
  [{ body: [{ type: 'customScrollView', parameters: { slivers: [{ type: 'sliverAppBar' }] } }] }, { safeTop: false }],
  [{ body: [{ type: 'sliverTopNavigation' }, { type: 'text' }] }, { safeTop: false }],
  [
    { type: 'text', parameters: { text: 'Hi' } },
    { physics: 'never', body: [expect.objectContaining({ type: 'text' })] },
  ],
])('%j', (document, expected) => {
  const before = structuredClone(document);
  const report = vi.fn();
  expect(readPageOrSingleNode(document, report)).toMatchObject(expected);
  expect(report).not.toHaveBeenCalled();
  expect(document).toEqual(before);
});

test('ignores properties of the wrong type, and reports each by its name', () => {
  const body = [{ type: 'text' }, null, { type: {} }];
  const wrong = {
    appBar: 5,
    bottomBar: 'x',
    loadMore: 'yes',
    context: 5,
    physics: {},
    pullToRefreshAction: { url: {} },
  };
  const report = vi.fn();
  const page = readPageOrSingleNode({ ...wrong, body, updatePageUrl: '/more' }, report);
  expect(page).toEqual(readPageOrSingleNode({ body, updatePageUrl: '/more' }, () => {}));
  expect(page).toMatchObject({ body: [{ type: 'text' }, {}, {}], updatePageUrl: '/more', loadMore: false });
  const places = ['appBar', 'bottomBar', 'loadMore', 'context', 'physics', 'pullToRefreshAction.url', 'body.1'];
  expect(report.mock.calls.map(([{ path }]) => path)).toEqual(places);
});

test.each<[document: JsonMap, shows: boolean]>([
  [{}, false],
  [{ type: 'page', parameters: null }, false],
  [{ type: 'page', body: 'x' }, false],
  [{ body: [null, 7, 'x', { type: 'hologram' }] }, false],
  [{ type: 'hologram' }, false],
  [{ type: 'page', body: [] }, true],
  [{ type: 'page', body: null }, true],
  [{ type: 'page', parameters: { body: [null, { type: 'text' }] } }, true],
  [{ body: [[JSON.stringify({ type: 'text' })]] }, true],
  [{ body: null, bottomBar: { type: 'text' } }, true],
  [{ template: { identity: { name: 'home', version: '1' }, parameters: [{}] }, type: 'card' }, true],
  [{ type: 'text' }, true],
])('finds something to show in %j: %s', (document, shows) => {
  expect(hasAnyKnownNodeOrEmptyBody(document, { has: (type) => type === 'text' })).toBe(shows);
});
