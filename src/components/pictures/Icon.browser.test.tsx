/*
 * Draws icons from page documents and checks how they are drawn, how large they are, and what
 * remains when an icon doesn't exist. An icon is either an SVG path inside the page or a file used
 * as a CSS mask, and the tests tell the two apart by looking at the drawn element. Sizes are
 * measured in the browser, so the layout around the icon counts too.
 */
import { expect, test } from 'vitest';
import { createIconIfNameIsValid } from '../../design/icons';
import { drawNodes } from '../testing';

// The rows also fix which property wins: `styleOverrides.size` of 20 beats "tiny", which alone
// gives 12, and `iconCode` beats `iconName`, so the fourth row shows a file instead of the heart's
// lines. The last row has the older form, with `size` next to `icon`.
test.each([
  [{ iconName: 'heart' }, 'lines', 24],
  [{ iconName: 'heart', iconSize: 'tiny' }, 'lines', 12],
  [{ iconName: 'heart', iconSize: 'tiny', styleOverrides: { size: 20 } }, 'lines', 20],
  [
    { iconName: 'heart', iconCode: 0xf0004, iconFontFamily: 'MaterialCommunityIcons' },
    'url("/icons/MaterialCommunityIcons/u-f0004.svg")',
    24,
  ],
  [{ iconName: 'heart', iconFontFamily: 'materialicons' }, 'lines', 24],
  [{ icon: { iconName: 'heart' }, color: 'primary', size: 32 }, 'lines', 32],
])('an icon with %o is drawn with %s and %i pixels wide', (parameters, drawing, side) => {
  const { find, remove } = drawNodes([{ type: 'icon', key: 'i', parameters }]);
  const isHeart = find('i').querySelector('path')?.getAttribute('d') === createIconIfNameIsValid('heart')?.lines;
  // The computed style holds an absolute URL. Without the origin, the expected value doesn't
  // depend on the test server's address.
  const mask = getComputedStyle(find('i')).webkitMaskImage.replace(location.origin, '');
  expect(isHeart ? 'lines' : mask).toBe(drawing);
  expect(find('i').getBoundingClientRect()).toMatchObject({ width: side, height: side });
  remove();
});

const heart = { type: 'icon', key: 'i', parameters: { iconName: 'heart' } };

test.each([
  ['a narrow box', { type: 'sizedBox', parameters: { width: 16, child: heart } }],
  ['a low box', { type: 'sizedBox', parameters: { height: 12, child: heart } }],
  ['a stack that stretches its children', { type: 'stack', parameters: { fit: 'expand', children: [heart] } }],
  ['a tile', { type: 'listTile', key: 'i', parameters: { title: 'Gifts', icon: heart.parameters } }, 'i_icon'],
  [
    'a tile with a fixed height',
    {
      type: 'sizedBox',
      parameters: {
        ...{ width: 200, height: 120 },
        child: { type: 'gridTile', key: 'i', parameters: { text: 'Gifts', icon: heart.parameters } },
      },
    },
    'i_icon',
  ],
])('in %s an icon stays a square', (_, node, name = 'i') => {
  // In a tile, `i` is the key of the tile itself, so those rows name the icon inside it, `i_icon`.
  const { find, remove } = drawNodes([node]);
  const { width, height } = find(name).getBoundingClientRect();
  // The boxes are 16 pixels wide or 12 high, so a width above 20 shows that the icon sticks out of
  // them instead of shrinking. Being square alone wouldn't prove that.
  expect(width).toBeGreaterThan(20);
  expect(width).toBeCloseTo(height);
  remove();
});

test('screen readers get the label of an icon, and an icon that its font lacks shows nothing', async () => {
  const { element, find, problems, remove } = drawNodes([
    { type: 'icon', key: 'gift', parameters: { iconName: 'gift', semanticLabel: 'A gift' } },
    { type: 'icon', key: 'lines', parameters: { iconName: 'no_such_icon' } },
    { type: 'icon', key: 'away', parameters: { iconName: 'no_such_icon', iconFontFamily: 'MaterialIcons' } },
    { type: 'icon', key: 'there', parameters: { iconName: 'add', iconFontFamily: 'MaterialIcons' } },
  ]);
  expect(find('gift')).toMatchObject({ role: 'img', ariaLabel: 'A gift' });
  expect(element.querySelector('[data-testid=none]')).toBeNull();
  // Whether a font file exists is known only after a request, so this icon is drawn first and
  // disappears later. An unknown name in the default font gives nothing from the start.
  await expect.poll(() => element.querySelector('[data-testid=away]')).toBeNull();
  expect(find('there')).toBeVisible();
  // An icon that doesn't exist is left out silently and doesn't count as a problem of the
  // document.
  expect(problems).toEqual([]);
  remove();
});
