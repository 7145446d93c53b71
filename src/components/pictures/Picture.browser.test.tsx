/*
 * Checks in a real browser how an image node is laid out, loaded and replaced when it fails, and
 * how `addSize` writes the frame size into a URL. Most tests draw one image through `drawImage`
 * and then measure it or read the lists of reported problems and action runs. Loading is
 * asynchronous, so the tests poll for its result before they check what depends on it.
 */
import { expect, test } from 'vitest';
import { formatProblem } from '../../engine/nodes/nodeScope';
import { drawNodes } from '../testing';
import { addSize } from './pictureUrl';

/** A picture that the test server has, as a path on the app's own host. */
const pictureOfApp = '/trelliq_core/social_icon/Google.svg';
const embeddedPicture =
  'base64;iVBORw0KGgoAAAANSUhEUgAAAAwAAAAIAgMAAACwivZiAAAACVBMVEWP0U//87BMmiqdzEV1AAAAHElEQVR42mNYtWoVAwiuENFiWBEKxUA2WHTVKgCt+Aq/alKv5AAAAABJRU5ErkJggg==';

/**
 * `within` can put another node between the column and the image; by default the image stays a
 * direct child. The spread reads `runs` and `problems` once, so polling them works because the
 * same arrays keep growing.
 */
function drawImage(parameters: object, within = (image: object): object => image) {
  const drawn = drawNodes([
    {
      type: 'column',
      parameters: { children: [within({ type: 'image', key: 'promo', parameters })] },
    },
  ]);
  const size = () => {
    const { width, height } = drawn.find('promo').getBoundingClientRect();
    return [Math.round(width), Math.round(height)];
  };
  return { ...drawn, size };
}

// The column is 390 pixels wide, which is the width without a `width`. "rectangle2" gives 390 ×
// 9/16 = 219.4, rounded to 219, and a custom "3:1" takes precedence over it with 390 / 3 = 130.
// The malformed "3:1:1" and "3:0" come out at 390 × 3/4 = 292.5, rounded to 293.
test.each([
  [{}, [390, 390]],
  [{ width: 100, height: 80 }, [100, 80]],
  [{ width: 100 }, [100, 100]],
  [{ height: 80 }, [390, 80]],
  [{ aspectRatio: 'square' }, [390, 390]],
  [{ aspectRatio: 'rectangle2' }, [390, 219]],
  [{ aspectRatio: 'rectangle2', customAspectRatioValue: '3:1' }, [390, 130]],
  [{ customAspectRatioValue: '3:1:1' }, [390, 293]],
  [{ customAspectRatioValue: '3:0' }, [390, 293]],
])('a picture with %o gets a frame of %o pixels before it has loaded', async (parameters, expected) => {
  const { size, find, remove } = drawImage({ path: pictureOfApp, ...parameters });
  expect(size()).toEqual(expected);
  const picture = find('promo') as HTMLImageElement;
  // An `img` without a `src` already counts as complete, so `src` has to be checked first.
  await expect.poll(() => picture.src && picture.complete).toBe(true);
  expect(size()).toEqual(expected);
  remove();
});

test.each([{}, { aspectRatio: 'square' }])('a picture with %o is no larger than the box around it', (parameters) => {
  const box = (child: object) => ({ type: 'sizedBox', parameters: { width: 200, height: 50, child } });
  const { size, remove } = drawImage({ path: pictureOfApp, ...parameters }, box);
  // The height limit of 50 wins over the square shape, which would need 200 by 200.
  expect(size()).toEqual([200, 50]);
  remove();
});

test('a picture that can not be loaded shows a placeholder, reports the error once and runs onFinished', async () => {
  const onFinished = { type: 'get', url: 'action:next' };
  const drawn = drawImage({ path: '/nothing.png?token=secret', width: 96, height: 64, onFinished });
  // A failure is reported before `onFinished` runs, so one run means that the report is already in
  // `problems`.
  await expect.poll(() => drawn.runs.length).toBe(1);
  expect(drawn.size()).toEqual([96, 64]);
  expect(getComputedStyle(drawn.find('promo')).backgroundImage).toContain('placeholder');
  expect(drawn.problems.map(formatProblem)).toEqual(['image "promo": The picture "/nothing.png" can\'t be loaded.']);
  drawn.remove();
});

test.each([
  'javascript:alert(1)',
  'data:text/html,<script>alert(1)</script>',
  'file:///etc/hosts',
  '//elsewhere.example/a.png',
  'assets/../../secret.svg',
])('refuses a picture with the URL %s', async (path) => {
  const { element, problems, remove } = drawImage({ path });
  await expect.poll(() => problems.length).toBe(1);
  // A refused URL leads straight to the placeholder, a `span`, so no `img` exists that could
  // request it.
  expect(element.querySelector('img')).toBeNull();
  remove();
});

test('shows an embedded picture as soon as the state of the page delivers it', async () => {
  const { states, find, problems, element, runs, remove } = drawImage({
    path: { value: '', reactivePath: 'photo' },
    context: { id: 'c' },
    semanticLabel: 'Your lime',
    onFinished: { type: 'get', url: 'action:next' },
  });
  expect(element.querySelector('[data-testid=promo]')).toBeNull();
  // The empty path already counts as finished, which is the first run. The second comes from the
  // `load` event of the `img` that replaces the empty placeholder.
  await expect.poll(() => runs.length).toBe(1);
  states.findOrCreateDeclaredState('c')?.set('photo', embeddedPicture);
  await expect.poll(() => runs.length).toBe(2);
  expect((find('promo') as HTMLImageElement).naturalWidth).toBe(12);
  expect(find('promo').ariaLabel).toBe('Your lime');
  expect(problems).toEqual([]);
  remove();
});

// A fraction is cut off (100.6 becomes 100), and an undefined side is left out. A `width` already
// in the query stays 7, the encoded "%2F" is kept, and the fragment remains last. An address that
// can't be parsed comes back unchanged.
test.each([
  ['https://pictures.example/a.png', 100, 80, 'https://pictures.example/a.png?width=100&height=80&fit=bounds'],
  ['https://pictures.example/a.png', 100.6, undefined, 'https://pictures.example/a.png?width=100&fit=bounds'],
  [
    'https://pictures.example/a?width=7&s=a%2Fb#c',
    100,
    80,
    'https://pictures.example/a?width=7&s=a%2Fb&height=80&fit=bounds#c',
  ],
  ['https://', 100, 80, 'https://'],
])('a picture with the URL %s in a frame of %s by %s pixels is requested as %s', (address, width, height, expected) => {
  expect(addSize(address, { width, height })).toBe(expected);
});
