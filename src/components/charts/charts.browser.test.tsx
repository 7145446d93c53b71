import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { type Drawn, drawNodes } from '../testing';

let drawn: Drawn;
afterEach(() => drawn.remove());

const bar = (xAxisLabel: string, value: unknown, more: object = {}) => ({
  ...{ xAxisLabel, value, valueLabel: `${value} points` },
  ...more,
});
const section = (categoryName: string, value: unknown) => ({ categoryName, value, valueLabel: `$${value}` });

function draw(type: string, parameters: object) {
  drawn = drawNodes([
    { type, key: 'chart', parameters },
    { type: 'text', parameters: { text: 'The page' } },
  ]);
}

const buttons = () => [...drawn.element.querySelectorAll<HTMLElement>('button, circle[role]')];
const bars = () => buttons().map((column) => column.querySelector('span > span:last-child') as HTMLElement);
const tip = () => document.querySelector<HTMLElement>('[role="tooltip"]');

test('bars are as high as their amounts, from the line of 0 up or down, and can be heard as numbers', () => {
  draw('barChart', { groups: [bar('May', 100), bar('June', 50), bar('July', -50)] });
  expect(buttons().map((column) => column.ariaLabel)).toEqual([
    'May: 100 points',
    'June: 50 points',
    'July: -50 points',
  ]);
  const [may, june, july] = bars().map((own) => own.getBoundingClientRect());
  expect(may?.height).toBeCloseTo(2 * (june?.height ?? 0));
  expect(june?.height).toBeCloseTo(july?.height ?? 0);
  expect([june?.bottom, july?.top]).toEqual([may?.bottom, may?.bottom]);
});

test('more bars than colours begin again with the first, by their places', () => {
  const own = { color: 'qx-color-neutral-100' };
  draw('barChart', { groups: [0, 1, 2, 3, 4, 5, 6].map((place) => bar('a', 1, place === 5 ? own : {})) });
  const colors = bars().map((one) => getComputedStyle(one).backgroundColor);
  expect(new Set(colors.slice(0, 6)).size).toBe(6);
  expect(colors[6]).toBe(colors[1]);
});

test('many bars scroll by themselves, and no two texts run into each other', () => {
  draw('barChart', { groups: Array.from({ length: 12 }, (_, index) => bar(`Month ${index}`, 1000 + index)) });
  const places = bars().map((one) => one.previousElementSibling?.getBoundingClientRect() ?? new DOMRect());
  expect(places.every(({ left }, index) => left >= (places[index - 1]?.right ?? 0))).toBe(true);
  expect(drawn.find('chart').offsetWidth).toBe(390);
});

test('names of two words under the bars are whole', () => {
  draw('barChart', { groups: Array.from({ length: 6 }, () => bar('Sparkling water', 1)) });
  const chart = drawn.find('chart_bar_chart').getBoundingClientRect();
  const name = drawn.find('chart_title_Sparkling water');
  expect(name.scrollHeight).toBe(name.clientHeight);
  expect(name.getBoundingClientRect().bottom).toBeLessThanOrEqual(chart.bottom);
});

test('a long name under a bar leaves the bars their height', () => {
  draw('barChart', { groups: [bar('Bread from the harbour '.repeat(9), 1)] });
  expect(bars()[0]?.offsetHeight).toBeGreaterThan(100);
});

test('a tap on a section tells what it stands for; it goes with the next thing that the shopper does', async () => {
  draw('donutChart', { sections: [section('Fruit', 75), section('Bread', 25)] });
  const ring = drawn.find('chart_pie_chart');
  // The last quarter of the ring is at the top left.
  await page.elementLocator(ring).click({ position: { x: 60, y: 60 } });
  expect(tip()?.textContent).toBe('Bread$25');
  dispatchEvent(new Event('scroll'));
  await expect.poll(tip).toBeNull();
  await page.elementLocator(ring).click({ position: { x: 230, y: 230 } });
  expect(tip()?.textContent).toBe('Fruit$75');
  drawn.redraw([]);
  await expect.poll(tip).toBeNull();
});

test('what a chart tells stays inside the screen', async () => {
  draw('barChart', { groups: [bar('A long time ago', 1), bar('Today', 2)] });
  buttons()[1]?.focus();
  buttons()[1]?.click();
  await expect.poll(() => tip()?.getBoundingClientRect().right ?? 1000).toBeLessThanOrEqual(innerWidth - 8);
});

test.each<[chart: string, type: string, parameters: object, message: string]>([
  ['an empty chart', 'barChart', {}, 'The chart has no "groups", so it is empty.'],
  ['an amount that is no number', 'barChart', { groups: [bar('May', 'many')] }, 'Expected a number, found a string.'],
  ['an empty ring', 'donutChart', { sections: [section('a', 0)] }, 'All sections are 0, so the chart is empty.'],
  [
    'less than nothing',
    'donutChart',
    { sections: [section('a', -1), section('b', 1)] },
    'A section has a negative value.',
  ],
])('%s leaves the page whole, and one report tells', (_, type, parameters, message) => {
  draw(type, parameters);
  expect(drawn.element.textContent).toContain('The page');
  expect(drawn.problems.map(({ error }) => (error as Error).message)).toEqual([expect.stringContaining(message)]);
});
