import { expect, test } from 'vitest';
import { drawNodes } from '../testing';

const content = { type: 'button', key: 'inside', parameters: { text: 'Pay', onTap: { url: '/pay' } } };

test('a section opens and closes, tells so, and hides its content from everybody when it is closed', async () => {
  const parameters = { title: 'Payment', content, onHeaderTap: { url: '/tapped' } };
  const { find, runs, remove } = drawNodes([{ type: 'expandableSections', key: 'x', parameters }]);
  const header = find('x_ink_well');
  const inside = () => [header.ariaExpanded, find('inside_button').checkVisibility({ visibilityProperty: true })];
  const settled = () =>
    Promise.all(
      find('x')
        .getAnimations({ subtree: true })
        .map(({ finished }) => finished),
    );
  expect(inside()).toEqual(['false', false]);
  header.click();
  await expect.poll(inside).toEqual(['true', true]);
  // A press on what still moves opens it.
  header.click();
  await settled();
  header.click();
  await expect.poll(inside).toEqual(['false', false]);
  expect(runs.map(({ event }) => [event.input, event.values])).toEqual([
    ['true', { isExpanded: 'true' }],
    ['true', { isExpanded: 'true' }],
    ['false', { isExpanded: 'false' }],
  ]);
  remove();
});

test.each([
  [false, false],
  [true, true],
])('the rows of a closed tile are kept when "maintainState" is %s: %s', async (maintainState, isKept) => {
  const parameters = { title: { type: 'text', parameters: { text: 'Order' } }, children: [content], maintainState };
  const { element, find, remove } = drawNodes([{ type: 'expansionTile', key: 'x', parameters }]);
  const isThere = () => element.querySelector('[data-testid=inside_button]') !== null;
  expect(isThere()).toBe(isKept);
  find('x_expansion_tile').click();
  await expect.poll(isThere).toBe(true);
  find('x_expansion_tile').click();
  await expect.poll(isThere).toBe(isKept);
  remove();
});
