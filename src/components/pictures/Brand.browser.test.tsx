/*
 * Checks which logo file and size the `brand` node picks for a variant, colour and theme mode.
 * Dark mode replaces even "onColor" with the "onDark" file, but a theme whose tokens have just a
 * light mode keeps the standard logo.
 */
import { expect, test } from 'vitest';
import { drawNodes } from '../testing';

test.each([
  ['light', {}, 'brand_logo/zuvo_standard', { height: 32 }],
  ['light', { size: 'xlarge', color: 'onDark' }, 'brand_logo/zuvo_on_dark', { height: 56 }],
  ['light', { variant: 'icon', color: 'onColor' }, 'brand_logo_image/zuvo_on_color', { height: 32, width: 32 }],
  ['light', { variant: 'vertical', size: 'large' }, 'vertical/zuvo_standard', { width: 150 }],
  ['dark', { variant: 'icon', color: 'onColor' }, 'brand_logo_image/zuvo_on_dark', { height: 32 }],
  ['dark', {}, 'brand_logo/zuvo_standard', { height: 32 }, { modes: { light: {} } }],
] as const)('in %s mode, a logo with %o shows the file %s', async (mode, parameters, file, size, tokens?: object) => {
  const child = { type: 'brand', key: 'logo', parameters };
  const { find, remove } = drawNodes([tokens ? { type: 'theme', parameters: { data: { tokens }, child } } : child], {
    mode,
  });
  const logo = find('logo') as HTMLImageElement;
  expect(logo.src).toContain(`/es/${file}.svg`);
  // The theme sets one side and the other is `auto`, so the full size is known only once the
  // picture has loaded.
  await expect.poll(() => logo.naturalWidth).toBeGreaterThan(0);
  expect(logo.getBoundingClientRect()).toMatchObject(size);
  remove();
});
