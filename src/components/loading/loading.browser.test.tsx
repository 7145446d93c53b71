/*
 * Draws single nodes and checks the measured widths, positions and computed colours, which need a
 * browser with real layout.
 */
import { expect, test } from 'vitest';
import { drawNodes } from '../testing';

// The bar is 390 pixels wide, so 0.456 fills 177.84 of them. The filled part stays between 0 and
// 390, but the text for screen readers keeps values such as 120% and -100%.
test.each<[parameters: object, message: string | undefined, percent: string, width: number]>([
  [{ progress: 0.456, label: 'Packing' }, 'Packing', '46%', 178],
  [{ progress: 1, errorMessage: 'Refused', successMessage: 'Done' }, 'Refused', '100%', 390],
  [{ progress: 1.2, successMessage: 'Done' }, 'Done', '120%', 390],
  [{ progress: -1 }, undefined, '-100%', 0],
  [{ percent: 50, label: '' }, undefined, '50%', 195],
])(
  'a progress meter with %o shows the message "%s", and "%s" to screen readers',
  (parameters, message, percent, width) => {
    const { element, remove } = drawNodes([{ type: 'progressMeter', key: 'x', parameters }]);
    const bar = element.querySelector('[role=progressbar]');
    // Without a message there must be no element at all: an empty one would give '' instead of
    // undefined.
    expect(element.querySelector('[data-testid=x_text_to_show]')?.textContent).toBe(message);
    expect(bar?.getAttribute('aria-valuetext')).toBe(percent);
    // With 0 digits, a difference of less than half a pixel is accepted.
    expect(bar?.firstElementChild?.getBoundingClientRect().width).toBeCloseTo(width, 0);
    remove();
  },
);

test('in right-to-left pages, the message of a progress meter begins on the right', () => {
  const nodes = [{ type: 'progressMeter', key: 'x', parameters: { label: 'نعم' } }];
  const { find, remove } = drawNodes(nodes, { direction: 'rtl' });
  expect(find('x_text_to_show').getBoundingClientRect().right).toBe(390);
  remove();
});

test.each([
  [0.49, 'rgb(201, 32, 29)'],
  [0.5, 'rgb(0, 0, 0)'],
  [1, 'rgb(255, 255, 255)'],
])('a progress ring with the value %d has the colour %s', (value, stroke) => {
  const name = { red: 'qxColorSemanticErrorText', black: 'qxColorNeutral100', white: 'qxColorNeutral0' };
  // The ring drops 'no colour', which leaves red, white, black, white, white. Positions 0, 2 and 4
  // are then red, black and white. If the unknown name kept its place, 0.5 would give white.
  const progressColors = [name.red, 'no colour', name.white, name.black, name.white, name.white];
  const { element, remove } = drawNodes([{ type: 'circularProgressPavo', parameters: { value, progressColors } }]);
  // The progress is the last circle in the ring's SVG, after the full circle behind it.
  expect(getComputedStyle(element.querySelector('circle:last-child') as Element).stroke).toBe(stroke);
  remove();
});

// At 380 pixels, the picture takes 100 and the space 12, so the first line gets 268, and each
// further line is 40 shorter. The product card loses another 32 to its edges. At 90 pixels, the
// picture shrinks and nothing is left for the lines.
test.each([
  ['listTile', 380, [100, 268, 228, 188]],
  ['listTile', 90, [90, 0, 0, 0]],
  ['listProduct', 380, [100, 236, 196, 156, 348]],
])('the placeholder for a %s %i pixels wide has parts with the widths %o', (loaderType, width, widths) => {
  const styleOverrides = { gridSkeletonVerticalPadding: 'qx-space-4' };
  const { element, remove } = drawNodes([{ type: 'loadMore', parameters: { loaderType, styleOverrides } }], { width });
  const parts = [...element.querySelectorAll('[class*=skeleton]')].map((part) => part.getBoundingClientRect().width);
  expect(parts.map(Math.round)).toEqual(widths);
  // Other spaces still come from the theme.
  expect(getComputedStyle(element.querySelector('[class*=lines]') as Element).marginInlineStart).toBe('8px');
  remove();
});
