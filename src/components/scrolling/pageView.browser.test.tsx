/*
 * Checks the height and scroll position of a page view in a real browser. Each test draws nodes,
 * measures the scrolling element `x_page_view` and removes the drawing. Results of scrolling are
 * polled, because the current page changes only after a scroll event.
 */
import { expect, test } from 'vitest';
import { drawNodes } from '../testing';

const page = (height: number) => ({ type: 'container', parameters: { height } });

test('a page view is as high as its current page, and hides the dots on the last page', async () => {
  const parameters = { indicator: true, children: [page(100), page(300), page(40)] };
  const { find, remove } = drawNodes([{ type: 'pageView', key: 'x', parameters }]);
  const pages = find('x_page_view');
  const dots = () => getComputedStyle(find('x_indicator')).visibility;
  expect([pages.clientHeight, dots()]).toEqual([100, 'visible']);
  pages.scrollBy({ left: 390 });
  await expect.poll(() => [pages.clientHeight, dots()]).toEqual([300, 'visible']);
  pages.scrollBy({ left: 390 });
  await expect.poll(() => [pages.clientHeight, dots()]).toEqual([40, 'hidden']);
  remove();
});

test('the browser does not scroll back from a page without a height', async () => {
  const parameters = { children: [page(100), page(0), page(0)] };
  const { find, remove } = drawNodes([{ type: 'pageView', key: 'x', parameters }]);
  const pages = find('x_page_view');
  const end = 2 * pages.clientWidth;
  pages.scrollTo({ left: end, behavior: 'smooth' });
  await expect.poll(() => pages.scrollLeft).toBe(end);
  // The set keeps each distinct position once, so a single entry after 60 frames proves that the
  // view stayed at the end after arriving there.
  const places = new Set();
  for (let frames = 0; frames < 60; frames++) {
    await new Promise(requestAnimationFrame);
    places.add(pages.scrollLeft);
  }
  expect([...places]).toEqual([end]);
  remove();
});

test('a page view fills a box with a fixed height', () => {
  // The box height of 240 lies between the page heights 100 and 400, so neither page can produce
  // the expected value by itself.
  const pageView = { type: 'pageView', key: 'x', parameters: { children: [page(100), page(400)] } };
  const { find, remove } = drawNodes([{ type: 'sizedBox', parameters: { height: 240, child: pageView } }]);
  expect(find('x_page_view').clientHeight).toBe(240);
  remove();
});
