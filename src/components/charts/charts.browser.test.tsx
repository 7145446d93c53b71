/*
 * Draws charts in a real browser page and checks what only layout and events can show: bar
 * heights, colours, overlap, tooltips and reported errors. A test first calls `draw`, which stores
 * the result in the shared `drawn`. The query helpers read the page afresh at each call, so they
 * also see later changes. After each test, `drawn` is removed, so the next one starts without the
 * old chart.
 */
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { type Drawn, drawNodes } from '../testing';

let drawn: Drawn;
afterEach(() => drawn.remove());

/**
 * `more` is spread last, so a test can replace the label or add fields such as `color`.
 */
const bar = (xAxisLabel: string, value: unknown, more: object = {}) => ({
  ...{ xAxisLabel, value, valueLabel: `${value} points` },
  ...more,
});
const section = (categoryName: string, value: unknown) => ({ categoryName, value, valueLabel: `$${value}` });

/**
 * The key `chart` is the start of the test ids that the tests look up, such as `chart_bar_chart`.
 * The text node after the chart shows whether the rest of the page is still drawn.
 */
function draw(type: string, parameters: object) {
  drawn = drawNodes([
    { type, key: 'chart', parameters },
    { type: 'text', parameters: { text: 'The page' } },
  ]);
}

/**
 * Finds bars and donut sections alike. The grey ring of an empty donut has no `role`, so it isn't
 * counted.
 */
const buttons = () => [...drawn.element.querySelectorAll<HTMLElement>('button, circle[role]')];
const bars = () => buttons().map((column) => column.querySelector('span > span:last-child') as HTMLElement);
const tooltip = () => document.querySelector<HTMLElement>('[role="tooltip"]');

test('the heights of bars match their values, negative bars point down, and screen readers get the values', () => {
  draw('barChart', { groups: [bar('May', 100), bar('June', 50), bar('July', -50)] });
  expect(buttons().map((column) => column.ariaLabel)).toEqual([
    'May: 100 points',
    'June: 50 points',
    'July: -50 points',
  ]);
  // The grid runs from -50 to 100, a range of 150. May fills 100 / 150 of the height, June and
  // July 50 / 150 each. May and June stand on the zero line, and July hangs from it.
  const [may, june, july] = bars().map((barElement) => barElement.getBoundingClientRect());
  expect(may?.height).toBeCloseTo(2 * (june?.height ?? 0));
  expect(june?.height).toBeCloseTo(july?.height ?? 0);
  expect([june?.bottom, july?.top]).toEqual([may?.bottom, may?.bottom]);
});

test('the default colours repeat by the position of the bars, also after a bar with its own colour', () => {
  const ownColor = { color: 'qx-color-neutral-100' };
  // Bar 5 has its own colour but still uses up its place in the order. The seventh bar therefore
  // gets the second default colour; counting only bars without a colour would give it the first.
  draw('barChart', { groups: [0, 1, 2, 3, 4, 5, 6].map((index) => bar('a', 1, index === 5 ? ownColor : {})) });
  const colors = bars().map((one) => getComputedStyle(one).backgroundColor);
  expect(new Set(colors.slice(0, 6)).size).toBe(6);
  expect(colors[6]).toBe(colors[1]);
});

test('a chart with many bars scrolls inside the page, and its texts do not overlap', () => {
  draw('barChart', { groups: Array.from({ length: 12 }, (_, index) => bar(`Month ${index}`, 1000 + index)) });
  // The element before a bar is its value text. Each text must begin at or after the right edge of
  // the one before it.
  const labelBoxes = bars().map((one) => one.previousElementSibling?.getBoundingClientRect() ?? new DOMRect());
  expect(labelBoxes.every(({ left }, index) => left >= (labelBoxes[index - 1]?.right ?? 0))).toBe(true);
  expect(drawn.find('chart').offsetWidth).toBe(390);
});

test('bar names of two words are not cut off', () => {
  draw('barChart', { groups: Array.from({ length: 6 }, () => bar('Sparkling water', 1)) });
  const chart = drawn.find('chart_bar_chart').getBoundingClientRect();
  const name = drawn.find('chart_title_Sparkling water');
  // Text that is cut off would make `scrollHeight` larger than `clientHeight`.
  expect(name.scrollHeight).toBe(name.clientHeight);
  expect(name.getBoundingClientRect().bottom).toBeLessThanOrEqual(chart.bottom);
});

test('a very long bar name leaves the bars their height', () => {
  draw('barChart', { groups: [bar('Bread from the harbour '.repeat(9), 1)] });
  expect(bars()[0]?.offsetHeight).toBeGreaterThan(100);
});

test('a tap on a section shows its name and value until the shopper scrolls or the chart is removed', async () => {
  draw('donutChart', { sections: [section('Fruit', 75), section('Bread', 25)] });
  const ring = drawn.find('chart_pie_chart');
  // The last quarter of the ring is at the top left.
  await page.elementLocator(ring).click({ position: { x: 60, y: 60 } });
  expect(tooltip()?.textContent).toBe('Bread$25');
  // The tooltip listens for `scroll` on the window, so an event sent there closes it without real
  // scrolling.
  dispatchEvent(new Event('scroll'));
  await expect.poll(tooltip).toBeNull();
  await page.elementLocator(ring).click({ position: { x: 230, y: 230 } });
  expect(tooltip()?.textContent).toBe('Fruit$75');
  drawn.redraw([]);
  await expect.poll(tooltip).toBeNull();
});

test('the tooltip of a chart stays inside the screen', async () => {
  draw('barChart', { groups: [bar('A long time ago', 1), bar('Today', 2)] });
  buttons()[1]?.focus();
  // A click from code has a `detail` of 0, so the tooltip is placed at the middle of the bar, as
  // after a key press.
  buttons()[1]?.click();
  // While there is no tooltip, 1000 stands in for its right edge, which keeps the poll waiting on
  // screens narrower than 1008 pixels.
  await expect.poll(() => tooltip()?.getBoundingClientRect().right ?? 1000).toBeLessThanOrEqual(innerWidth - 8);
});

test.each<[chart: string, type: string, parameters: object, message: string]>([
  ['no bars', 'barChart', {}, 'The chart has no "groups", so it is empty.'],
  ['a value that is not a number', 'barChart', { groups: [bar('May', 'many')] }, 'Expected a number, found a string.'],
  ['only sections of 0', 'donutChart', { sections: [section('a', 0)] }, 'All sections are 0, so the chart is empty.'],
  [
    'a negative section',
    'donutChart',
    { sections: [section('a', -1), section('b', 1)] },
    'A section has a negative value.',
  ],
])('a chart with %s does not break the page, and the error is reported once', (_, type, parameters, message) => {
  draw(type, parameters);
  expect(drawn.element.textContent).toContain('The page');
  // Comparing with a list of one entry also fails if the same error is reported twice, or if the
  // chart adds an "empty" message to the error of an invalid entry.
  expect(drawn.problems.map(({ error }) => (error as Error).message)).toEqual([expect.stringContaining(message)]);
});
