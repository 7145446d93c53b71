/*
 * Measures components in a real browser in tight places: beside text in a row, in a narrow column
 * and in a low container. Each case draws a small tree in which the tested component has the key
 * "x", finds it or one of its parts by that key, and compares its measured box with the space it
 * was given. The tests remove their drawing themselves, after the last measurement.
 */
import { expect, test } from 'vitest';
import { drawNodes } from './testing';

const text = { type: 'text', parameters: { text: 'Next' } };
/**
 * The picture is embedded in the path, so these cases need no image from the server.
 */
const path = `base64;${btoa('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 20"/>')}`;

test.each([
  ['image', { path }],
  ['gridView', { children: [text] }],
  ['maps', { center: { latitude: 41.4, longitude: 2.2 } }],
  ['progressMeter', { progress: 0.5 }],
  ['videoPlayer', { video: '/api/pictures/juice.webm' }],
  ['webView', { url: '/api/web/terms.html' }],
])(
  'in a row, a card with a %s is wide enough to be seen, although the content has no width of its own',
  async (type, parameters) => {
    const child = { type, key: 'x', parameters };
    const { find, remove } = drawNodes([
      { type: 'row', parameters: { children: [{ type: 'card', parameters: { child } }, text] } },
    ]);
    await expect.poll(() => find('x').getBoundingClientRect().width).toBeGreaterThan(100);
    // Must come after the measurement: an element outside the document has a width of 0.
    remove();
  },
);

test.each([
  [90, 'customQuantityAdd', {}, 'quantity_quantifier_plus'],
  [160, 'listTile', { title: 'Breakfast in bed', path }, 'title'],
  [160, 'headerStore', { title: 'Harbour Grocery', path }, 'title'],
  [
    200,
    'row',
    {
      children: [
        { type: 'search', parameters: {} },
        { ...text, key: 'x_next' },
      ],
    },
    'next',
  ],
])('in a space %i pixels wide, a %s with %o keeps room for its %s', (width, type, parameters, part) => {
  const { element, find, remove } = drawNodes(
    [{ type: 'column', parameters: { children: [{ type, key: 'x', parameters }] } }],
    { width },
  );
  // A part is found by the key and its name, as in "x_title". The row has no such part, so its
  // second child is given the key "x_next" to match.
  const { right, width: room } = find(`x_${part}`).getBoundingClientRect();
  expect(right).toBeLessThanOrEqual(element.getBoundingClientRect().right);
  // The check of the right edge alone would also pass for a part squeezed to nothing.
  expect(room).toBeGreaterThan(30);
  remove();
});

test.each([
  ['calendar', { firstDay: '2027-01-04', lastDay: '2027-03-31' }],
  ['barChart', { groups: [{ xAxisLabel: 'Fruit', value: 1, valueLabel: '$1' }] }],
  ['donutChart', { sections: [{ categoryName: 'Fruit', value: 1, valueLabel: '$1' }] }],
])('a %s that is higher than its container scrolls inside it', (type, parameters) => {
  const child = { type, key: 'x', parameters };
  const { find, remove } = drawNodes([{ type: 'container', parameters: { height: 150, child } }]);
  const low = find('x');
  expect(low.offsetHeight).toBeLessThanOrEqual(150);
  expect(getComputedStyle(low).overflowY).toBe('auto');
  remove();
});
