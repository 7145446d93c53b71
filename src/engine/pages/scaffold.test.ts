import { expect, test } from 'vitest';
import { readPage } from './scaffold';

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
  expect(readPage(document)).toMatchObject(expected);
  expect(document).toEqual(before);
});
