import { expect, test } from 'vitest';
import { drawNodes } from '../testing';

const content = { type: 'button', key: 'inside', parameters: { text: 'Pay', onTap: { url: '/pay' } } };

test('a section opens and closes, tells so, and hides its content from everybody when it is closed', async () => {
  // So slow that it is still on its way, however busy the machine is
  const parameters = { title: 'Payment', content, onHeaderTap: { url: '/tapped' }, durationAnimation: 600_000 };
  const { find, runs, remove } = drawNodes([{ type: 'expandableSections', key: 'x', parameters }]);
  const header = find('x_ink_well');
  const inside = () => [header.ariaExpanded, find('inside_button').checkVisibility({ visibilityProperty: true })];
  const arrive = () => {
    for (const animation of find('x').getAnimations({ subtree: true })) animation.finish();
  };
  expect(inside()).toEqual(['false', false]);
  header.click();
  await expect.poll(inside).toEqual(['true', true]);
  // A press on what still moves opens it.
  header.click();
  await expect.poll(() => runs.length).toBe(2);
  arrive();
  header.click();
  await expect.poll(() => header.ariaExpanded).toBe('false');
  arrive();
  await expect.poll(inside).toEqual(['false', false]);
  expect(runs.map(({ event }) => [event.input, event.values])).toEqual([
    ['true', { isExpanded: 'true' }],
    ['true', { isExpanded: 'true' }],
    ['false', { isExpanded: 'false' }],
  ]);
  remove();
});

test.each<[type: string, parameters: object]>([
  ['expandableSections', { title: 'Payment', content }],
  ['expansionTile', { title: { type: 'text', parameters: { text: 'Payment' } }, children: [content] }],
])(
  'an %s that is open stays so when a new page has it elsewhere, at once and without a motion',
  async (type, parameters) => {
    const section = { type, key: 'x', parameters };
    const { element, find, redraw, remove } = drawNodes([section]);
    const header = () => find('x').querySelector('button') as HTMLElement;
    header().click();
    await expect.poll(() => header().ariaExpanded).toBe('true');
    const before = header();
    redraw([{ type: 'column', parameters: { children: [section, { ...section, key: 'y' }] } }]);
    expect([header() === before, header().ariaExpanded, find('inside_button').checkVisibility()]).toEqual([
      false,
      'true',
      true,
    ]);
    expect(element.getAnimations({ subtree: true })).toEqual([]);
    expect(find('y').querySelector('button')?.ariaExpanded).toBe('false');
    remove();
  },
);

test.each(['leading', 'trailing'])(
  'a tile leaves its title the room that a badge at its "%s" does not need',
  (side) => {
    const title = { type: 'text', key: 'title', parameters: { text: 'By the harbour' } };
    const badge = { type: 'badge', parameters: { text: 'Open' } };
    const { find, remove } = drawNodes([{ type: 'expansionTile', key: 'x', parameters: { title, [side]: badge } }]);
    expect(find('title').clientHeight).toBeLessThan(30);
    remove();
  },
);

test.each(['text', 'title'])('a tile gives a %s a colour that has none of its own', (type) => {
  const title = { type, key: 'title', parameters: { text: 'Order' } };
  const colors = { collapsedTextColor: 'qx-color-neutral-0', textColor: 'qx-color-semantic-error-text' };
  const { find, remove } = drawNodes([{ type: 'expansionTile', key: 'x', parameters: { title, ...colors } }]);
  expect(getComputedStyle(find('title')).color).toBe('rgb(255, 255, 255)');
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
