/*
 * Checks that a failed picture gives way to the initials, and that this failure doesn't stick to
 * the next URL: `Picture` remembers the path that failed, not just that one failed.
 */
import { afterEach, expect, test } from 'vitest';
import { type Drawn, drawNodes } from '../testing';

let drawn: Drawn;
afterEach(() => drawn.remove());

test('an avatar shows initials if its picture can not be loaded, and then loads a new picture', async () => {
  const avatar = (image: string) => [{ type: 'avatar', key: 'ana', parameters: { image, initials: 'AB' } }];
  drawn = drawNodes(avatar('/nothing.png'));
  await expect.poll(() => drawn.element.textContent).toBe('AB');
  drawn.redraw(avatar('/other.png'));
  expect(drawn.find('ana_avatar_image').tagName).toBe('IMG');
});
