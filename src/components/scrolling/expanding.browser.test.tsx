import { expect, test } from 'vitest';
import { drawNodes } from '../testing';

const content = { type: 'button', key: 'inside', parameters: { text: 'Pay', onTap: { url: '/pay' } } };

test('a tap opens or closes a section and runs onHeaderTap, and closed content can not be focused', async () => {
  // The animation is so slow that it is still running at the second tap, even on a busy computer.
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
  // A tap during the animation opens the section.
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
  'an open %s stays open without an animation when a new page has it in another position',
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

test.each(['leading', 'trailing'])('the title of a tile takes all the width that a badge in "%s" leaves', (side) => {
  const title = { type: 'text', key: 'title', parameters: { text: 'By the harbour' } };
  const badge = { type: 'badge', parameters: { text: 'Open' } };
  const { find, remove } = drawNodes([{ type: 'expansionTile', key: 'x', parameters: { title, [side]: badge } }]);
  expect(find('title').clientHeight).toBeLessThan(30);
  remove();
});

test.each(['text', 'title'])('a tile sets the colour of a %s without a colour of its own', (type) => {
  const title = { type, key: 'title', parameters: { text: 'Order' } };
  const colors = { collapsedTextColor: 'qx-color-neutral-0', textColor: 'qx-color-semantic-error-text' };
  const { find, remove } = drawNodes([{ type: 'expansionTile', key: 'x', parameters: { title, ...colors } }]);
  expect(getComputedStyle(find('title')).color).toBe('rgb(255, 255, 255)');
  remove();
});

test.each([
  [false, false],
  [true, true],
])('with "maintainState" %s, a closed tile keeps its children in the document: %s', async (maintainState, isKept) => {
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
